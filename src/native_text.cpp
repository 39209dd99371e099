// The wording helpers as scripts and compiled code reach them by name, each with its arguments in an Array.
#include "common/nodes.h"
#include "common/values.h"
#include "common/words.h"
#include "sc_machine_base.h"
#include "sc_native_actions.h"

static Variant fill_in_helper(const Array &p_arguments) {
	ERR_FAIL_COND_V(p_arguments.size() != 4, String());
	return fill_in(p_arguments[0], Object::cast_to<SCMachineBase>(live_object(p_arguments[1])),
			live_node(p_arguments[2]), p_arguments[3]);
}

static Variant shown_as_helper(const Array &p_arguments) {
	ERR_FAIL_COND_V(p_arguments.size() != 2, String());
	return shown_as(p_arguments[0], p_arguments[1]);
}

static Variant text_of_helper(const Array &p_arguments) {
	ERR_FAIL_COND_V(p_arguments.size() != 1, String());
	return text_of(p_arguments[0]);
}

static Variant said_helper(const Array &p_arguments) {
	ERR_FAIL_COND_V(p_arguments.size() != 1, String());
	return said(p_arguments[0]);
}

static Variant number_helper(const Array &p_arguments) {
	ERR_FAIL_COND_V(p_arguments.size() != 1, String());
	return format_number(p_arguments[0]);
}

SC_NATIVES(text) {
	register_native_helper("fill_in", &fill_in_helper);
	register_native_helper("shown_as", &shown_as_helper);
	register_native_helper("text_of", &text_of_helper);
	register_native_helper("said", &said_helper);
	register_native_helper("number", &number_helper);
}
