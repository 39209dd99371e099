// What a signal, a tween or a timer calls back: a function that is written where it is asked for.
//
//     timer->connect(SC_NAME("timeout"), when_called(door, "Door: shut", [](Door *door) { door->shut(); }));
//     tween->tween_method(
//             when_called(lamp, "Lamp: dim", [](Lamp *lamp, const Variant &light) { ... }), 1, 0, seconds);
//
// It can outlive everything it is about, so it holds instance ids and looks them up when it is called. It is equal only to
// itself, and it does nothing once its owner is gone.
#pragma once

#include <godot_cpp/classes/node.hpp>
#include <godot_cpp/core/object_id.hpp>
#include <godot_cpp/variant/callable_custom.hpp>

#include <type_traits>
#include <utility>

using namespace godot;

/// The base of the module's own callables, for those that compare, answer or count arguments in their own way.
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

/// What a callable was called with. A place that nobody handed over is nil.
struct SCCalledWith {
	const Variant **arguments;
	int count;

	Variant operator[](int place) const { return place < count ? *arguments[place] : Variant(); }
};

/// Does the work for whom it concerns. By what it takes, it gets nothing more, the first argument, or all of them.
template <typename Work, typename... Concerned>
void hand_on(Work &work, const SCCalledWith &called_with, Concerned *...concerned) {
	if constexpr (std::is_invocable_v<Work &, Concerned *..., SCCalledWith>) {
		work(concerned..., called_with);
	} else if constexpr (std::is_invocable_v<Work &, Concerned *..., Variant>) {
		work(concerned..., called_with[0]);
	} else {
		work(concerned...);
	}
}

template <typename Owner, typename Work>
class SCWhenCalled final : public SCCallable {
	static constexpr bool NEEDS_ARGUMENT =
			std::is_invocable_v<Work &, Owner *, Variant> && !std::is_invocable_v<Work &, Owner *, SCCalledWith>;
	const Work work;

	void run(Object *owner, const Variant **arguments, int argument_count) const override {
		// The work may let go of this callable.
		Work copy = work;
		hand_on(copy, {arguments, argument_count}, static_cast<Owner *>(owner));
	}

public:
	SCWhenCalled(const Owner *p_owner, const char *p_text, Work p_work) :
			SCCallable(p_owner, p_text), work(std::move(p_work)) {}

	int get_argument_count(bool &r_is_valid) const override {
		r_is_valid = NEEDS_ARGUMENT;
		return NEEDS_ARGUMENT;
	}
	void call(const Variant **p_arguments, int p_argcount, Variant &r_return_value,
			GDExtensionCallError &r_call_error) const override {
		if (p_argcount < NEEDS_ARGUMENT) {
			r_call_error = {GDEXTENSION_CALL_ERROR_TOO_FEW_ARGUMENTS, 0, NEEDS_ARGUMENT};
		} else {
			SCCallable::call(p_arguments, p_argcount, r_return_value, r_call_error);
		}
	}
};

/// Does the work whenever it is called, as long as its owner lives. text: how it names itself in the debugger.
template <typename Owner, typename Work>
Callable when_called(const Owner *owner, const char *text, Work work) {
	using Called = SCWhenCalled<Owner, Work>;
	return Callable(memnew(Called(owner, text, std::move(work))));
}

/// Calls back after so many seconds of game time, also when the state and the machine are gone by then: to do what was to
/// wait. A pause holds the time, unless it runs through. Never, for a node outside of the tree.
void call_after(const Node *p_machine, double p_seconds, const Callable &p_work, bool p_runs_through_pause = false);
