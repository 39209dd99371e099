// How the condition about an input is answered while a machine runs.
#include "kinds/action_shapes.h"
#include "kinds/conditions/input.h"
#include "sc_machine.h"
#include "world/input.h"

namespace {

bool check_input(SCMachineBase *machine, Object *condition) {
	using enum SCInputCondition::When;
	const StringName name = SC_SETTING(condition, input_action);
	switch ((int64_t)SC_SETTING(condition, when)) {
		case PRESSED: return input_is_held(name);
		case JUST_PRESSED: {
			const double remembered_for = SC_SETTING(condition, remembered_for);
			Script *script = remembered_for > 0 ? input_script() : nullptr;
			if (!script) {
				return take_press(machine, name);
			}
			const bool pressed_now = input_just_pressed(machine, name);
			const bool pressed_lately = script->call(SC_NAME("pressed_lately"), name, remembered_for) &&
					machine->has_press_left(name, (uint64_t)(int64_t)script->call(SC_NAME("pressed_in"), name));
			if ((!pressed_now && !pressed_lately) || machine->must_press_wait(name)) {
				return false;
			}
			script->call(SC_NAME("take_press"), name);
			if (pressed_now) {
				return take_press(machine, name);
			}
			machine->use_press(name);
			return true;
		}
		case JUST_RELEASED: return input_just_released(machine, name) && take_release(machine, name);
		default: return false;
	}
}

} // namespace

SC_NATIVES(input) { register_native_condition("SCInputCondition", &check_input); }
