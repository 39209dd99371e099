// Something that can be called: a method of an object by name, or an object of code of its own.
#pragma once

#include <godot_cpp/variant/variant.hpp>

namespace godot {

// Describes something to call as a method name plus one 8-byte slot, which holds either an
// object's id or a pointer to custom code. The templates call, call_deferred and bind turn their
// C++ arguments into an array of Variants on the stack and pass it on with a count. Each has one
// private function without template parameters behind it, which does the work for any number and
// type of arguments.
class CallableCustom;

class Callable {
	StringName method;
	/// The object's id, or the custom callable when there is no method name.
	union {
		// A union takes just one initialiser; this zero and the empty method name are all that a
		// default-made callable holds.
		uint64_t object = 0;
		CallableCustom *custom;
	};
	friend struct engine::VariantAccess;

public:
	Callable() {}
	Callable(const Callable &p_from);
	Callable(Callable &&p_other) noexcept;
	Callable(Object *p_object, const StringName &p_method);
	explicit Callable(CallableCustom *p_custom);
	~Callable();
	Callable &operator=(const Callable &p_other);
	Callable &operator=(Callable &&p_other) noexcept;

	static Callable create(const Variant &p_variant, const StringName &p_method);

	Variant callv(const Array &p_arguments) const;
	bool is_null() const;
	bool is_custom() const;
	bool is_standard() const;
	bool is_valid() const;
	Object *get_object() const;
	int64_t get_object_id() const;
	StringName get_method() const;
	int64_t get_argument_count() const;
	int64_t get_bound_arguments_count() const;
	Array get_bound_arguments() const;
	int64_t get_unbound_arguments_count() const;
	int64_t hash() const;
	Callable bindv(const Array &p_arguments) const;
	Callable unbind(int64_t p_argcount) const;

	template <typename... Args>
	Variant call(const Args &...p_args) const {
		// One slot more than there are arguments, as C++ allows no array of length zero: call()
		// makes one empty Variant and passes a count of 0. The spare value isn't counted, so
		// call_with has to go by p_count.
		const Variant values[sizeof...(p_args) + 1] = {Variant(p_args)..., Variant()};
		return call_with(values, (int)sizeof...(p_args));
	}
	template <typename... Args>
	void call_deferred(const Args &...p_args) const {
		// These values end with this stack frame, before the deferred call is made, so call_later
		// has to copy what it needs.
		const Variant values[sizeof...(p_args) + 1] = {Variant(p_args)..., Variant()};
		call_later(values, (int)sizeof...(p_args));
	}
	template <typename... Args>
	Callable bind(const Args &...p_args) const {
		const Variant values[sizeof...(p_args) + 1] = {Variant(p_args)..., Variant()};
		return bound_to(values, (int)sizeof...(p_args));
	}

	bool operator==(const Callable &p_other) const;
	bool operator!=(const Callable &p_other) const { return !(*this == p_other); }

private:
	Variant call_with(const Variant *p_values, int p_count) const;
	void call_later(const Variant *p_values, int p_count) const;
	Callable bound_to(const Variant *p_values, int p_count) const;
};

} // namespace godot
