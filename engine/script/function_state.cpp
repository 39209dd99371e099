// Waiting functions, and lambdas: code with values that it took along.
#include "script/function_state.hpp"

#include "core/engine_class.hpp"

#include <godot_cpp/core/class_db.hpp>

#include <utility>

namespace engine::script {

namespace {

// Lets a script function stop at an await and go on later, and makes callables of lambdas. await()
// finds a signal to wait for, moves the call's values into a state object at its first wait, and
// connects a one-shot callable that holds this state. When the signal comes, go_on() stores the
// result in the frame and runs it until the function ends, which emits `completed`, or waits again
// in the same state. Meanwhile the state is listed with its instance, so that the instance can
// empty it when it goes.
const ClassEntry entry("GDScriptFunctionState", &GDScriptFunctionState::get_parent_class_static,
		[] { ClassDB::register_internal_class<GDScriptFunctionState>(); });

const StringName &completed_name() {
	static const StringName name("completed");
	return name;
}

/// Connected to the signal that a function waits for.
class GoOn : public CallableCustom {
	// The connected callable owns the state, which keeps a waiting call alive even if nobody kept
	// what the call returned.
	Ref<GDScriptFunctionState> state;

	static bool same(const CallableCustom *p_a, const CallableCustom *p_b) { return p_a == p_b; }
	static bool before(const CallableCustom *p_a, const CallableCustom *p_b) { return p_a < p_b; }

public:
	explicit GoOn(GDScriptFunctionState *p_state) : state(p_state) {}

	uint32_t hash() const override { return (uint32_t)state->get_instance_id(); }
	String get_as_text() const override { return "await"; }
	CompareEqualFunc get_compare_equal_func() const override { return same; }
	CompareLessFunc get_compare_less_func() const override { return before; }
	bool is_valid() const override { return true; }
	ObjectID get_object() const override { return ObjectID(state->get_instance_id()); }
	void call(const Variant **p_args, int p_count, Variant &r_result, GDExtensionCallError &r_error) const override {
		r_error.error = GDEXTENSION_CALL_OK;
		Variant value;
		// No argument gives nil, one gives the value itself, and several give an array: a signal
		// emitted with 1 and 2 makes the await yield [1, 2].
		if (p_count == 1) {
			value = *p_args[0];
		} else if (p_count > 1) {
			Array values;
			for (int i = 0; i < p_count; i++) {
				values.push_back(*p_args[i]);
			}
			value = values;
		}
		// A reference on the stack, so the state outlives go_on() even if the connection, and this
		// callable with it, is gone by then.
		const Ref<GDScriptFunctionState> held = state;
		held->go_on(value);
	}
};

class Lambda : public CallableCustom {
	const Function &function;
	/// Keeps the code when there is no instance that does.
	std::shared_ptr<ClassCode> code;
	std::shared_ptr<InstanceData> data;
	Variant self;
	std::vector<Variant> captured;

	static bool same(const CallableCustom *p_a, const CallableCustom *p_b) { return p_a == p_b; }
	static bool before(const CallableCustom *p_a, const CallableCustom *p_b) { return p_a < p_b; }

public:
	Lambda(const Function &p_function, const Frame &p_frame, std::vector<Variant> &&p_captured) :
			function(p_function), code(p_frame.data ? p_frame.data->code : p_frame.code),
			captured(std::move(p_captured)) {
		// Only a lambda that uses self holds on to the instance. Any other stays valid after the
		// object has gone.
		if (function.uses_self) {
			data = p_frame.data;
			self = p_frame.slots[SELF_SLOT];
		}
	}

