// Calls put off until the end of the current part of the frame, in the order in which they were asked for.
#pragma once

#include <godot_cpp/variant/variant.hpp>

namespace engine {

void queue_call(const godot::Callable &p_callable, const godot::Variant *p_values, int p_count);
void queue_set(uint64_t p_object, const godot::StringName &p_property, const godot::Variant &p_value);
/// Runs everything in the queue, what is added meanwhile included.
void flush_deferred_calls();
void forget_deferred_calls();

} // namespace engine
