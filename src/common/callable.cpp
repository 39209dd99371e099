// The base of the module's own callables; see the header.
#include "common/callable.h"

#include "common/names.h"

#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/classes/scene_tree_timer.hpp>
#include <godot_cpp/core/object.hpp>

SCCallable::SCCallable(const Object *p_owner, const char *p_text) :
		owner(p_owner ? p_owner->get_instance_id() : 0), text(p_text) {}

uint32_t SCCallable::hash() const {
	const uint64_t address = (uint64_t)this;
	return (uint32_t)(address >> 4) ^ (uint32_t)(address >> 32);
}

String SCCallable::get_as_text() const { return text; }

CallableCustom::CompareEqualFunc SCCallable::get_compare_equal_func() const {
	return [](const CallableCustom *p_a, const CallableCustom *p_b) { return p_a == p_b; };
}

CallableCustom::CompareLessFunc SCCallable::get_compare_less_func() const {
	return [](const CallableCustom *p_a, const CallableCustom *p_b) { return p_a < p_b; };
}

bool SCCallable::is_valid() const { return ObjectDB::get_instance(owner) != nullptr; }

ObjectID SCCallable::get_object() const { return ObjectID(owner); }

void SCCallable::call(const Variant **p_arguments, int p_argcount, Variant &r_return_value,
		GDExtensionCallError &r_call_error) const {
	r_call_error.error = GDEXTENSION_CALL_OK;
	if (Object *alive = ObjectDB::get_instance(owner)) {
		r_return_value = answer(alive, p_arguments, p_argcount);
	}
}

void call_after(const Node *p_machine, double p_seconds, const Callable &p_work, bool p_runs_through_pause) {
	if (p_machine->is_inside_tree()) {
		p_machine->get_tree()->create_timer(p_seconds, p_runs_through_pause)->connect(SC_NAME("timeout"), p_work);
	}
}
