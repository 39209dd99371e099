// What a setting of an action or a condition holds now, whether a kind declares it or a script.
#pragma once

#include "common/names.h"

#include <godot_cpp/classes/object.hpp>
#include <godot_cpp/variant/variant.hpp>

/// The current value of a setting: `const double seconds = SC_SETTING(action, seconds);`
#define SC_SETTING(m_object, m_setting) read_setting_cached(m_object, SC_NAME(#m_setting))

using SCReader = godot::Variant (*)(const godot::Object *p_object);
/// Says how to read a setting of a class, and of those that derive from it, without asking the engine.
void add_reader(const godot::StringName &p_class, const godot::StringName &p_setting, SCReader p_reader);
/// The current value of an action's or condition's setting. Fast: its reader is found once for each class and name.
godot::Variant read_setting_cached(const godot::Object *p_object, const godot::StringName &p_setting);
