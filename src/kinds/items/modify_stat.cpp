// Modify Stat; see the header.
#include "kinds/items/modify_stat.h"

#include "common/names.h"

void SCModifyStatAction::_bind_methods() {
	using K = SCModifyStatAction;
	const auto is_made = [](const K &k) { return k.change != REMOVE; };
	about<K>("Change a number the machine carries under a name, so it can be taken away again later. For example, an "
			 "item adds 2 to damage, a curse halves speed, or a timed boost ends. The number always holds what it "
			 "started as, plus every addition, times every multiplication, whatever order they came and went in. What "
			 "Set Variable and Ease Variable set is a new start, from which the changes go on. So don't keep a boosted "
			 "speed in a variable to put it back after a stun, which would count as its start. Multiply it by 0 while "
			 "the stun lasts, and Remove that.");
	setting<&K::variable_name>(
			"The float or int variable to change, such as damage, speed or fire_delay. For Remove, empty takes the "
			"changes made under Source off every stat.");
	setting<&K::change>(choices<K::Change>({{"ADD", "Add"}, {"MULTIPLY", "Multiply"}, {"REMOVE", "Remove"}}),
			"Add, multiply, or take a change away.");
	setting<&K::amount>("How much to add, or what to multiply by.").shown_if(is_made);
	setting<&K::source>(
			"The name the change is made under, such as the item or the boost. Taking it away uses the same name.");
	setting<&K::stack>(
			"Add to a change already made under the same name, so a second damage-up adds on. Off, the new change "
			"replaces the old.")
			.shown_if(is_made);
	setting<&K::for_seconds>(SC::seconds(),
			"Take the change away by itself after this many seconds, as a power-up that runs out does. Made again "
			"under the same Source before then, the time starts again. Zero keeps it until something takes it away.")
			.shown_if(is_made);
	ClassDB::bind_method(D_METHOD("_warn", "m", "index", "which"), &K::_warn);
	const StringName &own = get_class_static();
	ClassDB::bind_static_method(own, D_METHOD("run_out_later", "m", "stat", "named", "seconds"), &K::run_out_later);
	ClassDB::bind_static_method(own, D_METHOD("forget_time", "m", "stat", "named"), &K::forget_time);
	ClassDB::bind_static_method(own, D_METHOD("running_out", "m"), &K::running_out);
	ClassDB::bind_static_method(own, D_METHOD("forget_timers", "m"), &K::forget_timers);
}

String SCModifyStatAction::_summary() const {
	const String stat = variable_name.is_empty() ? not_picked() : String(variable_name);
	if (change == REMOVE) {
		return vformat("Take away %s from %s", source.is_empty() ? String("the unnamed change") : source, stat);
	}
	const String under = source.is_empty() ? String() : vformat(" (%s)", source);
	const String time = for_seconds > 0 ? vformat(" for %s s", number(for_seconds)) : String();
	if (change == MULTIPLY) {
		return vformat(String::utf8("%s × %s%s%s"), stat, number(amount), under, time);
	}
	return vformat("%s %s %s%s%s", stat, amount >= 0 ? "+" : "-", number(std::abs(amount)), under, time);
}

void SCModifyStatAction::_warn(SCMachineBase *m, int index, int which) {
	ERR_FAIL_NULL(m);
	if (which == NO_STAT) {
		complain(m, index,
				" has no stat picked, so nothing was changed. Pick the number variable to change beside Variable "
				"Name.");
	} else if (which == NO_SOURCE) {
		complain(m, index,
				" has no Source, and changes made without one share a single slot, so another change with no Source "
				"replaces this one. Name it after the item or the boost making it.");
	}
}
