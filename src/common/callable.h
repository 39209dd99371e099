// The base of the module's own callables: what a signal, a tween or a timer calls back.
//
// Such a callable can outlive everything it is about, so it holds instance ids and looks them up when it is called.
// It is equal only to itself, and it takes any number of arguments.
#pragma once

#include <godot_cpp/classes/node.hpp>
#include <godot_cpp/core/object_id.hpp>
#include <godot_cpp/variant/callable_custom.hpp>

class SCCallable : public godot::CallableCustom {
	uint64_t owner;
	const char *text;

protected:
	/// p_owner: the object that the callable belongs to; p_text: how it names itself in the debugger.
	SCCallable(const godot::Object *p_owner, const char *p_text);

	/// What it does. Called only while its owner is alive.
	virtual void run(godot::Object *owner, const godot::Variant **arguments, int argument_count) const {}
	/// For a callable that is asked something: override this one instead.
	virtual godot::Variant answer(godot::Object *owner, const godot::Variant **arguments, int argument_count) const {
		run(owner, arguments, argument_count);
		return godot::Variant();
	}

public:
	uint32_t hash() const override;
	godot::String get_as_text() const override;
	CompareEqualFunc get_compare_equal_func() const override;
	CompareLessFunc get_compare_less_func() const override;
	bool is_valid() const override;
	godot::ObjectID get_object() const override;
	void call(const godot::Variant **p_arguments, int p_argcount, godot::Variant &r_return_value,
			GDExtensionCallError &r_call_error) const override;
};

/// Calls back after so many seconds of game time, also when the state and the machine are gone by then: to do what was to
/// wait. A pause holds the time, unless it runs through. Never, for a node outside of the tree.
void call_after(const godot::Node *p_machine, double p_seconds, const godot::Callable &p_work,
		bool p_runs_through_pause = false);
