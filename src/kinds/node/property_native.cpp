// What the kinds that change properties do while a machine runs.
#include "common/own_memory.h"
#include "kinds/action_shapes.h"
#include "kinds/node/property.h"
#include "kinds/property_text.h"
#include "kinds/timed_change.h"
#include "kinds/transform/by_amount.h"
#include "kinds/transform/kicks.h"
#include "world/collision_shapes.h"
#include "world/put_at_once.h"
#include "world/sent_off.h"
#include "world/stored_properties.h"

#include <godot_cpp/classes/callback_tweener.hpp>
#include <godot_cpp/classes/method_tweener.hpp>
#include <godot_cpp/classes/property_tweener.hpp>
#include <godot_cpp/variant/utility_functions.hpp>

#include <algorithm>
#include <utility>

namespace {

// ---- Set Property ----
//
// Run every frame, it works out everything once: which property of the node is meant and what it holds, once for a node;
// whether the node takes the value, once for a node and a type.

struct Learnt {
	/// For which node each of them holds, by its id.
	uint64_t path_for = 0, kind_for = 0, took_on = 0;
	NodePath path;
	/// Of the value that the node holds, and of the one that it took.
	int kind = Variant::NIL, took_kind = -1;
	/// It doesn't take the value, and its maker knows.
	bool warned = false;

	static void each(auto &&field) {
		field(SC_NAME("path_for"), &Learnt::path_for);
		field(SC_NAME("path"), &Learnt::path);
		field(SC_NAME("kind_for"), &Learnt::kind_for);
		field(SC_NAME("kind"), &Learnt::kind);
		field(SC_NAME("took_on"), &Learnt::took_on);
		field(SC_NAME("took_kind"), &Learnt::took_kind);
		field(SC_NAME("warned"), &Learnt::warned);
	}
};

struct SetProperty final : SCRepeatingAction {
	using enum SCSetPropertyAction::Problem;

	void act(SCMachineBase *machine, Object *action, int index, double scale) override {
		Node *node = node_for_path(machine, SC_SETTING(action, node_path));
		const SCPeek<StringName> text = SC_SETTING(action, property);
		if (!node || text->is_empty()) {
			warn(machine, action, index, node ? NO_PROPERTY : NO_NODE, node);
			return;
		}
		const SCPropertyText &property = property_written(text);
		const uint64_t id = node->get_instance_id();
		Learnt &memory = machine->memory<Learnt>(index);
		const NodePath path_there = property.has_slashes ? path_on(node, id, *text, memory) : NodePath();
		const NodePath &path = property.has_slashes ? path_there : property.path;
		const bool is_place = property.is_place;

		const Variant wanted = setting_to_give(action, SC_NAME("value"));
		Variant value = wanted;
		if (value.get_type() == Variant::INT || value.get_type() == Variant::FLOAT) {
			const Variant::Type held = type_on(node, id, path, memory);
			if (held == Variant::COLOR) {
				warn(machine, action, index, NUMBER_FOR_COLOR, node);
				return;
			}
			value = spread_number(held, value);
		} else if (value.get_type() == Variant::ARRAY || value.get_type() == Variant::DICTIONARY) {
			value = with_elements_like(node->get_indexed(path), value);
		}
		const bool is_known = memory.warned || (memory.took_on == id && memory.took_kind == value.get_type());
		if (!is_known && !property.is_pose && !property.has_slashes && value.get_type() != Variant::OBJECT) {
			note_set_variable(node, property.name);
		}
		const auto set = [&] {
			if (property.is_whole && !property.has_slashes) {
				node->set(property.name, value);
			} else {
				node->set_indexed(path, value);
			}
		};
		const Variant before = property.moves_load ? node->get(property.name) : Variant();
		if (property.is_pose) {
			without_kicks(node, set);
		} else {
			set();
		}
		if (!ObjectDB::get_instance(id)) {
			return;
		}
		if (property.moves_load && node->get(property.name) != before) {
			wake_what_rests_on(shapes_of(node));
		}
		if (is_place) {
			arrive_at_once(node);
		} else if (property.is_pose && !is_known) {
			// Whatever is set again and again is seen to move.
			show_turned_at_once(node);
		}
		if (!is_known) {
			confirm(machine, action, index, node, path, value, wanted, memory);
		}
	}

private:
	/// The longest beginning that is a property of the node is the property; the rest reaches inside it.
	static NodePath path_on(Node *node, uint64_t id, const String &text, Learnt &memory) {
		if (std::exchange(memory.path_for, id) == id) {
			return memory.path;
		}
		PackedStringArray names;
		const TypedArray<Dictionary> list = node->get_property_list();
		for (int64_t i = 0; i < list.size(); i++) {
			names.push_back(Dictionary(list[i])["name"]);
		}
		String path = text;
		for (String start = text; !start.is_empty(); start = start.substr(0, std::max<int64_t>(start.rfind("/"), 0))) {
			if (names.has(start)) {
				path = start + text.substr(start.length()).replace("/", ":");
				break;
			}
		}
		memory.path = path;
		return path;
	}

