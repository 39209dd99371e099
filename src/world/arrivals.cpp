// Knows players who have only just arrived; see the header.
#include "world/arrivals.h"

#include "common/helper_of.h"
#include "common/names.h"
#include "common/nodes.h"
#include "common/thresholds.h"
#include "sc_native_actions.h"

SCHowArrived arrival_of(const Variant &p_who) {
	const StringName &mark = SC_NAME("_tallowmere_arriving");
	const Node *node = live_node(p_who);
	while (node && !node->has_meta(mark)) {
		node = node->get_parent();
	}
	if (!node) {
		return SCHowArrived::NONE;
	}
	return (SCHowArrived)(int)node->get_meta(mark);
}

bool is_touch_of_arrival(const Node *p_machine, const Variant &p_data) {
	return live_node(p_data) &&
			(arrival_of(p_data) != SCHowArrived::NONE || arrival_of(p_machine) != SCHowArrived::NONE);
}

static double first_moments() { return FIRST_MOMENTS; }
static int64_t steps_to_tell() { return STEPS_TO_TELL; }

SC_NATIVES(arrivals) {
	register_native_helper("first_moments", &helper_of<&first_moments>);
	register_native_helper("steps_to_tell", &helper_of<&steps_to_tell>);
}
