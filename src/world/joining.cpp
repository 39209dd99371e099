// Lets copies of scenes join the tree; see the header.
#include "world/joining.h"

#include "common/callable.h"
#include "common/helper_of.h"
#include "common/ids.h"
#include "common/names.h"
#include "common/nodes.h"
#include "common/warnings.h"
#include "common/words.h"
#include "sc_native_actions.h"

#include <godot_cpp/classes/engine.hpp>

#include <algorithm>
#include <unordered_map>
#include <utility>
#include <vector>

namespace {

/// So many come one inside the other.
constexpr int MOST_AT_ONCE = 100;
/// So many copies of itself a scene may make in one frame.
constexpr int MOST_IN_A_FRAME = 1000;

/// When the next copy of a scene may join the tree.
enum class Joining { AT_ONCE, LATER, NOT_ANY_MORE };

/// The scene of the copy that is joining, and those of the copies whose joining led to it.
std::vector<uint64_t> joining;

/// How often scenes have made themselves in a frame.
uint64_t counted_frame = 0;
std::unordered_map<uint64_t, int> made_by_itself;

bool is_joining(uint64_t scene) { return std::find(joining.begin(), joining.end(), scene) != joining.end(); }

void warn_endless(const SCSceneCopies &copies) {
	const String name = copies.scene->get_path().get_file().get_basename();
	say_warning(vformat("%s on %s made %s %d times in one frame and stopped, because that scene spawns itself as it "
						"starts. Put %s in a state that is not the first one the scene runs.",
			copies.kind, name_of(node_of(copies.machine)), name.is_empty() ? String("a scene") : name, MOST_IN_A_FRAME,
			copies.kind));
}

/// Counts the copy, which is to be made only if it may join.
Joining next_joining(const SCSceneCopies &copies) {
	const uint64_t scene = copies.scene->get_instance_id();
	if (!is_joining(scene)) {
		return Joining::AT_ONCE;
	}
	if (const uint64_t now = Engine::get_singleton()->get_process_frames(); now != counted_frame) {
		counted_frame = now;
		made_by_itself.clear();
	}
	const int made = ++made_by_itself[scene];
	if (made == MOST_IN_A_FRAME + 1) {
		warn_endless(copies);
	}
	return made <= MOST_AT_ONCE ? Joining::AT_ONCE : made <= MOST_IN_A_FRAME ? Joining::LATER : Joining::NOT_ANY_MORE;
}

void join(Node *copy, Node *parent, uint64_t scene, Joining when) {
	// What is joining now, it remembers until then.
	std::vector<uint64_t> scenes = joining;
	if (!is_joining(scene)) {
		scenes.push_back(scene);
	}
	const Callable now =
			when_called(copy, "Spawn: add later", [parent = parent->get_instance_id(), scenes](Node *added) {
				Node *home = node_of(parent);
				if (!home) {
					memdelete(added);
					return;
				}
				const std::vector<uint64_t> outside = std::exchange(joining, scenes);
				add_child_when_free(home, added);
				joining = outside;
			});
	if (when == Joining::LATER || is_busy_with_children(parent)) {
		now.call_deferred();
	} else {
		now.call();
	}
}

/// What a shot does, whoever made it has done. A character that can be hurt is none: a level makes enemies.
bool is_shot(const Node *node) { return !is_character(node) || !node->is_in_group(SC_NAME("_tallowmere_hurtable")); }

} // namespace

Node *who_fired(const Node *p_shot) {
	if (!p_shot || !is_shot(p_shot)) {
		return nullptr;
	}
	Node *maker = live_node(p_shot->get_meta(SC_NAME("tallowmere_made_by"), false));
	return maker ? maker : live_node(p_shot->get_meta(SC_NAME("tallowmere_maker_made_by"), false));
}

SCSceneCopies::SCSceneCopies(
		const char *p_kind, const Ref<PackedScene> &p_scene, SCMachineBase *p_machine, const Node *p_parent) :
		kind(p_kind),
		scene(p_scene), machine(p_machine->get_instance_id()), made_by(id_of(machine_target(p_machine))),
		parent(p_parent->get_instance_id()), floor(p_machine) {}

uint64_t SCSceneCopies::bring(const Put &p_put) const {
	const Joining when = next_joining(*this);
	if (when == Joining::NOT_ANY_MORE) {
		return 0;
	}
	Node *copy = scene->instantiate();
	Node *home = node_of(parent);
	if (!home || !p_put(copy, home)) {
		if (copy) {
			memdelete(copy);
		}
		return 0;
	}
	if (Node *maker = node_of(made_by)) {
		const StringName &made = SC_NAME("tallowmere_made_by");
		copy->set_meta(made, maker);
		// A grenade is gone before its blast beats anybody, and whoever threw it is still to learn from that.
		if (is_shot(maker) && maker->has_meta(made)) {
			copy->set_meta(SC_NAME("tallowmere_maker_made_by"), maker->get_meta(made));
		}
	}
	floor.take(copy);
	const uint64_t id = copy->get_instance_id();
	join(copy, home, scene->get_instance_id(), when);
	return id;
}

SC_NATIVES(joining) {
	register_native_helper("is_shot", &helper_of<&is_shot>);
	register_native_helper("who_fired", &helper_of<&who_fired>);
}
