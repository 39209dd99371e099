// Lets copies of scenes join the tree; see the header.
#include "world/joining.h"

#include "common/callable.h"
#include "common/ids.h"
#include "common/nodes.h"
#include "common/warnings.h"
#include "common/words.h"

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

/// The scene of the copy that is joining, and those of the copies whose joining led to it.
std::vector<uint64_t> joining;

/// How often scenes have made themselves in a frame.
uint64_t counted_frame = 0;
std::unordered_map<uint64_t, int> made_by_itself;

bool is_joining(uint64_t scene) { return std::find(joining.begin(), joining.end(), scene) != joining.end(); }

/// Remembers meanwhile what is joining.
class Join final : public SCCallable {
	const uint64_t parent;
	std::vector<uint64_t> scenes = joining;

	void run(Object *owner, const Variant **arguments, int argument_count) const override {
		Node *copy = static_cast<Node *>(owner);
		Node *home = node_of(parent);
		if (!home) {
			memdelete(copy);
			return;
		}
		const std::vector<uint64_t> outside = std::exchange(joining, scenes);
		add_child_when_free(home, copy);
		joining = outside;
	}

public:
	Join(const Node *p_copy, const Node *p_parent, uint64_t p_scene) :
			SCCallable(p_copy, "Spawn: add later"), parent(p_parent->get_instance_id()) {
		if (!is_joining(p_scene)) {
			scenes.push_back(p_scene);
		}
	}
};

} // namespace

static void warn_endless(const Ref<PackedScene> &p_scene, const Node *p_machine, const char *p_kind) {
	const String name = p_scene->get_path().get_file().get_basename();
	say_warning(vformat("%s on %s made %s %d times in one frame and stopped, because that scene spawns itself as it "
						"starts. Put %s in a state that is not the first one the scene runs.",
			p_kind, name_of(p_machine), name.is_empty() ? String("a scene") : name, MOST_IN_A_FRAME, p_kind));
}

SCJoining next_joining(const Ref<PackedScene> &p_scene, const Node *p_machine, const char *p_kind) {
	const uint64_t scene = p_scene->get_instance_id();
	if (!is_joining(scene)) {
		return SCJoining::AT_ONCE;
	}
	if (const uint64_t now = Engine::get_singleton()->get_process_frames(); now != counted_frame) {
		counted_frame = now;
		made_by_itself.clear();
	}
	const int made = ++made_by_itself[scene];
	if (made == MOST_IN_A_FRAME + 1) {
		warn_endless(p_scene, p_machine, p_kind);
	}
	return made <= MOST_AT_ONCE		  ? SCJoining::AT_ONCE
			: made <= MOST_IN_A_FRAME ? SCJoining::LATER
									  : SCJoining::NOT_ANY_MORE;
}

void join(Node *p_copy, Node *p_parent, const Ref<PackedScene> &p_scene, SCJoining p_joining) {
	const Callable now(memnew(Join(p_copy, p_parent, p_scene->get_instance_id())));
	if (p_joining == SCJoining::LATER || is_busy_with_children(p_parent)) {
		now.call_deferred();
	} else {
		now.call();
	}
}
