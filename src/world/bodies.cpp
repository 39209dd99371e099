// How bodies fall; see the header.
#include "world/bodies.h"

#include "common/callable.h"
#include "common/names.h"
#include "common/setting_reader.h"
#include "common/twins.h"
#include "common/unloading.h"
#include "common/warnings.h"
#include "common/words.h"
#include "sc_machine.h"

#include <godot_cpp/classes/character_body2d.hpp>
#include <godot_cpp/classes/character_body3d.hpp>
#include <godot_cpp/classes/project_settings.hpp>
#include <godot_cpp/classes/rigid_body2d.hpp>
#include <godot_cpp/core/math.hpp>

#include <set>

namespace {

struct ProjectGravity {
	double flat = 980.0;
	double deep = 9.8;
	bool is_known = false;
	/// Forgets what was read when the project's settings change.
	Callable forget;
};

/// Made on first use: before that the engine may not be there to make a Callable.
ProjectGravity &project_gravity() {
	static ProjectGravity *const gravity = new ProjectGravity();
	return *gravity;
}

} // namespace

double default_gravity(bool p_is_2d) {
	ProjectGravity &gravity = project_gravity();
	if (!gravity.is_known) {
		ProjectSettings *settings = ProjectSettings::get_singleton();
		gravity.flat = settings->get_setting("physics/2d/default_gravity", 980.0);
		gravity.deep = settings->get_setting("physics/3d/default_gravity", 9.8);
		gravity.is_known = true;
		if (!gravity.forget.is_valid()) {
			gravity.forget = when_called(
					settings, "forget gravity", [](ProjectSettings *) { project_gravity().is_known = false; });
			settings->connect(SC_NAME("settings_changed"), gravity.forget);
		}
	}
	return p_is_2d ? gravity.flat : gravity.deep;
}

SC_AT_UNLOADING(project_gravity) {
	ProjectGravity &gravity = project_gravity();
	if (gravity.forget.is_valid()) {
		ProjectSettings::get_singleton()->disconnect(SC_NAME("settings_changed"), gravity.forget);
	}
	gravity = ProjectGravity();
}

bool is_on_floor_of(Object *p_body) {
	bool on_floor = false;
	const auto ask = [&](const auto *body) { on_floor = body->is_on_floor(); };
	if (with_twin<CharacterBody2D, CharacterBody3D>(p_body, ask)) {
		return on_floor;
	}
	return p_body && p_body->call(SC_NAME("is_on_floor")).booleanize();
}

double gravity_or_default(const Object *p_body, double p_gravity) {
	if (!Math::is_zero_approx(p_gravity)) {
		return p_gravity;
	}
	return default_gravity(Object::cast_to<CharacterBody2D>(p_body) || Object::cast_to<RigidBody2D>(p_body));
}

double scaled_gravity(const Object *p_body, double p_gravity) {
	const double gravity = gravity_or_default(p_body, p_gravity);
	if (!p_body || !p_body->has_meta(SC_NAME("tallowmere_gravity_scale"))) {
		return gravity;
	}
	return gravity * (double)p_body->get_meta(SC_NAME("tallowmere_gravity_scale"));
}

double gravity_out_of_water(const Object *p_body, double p_gravity) {
	const StringName &weight = SC_NAME("tallowmere_weight_out_of_water");
	return p_body->has_meta(weight) ? gravity_or_default(p_body, p_gravity) * (double)p_body->get_meta(weight)
									: scaled_gravity(p_body, p_gravity);
}

bool falls_allowed(Node *p_machine, Object *p_action, const Node *p_body, const char *p_also) {
	if (!read_setting_cached(p_action, SC_NAME("falls")).booleanize()) {
		return false;
	}
	const CharacterBody2D *body = Object::cast_to<CharacterBody2D>(p_body);
	if (!body || body->get_motion_mode() != CharacterBody2D::MOTION_MODE_FLOATING) {
		return true;
	}
	// Asked in every frame, so the text is worked out only once for each.
	constexpr size_t MOST_KNOWN = 4096;
	static auto *const told = new std::set<uint64_t>;
	if (told->size() > MOST_KNOWN) {
		told->clear();
	}
	if (!told->insert(p_action->get_instance_id()).second) {
		return false;
	}
	const auto *machine = Object::cast_to<SCMachine>(p_machine);
	const Ref<SCMachineTemplate> design = machine ? machine->get_template() : Ref<SCMachineTemplate>();
	const String title = p_action->get_class().trim_prefix("SC").trim_suffix("Action").capitalize();
	warn_once_for(design.is_valid() ? (Object *)design.ptr() : p_machine, "falls_floating:" + title,
			vformat("%s on %s has Falls ticked, but %s has its Motion Mode set to Floating, which is for games seen "
					"from above, so it does not fall%s. Untick Falls on the action, or for a side-on game, set the "
					"body's Motion Mode to Grounded.",
					title, name_of(p_machine), body->get_name(), p_also));
	return false;
}
