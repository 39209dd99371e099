// The evaluator: one loop over instructions for each call. What seldom happens or needs much stack stands in functions
// of its own, so that deep recursion stays cheap.
#include "script/run.hpp"

#include "core/output.hpp"
#include "script/function_state.hpp"
#include "script/instance.hpp"

#include <alloca.h>
#include <pthread.h>

namespace engine::script {

namespace {

// Runs script functions. call_function checks the argument count, lays out the slots of a Frame on
// the native stack, fills them and chooses the first instruction; run then steps on until a
// return, an await or an error. Most steps with a way to fail hand their text back to run, which
// reports it and ends the function with null. A script call inside a script recurses natively
// through call_function, so the thread's `calls` record counts the depth, links the running frames
// and tells the callers to stop after a stack overflow.
constexpr int MAX_DEPTH = 1024;
/// What native code below a script call may still need.
constexpr size_t STACK_RESERVE = 256 * 1024;

/// The engine's library is there from the process's start, so its thread storage needs no look-up.
struct Calls {
	// Changed by Depth alone, so it counts the call_function calls of this thread that got past
	// the argument count check.
	int depth = 0;
	// Head of a chain of Running objects that live on the native stack. They go away in the
	// reverse order of their making, so the chain needs no memory of its own.
	const struct Running *innermost = nullptr;
	/// Set from a stack overflow until the outermost script call has ended, so that no caller begins the recursion anew.
	bool unwinding = false;
};
// The initial-exec model makes each access a fixed offset from the thread pointer, and constinit
// rules out a start-up check on first use. Both matter because run reads this after every step.
__attribute__((tls_model("initial-exec"))) thread_local constinit Calls calls;

/// Lets an error say where scripts are.
struct Running {
	// A reference, not a copy: `next` moves on while the function runs, and running_functions
	// reads it to find the current line.
	const Frame &frame;
	// This initialiser runs before the constructor's body puts `this` into calls.innermost, so it
	// still sees the frame below.
	const Running *const caller = calls.innermost;

	explicit Running(const Frame &p_frame) : frame(p_frame) { calls.innermost = this; }
	~Running() { calls.innermost = caller; }
};

// Two limits: a count of nested calls, and the native stack that is really left, which can run out
// sooner on a thread with a small stack. The caller has already built its Depth, so 1023 nested
// calls run and the 1024th is refused.
bool stack_is_full() {
	// Worked out once for each thread, as asking pthread for the stack's bounds is slow. If the
	// question fails this stays null, and then only the depth limit counts.
	thread_local const char *const lowest = [] {
		pthread_attr_t attributes;
		void *start = nullptr;
		size_t size = 0;
		if (pthread_getattr_np(pthread_self(), &attributes) == 0) {
			pthread_attr_getstack(&attributes, &start, &size);
			pthread_attr_destroy(&attributes);
		}
		return static_cast<const char *>(start);
	}();
	const char *const now = static_cast<const char *>(__builtin_frame_address(0));
	// The stack grows downwards, so the end is near when the present address comes close to the
	// lowest one. With the lowest at 0x100000, calls are refused below 0x140000.
	return calls.depth >= MAX_DEPTH || (lowest && now < lowest + STACK_RESERVE);
}

// Must be built before stack_is_full is asked, so that a refused call also counts down again. When
// the outermost call ends the count reaches 0 and the unwinding flag is lifted, which lets the
// next script call start afresh.
struct Depth {
	Depth() { calls.depth++; }
	~Depth() {
		if (--calls.depth == 0) {
			calls.unwinding = false;
		}
	}
};

/// The arguments of one call as the engine's calls take them.
struct Arguments {
	// Up to eight arguments need no heap memory. `list` may point at this very array, so an
	// Arguments has to stay where it was built and not be copied or moved.
	const Variant *few[8];
	std::vector<const Variant *> many;
	const Variant **list = few;
	int count;

