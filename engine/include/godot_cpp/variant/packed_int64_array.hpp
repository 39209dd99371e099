// The header's name in the binding library; all packed arrays stand together.
#pragma once

#include <godot_cpp/variant/packed_arrays.hpp>
