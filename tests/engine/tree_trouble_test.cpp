// A game's code runs while nodes enter and leave the tree, and may free, add and move whatever it likes.
#include "stage.h"

#include <godot_cpp/classes/camera2d.hpp>
#include <godot_cpp/classes/collision_shape2d.hpp>
#include <godot_cpp/classes/navigation_region2d.hpp>
#include <godot_cpp/classes/static_body2d.hpp>
#include <godot_cpp/variant/callable_custom.hpp>

#include <map>

using namespace godot;
using namespace stage;

namespace {

/// Does something once, the first time that a signal calls it.
class OnceHeard final : public CallableCustom {
	// Shared with the test, which can empty it from outside and so disarm a connection that a node
	// still holds.
	std::shared_ptr<std::function<void()>> deed;

public:
	explicit OnceHeard(const std::shared_ptr<std::function<void()>> &p_deed) : deed(p_deed) {}
	// One hash for all is allowed: it only has to be equal for equal callables, and the
	// comparisons below tell them apart by address.
	uint32_t hash() const override { return 1; }
	String get_as_text() const override { return "once heard"; }
	CompareEqualFunc get_compare_equal_func() const override {
		return [](const CallableCustom *a, const CallableCustom *b) { return a == b; };
	}
	CompareLessFunc get_compare_less_func() const override {
		return [](const CallableCustom *a, const CallableCustom *b) { return a < b; };
	}
	bool is_valid() const override { return true; }
	ObjectID get_object() const override { return ObjectID(); }
	void call(const Variant **, int, Variant &, GDExtensionCallError &r_error) const override {
		r_error.error = GDEXTENSION_CALL_OK;
		// The deed is taken out before it runs. If it sets off the same signal again, the inner
		// call finds nothing and returns. The copy on the stack also keeps the function alive when
		// the deed frees the node whose connection holds this object, and no member is touched
		// after the call.
		if (const std::function<void()> act = std::exchange(*deed, nullptr)) {
			act();
		}
	}
};

constexpr const char *NAMES[] = {"House", "Door", "Lock", "Window", "Garden"};

/// Garden beside House, which has a Door with a Lock, and a Window. Some belong to more than the tree.
std::map<std::string, uint64_t> build(Node *p_root) {
	std::map<std::string, uint64_t> made;
	std::map<std::string, Node *> nodes = {{"House", memnew(Node2D)}, {"Door", memnew(StaticBody2D)},
			{"Lock", memnew(Camera2D)}, {"Window", memnew(NavigationRegion2D)}, {"Garden", memnew(Node2D)}};
	for (const auto &[name, node] : nodes) {
		node->set_name(name.c_str());
		node->add_to_group("all");
		// Ids are handed back, not pointers: looking up the id of a freed node gives null, where a
		// pointer would dangle.
		made[name] = node->get_instance_id();
	}
	nodes["Door"]->add_child(nodes["Lock"]);
	nodes["House"]->add_child(nodes["Door"]);
	nodes["House"]->add_child(nodes["Window"]);
	// Only Garden enters the tree here. House stays without a parent, so that the test can connect
	// its deed before House, Door, Lock and Window come in.
	p_root->add_child(nodes["Garden"]);
	return made;
}

} // namespace

TEST_F(Stage, AnythingMayHappenWhileNodesComeAndGo) {
	const char *const signals[] = {"tree_entered", "tree_exiting", "tree_exited", "ready", "child_entered_tree",
			"child_exiting_tree", "child_order_changed", "visibility_changed", "renamed"};
	const char *const deeds[] = {"free", "add", "move", "take out", "sort", "hide"};
	for (const char *signal : signals) {
		for (const char *source : NAMES) {
			for (const char *deed : deeds) {
				for (const char *victim : NAMES) {
					SCOPED_TRACE(std::string(signal) + " of " + source + ": " + deed + " " + victim);
					const std::map<std::string, uint64_t> ids = build(root);
					const auto node = [&](const char *p_name) {
						return Object::cast_to<Node2D>(ObjectDB::get_instance(ids.at(p_name)));
					};
					// The lambda refers to locals of this round, so it is emptied before the round
					// ends.
					const auto act = std::make_shared<std::function<void()>>([&] {
						Node2D *found = node(victim);
						if (!found) {
							return;
						}
						// The first letters of the deeds all differ, so one is enough to choose
						// by; hide is the default.
						switch (deed[0]) {
							case 'f': memdelete(found); break;
							case 'a': {
								Node *added = memnew(Node);
								found->add_child(added);
								// A parent that is busy with its children may refuse another. The
								// new node then belongs to nobody and would leak.
								if (!added->get_parent()) {
									memdelete(added);
								}
								break;
							}
							case 'm':
								if (Node *garden = node("Garden"); garden && found->get_parent()) {
									found->reparent(garden);
								}
								break;
							case 't':
								if (found->get_parent()) {
									found->get_parent()->remove_child(found);
								}
								break;
							case 's':
								// Sorting needs two children, as House has in Door and Window.
								if (found->get_child_count() > 1) {
									found->move_child(found->get_child(0), 1);
								}
								break;
							default: found->set_visible(!found->is_visible());
						}
					});
					node(source)->connect(signal, Callable(memnew(OnceHeard(act))));
					const auto house = [&] { return node("House"); };
					root->add_child(house());
					// Each step looks the nodes up again, since the deed may have freed or moved
					// them during the step before.
					if (house() && house()->get_parent() && node("Garden")) {
						house()->reparent(node("Garden"));
					}
					if (house()) {
						house()->hide();
					}
					idle();
					if (house() && house()->get_parent()) {
						house()->get_parent()->remove_child(house());
					}
					idle();
					*act = nullptr;
					for (const char *name : NAMES) {
						// Freeing a node frees its children too, so a later name may find nothing.
						// Nodes that a deed took out of the tree are still found by their ids.
						if (Node *left = node(name)) {
							memdelete(left);
						}
					}
					EXPECT_EQ(root->get_child_count(), 0);
				}
			}
		}
	}
	// Refusals of a busy parent are errors, and right.
	take_errors();
}

TEST_F(Stage, ABodyMayBeFreedAsItsShapeIs) {
	StaticBody2D *door = memnew(StaticBody2D);
	CollisionShape2D *bolt = memnew(CollisionShape2D);
	door->add_child(bolt);
	root->add_child(door);
	const auto act = std::make_shared<std::function<void()>>([door] { memdelete(door); });
	bolt->connect("tree_exiting", Callable(memnew(OnceHeard(act))));
	// The bolt leaves the tree as it is freed, and its signal frees the door, its own parent, in
	// the midst of that. Both must be gone afterwards, and neither freed twice.
	memdelete(bolt);
	EXPECT_EQ(root->get_child_count(), 0);
}
