// The engine's global enumerations.
#pragma once

#include <godot_cpp/core/defs.hpp>

namespace godot {

// Turns the list in global_constants.inc into C++ enums, one macro for each part of a declaration.
// The names are undefined afterwards, so that the list can be read again with other macros.
#define ENGINE_ENUM(m_enum) enum m_enum {
#define ENGINE_ENUM_VALUE(m_name, m_value) m_name = m_value,
#define ENGINE_ENUM_END                                                                                                \
	}                                                                                                                  \
	;
#include <godot_cpp/classes/global_constants.inc>
#undef ENGINE_ENUM
#undef ENGINE_ENUM_VALUE
#undef ENGINE_ENUM_END

} // namespace godot