	static Variant::Type type_on(Node *node, uint64_t id, const NodePath &path, Learnt &memory) {
		if (std::exchange(memory.kind_for, id) != id) {
			memory.kind = node->get_indexed(path).get_type();
		}
		return (Variant::Type)memory.kind;
	}

	void confirm(SCMachineBase *machine, Object *action, int index, Node *node, const NodePath &path, Variant value,
			const Variant &wanted, Learnt &memory) {
		const Variant::Type type = value.get_type();
		Variant now = node->get_indexed(path);
		if (took(now, value)) {
			memory.took_on = node->get_instance_id();
			memory.took_kind = type;
			return;
		}
		memory.warned = true;
		warn(machine, action, index, DID_NOT_TAKE, node, now, wanted);
	}

	/// Whether it takes only a kind of elements that the list wasn't made for.
	static bool has_other_elements(const Variant &now, const Variant &value) {
		switch (now.get_type()) {
			case Variant::ARRAY: return Array(now).is_typed() && !Array(now).is_same_typed(value);
			case Variant::DICTIONARY: return Dictionary(now).is_typed() && !Dictionary(now).is_same_typed(value);
			default: return false;
		}
	}

	/// The engine turns lists into each other, and puts zeros where an element is of another kind.
	static bool holds_each(const Variant &now, const Variant &list) {
		const Array held = UtilityFunctions::type_convert(now, Variant::ARRAY);
		const Array wanted = UtilityFunctions::type_convert(list, Variant::ARRAY);
		bool fits = held.size() == wanted.size();
		for (int64_t i = 0; fits && i < held.size(); i++) {
			fits = SCMachineAction::can_fit(held[i], wanted[i]);
		}
		return fits;
	}

	/// Whether the value read back can be the one that was written: equal, or of a type that the engine turns it into.
	static bool took(Variant &now, Variant &value) {
		const Variant::Type wanted_type = value.get_type();
		if (values_equal_in_place(now, value)) {
			return true;
		}
		const Variant::Type type = now.get_type();
		if (type == wanted_type && has_other_elements(now, value)) {
			return false;
		}
		if (type != wanted_type && SCMachineAction::is_list(now) && SCMachineAction::is_list(value)) {
			return holds_each(now, value);
		}
		const auto is_number = [](Variant::Type each) {
			return each == Variant::BOOL || each == Variant::INT || each == Variant::FLOAT;
		};
		const auto is_text = [](Variant::Type each) { return each == Variant::STRING || each == Variant::STRING_NAME; };
		return type == wanted_type || (is_number(type) && is_number(wanted_type)) ||
				(is_text(type) && (is_text(wanted_type) || now.stringify() == value.stringify())) ||
				(type == Variant::OBJECT && wanted_type == Variant::NIL);
	}

	static void warn(SCMachineBase *machine, Object *action, int index, int which, Node *node,
			const Variant &now = Variant(), const Variant &wanted = Variant()) {
		action->call(SC_NAME("_warn_set"), machine, index, which, node, now, wanted);
	}
};

// ---- Tween Property ----

struct TweenProperty final : SCNativeAction {
	using enum SCTweenPropertyAction::Problem;

