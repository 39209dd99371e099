// Calls under way, and calls that wait: a function that awaits something moves its values to the heap and goes on when
// the signal comes.
#pragma once

#include "script/run.hpp"

namespace engine::script {

/// One call under way.
struct Frame {
	const Function *function = nullptr;
	std::shared_ptr<InstanceData> data;
	/// Keeps the function itself when there is no instance that does.
	std::shared_ptr<ClassCode> code;
	Variant *slots = nullptr;
	int next = 0;
	class GDScriptFunctionState *state = nullptr;

	void place(Variant *p_slots) {
		slots = p_slots;
		bases[SLOT] = p_slots;
		bases[CAPTURE] = p_slots + function->slots;
		bases[CONSTANT] = const_cast<Variant *>(function->constants.data());
		bases[MEMBER] = data ? data->members.data() : nullptr;
	}
	Variant &at(int p_address) {
		const int kind = p_address >> PLACE_SHIFT;
		if (unlikely(kind == SHARED)) {
			return function->shared[p_address & INDEX_MASK]->value;
		}
		return bases[kind][p_address & INDEX_MASK];
	}
	Object *self() const { return slots[SELF_SLOT].get_validated_object(); }

private:
	Variant *bases[4] = {};
};

/// Goes on until the function returns, fails, or waits; then it gives the GDScriptFunctionState that others can await.
Variant run(Frame &p_frame);

/// What a call gives back when it has to wait. Emits `completed` with the function's result.
class GDScriptFunctionState : public RefCounted {
	GDCLASS(GDScriptFunctionState, RefCounted)

public:
	~GDScriptFunctionState();
	void go_on(const Variant &p_result);
	bool is_valid() const { return !finished; }
	/// When an instance goes. A function may hold what it waits for, such as a tween, and so keep both for ever.
	static void let_go_of_values(InstanceData &r_instance);

protected:
	static void _bind_methods();

private:
	friend bool await(Frame &p_frame, const Instruction &p_step, Variant &r_state, String &r_error);
	Frame frame;
	std::vector<Variant> slots;
	uint64_t self_id = 0;
	int result_address = 0;
	bool finished = false;
	Variant result;
	/// Its place among the instance's waiting functions.
	size_t place = NOWHERE;
	static constexpr size_t NOWHERE = (size_t)-1;

	void keep(Frame &p_frame);
	void begin_to_wait();
	void end_to_wait();
};

/// Leaves `r_state` empty when there was nothing to wait for.
bool await(Frame &p_frame, const Instruction &p_step, Variant &r_state, String &r_error);
Callable lambda_callable(const Function &p_function, const Frame &p_frame, std::vector<Variant> &&p_captured);

String operator_name(Variant::Operator p_op);

} // namespace engine::script
