// What all questions to a physics space have in common: whom they are about.
#pragma once

#include <godot_cpp/core/stored_values.hpp>
#include <godot_cpp/variant/rid.hpp>
#include <godot_cpp/variant/typed_array.hpp>

#include <vector>

namespace engine {

class Solid;

/// The classes of the single questions name `RefCounted` as their parent: scripts never see this one.
class SpaceQuestion : public godot::RefCounted {
public:
	ENGINE_VALUE(uint32_t, collision_mask, UINT32_MAX)
	ENGINE_VALUE_AS(bool, collide_with_bodies, set_collide_with_bodies, is_collide_with_bodies_enabled, true)
	ENGINE_VALUE_AS(bool, collide_with_areas, set_collide_with_areas, is_collide_with_areas_enabled, false)

	/// Both copy: a list that is changed later has to be set again.
	void set_exclude(const godot::TypedArray<godot::RID> &p_exclude);
	godot::TypedArray<godot::RID> get_exclude() const;

protected:
	/// For the `_bind_methods` of the classes below.
	static void bind_question(const godot::StringName &p_class);

private:
	friend bool concerns(const SpaceQuestion &p_question, const Solid &p_solid);
	std::vector<int64_t> left_out;
};

} // namespace engine
