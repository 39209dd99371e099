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
	// What is joining now, it remembers until then.
	std::vector<uint64_t> scenes = joining;
	if (const uint64_t scene = p_scene->get_instance_id(); !is_joining(scene)) {
		scenes.push_back(scene);
	}
	const Callable now =
			when_called(p_copy, "Spawn: add later", [parent = p_parent->get_instance_id(), scenes](Node *p_added) {
				Node *home = node_of(parent);
				if (!home) {
					memdelete(p_added);
					return;
				}
				const std::vector<uint64_t> outside = std::exchange(joining, scenes);
				add_child_when_free(home, p_added);
				joining = outside;
			});
	if (p_joining == SCJoining::LATER || is_busy_with_children(p_parent)) {
		now.call_deferred();
	} else {
		now.call();
	}
}
