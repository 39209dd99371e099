// The base of the module's own callables: what a signal, a tween or a timer calls back.
//
// Such a callable can outlive everything it is about, so it holds instance ids and looks them up when it is called.
// It is equal only to itself, and it takes any number of arguments.
#pragma once

#include <godot_cpp/classes/node.hpp>
#include <godot_cpp/core/object_id.hpp>
#include <godot_cpp/variant/callable_custom.hpp>

using namespace godot;

class SCCallable : public CallableCustom {
	uint64_t owner;
	const char *text;

protected:
	/// p_owner: the object that the callable belongs to; p_text: how it names itself in the debugger.
	SCCallable(const Object *p_owner, const char *p_text);

	/// What it does. Called only while its owner is alive.
	virtual void run(Object *owner, const Variant **arguments, int argument_count) const {}
	/// For a callable that is asked something: override this one instead.
	virtual Variant answer(Object *owner, const Variant **arguments, int argument_count) const {
		run(owner, arguments, argument_count);
		return Variant();
	}

public:
	uint32_t hash() const override;
	String get_as_text() const override;
	CompareEqualFunc get_compare_equal_func() const override;
	CompareLessFunc get_compare_less_func() const override;
	bool is_valid() const override;
	ObjectID get_object() const override;
	void call(const Variant **p_arguments, int p_argcount, Variant &r_return_value,
			GDExtensionCallError &r_call_error) const override;
};

/// Calls back after so many seconds of game time, also when the state and the machine are gone by then: to do what was to
/// wait. A pause holds the time, unless it runs through. Never, for a node outside of the tree.
void call_after(const Node *p_machine, double p_seconds, const Callable &p_work, bool p_runs_through_pause = false);
