// A body that slides along what is in its way, and remembers what that was.
//
// The flat and the solid twin are the same but for their types. Each twin's source names them (Self, Way, Touch, UP) and
// takes this in.

namespace godot {

using engine::Point;
using engine::TouchAccess;

bool Self::move_and_slide() {
	ERR_FAIL_COND_V(!is_inside_tree(), false);
	const bool in_physics = Engine::get_singleton()->is_in_physics_frame();
	const double delta = in_physics ? get_physics_process_delta_time() : get_process_delta_time();

	engine::SlideRules rules;
	rules.up = Point(up_direction).normalized();
	rules.grounded = motion_mode == MOTION_MODE_GROUNDED;
	rules.slides_on_ceiling = slide_on_ceiling;
	rules.stops_on_slope = floor_stop_on_slope;
	rules.blocks_on_wall = floor_block_on_wall;
	rules.floor_angle = floor_max_angle;
	rules.snap_length = floor_snap_length;
	rules.gap = safe_margin;
	rules.most_slides = max_slides;
	const Way moved(engine::slide(*solid, rules, delta, *state));
	if (moved != Way()) {
		set_global_position(get_global_position() + moved);
	}
	real_velocity = delta > 0.0 ? moved / (float)delta : Way();
	return !state->touches.empty();
}

void Self::set_velocity(const Way &p_velocity) { state->velocity = Point(p_velocity); }
Way Self::get_velocity() const { return Way(state->velocity); }
void Self::set_up_direction(const Way &p_up_direction) {
	ERR_FAIL_COND_MSG(p_up_direction == Way(),
			"up_direction can't be zero, consider using Floating motion mode instead.");
	up_direction = p_up_direction.normalized();
}

// What the last slide left.

bool Self::is_on_floor() const { return state->on_floor; }
bool Self::is_on_floor_only() const { return state->on_floor && !state->on_wall && !state->on_ceiling; }
bool Self::is_on_ceiling() const { return state->on_ceiling; }
bool Self::is_on_ceiling_only() const { return state->on_ceiling && !state->on_wall && !state->on_floor; }
bool Self::is_on_wall() const { return state->on_wall; }
bool Self::is_on_wall_only() const { return state->on_wall && !state->on_floor && !state->on_ceiling; }
Way Self::get_floor_normal() const { return Way(state->floor_normal); }
Way Self::get_wall_normal() const { return Way(state->wall_normal); }
Way Self::get_last_motion() const { return Way(state->motion); }
Way Self::get_position_delta() const { return Way(state->motion); }
Way Self::get_real_velocity() const { return real_velocity; }
float Self::get_floor_angle(const Way &p_up_direction) const {
	ERR_FAIL_COND_V(p_up_direction == Way(), 0);
	return state->on_floor ? Way(state->floor_normal).angle_to(p_up_direction) : 0.0f;
}
int32_t Self::get_slide_collision_count() const { return (int32_t)state->touches.size(); }
Ref<Touch> Self::get_slide_collision(int32_t p_slide_idx) {
	ERR_FAIL_INDEX_V(p_slide_idx, get_slide_collision_count(), Ref<Touch>());
	return TouchAccess::record<Touch>(state->touches[p_slide_idx]);
}
Ref<Touch> Self::get_last_slide_collision() {
	return state->touches.empty() ? Ref<Touch>() : get_slide_collision(get_slide_collision_count() - 1);
}

void Self::_bind_methods() {
	BIND_METHOD(move_and_slide);
	BIND_VALUE(motion_mode, PROPERTY_HINT_ENUM, "Grounded,Floating");
	BIND_VALUE(up_direction);
	BIND_VALUE(velocity, PROPERTY_HINT_NONE, "", PROPERTY_USAGE_NO_EDITOR);
	BIND_PROPERTY(slide_on_ceiling, set_slide_on_ceiling_enabled, is_slide_on_ceiling_enabled);
	BIND_VALUE(max_slides, PROPERTY_HINT_RANGE, "1,8,1,or_greater");
	BIND_PROPERTY(floor_stop_on_slope, set_floor_stop_on_slope_enabled, is_floor_stop_on_slope_enabled);
	BIND_PROPERTY(floor_block_on_wall, set_floor_block_on_wall_enabled, is_floor_block_on_wall_enabled);
	BIND_VALUE(floor_max_angle, PROPERTY_HINT_RANGE, "0,180,0.1,radians_as_degrees");
	BIND_VALUE(floor_snap_length);
	BIND_VALUE(safe_margin);
	BIND_METHOD(is_on_floor);
	BIND_METHOD(is_on_floor_only);
	BIND_METHOD(is_on_ceiling);
	BIND_METHOD(is_on_ceiling_only);
	BIND_METHOD(is_on_wall);
	BIND_METHOD(is_on_wall_only);
	BIND_METHOD(get_floor_normal);
	BIND_METHOD(get_wall_normal);
	BIND_METHOD(get_last_motion);
	BIND_METHOD(get_position_delta);
	BIND_METHOD(get_real_velocity);
	ClassDB::bind_method(
			D_METHOD("get_floor_angle", "up_direction"), &Self::get_floor_angle, DEFVAL(UP));
	BIND_METHOD(get_slide_collision_count);
	BIND_METHOD(get_slide_collision, "slide_idx");
	BIND_METHOD(get_last_slide_collision);
	BIND_ENUM_CONSTANT(MOTION_MODE_GROUNDED);
	BIND_ENUM_CONSTANT(MOTION_MODE_FLOATING);
}

} // namespace godot
