// Every value type at once.
#pragma once

#include <godot_cpp/variant/variant.hpp>
