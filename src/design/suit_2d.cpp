// Settings are made for 3D, in metres. On a machine that works on a 2D node they start with the values below, or with
// as many pixels as their metres make.
#include "common/names.h"
#include "common/nodes.h"
#include "design/shown_design.h"
#include "sc_action.h"
#include "sc_condition.h"
#include "sc_machine_base.h"

#include <algorithm>

/// Stands for "what it starts with, in pixels".
static const char *const PIXELS = "px";

static constexpr const char *in_pixels[] = {"SCProceduralPlacementAction:cell_size", "SCRandomVectorAction:radius",
		"SCInteractionAction:reach", "SCMakeNoiseAction:max_distance", "SCShapeCastAction:radius",
		"SCShapeCastAction:distance", "SCRaycastAction:distance", "SCRaycastAllAction:distance",
		"SCDistanceCondition:distance", "SCMoveCharacterAction:speed", "SCMoveCharacterAction:stop_within",
		"SCJumpAction:height", "SCDashAction:distance", "SCStepUpAction:tallest_step", "SCCrouchAction:crouched_height",
		"SCLedgeGrabAction:reach_up", "SCLedgeGrabAction:over_the_edge", "SCSwimAction:settles_at",
		"SCSwimAction:swim_speed", "SCWallClingAction:slide_speed", "SCJumpAction:away_from_wall",
		"SCDriveAction:top_speed", "SCDriveAction:acceleration", "SCTranslateAction:speed",
		"SCCameraShakeAction:strength", "SCFollowPathAction:speed", "SCAlertAlliesAction:within",
		"SCAttackAction:unarmed_reach", "SCChaseAction:speed", "SCInRangeCondition:closer_than",
		"SCInRangeCondition:but_further_than", "SCChaseAction:stop_within", "SCFleeAction:speed",
		"SCFleeAction:safe_distance", "SCFleeAction:look_ahead", "SCKeepApartAction:personal_space",
		"SCKeepApartAction:push", "SCKeepDistanceAction:no_closer_than", "SCKeepDistanceAction:no_further_than",
		"SCKeepDistanceAction:spread", "SCKeepDistanceAction:speed", "SCPatrolAction:speed",
		"SCSearchLastKnownAction:speed", "SCSearchLastKnownAction:arrive_within", "SCStrafeAroundAction:speed",
		"SCTakeCoverAction:within", "SCTakeCoverAction:eye_height", "SCTakeCoverAction:speed",
		"SCTakeCoverAction:arrive_within", "SCWanderAction:radius", "SCWanderAction:speed", "SCExplosionAction:radius",
		"SCExplosionAction:push", "SCNavigateToAction:speed", "SCGetNavigationPointAction:within",
		"SCClickToMoveAction:reach"};

static Dictionary make_table() {
	Dictionary table;
	table["SCClickToMoveAction:stop_within"] = 10.0;
	// On a platform of a few tiles he would be at both markers at once, and stand still.
	table["SCPatrolAction:arrive_within"] = 4.0;
	// Hens would stand still in a small yard: all of it would be where they are.
	table["SCWanderAction:arrive_within"] = 4.0;
	// Most things in 2D are seen from the side, and would stand on their heads on the way back.
	table["SCFollowPathAction:turn_to_face"] = false;
	table["SCSwingAction:pump"] = 300.0;
	table["SCSwingAction:shortest"] = 16.0;
	table["SCDrawDebugAction:to_point"] = Vector2(0, 0);
	table["SCDrawDebugAction:target_position"] = Vector2(0, 50);
	table["SCDrawDebugAction:size"] = Vector2(64, 64);
	table["SCProceduralPlacementAction:frequency"] = 0.004;
	table["SCRandomVectorAction:center"] = Vector2(0, 0);
	table["SCRandomVectorAction:size"] = Vector2(320, 320);
	table["SCMakeNoiseAction:place"] = Vector2(0, 0);
	table["SCPunchAction:amount"] = Vector2(0.3, 0.3);
	table["SCScaleToAction:to"] = Vector2(1, 1);
	table["SCToLocalAction:global_point"] = Vector2(0, 0);
	table["SCToGlobalAction:local_point"] = Vector2(0, 0);
	table["SCShapeCastAction:size"] = Vector2(32, 32);
	table["SCShapeCastAction:direction"] = Vector2(0, 1);
	table["SCWorldToScreenAction:place"] = Vector2(0, 0);
	table["SCRaycastAction:direction"] = Vector2(0, 1);
	table["SCRaycastAllAction:direction"] = Vector2(0, 1);
	table["SCMoveCharacterAction:toward_place"] = Vector2(0, 0);
	table["SCMoveToAction:to"] = Vector2(0, 0);
	table["SCLookAtAction:place"] = Vector2(0, 0);
	table["SCInstantiateAction:place"] = Vector2(0, 0);
	table["SCNavigateToAction:to"] = Vector2(0, 0);
	table["SCGetNavigationPointAction:near"] = Vector2(0, 0);
	table["SCVectorAction:first"] = Vector2(0, 0);
	table["SCVectorAction:second"] = Vector2(0, 0);
	table["SCGetVectorComponentsAction:vector"] = Vector2(0, 0);
	table["SCCameraFollowAction:offset"] = Vector2(0, 0);
	table["SCCameraZoomAction:to"] = 1.5;
	table["SCApplyForceAction:force"] = Vector2(0, -160);
	table["SCSetVelocityAction:velocity"] = Vector2(0, 0);
	table["SCCarryAction:throw"] = Vector2(200, -120);
	table["SCDuplicateAction:offset"] = Vector2(0, 0);
	table["SCInstantiateAction:offset"] = Vector2(0, 0);
	for (const char *setting : in_pixels) {
		table[setting] = PIXELS;
	}
	return table;
}

Dictionary SCMachineAction::starts_in_2d() {
	static const auto &table = *new Dictionary(make_table());
	return table.duplicate(true);
}

void SCMachineAction::suit_settings_2d(Object *p_object) {
	ERR_FAIL_NULL(p_object);
	const String prefix = kind_name(p_object) + ":";
	const Dictionary table = starts_in_2d();
	const Array keys = table.keys();
	for (int64_t i = 0; i < keys.size(); i++) {
		const String key = keys[i];
		if (!key.begins_with(prefix)) {
			continue;
		}
		const StringName setting = key.substr(prefix.length());
		const Variant value = table[key];
		const bool is_measured = value.get_type() == Variant::STRING;
		p_object->set(setting, is_measured ? Variant((double)p_object->get(setting) * pixels_per_metre()) : value);
	}
}

// ---- What the machine open in the editor works on ----

static int shown_state = -1;

void SCMachineAction::set_shown_on_2d(int state) { shown_state = std::clamp(state, -1, 1); }

int SCMachineAction::get_shown_on_2d() { return shown_state; }

bool SCMachineAction::shown_on_2d(const Object *object) {
	const SCMachineBase *machine = Object::cast_to<SCMachineBase>(object);
	if (object && !machine && !Object::cast_to<SCMachineAction>(object) &&
			!Object::cast_to<SCMachineCondition>(object)) {
		machine = Object::cast_to<SCMachineBase>(live_object(object->get(SC_NAME("machine"))));
	}
	if (!machine) {
		return shown_state == 1;
	}
	return is_2d_node(edited_target(machine));
}
