// Numbers as text, for the files that must read back exactly.
#pragma once

#include <godot_cpp/variant/string.hpp>

namespace engine {

/// The shortest text that reads back as the same number: "0.1", "1e-05", "1e+20". Infinite and not a number are
/// written "inf", "-inf" and "nan".
godot::String shortest(double p_number);
godot::String shortest(float p_number);

} // namespace engine
