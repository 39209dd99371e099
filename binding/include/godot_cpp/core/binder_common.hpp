// The header's name in the binding library: enum casts and value casts.
#pragma once

#include <godot_cpp/core/type_info.hpp>