	Arguments(Frame &p_frame, const Instruction &p_step) : count(p_step.n) {
		if (count > 8) {
			many.resize(count);
			list = many.data();
		}
		// An instruction has room for a few numbers only, so its argument places stand in the
		// function's common operand list: `d` is the start and `n` the count. With d = 10 and n =
		// 3 the places are operands 10, 11 and 12.
		const int *operands = p_frame.function->operands.data() + p_step.d;
		for (int i = 0; i < count; i++) {
			list[i] = &p_frame.at(operands[i]);
		}
	}
};

// Reads the payload without looking at the type, so the caller must know that the value is an INT.
int64_t integer(const Variant &p_value) { return VariantAccess::data(p_value).integer; }

// Called only after evaluate has refused the operands. A whole-number zero on the right of a
// division or modulo gets a text of its own; everything else is explained by the two types.
__attribute__((noinline)) String operator_error(Variant::Operator p_op, const Variant &p_a, const Variant &p_b) {
	const bool divides = p_op == Variant::OP_DIVIDE || p_op == Variant::OP_MODULE;
	if (divides && p_b.get_type() == Variant::INT && integer(p_b) == 0) {
		return p_op == Variant::OP_DIVIDE ? "Division by zero error in operator '/'."
										  : "Modulo by zero error in operator '%'.";
	}
	return "Invalid operands '" + shown_type(p_a) + "' and '" + shown_type(p_b) + "' in operator '" +
			operator_name(p_op) + "'.";
}

__attribute__((noinline)) bool operate_slowly(
		Variant::Operator p_op, const Variant &p_a, const Variant &p_b, Variant &r_result, String &r_error) {
	// The result is built apart because the target may be the same place as an operand, as in a =
	// a + b, and because a failed operator must leave the target as it was.
	Variant result;
	bool valid = false;
	Variant::evaluate(p_op, p_a, p_b, result, valid);
	if (!valid) {
		// A format text that doesn't fit its values says so itself.
		const bool told = p_op == Variant::OP_MODULE && result.get_type() == Variant::STRING;
		r_error = told ? result.stringify() + " in operator '%'." : operator_error(p_op, p_a, p_b);
		return false;
	}
	r_result = std::move(result);
	return true;
}

// The last case stands for "greater or equal", so only the six comparison operators may be passed;
// reckon sorts out the others first.
template <typename T>
bool compare(Variant::Operator p_op, T p_a, T p_b) {
	switch (p_op) {
		case Variant::OP_EQUAL: return p_a == p_b;
		case Variant::OP_NOT_EQUAL: return p_a != p_b;
		case Variant::OP_LESS: return p_a < p_b;
		case Variant::OP_LESS_EQUAL: return p_a <= p_b;
		case Variant::OP_GREATER: return p_a > p_b;
		default: return p_a >= p_b;
	}
}

constexpr bool is_number(Variant::Type p_type) { return p_type == Variant::INT || p_type == Variant::FLOAT; }
/// Null, truth values and numbers: nothing has to be let go before they are written over.
constexpr bool is_light(Variant::Type p_type) { return p_type <= Variant::FLOAT; }

// Writes type and payload straight into the target when the old value owns nothing. An old value
// such as a String or an Array goes through normal assignment instead, which releases it;
// overwriting its tag would leak it.
void put(Variant &r_to, int64_t p_value) {
	if (!is_light(r_to.get_type())) {
		r_to = Variant(p_value);
		return;
	}
	VariantAccess::type(r_to) = Variant::INT;
	VariantAccess::data(r_to).integer = p_value;
}
void put(Variant &r_to, double p_value) {
	if (!is_light(r_to.get_type())) {
		r_to = Variant(p_value);
		return;
	}
	VariantAccess::type(r_to) = Variant::FLOAT;
	VariantAccess::data(r_to).real = p_value;
}
void put(Variant &r_to, bool p_value) {
	if (!is_light(r_to.get_type())) {
		r_to = Variant(p_value);
		return;
	}
	VariantAccess::type(r_to) = Variant::BOOL;
	VariantAccess::data(r_to).boolean = p_value;
}
void put(Variant &r_to, const Variant &p_value) {
	// Both sides have to be light: the target because its old content would never be released, the
	// source because copying the bare payload of a counted value would not count the new
	// reference.
	if (is_light(r_to.get_type()) && is_light(p_value.get_type())) {
		VariantAccess::type(r_to) = p_value.get_type();
		VariantAccess::data(r_to) = VariantAccess::data(p_value);
	} else {
		r_to = p_value;
	}
}

/// What two numbers give, for the operators that scripts use most. False: the general way has to find out.
template <typename T>
bool reckon(Variant::Operator p_op, T p_a, T p_b, Variant &r_result) {
	switch (p_op) {
		// For two whole numbers operate has already dealt with adding, subtracting and
		// multiplying, as signed overflow is undefined in C++. These three cases therefore serve
		// floats.
		case Variant::OP_ADD: put(r_result, T(p_a + p_b)); return true;
		case Variant::OP_SUBTRACT: put(r_result, T(p_a - p_b)); return true;
		case Variant::OP_MULTIPLY: put(r_result, T(p_a * p_b)); return true;
		case Variant::OP_DIVIDE:
			// A whole divisor of zero must become a script error, and the smallest int64 divided
			// by -1 doesn't fit its type and can trap. Both lie at or below zero, so 7 / 2 is
			// reckoned here and 7 / -2 goes the general way. Floats may divide by zero and give
			// infinity or NaN.
			if (std::is_integral_v<T> && p_b <= 0) {
				return false;
			}
			put(r_result, T(p_a / p_b));
			return true;
		default: break;
	}
	// The comparisons come first in the engine's list of operators, so whatever lies beyond the
	// last of them is no comparison and is left to the general way.
	if (p_op > Variant::OP_GREATER_EQUAL) {
		return false;
	}
	put(r_result, compare(p_op, p_a, p_b));
	return true;
}

// Takes an INT or a FLOAT only. A whole number becomes a double, so 1 + 2.5 is reckoned as 1.0 +
// 2.5; beyond 2^53 that conversion rounds.
double real(const Variant &p_number) {
	return p_number.get_type() == Variant::INT ? (double)integer(p_number) : VariantAccess::data(p_number).real;
}

/// Numbers are most of what scripts reckon with; everything else goes the general way.
bool operate(Variant::Operator p_op, const Variant &p_a, const Variant &p_b, Variant &r_result, String &r_error) {
	const Variant::Type a = p_a.get_type();
	const Variant::Type b = p_b.get_type();
	if (a == Variant::INT && b == Variant::INT) {
		const int64_t x = integer(p_a);
		const int64_t y = integer(p_b);
		// Only a positive divisor is taken here: zero has to give an error, and the smallest int64
		// % -1 can trap. The sign follows the left side, so -7 % 3 gives -1.
		if (p_op == Variant::OP_MODULE && y > 0) {
			put(r_result, x % y);
			return true;
		}
		// Products and sums may leave the range of whole numbers; then they go round, as in the engine.
		const bool may_overflow =
				p_op == Variant::OP_MULTIPLY || p_op == Variant::OP_ADD || p_op == Variant::OP_SUBTRACT;
		if (may_overflow) {
			// Unsigned arithmetic is defined to wrap while signed overflow is not. So
			// 9223372036854775807 + 1 becomes -9223372036854775808 once it is cast back.
			const uint64_t u = (uint64_t)x;
			const uint64_t v = (uint64_t)y;
			put(r_result, (int64_t)(p_op == Variant::OP_ADD ? u + v : p_op == Variant::OP_SUBTRACT ? u - v : u * v));
			return true;
		}
		if (reckon(p_op, x, y, r_result)) {
			return true;
		}
	} else if (is_number(a) && is_number(b)) {
		if (reckon(p_op, real(p_a), real(p_b), r_result)) {
			return true;
		}
	} else if (p_op == Variant::OP_NOT) {
		// Only the left operand is asked, and any type has a truth value, so this cannot fail.
		put(r_result, !p_a.booleanize());
		return true;
	}
	return operate_slowly(p_op, p_a, p_b, r_result, r_error);
}

// Calls.

String where_called(const StringName &p_method, const Variant &p_base) {
	return "function '" + String(p_method) + "' in base '" + shown_type(p_base) + "'";
}

// Built on the first call, not when the library is loaded, and then kept so that call_method
// needn't make the name anew for each comparison.
const StringName &free_name() {
	static const StringName name("free");
	return name;
}

// Calls a method by name on any value. A function of the object's own script comes first and runs
// through call_function; what the script doesn't have goes to the engine. The target is written
// only after success.
__attribute__((noinline)) bool call_method(Frame &p_frame, const Instruction &p_step, String &r_error) {
	const StringName &method = p_frame.function->names[p_step.c];
	const Arguments arguments(p_frame, p_step);
	// A local stays what it is during the call; anything else may be replaced by it.
	Variant &place = p_frame.at(p_step.b);
	Variant held;
	// The bits above PLACE_SHIFT tell which kind of place an operand means. Holding a copy also
	// keeps a counted object alive if the call overwrites the member that referred to it.
	if (p_step.b >> PLACE_SHIFT != SLOT) {
		held = place;
	}
	Variant &base = p_step.b >> PLACE_SHIFT != SLOT ? held : place;

	Variant result;
	GDExtensionCallError error = {};
	if (base.get_type() == Variant::OBJECT) {
		// Null both for an empty reference and for an object that has been freed meanwhile, so
		// neither is ever called.
		Object *object = base.get_validated_object();
		if (!object) {
			r_error = "Attempt to call " + where_called(method, base) + " on a null instance.";
			return false;
		}
		const Instance *instance = Instance::of(object);
		const Function *function = instance ? instance->code().function(method) : nullptr;
		if (function) {
			// A static function gets an empty Callee and so runs with neither self nor instance
			// data, even when it is called on an instance.
			result = call_function(*function, function->is_static ? Callee() : instance->callee(), arguments.list,
					arguments.count, error);
		} else if (method == free_name() && VariantAccess::object_id(base) >> 63) {
			// The engine sets the top bit in the ids of RefCounted objects, whose life ends with
			// their last reference. A script function named "free" was looked for first and would
			// have been called instead.
			r_error = "Attempted to free a RefCounted object.";
			return false;
		} else {
			base.callp(method, arguments.list, arguments.count, result, error);
		}
	} else if (base.get_type() == Variant::NIL) {
		r_error = "Cannot call method '" + String(method) + "' on a null value.";
		return false;
	} else {
		base.callp(method, arguments.list, arguments.count, result, error);
	}
	if (error.error != GDEXTENSION_CALL_OK) {
		r_error = call_error_text(error, where_called(method, base), arguments.list);
		return false;
	}
	p_frame.at(p_step.a) = std::move(result);
	return true;
}

// For a function that is already known, so there is no base value to look at. Unless it is static,
// it runs on the same object and data as the calling frame.
__attribute__((noinline)) bool call_script_function(
		Frame &p_frame, const Instruction &p_step, const Function &p_function, String &r_error) {
	const Arguments arguments(p_frame, p_step);
	GDExtensionCallError error = {};
	Callee on;
	if (!p_function.is_static) {
		on = {p_frame.self(), p_frame.data};
	}
	Variant result = call_function(p_function, std::move(on), arguments.list, arguments.count, error);
	if (error.error != GDEXTENSION_CALL_OK) {
		r_error = call_error_text(error, where_called(p_function.name, p_frame.slots[SELF_SLOT]), arguments.list);
		return false;
	}
	p_frame.at(p_step.a) = std::move(result);
	return true;
}

__attribute__((noinline)) bool call_native(Frame &p_frame, const Instruction &p_step, String &r_error) {
	const MethodBind *method = p_frame.function->methods[p_step.c];
	const Arguments arguments(p_frame, p_step);
	Object *self = p_frame.self();
	// A missing object is an error only for a method that needs one. A static method goes on and
	// is called with a null owner below.
	if (!self && !method->is_static()) {
		r_error = "Attempt to call " + where_called(method->get_name(), p_frame.slots[SELF_SLOT]) +
				" on a null instance.";
		return false;
	}
	GDExtensionCallError error = {};
	Variant result = method->call(self ? self->_owner : nullptr,
			reinterpret_cast<const GDExtensionConstVariantPtr *>(arguments.list), arguments.count, error);
	if (error.error != GDEXTENSION_CALL_OK) {
		r_error = call_error_text(error, where_called(method->get_name(), p_frame.slots[SELF_SLOT]), arguments.list);
		return false;
	}
	p_frame.at(p_step.a) = std::move(result);
	return true;
}

/// Global functions, static methods of built-in types, and constructors.
__attribute__((noinline)) bool call_builtin(Frame &p_frame, const Instruction &p_step, String &r_error) {
	const Arguments arguments(p_frame, p_step);
	GDExtensionCallError error = {};
	Variant result;
	// Doubles as the sign of failure: it is filled only when a call went wrong, so calls that
	// succeed build no text.
	String where;
	if (p_step.op == Op::CALL_GLOBAL) {
		const BuiltinFunction *function = p_frame.function->globals[p_step.c];
		function->invoke(nullptr, arguments.list, arguments.count, result, error);
		if (error.error != GDEXTENSION_CALL_OK) {
			where = "function '" + String(function->name) + "'";
		}
	} else if (p_step.op == Op::CALL_STATIC) {
		const StringName &method = p_frame.function->names[p_step.c];
		// For CALL_STATIC and CONSTRUCT `b` is a Variant type and not a place in the frame, so it
		// must not be passed to at().
		Variant::callp_static((Variant::Type)p_step.b, method, arguments.list, arguments.count, result, error);
		if (error.error != GDEXTENSION_CALL_OK) {
			where = "static function '" + String(method) + "'";
		}
	} else {
		result = construct((Variant::Type)p_step.b, arguments.list, arguments.count, error);
		if (error.error != GDEXTENSION_CALL_OK) {
			where = "constructor of '" + Variant::get_type_name((Variant::Type)p_step.b) + "'";
		}
	}
	if (!where.is_empty()) {
		r_error = call_error_text(error, where, arguments.list);
		return false;
	}
	p_frame.at(p_step.a) = std::move(result);
	return true;
}

// Members and items.

__attribute__((noinline)) bool get_named(
		const Variant &p_base, const StringName &p_name, Variant &r_result, String &r_error) {
	bool valid = false;
	Object *object = p_base.get_validated_object();
	const Instance *instance = object ? Instance::of(object) : nullptr;
	// The order decides what a name means: first what the script instance has, then the engine's
	// property or key, then a signal, last a method. A property therefore hides a method of the
	// same name.
	if (instance && instance->get(p_name, r_result)) {
		return true;
	}
	// A null or freed object isn't asked at all; `valid` stays false and the error below tells of
	// it.
	if (object || p_base.get_type() != Variant::OBJECT) {
		r_result = p_base.get_named(p_name, valid);
	}
	if (valid) {
		return true;
	}
	if (object && object->has_signal(p_name)) {
		r_result = Signal(object, p_name);
		return true;
	}
	if (object ? object->has_method(p_name) : p_base.has_method(p_name)) {
		// A method named without being called gives a Callable bound to the base.
		r_result = Callable::create(p_base, p_name);
		return true;
	}
	r_error = "Invalid access to property or key '" + String(p_name) + "' on a base object of type '" +
			shown_type(p_base) + "'.";
	return false;
}

String shown_key(const Variant &p_key) { return p_key.stringify(); }

__attribute__((noinline)) bool set_named(
		Variant &r_base, const StringName &p_name, const Variant &p_value, String &r_error) {
	bool valid = false;
	// The base is changed in place. A null or freed object is skipped, which leaves `valid` false
	// and so ends in the error text.
	if (r_base.get_type() != Variant::OBJECT || r_base.get_validated_object()) {
		r_base.set_named(p_name, p_value, valid);
	}
	if (!valid) {
		r_error = "Invalid assignment of property or key '" + String(p_name) + "' with value of type '" +
				shown_type(p_value) + "' on a base object of type '" + shown_type(r_base) + "'.";
	}
	return valid;
}

__attribute__((noinline)) bool get_index(
		const Variant &p_base, const Variant &p_key, Variant &r_result, String &r_error) {
	// Arrays with whole-number keys are read directly; the remaining cases go through get_keyed.
	if (p_base.get_type() == Variant::ARRAY && p_key.get_type() == Variant::INT) {
		const Array &list = VariantAccess::get<Array>(p_base);
		const int64_t size = list.size();
		// A negative index counts from the end: with 5 items, -2 becomes 3, while -6 becomes -1
		// and is out of bounds. The error shows the key as the script gave it.
		const int64_t at = integer(p_key) < 0 ? integer(p_key) + size : integer(p_key);
		if (at < 0 || at >= size) {
			r_error = "Out of bounds get index '" + shown_key(p_key) + "' (on base: 'Array')";
			return false;
		}
		r_result = list[at];
		return true;
	}
	bool valid = false;
	if (p_base.get_type() != Variant::OBJECT || p_base.get_validated_object()) {
		r_result = p_base.get_keyed(p_key, valid);
	}
	if (!valid) {
		r_error = "Invalid access to property or key '" + shown_key(p_key) + "' on a base object of type '" +
				shown_type(p_base) + "'.";
	}
	return valid;
}

__attribute__((noinline)) bool set_index(
		Variant &r_base, const Variant &p_key, const Variant &p_value, String &r_error) {
	bool valid = false;
	// Unlike get_index, this has no short way for arrays: set_keyed judges the key for every kind
	// of base.
	if (r_base.get_type() != Variant::OBJECT || r_base.get_validated_object()) {
		r_base.set_keyed(p_key, p_value, valid);
	}
	if (!valid) {
		r_error = "Invalid assignment of property or key '" + shown_key(p_key) + "' with value of type '" +
				shown_type(p_value) + "' on a base object of type '" + shown_type(r_base) + "'.";
	}
	return valid;
}

// Values.

__attribute__((noinline)) String fit_error(const Variant &p_value, const ValueType &p_type) {
	if (p_value.get_type() == Variant::OBJECT && !p_value.get_validated_object()) {
		return "Trying to assign invalid previously freed instance.";
	}
	return "Trying to assign value of type '" + shown_type(p_value) + "' to a variable of type '" + p_type.shown() +
			"'.";
}

__attribute__((noinline)) bool make_array(Frame &p_frame, const Instruction &p_step, String &r_error) {
	const int *operands = p_frame.function->operands.data() + p_step.d;
	// A negative `c` means a literal without element type; then items go in unchecked.
	const ValueType *type = p_step.c >= 0 ? &p_frame.function->types[p_step.c] : nullptr;
	Array list;
	if (type) {
		list = type->initial_value();
	}
	for (int i = 0; i < p_step.n; i++) {
		// A copy, so that whatever fit does to the item goes into the list and leaves the place it
		// came from alone.
		Variant item = p_frame.at(operands[i]);
		if (type && !type->elements[0].fit(item)) {
			r_error = fit_error(item, type->elements[0]);
			return false;
		}
		list.push_back(item);
	}
	// Written last, so an item may read the target's old value, as in a = [a, 1], and a misfit
	// leaves the target untouched.
	p_frame.at(p_step.a) = list;
	return true;
}

__attribute__((noinline)) bool make_dictionary(Frame &p_frame, const Instruction &p_step, String &r_error) {
	const int *operands = p_frame.function->operands.data() + p_step.d;
	const ValueType *type = p_step.c >= 0 ? &p_frame.function->types[p_step.c] : nullptr;
	Dictionary table;
	if (type) {
		table = type->initial_value();
	}
	// Keys and values alternate in the operand list, so `n` is twice the number of entries: {"x":
	// 1, "y": 2} has n = 4.
	for (int i = 0; i < p_step.n; i += 2) {
		Variant key = p_frame.at(operands[i]);
		Variant value = p_frame.at(operands[i + 1]);
		if (type && !type->elements[0].fit(key)) {
			r_error = fit_error(key, type->elements[0]);
			return false;
		}
		if (type && !type->elements[1].fit(value)) {
			r_error = fit_error(value, type->elements[1]);
			return false;
		}
		// If a key occurs twice, the later value replaces the earlier one.
		table[key] = value;
	}
	p_frame.at(p_step.a) = table;
	return true;
}

/// `as`: a value of the type, or null for an object that isn't one.
__attribute__((noinline)) bool cast(
		const Variant &p_from, const ValueType &p_type, Variant &r_result, String &r_error) {
	Variant value = p_from;
	if (p_type.is(Variant::OBJECT)) {
		const bool is_object = value.get_type() == Variant::OBJECT;
		if (!is_object && value.get_type() != Variant::NIL) {
			r_error = "Invalid cast: can't convert a non-object value to an object type.";
			return false;
		}
		// An id without a living object means it was freed, which is an error. A null reference
		// has no id and passes on to the type check.
		if (is_object && VariantAccess::object_id(value) && !value.get_validated_object()) {
			r_error = "Trying to cast a freed object.";
			return false;
		}
		r_result = p_type.has(value) ? value : Variant();
		return true;
	}
	// First try whether the value fits as it is. Only if not, and if the engine knows a
	// conversion, is the type's constructor called with it: "12" as int gives 12.
	bool fits = p_type.fit(value, ValueType::FROM_OUTSIDE);
	if (!fits && Variant::can_convert(value.get_type(), p_type.type)) {
		const Variant *argument = &p_from;
		GDExtensionCallError error = {};
		value = construct(p_type.type, &argument, 1, error);
		fits = error.error == GDEXTENSION_CALL_OK;
	}
	if (!fits) {
		r_error =
				"Invalid cast: can't convert a value of type '" + shown_type(p_from) + "' to '" + p_type.shown() + "'.";
		return false;
	}
	r_result = value;
	return true;
}

/// `match` compares like with like: a number never matches a text, and comparing them is no error.
__attribute__((noinline)) bool matches(const Variant &p_value, const Variant &p_pattern) {
	const Variant::Type a = p_value.get_type();
	const Variant::Type b = p_pattern.get_type();
	const bool numbers = (a == Variant::INT || a == Variant::FLOAT) && (b == Variant::INT || b == Variant::FLOAT);
	const bool texts =
			(a == Variant::STRING || a == Variant::STRING_NAME) && (b == Variant::STRING || b == Variant::STRING_NAME);
	// Types must agree apart from two pairs: INT with FLOAT, so 1 matches 1.0, and String with
	// StringName. Other mixtures don't reach the operator, which might not exist for them.
	if (a != b && !numbers && !texts) {
		return false;
	}
	Variant result;
	bool valid = false;
	Variant::evaluate(Variant::OP_EQUAL, p_value, p_pattern, result, valid);
	return valid && result.booleanize();
}

__attribute__((noinline)) bool matches_shape(const Variant &p_value, const Instruction &p_step) {
	if (p_step.op == Op::MATCHES_LIST) {
		if (p_value.get_type() != Variant::ARRAY) {
			return false;
		}
		const int64_t size = VariantAccess::get<Array>(p_value).size();
		// `c` is the number of entries in the pattern, and a nonzero `n` allows more. With c = 2
		// and n = 1, lists of 2 or 5 items pass and a list of 1 doesn't. The items themselves
		// aren't looked at here.
		return size == p_step.c || (p_step.n && size > p_step.c);
	}
	if (p_value.get_type() != Variant::DICTIONARY) {
		return false;
	}
	const int64_t size = VariantAccess::get<Dictionary>(p_value).size();
	return size == p_step.c || (p_step.n && size > p_step.c);
}

// Copies of these values share their contents, so a change made through one copy shows in the
// others. The packed arrays stand last in the engine's list of types, which is why one comparison
// covers them.
bool is_handle(const Variant &p_value) {
	const Variant::Type type = p_value.get_type();
	return type == Variant::OBJECT || type == Variant::ARRAY || type == Variant::DICTIONARY ||
			type >= Variant::PACKED_BYTE_ARRAY;
}

/// Steps to the next value of something iterated over. `r_more` tells whether there is one.
__attribute__((noinline)) bool iterate(
		const Variant &p_over, Variant &r_state, bool p_first, bool &r_more, String &r_error) {
	bool valid = false;
	if (p_over.get_type() == Variant::ARRAY) {
		// For an array the state is simply the index. The size is asked again at each step, so
		// items appended inside the loop are visited too.
		const int64_t next = p_first ? 0 : integer(r_state) + 1;
		r_state = next;
		r_more = next < VariantAccess::get<Array>(p_over).size();
		return true;
	}
	if (p_over.get_type() != Variant::OBJECT || p_over.get_validated_object()) {
		r_more = p_first ? p_over.iter_init(r_state, valid) : p_over.iter_next(r_state, valid);
	}
	if (!valid) {
		r_error = "Unable to iterate on object of type '" + shown_type(p_over) + "'.";
	}
	return valid;
}

__attribute__((noinline)) bool iterated_value(
		const Variant &p_over, const Variant &p_state, Variant &r_value, String &r_error) {
	if (p_over.get_type() == Variant::ARRAY) {
		// The state is the index that iterate wrote, so the normal indexed read with its bounds
		// check serves here.
		return get_index(p_over, p_state, r_value, r_error);
	}
	bool valid = false;
	r_value = p_over.iter_get(p_state, valid);
	if (!valid) {
		r_error = "Unable to obtain iterator object of type '" + shown_type(p_over) + "'.";
	}
	return valid;
}

__attribute__((noinline)) void make_lambda(Frame &p_frame, const Instruction &p_step) {
	std::vector<Variant> captured;
	captured.reserve(p_step.n);
	const int *operands = p_frame.function->operands.data() + p_step.d;
	for (int i = 0; i < p_step.n; i++) {
		// Values are copied when the lambda is made, so giving the local a new value later doesn't
		// reach it. call_function puts such captures behind the function's own slots.
		captured.push_back(p_frame.at(operands[i]));
	}
	p_frame.at(p_step.a) = lambda_callable(*p_frame.function->lambdas[p_step.c], p_frame, std::move(captured));
}

__attribute__((noinline)) void end_with_error(const Frame &p_frame, const String &p_text) {
	const Function &function = *p_frame.function;
	// run has moved `next` past the step before carrying it out, so the failing one is at next -
	// 1; `lines` runs parallel to the code.
	report_script_error(p_text, function.name, function.owner->path, function.lines[p_frame.next - 1]);
}

// Three neighbouring slots hold counter, end and step. For 10, 0 and -3 the counter takes 10, 7, 4
// and 1, and the range is done at -2. A step of zero must have been refused before.
bool range_is_done(const Frame &p_frame, int p_counter) {
	const int64_t at = integer(p_frame.slots[p_counter]);
	const int64_t end = integer(p_frame.slots[p_counter + 1]);
	const int64_t step = integer(p_frame.slots[p_counter + 2]);
	return step > 0 ? at >= end : at <= end;
}

} // namespace

Variant run(Frame &p_frame) {
	const Running running(p_frame);
	const Function &function = *p_frame.function;
	const Instruction *const code = function.code.data();
	String error;
	while (true) {
		// Advancing first means that a jump has only to overwrite `next`, and that a step which
		// does nothing to it falls through to the following one.
		const Instruction &step = code[p_frame.next++];
		bool fine = true;
		switch (step.op) {
			case Op::MOVE: put(p_frame.at(step.a), p_frame.at(step.b)); break;
			case Op::FIT: {
				const ValueType &type = function.types[step.c];
				// Fitted as a copy, so a value of the wrong type never reaches the typed target.
				Variant value = p_frame.at(step.b);
				fine = type.fit(value);
				if (fine) {
					p_frame.at(step.a) = std::move(value);
				} else {
					error = fit_error(value, type);
				}
				break;
			}
			case Op::OPERATE:
				fine = operate(
						(Variant::Operator)step.n, p_frame.at(step.b), p_frame.at(step.c), p_frame.at(step.a), error);
				break;
			case Op::TO_BOOL: put(p_frame.at(step.a), p_frame.at(step.b).booleanize()); break;
			case Op::JUMP: p_frame.next = step.a; break;
			case Op::JUMP_IF:
				if (p_frame.at(step.b).booleanize()) {
					p_frame.next = step.a;
				}
				break;
			case Op::JUMP_IF_NOT:
				if (!p_frame.at(step.b).booleanize()) {
					p_frame.next = step.a;
				}
				break;
			case Op::JUMP_IF_SHARED:
				if (is_handle(p_frame.at(step.b))) {
					p_frame.next = step.a;
				}
				break;
			case Op::JUMP_UNLESS_KEY:
				// The base is read as a Dictionary without asking its type here, so earlier steps
				// must have made sure of it.
				if (!VariantAccess::get<Dictionary>(p_frame.at(step.b)).has(p_frame.at(step.c))) {
					p_frame.next = step.a;
				}
				break;
			case Op::GET_NAMED: {
				// A separate result, since the target may be the very place that holds the base,
				// as in a = a.b. On failure it is still moved there, but the function ends right
				// after.
				Variant result;
				fine = get_named(p_frame.at(step.b), function.names[step.c], result, error);
				p_frame.at(step.a) = std::move(result);
				break;
			}
			case Op::SET_NAMED:
				// Here `a` is the base that is changed and `b` the value put into it; SET_INDEX
				// does the same with the key in `c`.
				fine = set_named(p_frame.at(step.a), function.names[step.c], p_frame.at(step.b), error);
				break;
			case Op::GET_INDEX: {
				Variant result;
				fine = get_index(p_frame.at(step.b), p_frame.at(step.c), result, error);
				p_frame.at(step.a) = std::move(result);
				break;
			}
			case Op::SET_INDEX:
				fine = set_index(p_frame.at(step.a), p_frame.at(step.c), p_frame.at(step.b), error);
				break;
			case Op::CALL: fine = call_method(p_frame, step, error); break;
			// Looked up by name in the class of the frame's instance data at each call. So the
			// frame must have such data, and the name must exist there; CALL_FUNCTION has its
			// function fixed in advance instead.
			case Op::CALL_SELF: {
				// The object's own class may have overridden it.
				const Function *called = p_frame.data->code->function(function.names[step.c]);
				fine = call_script_function(p_frame, step, *called, error);
				break;
			}
			case Op::CALL_FUNCTION:
				fine = call_script_function(p_frame, step, *function.functions[step.c], error);
				break;
			case Op::CALL_NATIVE: fine = call_native(p_frame, step, error); break;
			case Op::CALL_GLOBAL:
			case Op::CALL_STATIC:
			case Op::CONSTRUCT: fine = call_builtin(p_frame, step, error); break;
			case Op::MAKE_ARRAY: fine = make_array(p_frame, step, error); break;
			case Op::MAKE_DICTIONARY: fine = make_dictionary(p_frame, step, error); break;
			case Op::MAKE_LAMBDA: make_lambda(p_frame, step); break;
			case Op::MAKE_CALLABLE: p_frame.at(step.a) = Callable(p_frame.self(), function.names[step.c]); break;
			case Op::MAKE_SIGNAL: p_frame.at(step.a) = Signal(p_frame.self(), function.names[step.c]); break;
			// The class object is kept by id only, so a class that is gone gives null and not a
			// dangling pointer.
			case Op::GET_CLASS: p_frame.at(step.a) = ObjectDB::get_instance(function.class_ids[step.c]); break;
			case Op::ITERATE:
			case Op::ITERATE_NEXT: {
				bool more = false;
				const bool first = step.op == Op::ITERATE;
				fine = iterate(p_frame.at(step.b), p_frame.at(step.a), first, more, error);
				// One test for both ends of a loop: ITERATE jumps to `c` when there is no first
				// value, ITERATE_NEXT jumps there when there is another value.
				if (fine && more != first) {
					p_frame.next = step.c;
				}
				break;
			}
			case Op::ITERATE_VALUE: {
				Variant value;
				fine = iterated_value(p_frame.at(step.b), p_frame.at(step.c), value, error);
				p_frame.at(step.a) = std::move(value);
				break;
			}
			case Op::RANGE:
				// Checked once before the loop starts. RANGE_NEXT relies on it, because a counter
				// that never moves would never reach its end.
				if (integer(p_frame.slots[step.a + 2]) == 0) {
					error = "Step argument is zero!";
					fine = false;
				} else if (range_is_done(p_frame, step.a)) {
					p_frame.next = step.c;
				}
				break;
			case Op::RANGE_NEXT:
				put(p_frame.slots[step.a], integer(p_frame.slots[step.a]) + integer(p_frame.slots[step.a + 2]));
				// The opposite test to RANGE: here the jump is taken while values are left, and
				// falling through ends the loop.
				if (!range_is_done(p_frame, step.a)) {
					p_frame.next = step.c;
				}
				break;
			case Op::TYPE_TEST: p_frame.at(step.a) = function.types[step.c].has(p_frame.at(step.b)); break;
			case Op::CAST: {
				Variant result;
				fine = cast(p_frame.at(step.b), function.types[step.c], result, error);
				p_frame.at(step.a) = std::move(result);
				break;
			}
			case Op::MATCHES: p_frame.at(step.a) = matches(p_frame.at(step.b), p_frame.at(step.c)); break;
			case Op::MATCHES_LIST:
			case Op::MATCHES_TABLE: p_frame.at(step.a) = matches_shape(p_frame.at(step.b), step); break;
			case Op::AWAIT: {
				Variant state;
				fine = await(p_frame, step, state, error);
				// A null state means the function can go straight on with the next step. Any other
				// state ends this run and becomes what the caller gets.
				if (fine && state.get_type() != Variant::NIL) {
					return state;
				}
				break;
			}
			case Op::ASSERT: {
				// This step tests nothing and fails whenever it is reached, so the steps before it
				// have to jump around it when the condition holds.
				const String message = p_frame.at(step.a);
				error = message.is_empty() ? String("Assertion failed.") : "Assertion failed: " + message;
				fine = false;
				break;
			}
			case Op::CLEAR:
				// The end is not included: a = 4 and b = 6 clear slots 4 and 5. References held
				// there are released now and not only when the function ends.
				for (int i = step.a; i < step.b; i++) {
					p_frame.slots[i].clear();
				}
				break;
			case Op::RETURN: {
				// A copy, since fit may adapt it to the declared type, and since the frame's slots
				// are destroyed before the caller sees the value.
				Variant result = p_frame.at(step.a);
				if (function.returns.known && !function.returns.fit(result)) {
					error = "Trying to return value of type '" + shown_type(result) +
							"' from a function whose return type is '" + function.returns.shown() + "'.";
					fine = false;
					break;
				}
				return result;
			}
		}
		// An error ends this function only. The caller's call error stays OK, so a calling script
		// receives null and carries on with its next step.
		if (unlikely(!fine)) {
			end_with_error(p_frame, error);
			return Variant();
		}
		// Asked after each step because a deeper call may have hit the stack limit during it. Each
		// caller then leaves quietly, so one overflow gives one report and not a thousand.
		if (unlikely(calls.unwinding)) {
			return Variant();
		}
	}
}

// `r_error` tells only of calls that could not begin, such as a wrong number or type of arguments.
// Errors while the function runs are reported by run and leave it at OK.
Variant call_function(const Function &p_function, Callee p_on, const Variant **p_args, int p_count,
		GDExtensionCallError &r_error, const std::vector<Variant> *p_captured) {
	r_error.error = GDEXTENSION_CALL_OK;
	if (unlikely(p_function.code.empty())) {
		// An abstract function, or one whose script has errors.
		r_error.error = GDEXTENSION_CALL_ERROR_INVALID_METHOD;
		return Variant();
	}
	// Includes the rest parameter if there is one. For f(a, b = 2, ...rest) `takes` is 3 and
	// `required` is 1.
	const int takes = (int)p_function.parameters.size();
	if (p_count < p_function.required) {
		r_error = {GDEXTENSION_CALL_ERROR_TOO_FEW_ARGUMENTS, 0, p_function.required};
		return Variant();
	}
	if (p_count > takes && !p_function.takes_rest) {
		r_error = {GDEXTENSION_CALL_ERROR_TOO_MANY_ARGUMENTS, 0, takes};
		return Variant();
	}
	const Depth deeper;
	if (unlikely(stack_is_full())) {
		// Only the first refusal reports; others met while the callers unwind return null without
		// a word.
		if (!calls.unwinding) {
			calls.unwinding = true;
			report_script_error("Stack overflow (stack size: " + itos(calls.depth) +
							"). Check for infinite recursion in your script.",
					p_function.name, p_function.owner->path, p_function.line);
		}
		return Variant();
	}

	const int count = p_function.slots + p_function.captures;
	// Memory from alloca lasts until this very function returns, so it can't be moved into a
	// helper. It is raw, and each slot must be constructed before anything is assigned to it.
	Variant *const slots = static_cast<Variant *>(alloca(sizeof(Variant) * count));
	for (int i = 0; i < count; i++) {
		new (slots + i) Variant();
	}
	// Destroys the slots on every way out, including a misfit argument. It is declared before the
	// frame so that the frame, which points to the slots, goes first.
	struct Cleaner {
		Variant *slots;
		int count;
		~Cleaner() {
			for (int i = 0; i < count; i++) {
				slots[i].~Variant();
			}
		}
	} const cleaner = {slots, count};

	Frame frame;
	frame.function = &p_function;
	frame.data = std::move(p_on.data);
	if (!frame.data) {
		// Without instance data nothing else in the frame holds the class's code, so the frame
		// takes a share itself. That keeps the running function in existence even if its script is
		// replaced meanwhile.
		frame.code = p_function.owner->shared_from_this();
	}
	frame.place(slots);
	if (p_on.object) {
		slots[SELF_SLOT] = Variant(p_on.object);
	}
	// The bool counts as 1, so the rest parameter is left out. In the example of f, `fixed` is 2:
	// four arguments fill slots 1 and 2, and the last two go into an array in slot 3.
	const int fixed = takes - p_function.takes_rest;
	for (int i = 0; i < p_count && i < fixed; i++) {
		// Copied first and fitted afterwards, so neither fit nor the script's own assignments
		// touch the caller's value.
		slots[i + 1] = *p_args[i];
		if (!p_function.parameters[i].type.fit(slots[i + 1], ValueType::FROM_OUTSIDE)) {
			r_error = {GDEXTENSION_CALL_ERROR_INVALID_ARGUMENT, i, (int32_t)p_function.parameters[i].type.type};
			return Variant();
		}
	}
	if (p_function.takes_rest) {
		Array rest;
		for (int i = fixed; i < p_count; i++) {
			rest.push_back(*p_args[i]);
		}
		// Set even when nothing is left over, so the script finds an empty array there and not
		// null.
		slots[takes] = rest;
	}
	for (int i = 0; p_captured && i < p_function.captures; i++) {
		// Captures follow directly after the function's own slots, in the order make_lambda
		// collected them. The vector must hold at least as many as the function declares.
		slots[p_function.slots + i] = (*p_captured)[i];
	}
	// Chooses where to start so that only missing defaults are worked out. For f called with one
	// argument this is 1 - 1 = 0 and entry 0 sets b; with two or more it is 1 and that default is
	// skipped.
	const int optional_given = std::min(p_count, fixed) - p_function.required;
	frame.next = p_function.entries.empty() ? 0 : p_function.entries[optional_given];
	return run(frame);
}

String running_functions() {
	constexpr int MOST = 12;
	String lines;
	int number = 0;
	// Goes from the innermost function outwards and stops after twelve, so deep recursion doesn't
	// flood the output. Only the asking thread's calls are seen.
	for (const Running *step = calls.innermost; step && number < MOST; step = step->caller, number++) {
		const Function &function = *step->frame.function;
		// A frame that has not begun its first step has next = 0; max keeps the index from
		// becoming -1.
		lines += "       [" + itos(number) + "] " + function.name + " (" + function.owner->path + ":" +
				itos(function.lines[std::max(step->frame.next - 1, 0)]) + ")\n";
	}
	return lines;
}

// Words for errors.

void report_script_error(const String &p_text, const String &p_function, const String &p_file, int p_line) {
	put_out({OutputKind::SCRIPT_ERROR, p_text, p_function, p_file, p_line});
}

String shown_type(const Variant &p_value) {
	if (p_value.get_type() != Variant::OBJECT) {
		return p_value.get_type() == Variant::NIL ? String("Nil") : Variant::get_type_name(p_value.get_type());
	}
	const Object *object = p_value.get_validated_object();
	if (!object) {
		// The id outlives the object, so it tells a freed object from a reference that was never
		// set.
		return VariantAccess::object_id(p_value) ? "previously freed" : "null instance";
	}
	String text = object->get_class();
	if (const Instance *instance = Instance::of(object)) {
		const ClassCode &code = instance->code();
		// A scripted object shows its engine class and its script's file name, as in "Node
		// (player.gd)"; a class without a path shows its name instead.
		const String named = code.path.is_empty() ? String(code.name) : code.path.get_file();
		text += " (" + named + ")";
	}
	return text;
}

String call_error_text(const GDExtensionCallError &p_error, const String &p_where, const Variant **p_args) {
	switch (p_error.error) {
		case GDEXTENSION_CALL_ERROR_INVALID_ARGUMENT: {
			// `p_args` must be the list that the failed call was given, because the error carries
			// only an index. The index starts at 0 and the text counts from 1.
			const String given = shown_type(*p_args[p_error.argument]);
			return "Invalid type in " + p_where + ". Cannot convert argument " + itos(p_error.argument + 1) + " from " +
					given + " to " + Variant::get_type_name((Variant::Type)p_error.expected) + ".";
		}
		case GDEXTENSION_CALL_ERROR_TOO_MANY_ARGUMENTS:
		case GDEXTENSION_CALL_ERROR_TOO_FEW_ARGUMENTS:
			return "Invalid call to " + p_where + ". Expected " + itos(p_error.expected) + " argument(s).";
		// `p_where` follows "Nonexistent", so callers pass a phrase that begins with a noun, such
		// as "function 'jump' in base 'Nil'".
		case GDEXTENSION_CALL_ERROR_INVALID_METHOD: return "Invalid call. Nonexistent " + p_where + ".";
		case GDEXTENSION_CALL_ERROR_INSTANCE_IS_NULL: return "Attempt to call " + p_where + " on a null instance.";
		default: return "Invalid call to " + p_where + ".";
	}
}

} // namespace engine::script