	void enter(SCMachineBase *machine, Object *action, int index) override {
		Node *node = node_for_path(machine, SC_SETTING(action, node_path));
		const StringName text = SC_SETTING(action, property);
		const SCPropertyText &property = property_written(text);
		const NodePath &path = property.path;
		const Variant now = node ? without_kicks(node, [&] { return node->get_indexed(path); }) : Variant();
		const bool relative = SC_SETTING(action, relative);
		const Variant target = as_held(now, SC_SETTING(action, to), relative);
		const double duration = SC_SETTING(action, duration);
		const auto refuse = [&](int which) {
			action->call(SC_NAME("_warn_tween"), machine, index, which, node, now);
			machine->finish(index);
		};
		if (!node || is_null_or_freed(target)) {
			return refuse(node ? DOES_NOT_FIT : NO_NODE);
		}
		const Variant goal = relative ? goal_by_amount(machine, index, node, path, now,
												[&](const Variant &value) { return changed_by(value, target); })
									  : target;
		if (duration <= 0) {
			const uint64_t id = node->get_instance_id();
			without_kicks(node, [&] { node->set_indexed(path, goal); });
			if (ObjectDB::get_instance(id)) {
				note_way_to_go(machine->slot(index), node, goal, goal);
				if (property.is_place) {
					show_at_once(node);
				} else if (property.is_pose) {
					show_turned_at_once(node);
				}
			}
			machine->finish(index);
			return;
		}
		SCTimedChange change(machine, action, index, node);
		const bool eases = property.is_pose ? ease_without_kicks(change.tween, node, path, now, goal, duration)
											: ease(change.tween, node, text, goal, duration);
		if (!eases) {
			change.tween->kill();
			return refuse(CANNOT_EASE);
		}
		if (relative) {
			const auto note = [memory = machine->slot(index), goal](const Node *changed, const Variant &come_to) {
				note_way_to_go(memory, changed, come_to, goal);
			};
			change.tween->parallel()->tween_method(
					when_called(node, "Tween Property: note", note), now, goal, duration);
		}
		if (!SC_SETTING(action, wait_for_end)) {
			note_sent_off(node, path, goal, change.tween);
		}
		change.start();
	}

private:
	/// What lies deeper, such as in a material, is left to the tween.
	static bool ease(
			const Ref<Tween> &tween, Node *node, const StringName &text, const Variant &goal, double duration) {
		const SCPropertyText &property = property_written(text);
		const int64_t depth = property.path.get_subname_count() - 1;
		Variant whole = depth == 0 ? goal : node->get(property.name);
		const Variant::Type type = whole.get_type();
		const bool has_parts = type == Variant::COLOR || type == Variant::VECTOR2 || type == Variant::VECTOR3;
		if (property.has_slashes || depth > 1 || (depth == 1 && !has_parts)) {
			return tween->tween_property(node, property.path, goal, duration).is_valid();
		}
		if (depth == 1) {
			bool is_set = false;
			whole.set_named(property.path.get_subname(1), goal, is_set);
		}
		return go_for_good(node, text, whole, duration, tween);
	}

	static bool ease_without_kicks(const Ref<Tween> &tween, Node *node, const NodePath &path, const Variant &from,
			const Variant &to, double duration) {
		return tween->tween_method(set_without_kicks(node, path), from, to, duration).is_valid();
	}

	/// The value as the kind of value that the property holds now; nil when it can't be one.
	static Variant as_held(const Variant &now, const Variant &to, bool relative) {
		if (is_null_or_freed(now) || is_null_or_freed(to) || now.get_type() == to.get_type()) {
			return is_null_or_freed(now) ? Variant() : to;
		}
		switch (now.get_type()) {
			case Variant::VECTOR2: return is_vector(to) ? Variant(to_vector2(to)) : Variant();
			case Variant::VECTOR3: return is_vector(to) ? Variant(to_vector3(to)) : Variant();
			case Variant::FLOAT: return is_number_or_bool(to) ? Variant(as_number(to)) : Variant();
			case Variant::INT: return is_number_or_bool(to) ? Variant(nearest_whole(as_number(to))) : Variant();
			case Variant::COLOR: {
				if (to.get_type() != Variant::VECTOR3) {
					return Variant();
				}
				// A vector says nothing about the opacity, so that stays.
				const Vector3 parts = to;
				return Color(parts.x, parts.y, parts.z, relative ? 0 : Color(now).a);
			}
			default: return Variant();
		}
	}

	static Variant changed_by(const Variant &now, const Variant &change) {
		Variant::Operator step = Variant::OP_ADD;
		switch (now.get_type()) {
			case Variant::INT:
			case Variant::FLOAT:
			case Variant::VECTOR2:
			case Variant::VECTOR2I:
			case Variant::VECTOR3:
			case Variant::VECTOR3I:
			case Variant::VECTOR4:
			case Variant::COLOR: break;
			case Variant::TRANSFORM2D:
			case Variant::QUATERNION:
			case Variant::BASIS:
			case Variant::TRANSFORM3D: step = Variant::OP_MULTIPLY; break;
			default: return change;
		}
		Variant changed;
		bool is_valid = false;
		Variant::evaluate(step, now, change, changed, is_valid);
		return changed;
	}
};

} // namespace

SC_NATIVES(properties) {
	register_native_action<SetProperty>("set_property");
	register_native_action<TweenProperty>("tween_property");
}
