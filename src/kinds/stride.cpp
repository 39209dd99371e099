// What a creature's way is made of; see the header.
#include "kinds/stride.h"

#include "common/values.h"
#include "sc_action.h"
#include "world/body_notes.h"

Vector2 way_to(const CanvasItem *body, const Variant &place, bool falls) {
	const Vector2 way = to_vector2(place) - to_vector2(node_position(body));
	return falls && Object::cast_to<CharacterBody2D>(body) ? Vector2(way.x, 0) : way;
}
Vector3 way_to(const Node3D *body, const Variant &place, bool falls) {
	const Vector3 way = to_vector3(place) - body->get_global_position();
	return Vector3(way.x, 0, way.z);
}
double ai_distance(const Node *body, const Variant &place, bool falls) {
	if (const CanvasItem *flat = Object::cast_to<CanvasItem>(body)) {
		return way_to(flat, place, falls).length();
	}
	const Node3D *deep = Object::cast_to<Node3D>(body);
	return deep ? way_to(deep, place).length() : 0;
}

double metre_for(const Node *node) { return is_2d_node(node) ? SCMachineAction::pixels_per_metre() : 1.0; }

void set_floor_speed(CharacterBody2D *body, const Vector2 &speed, bool falls) {
	body->set_velocity(falls ? Vector2(speed.x, body->get_velocity().y) : speed);
	// Also when somebody else takes the step, and lets it hang on a rope.
	if (falls) {
		note_seen_from_the_side(body);
	}
}
void set_floor_speed(CharacterBody3D *body, const Vector3 &speed, bool falls) {
	body->set_velocity(Vector3(speed.x, body->get_velocity().y, speed.z));
}
