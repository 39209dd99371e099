// What an action remembers between its calls, as a struct of its own:
//
//     struct Arrival {
//         bool there = false;
//         static void each(auto &&field) { field(SC_NAME("there"), &Arrival::there); }
//     };
//     const bool was_there = std::exchange(machine->memory<Arrival>(index).there, is_there);
//
// It begins anew whenever the state is entered, and nothing is allocated for that after the first time. Scripts find the
// same in the Dictionary of `slot`, under the names that `each` tells. What they write there counts from the action's next
// call on. A std::optional without a value is missing there.
#pragma once

#include "common/names.h"

#include <godot_cpp/variant/dictionary.hpp>
#include <godot_cpp/variant/variant.hpp>

#include <memory>
#include <optional>
#include <type_traits>

using namespace godot;

class SCOwnMemory {
public:
	virtual ~SCOwnMemory() = default;
	virtual void begin_anew() = 0;
	/// Lets both hold the same: what somebody else has written into the Dictionary, and else what the action has changed.
	virtual void agree_with(Dictionary p_shown) = 0;
	/// Whether it stays as it is when its state is entered again from itself: for a struct with an OUTLASTS_RESTART.
	virtual bool outlasts_restart() const = 0;
	/// Whether the action finds it again when its scene comes back: for a struct with an OUTLASTS_SCENE.
	virtual bool outlasts_scene() const = 0;
};

/// Makes a memory of one type, and stands for that type.
using SCMakeMemory = std::unique_ptr<SCOwnMemory> (*)();

template <typename T>
class SCOwnMemoryOf final : public SCOwnMemory {
	/// As the Dictionary held it when the two last agreed.
	T agreed;
	bool was_shown = false;

	template <typename V>
	static void read(const Variant &p_from, V &r_value) {
		r_value = (V)p_from;
	}
	template <typename V>
	static void read(const Variant &p_from, std::optional<V> &r_value) {
		r_value = (V)p_from;
	}
	template <typename V>
	static Variant shown(const V &p_value) {
		return p_value;
	}
	template <typename V>
	static Variant shown(const std::optional<V> &p_value) {
		return p_value ? Variant(*p_value) : Variant();
	}

public:
	T now;

	static std::unique_ptr<SCOwnMemory> make() { return std::make_unique<SCOwnMemoryOf>(); }

	void begin_anew() override {
		now = agreed = T();
		was_shown = false;
	}

	void agree_with(Dictionary p_shown) override {
		T::each([&](const StringName &p_name, auto p_field) {
			const Variant held = p_shown.get(p_name, Variant());
			const bool is_there = held.get_type() != Variant::NIL;
			T written = T();
			if (is_there) {
				read(held, written.*p_field);
			}
			if ((is_there || was_shown) && !(written.*p_field == agreed.*p_field)) {
				now.*p_field = written.*p_field;
			}
			agreed.*p_field = now.*p_field;
			if (const Variant told = shown(now.*p_field); told.get_type() != Variant::NIL) {
				p_shown[p_name] = told;
			} else {
				p_shown.erase(p_name);
			}
		});
		was_shown = true;
	}

	bool outlasts_restart() const override {
		return requires { T::OUTLASTS_RESTART; };
	}
	bool outlasts_scene() const override {
		return requires { T::OUTLASTS_SCENE; };
	}
};
