// What a tween calls in each of its steps, with the value that it has come to.
#pragma once

#include "common/callable.h"

using namespace godot;

class SCTweenStep : public SCCallable {
	void run(Object *owner, const Variant **arguments, int argument_count) const final { step(owner, *arguments[0]); }

protected:
	using SCCallable::SCCallable;

	virtual void step(Object *owner, const Variant &value) const = 0;

public:
	int get_argument_count(bool &r_is_valid) const final {
		r_is_valid = true;
		return 1;
	}
	void call(const Variant **p_arguments, int p_argcount, Variant &r_return_value,
			GDExtensionCallError &r_call_error) const final {
		if (p_argcount < 1) {
			r_call_error.error = GDEXTENSION_CALL_ERROR_TOO_FEW_ARGUMENTS;
			r_call_error.expected = 1;
			return;
		}
		SCCallable::call(p_arguments, p_argcount, r_return_value, r_call_error);
	}
};
