// One signal of one object, as a value.
#pragma once

#include <godot_cpp/variant/variant.hpp>

namespace godot {

// Names a signal by its object's id and its own name, and two values are equal when both match.
// emit packs its arguments into an array of Variants and leaves the rest to emit_with.
class Signal {
	StringName name;
	// An id, so that holding a Signal neither keeps the object alive nor leaves a dangling
	// pointer.
	uint64_t object = 0;
	friend struct engine::VariantAccess;

public:
	Signal() {}
	Signal(Object *p_object, const StringName &p_signal);

	bool is_null() const;
	Object *get_object() const;
	int64_t get_object_id() const;
	StringName get_name() const;
	int64_t connect(const Callable &p_callable, int64_t p_flags = 0);
	void disconnect(const Callable &p_callable);
	bool is_connected(const Callable &p_callable) const;
	Array get_connections() const;
	bool has_connections() const;

	template <typename... Args>
	void emit(const Args &...p_args) const {
		// The spare Variant avoids an array of length zero: emit(5, 6) makes three entries and
		// passes a count of 2.
		const Variant values[sizeof...(p_args) + 1] = {Variant(p_args)..., Variant()};
		emit_with(values, (int)sizeof...(p_args));
	}

	bool operator==(const Signal &p_other) const { return object == p_other.object && name == p_other.name; }
	bool operator!=(const Signal &p_other) const { return !(*this == p_other); }

private:
	void emit_with(const Variant *p_values, int p_count) const;
};

} // namespace godot
