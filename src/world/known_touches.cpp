// Tells what is new from what the engine tells anew; see the header.
#include "world/known_touches.h"

#include "common/helper_of.h"
#include "common/loops.h"
#include "common/names.h"
#include "sc_native_actions.h"

#include <godot_cpp/classes/engine.hpp>

#include <algorithm>
#include <utility>
#include <vector>

namespace {

struct Touch {
	uint64_t source, who;
	bool operator==(const Touch &) const = default;
};

/// Those that the record of the scene knows that came back last, and the machines that know them, too.
std::vector<Touch> known;
std::vector<uint64_t> knowing;
int64_t scenes_back = 0;

/// Those of the physics frame that is under way. Some machines hear of them only as it ends.
std::vector<Touch> newest;
uint64_t newest_in = 0;

template <typename T>
bool has(const std::vector<T> &list, T wanted) {
	return std::find(list.begin(), list.end(), wanted) != list.end();
}

void forget_older_frames() {
	const Engine *engine = Engine::get_singleton();
	const uint64_t now = engine->is_in_physics_frame() ? engine->get_physics_frames() : 0;
	if (std::exchange(newest_in, now) != now) {
		newest.clear();
	}
}

uint64_t id_in(const Variant &value) {
	const Object *object = live_object(value);
	return object ? object->get_instance_id() : 0;
}

bool knows(const Object *machine, const Touch &touch) {
	return has(known, touch) && has(knowing, machine->get_instance_id());
}

} // namespace

bool is_news(const Object *machine, const Object *source, const StringName &signal, const Variant &who) {
	if (!source || !(signal == SC_NAME("body_entered") || signal == SC_NAME("area_entered"))) {
		return true;
	}
	const Touch touch = {source->get_instance_id(), id_in(who)};
	if (knows(machine, touch)) {
		return false;
	}
	forget_older_frames();
	newest.push_back(touch);
	return true;
}

// ---- For the add-on's scripts ----

/// touches: [source, who] for each. Gives what forget_touches wants to hear: another scene may be back by then.
static int64_t know_touches(const Array &touches, const Array &machines) {
	known.clear();
	knowing.clear();
	for (const Variant &each : touches) {
		const Array touch = each;
		known.push_back({id_in(touch[0]), id_in(touch[1])});
	}
	std::transform(begin(machines), end(machines), std::back_inserter(knowing), id_in);
	return ++scenes_back;
}

static void forget_touches(int64_t which) {
	if (which == scenes_back) {
		know_touches(Array(), Array());
	}
}

static bool knows_touch(Node *machine, Node *source, Node *who) {
	return machine && source && who && knows(machine, {source->get_instance_id(), who->get_instance_id()});
}

static bool is_new_touch(Node *source, Node *who) {
	forget_older_frames();
	return source && who && has(newest, {source->get_instance_id(), who->get_instance_id()});
}

SC_NATIVES(known_touches) {
	register_native_helper("know_touches", &helper_of<&know_touches>);
	register_native_helper("forget_touches", &helper_of<&forget_touches>);
	register_native_helper("knows_touch", &helper_of<&knows_touch>);
	register_native_helper("is_new_touch", &helper_of<&is_new_touch>);
}
