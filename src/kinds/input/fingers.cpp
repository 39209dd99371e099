// Asks the add-on's touch script.
#include "kinds/input/fingers.h"

#include "common/addon_script.h"
#include "common/nodes.h"
#include "world/frames_since.h"

#include <godot_cpp/classes/scene_tree.hpp>

static SCAddonScript touch_script("tallowmere_touch.gd");

static Variant ask(const StringName &p_question, const Node *p_asking) {
	return p_asking->is_inside_tree() ? touch_script.call(p_question, p_asking->get_tree()) : Variant();
}

Object *listen_to_fingers(const Node *p_asking) { return live_object(ask(SC_NAME("listen"), p_asking)); }
Dictionary fingers_down(const Node *p_asking) { return ask(SC_NAME("fingers"), p_asking); }
Array fingers_lifted(const Node *p_asking) { return ask(SC_NAME("lifted"), p_asking); }
static const Object *press_of(const Dictionary &p_finger) {
	return live_object(p_finger.get(SC_NAME("press"), Variant()));
}
uint64_t button_taking(const Dictionary &p_finger) {
	const Object *press = press_of(p_finger);
	return press ? (uint64_t)(int64_t)press->get(SC_NAME("button")) : 0;
}
uint64_t pressed_in(const Dictionary &p_finger) {
	const Object *press = press_of(p_finger);
	return press ? (uint64_t)Vector2i(press->get(SC_NAME("seen_in"))).x : 0;
}
Variant world_place_under(Node *p_node, const Vector2 &p_on_screen) {
	return touch_script.call(SC_NAME("world_place"), p_node, p_on_screen);
}

static Vector2i pinched_in(-2, -2);

void note_pinch() { pinched_in = frames_now(); }
bool is_pinched_now() { return was_just_now(pinched_in); }
