// The resources in use, by path: whoever loads one that is already there gets the same object.
#pragma once

#include <godot_cpp/classes/resource.hpp>

namespace engine {

/// Null once nobody uses it any more.
godot::Ref<godot::Resource> cached_resource(const godot::String &p_path);

} // namespace engine