	uint32_t hash() const override { return (uint32_t)(reinterpret_cast<uintptr_t>(this) >> 4); }
	String get_as_text() const override { return String(function.name) + "(lambda)"; }
	CompareEqualFunc get_compare_equal_func() const override { return same; }
	CompareLessFunc get_compare_less_func() const override { return before; }
	bool is_valid() const override { return !function.uses_self || self.get_validated_object(); }
	ObjectID get_object() const override {
		const Object *object = self.get_validated_object();
		return ObjectID(function.uses_self ? (object ? object->get_instance_id() : 0) : code->script_id);
	}
	int get_argument_count(bool &r_is_valid) const override {
		r_is_valid = true;
		return (int)function.parameters.size();
	}
	void call(const Variant **p_args, int p_count, Variant &r_result, GDExtensionCallError &r_error) const override {
		Callee on;
		if (function.uses_self) {
			// Looked up at each call, because the object may have been freed since the lambda was
			// made.
			on = {self.get_validated_object(), data};
			if (!on.object) {
				r_error.error = GDEXTENSION_CALL_ERROR_INSTANCE_IS_NULL;
				return;
			}
		}
		r_result = call_function(function, on, p_args, p_count, r_error, &captured);
	}
};

} // namespace

Callable lambda_callable(const Function &p_function, const Frame &p_frame, std::vector<Variant> &&p_captured) {
	return Callable(memnew(Lambda(p_function, p_frame, std::move(p_captured))));
}

void GDScriptFunctionState::_bind_methods() {
	ClassDB::bind_method(D_METHOD("is_valid"), &GDScriptFunctionState::is_valid);
	ADD_SIGNAL(MethodInfo("completed", PropertyInfo(Variant::NIL, "result")));
}

/// Moves the values of a call here. The object itself isn't kept alive by a function that waits.
void GDScriptFunctionState::keep(Frame &p_frame) {
	// Captures lie right behind the slots in one block, as Frame::place() expects: with 5 slots
	// and 2 captures, 7 values move and the captures start at index 5.
	const int count = p_frame.function->slots + p_frame.function->captures;
	slots.resize(count);
	for (int i = 0; i < count; i++) {
		slots[i] = std::move(p_frame.slots[i]);
	}
	// The copy still points at the old values, so place() has to follow. Setting `state` makes a
	// later await find this object and not make another.
	frame = p_frame;
	frame.state = this;
	frame.place(slots.data());
}

GDScriptFunctionState::~GDScriptFunctionState() { end_to_wait(); }

void GDScriptFunctionState::begin_to_wait() {
	// A call without instance data has no list to be in; its `place` stays NOWHERE.
	if (frame.data) {
		place = frame.data->waiting.size();
		frame.data->waiting.push_back(this);
	}
}

void GDScriptFunctionState::end_to_wait() {
	if (place != NOWHERE) {
		std::vector<GDScriptFunctionState *> &waiting = frame.data->waiting;
		// Fills the gap with the last entry, so removal needs no search. In [A, B, C], taking out
		// A moves C to index 0 and corrects its `place`. If this is the last entry itself, the
		// same lines write to it, so NOWHERE has to be set after them.
		waiting[place] = waiting.back();
		waiting[place]->place = place;
		waiting.pop_back();
		place = NOWHERE;
	}
}

void GDScriptFunctionState::let_go_of_values(InstanceData &r_instance) {
	// Starts again from the list each time, since freeing values can destroy other states and so
	// take them off the list.
	while (!r_instance.waiting.empty()) {
		// What goes with its values may be the last that held it.
		const Ref<GDScriptFunctionState> state(r_instance.waiting.back());
		state->end_to_wait();
		// Moves the values out before they are destroyed, so code that runs meanwhile already
		// finds `slots` empty. go_on() takes empty slots to mean that the instance is gone.
		const std::vector<Variant> values = std::exchange(state->slots, {});
	}
}

void GDScriptFunctionState::go_on(const Variant &p_result) {
	if (finished) {
		return;
	}
	end_to_wait();
	const Function &function = *frame.function;
	// Found by id, since the slot for self was cleared for the wait. An id of 0 means that the
	// call had no self, and it goes on without one.
	Object *self = ObjectDB::get_instance(self_id);
	if (slots.empty() || (self_id && !self)) {
		finished = true;
		report_script_error(
				"Resumed function '" + String(function.name) + "()' after await, but class instance is gone.",
				function.name, function.owner->path, function.lines[frame.next - 1]);
		slots.clear();
		return;
	}
	if (self) {
		slots[SELF_SLOT] = Variant(self);
	}
	frame.at(result_address) = p_result;
	const Variant outcome = run(frame);
	// run() gives back this very state when the function has reached another await, so nothing is
	// finished yet.
	if (outcome.get_validated_object() == this) {
		return; // It waits again.
	}
	// Set along with the result before `completed` goes out, so a handler that awaits this state
	// gets the result at once.
	finished = true;
	result = outcome;
	slots.clear();
	emit_signal(completed_name(), outcome);
}

bool await(Frame &p_frame, const Instruction &p_step, Variant &r_state, String &r_error) {
	const Variant value = p_frame.at(p_step.b);
	Signal signal;
	if (value.get_type() == Variant::SIGNAL) {
		signal = value;
		if (!signal.get_object()) {
			r_error = "Trying to await on a signal of a freed object.";
			return false;
		}
	} else if (GDScriptFunctionState *called = Object::cast_to<GDScriptFunctionState>(value.get_validated_object())) {
		// A finished state won't emit again, so connecting to it would wait for ever; its stored
		// result is used.
		if (called->finished) {
			p_frame.at(p_step.a) = called->result;
			return true;
		}
		signal = Signal(called, completed_name());
	} else {
		p_frame.at(p_step.a) = value;
		return true;
	}

	// Set if this call has waited before. Using the same state keeps those who wait for its
	// `completed` connected to the right object.
	Ref<GDScriptFunctionState> state(p_frame.state);
	if (state.is_null()) {
		state.instantiate();
		state->keep(p_frame);
	}
	state->frame.next = p_frame.next;
	state->result_address = p_step.a;
	const Object *self = state->slots[SELF_SLOT].get_validated_object();
	state->self_id = self ? self->get_instance_id() : 0;
	// Only the id stays during the wait, or the state would keep a reference-counted object alive;
	// go_on() puts self back.
	state->slots[SELF_SLOT].clear();
	const int64_t failed = signal.connect(Callable(memnew(GoOn(state.ptr()))), Object::CONNECT_ONE_SHOT);
	if (failed) {
		state->finished = true;
		r_error = "Error connecting to signal: " + String(signal.get_name()) + " during await.";
		return false;
	}
	// Comes after the connection has worked, so a failed await never gets on the list.
	state->begin_to_wait();
	r_state = state;
	return true;
}

} // namespace engine::script
