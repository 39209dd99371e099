// The stage for creatures: bodies of every kind that a machine steers, and somebody for them to deal with.
#pragma once

#include "bodies_stage.h"
#include "kind_stage.h"

#include "common/nodes.h"

#include <godot_cpp/classes/character_body2d.hpp>
#include <godot_cpp/classes/character_body3d.hpp>
#include <godot_cpp/classes/resource_loader.hpp>
#include <godot_cpp/classes/script.hpp>
#include <godot_cpp/classes/static_body2d.hpp>
#include <godot_cpp/classes/static_body3d.hpp>

#include <cmath>

namespace stage {

class CreatureStage : public WithBodies<KindStage> {
protected:
	/// A game seen from the side, from above, and in space. Lengths are metres, 32 pixels each.
	struct World {
		const char *name;
		const char *body;
		bool falls;
		double metre;

		Variant place(double p_right, double p_down = 0) const {
			const float right = (float)(p_right * metre), down = (float)(p_down * metre);
			return metre > 1 ? Variant(Vector2(right, down)) : Variant(Vector3(right, 0, down));
		}
	};
	static constexpr World worlds[] = {{"side-on", "CharacterBody2D", true, 32},
			{"from above", "CharacterBody2D", false, 32}, {"in space", "CharacterBody3D", true, 1},
			{"moved by position", "Node2D", false, 32}};

	/// An action whose lengths, given in metres, suit the world.
	static Ref<Resource> suited(
			const World &p_world, const char *p_kind, const Settings &p_settings = {}, const Settings &p_more = {}) {
		const Ref<Resource> action = make(p_kind, p_settings);
		for (const auto &[name, value] : p_more) {
			action->set(name, value);
		}
		action->set("falls", p_world.falls);
		for (const char *length : {"speed", "stop_within", "safe_distance", "look_ahead", "arrive_within", "radius",
					 "no_closer_than", "no_further_than", "spread", "personal_space", "push"}) {
			if (const Variant metres = action->get(length); metres.get_type() == Variant::FLOAT) {
				action->set(length, (double)metres * p_world.metre);
			}
		}
		return action;
	}

	/// One that weighs nothing, so that it needs no floor.
	template <typename T = Node>
	T *creature(const char *p_class, const Variant &p_place, const char *p_name = "Creature") {
		T *body = Object::cast_to<T>(ClassDB::instantiate(p_class));
		body->set_name(p_name);
		body->set_meta("tallowmere_gravity_scale", 0.0);
		root->add_child(body);
		set_node_position(body, p_place);
		return body;
	}

	/// A solid box of that size in metres, which is as deep in space as it is told. It stands so high above the ground.
	template <typename Flat, typename Deep>
	Node *block(const World &p_world, const char *p_name, double p_right, double p_height, const Vector2 &p_size,
			float p_depth = 0.8f) {
		const Vector2 middle((float)p_right, (float)p_height + p_size.y / 2);
		if (p_world.metre > 1) {
			const Vector2 size = p_size * (float)p_world.metre;
			return solid<Flat>(p_name, Vector2(middle.x, -middle.y) * (float)p_world.metre, rectangle(size.x, size.y));
		}
		return solid<Deep>(p_name, Vector3(middle.x, middle.y, 0), box(Vector3(p_size.x, p_size.y, p_depth)));
	}
	Node *ground(const World &p_world, double p_from, double p_to, double p_height = 0) {
		return block<StaticBody2D, StaticBody3D>(
				p_world, "Ground", (p_from + p_to) / 2, p_height - 1, Vector2((float)(p_to - p_from), 1), 60);
	}
	Node *somebody(const World &p_world, const char *p_name, double p_right, double p_height = 0,
			const Vector2 &p_size = Vector2(0.8f, 1.8f)) {
		return block<CharacterBody2D, CharacterBody3D>(p_world, p_name, p_right, p_height, p_size, p_size.x);
	}

	/// Eyes and ears that look for nobody by themselves, and never forget.
	static Node *add_senses(Node *p_body, const Settings &p_settings = {}) {
		Node *senses = memnew(Node);
		senses->set_name("Perception");
		senses->set_script(ResourceLoader::get_singleton()->load("res://addons/tallowmere/runtime/senses.gd"));
		senses->set("watch_group", "");
		senses->set("remember_for", 0.0);
		for (const auto &[name, value] : p_settings) {
			senses->set(name, value);
		}
		p_body->add_child(senses);
		return senses;
	}

	static void set_ticks(int p_per_second) { Engine::get_singleton()->set_physics_ticks_per_second(p_per_second); }
	/// Physics frames for so long.
	void live(double p_seconds) {
		const int frames = (int)std::lround(p_seconds * Engine::get_singleton()->get_physics_ticks_per_second());
		for (int frame = 0; frame < frames; frame++) {
			physics();
		}
	}
	/// Along the ground of a world, in metres.
	static double apart(const World &p_world, const Node *p_a, const Node *p_b) {
		const Variant a = node_position(p_a), b = node_position(p_b);
		if (p_world.metre == 1) {
			const Vector3 way = to_vector3(a) - to_vector3(b);
			return Vector2(way.x, way.z).length();
		}
		const Vector2 way = to_vector2(a) - to_vector2(b);
		return (p_world.falls ? std::abs(way.x) : way.length()) / p_world.metre;
	}
	/// For two seconds, the sheep walks away at 2 m/s: in how many ticks of the last one the wolf comes no nearer by itself.
	int stops_behind_who_walks_on(const World &p_world, const Node *p_wolf, Node *p_sheep) {
		int stops = 0;
		for (int tick = 1; tick <= 120; tick++) {
			set_node_position(p_sheep, p_world.place(-tick / 30.0));
			const double before = apart(p_world, p_wolf, p_sheep);
			physics();
			stops += tick > 60 && apart(p_world, p_wolf, p_sheep) > before - 0.02;
		}
		return stops;
	}
};

} // namespace stage
