// Interned names for the hot roads: SC_NAME("seconds") makes its name once and costs one load from then on.
// The names are never freed: the engine outlives the library's statics only at the very end, when it takes them back.
#pragma once

#include <godot_cpp/variant/string_name.hpp>

using namespace godot;

#define SC_NAME(m_text)                                                                                                \
	([]() -> const ::godot::StringName & {                                                                             \
		static const ::godot::StringName *const name = new ::godot::StringName(m_text);                                \
		return *name;                                                                                                  \
	}())
