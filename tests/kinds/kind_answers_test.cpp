// When each kind of action works: in which step, whether it repeats, and how long it goes on. A running machine and the
// inspector rely on these answers, and a wrong one shows only in somebody's game.
#include "stage.h"

#include "sc_action.h"
#include "sc_condition.h"

#include <map>
#include <set>
#include <sstream>

using namespace stage;

namespace {

// Asks a new action of each kind in kinds.inc the eight yes-or-no questions of usual, in run modes
// ONCE and EVERY_FRAME, and compares the answers with a table. The table is sparse: usual gives
// the answer for a kind that is not named, unusual names the exceptions, and listed() turns these
// into a lookup by question and class. A When is a rule and not yet an answer; expected() works it
// out from the action's current settings. OWN_RULE marks a kind whose answer fits none of the
// other rules, and the test passes over it. Conditions have a smaller check of their own at the
// end.
enum When { NEVER, ALWAYS, REPEATING, NOT_REPEATING, LIKE_THE_BASE, OWN_RULE };

// One rule for one question, shared by all the kinds it names. A question may have several rows,
// one for each rule, but a kind may stand in just one of them; listed() fails the test on a second
// mention.
struct Answer {
	const char *question;
	// Takes precedence over the entry in usual for the kinds named below, and for this question
	// alone.
	When when;
	/// Class names without "SC" and "Action".
	const char *kinds;
};

/// What every kind answers that isn't listed below.
const std::map<std::string, When> usual = {{"wants_physics", NEVER}, {"uses_run_mode", NEVER},
		{"finishes_as_it_starts", ALWAYS}, {"works_after_finishing", LIKE_THE_BASE}, {"needs_every_tick", ALWAYS},
		{"has_enter", ALWAYS}, {"has_update", NEVER}, {"has_exit", NEVER}};

// clang-format off
const Answer unusual[] = {
		{"wants_physics", ALWAYS,
				"ApplyForce CameraFollow Chase Crouch Dash Drive Explosion Flee GetContact GetLastCollision "
				"GetOverlapping GetVelocity GetWaterDepth Jump KeepApart KeepDistance LeaveMarks LedgeGrab "
				"MoveCharacter NavigateTo OrbitCamera Patrol Raycast RaycastAll SearchLastKnown SetBodyProperties "
				"SetJoint SetVelocity ShapeCast StepUp StrafeAround Swim Swing TakeCover Translate WallCling Wander"},
		{"wants_physics", OWN_RULE, "Check Assert"},
		{"uses_run_mode", ALWAYS,
				"ApplyForce Assert BoolOperator CallMethod CallStaticMethod Check Clamp ClickToMove DeviceMotion "
				"DrawDebug EmitSignal EventOnInput Expression FindRow FlipSprite FormatString FormatTime "
				"GetActionStrength GetCell GetChildren GetColorComponents GetContact GetCurrentCamera GetData "
				"GetFocus GetInputVector GetLastCollision GetNavigationPoint GetOverlapping GetParent GetProperty "
				"GetScreenSize GetState GetText GetTime GetVectorComponents GetVelocity GetWaterDepth GridMapCell "
				"GroupSwitch Heal Hurt InputCombo Interaction LastDevice MachineVariable Math MouseMotion MousePick "
				"MousePosition PaintTerrain PathProgress Print Raycast RaycastAll RotateTo SampleGradient "
				"ScreenToWorld SendEvent SetAnimationSpeed SetBodyProperties SetCell SetColorComponents SetData "
				"SetDisabled SetPitch SetProperty SetText SetValue SetVariable SetVectorComponents SetVelocity "
				"ShapeCast ShowItem StringToNumber Switch ToGlobal ToLocal TouchCount Vector WorldToScreen"},
		{"uses_run_mode", OWN_RULE, "Group SetJoint SetTreeParameter"},
		{"finishes_as_it_starts", NEVER,
				"Attack Chase ChooseFolder CopyFolder Dash EventOnInput FindRow Flee Flicker FollowPath GetContact "
				"GetData InputCombo Interaction Jump LastDevice LedgeGrab LookAt LookForTarget NavigateTo "
				"NextFrameEvent Patrol RunTemplate SearchLastKnown SetData ShowChoices StartDialogue Swing TakeCover "
				"TakeScreenshot Timer Wander"},
		{"finishes_as_it_starts", NOT_REPEATING,
				"ApplyForce BoolOperator CallMethod CallStaticMethod Check Clamp ClickToMove DeviceMotion DrawDebug "
				"EmitSignal Expression FlipSprite FormatString FormatTime GetActionStrength GetCell GetChildren "
				"GetColorComponents GetCurrentCamera GetFocus GetInputVector GetLastCollision GetNavigationPoint "
				"GetOverlapping GetParent GetProperty GetScreenSize GetState GetText GetTime GetVectorComponents "
				"GetVelocity GetWaterDepth GridMapCell Group GroupSwitch Heal Hurt MachineVariable Math MouseMotion "
				"MousePick MousePosition PaintTerrain PathProgress Print Raycast RaycastAll SampleGradient "
				"ScreenToWorld SetAnimationSpeed SetBodyProperties SetCell SetColorComponents SetDisabled SetJoint "
				"SetPitch SetProperty SetValue SetVariable SetVectorComponents SetVelocity ShapeCast ShowItem "
				"StringToNumber Switch ToGlobal ToLocal TouchCount Vector WorldToScreen"},
		{"finishes_as_it_starts", OWN_RULE,
				"Assert CameraShake CameraZoom EaseAlongCurve EaseVariable FadeScreen GridPath MoveTo PlayAnimation "
				"PlayRandomSound PlaySound PlaySpriteAnimation PlayVideo Punch RebindInput RotateTo ScaleTo "
				"ScreenEffect SendEvent SetBackgroundColor SetEnvironment SetLight SetMaterialColor "
				"SetMaterialTexture SetModulate SetShaderParameter SetText SetTreeParameter SetVisible TextToSpeech "
				"TravelTo TweenProperty Wait"},
		{"works_after_finishing", NEVER,
				"AddNode CameraShake CancelDelayedEvents Carry DisplaySettings Duplicate EaseAlongCurve EaseVariable "
				"EnableNode FadeScreen FindChild ForwardEvents GetLastEvent GetPreviousState GetScene GetValue "
				"GoToPreviousState GridPath LastDevice LookForTarget MakeNoise MoveTo Mute NextFrameEvent "
				"OptionButton Patrol PauseSound PlayMusic PlayRandomSound PlaySound PlaySoundAtPosition PlayVideo "
				"ProceduralPlacement Punch ReadFile Recoil Reparent RunWhenUnfocused ScaleTo ScreenOrientation "
				"ScreenSettings SearchLastKnown SeekAnimation SetBackgroundColor SetBusEffect SetEnvironment "
				"SetLanguage SetLight SetMaterial SetMaterialColor SetMaterialTexture SetModulate SetProcessMode "
				"SetSoundLoop SetUiScale SetVisible SetVolume StopAnimation StopMusic StopSpriteAnimation "
				"TakeScreenshot TextToSpeech Timer ToggleButton TravelTo TweenProperty WarpMouse WriteFile"},
		{"works_after_finishing", ALWAYS, "EventOnInput Flee InputCombo Interaction"},
		{"works_after_finishing", REPEATING, "Assert DrawDebug RotateTo SetPitch"},
		{"works_after_finishing", OWN_RULE,
				"CameraZoom FollowPath PlayAnimation PlaySpriteAnimation SetTreeParameter"},
		{"needs_every_tick", NEVER,
				"CameraShake Carry Clamp DisplaySettings Duplicate FindChild GridPath Mute PauseSound PlayMusic "
				"PlaySoundAtPosition PlayVideo ProceduralPlacement Punch ReadFile Recoil RunWhenUnfocused "
				"ScreenSettings SetEnvironment SetLanguage SetLight SetMaterialColor SetModulate SetUiScale SetVolume "
				"StopMusic TakeScreenshot TweenProperty WriteFile"},
		{"needs_every_tick", REPEATING, "Group SendEvent SetJoint"},
		{"needs_every_tick", NOT_REPEATING, "LastDevice"},
		{"needs_every_tick", OWN_RULE,
				"Assert BulletPattern Check Instantiate MoveTo Rotate RotateTo ScaleTo SetDisabled SetText SetValue "
				"Switch Translate"},
		{"has_update", ALWAYS,
				"AnimationEvent ApplyForce Assert Attack BoolOperator BulletPattern CallMethod CallStaticMethod "
				"CameraFollow CameraZoom Chase Check Clamp ClickToMove CopyFolder Crouch Dash DeviceMotion Drag "
				"DrawDebug Drive EaseAlongCurve EaseVariable EmitSignal EventOnInput Expression FindRow Flee Flicker "
				"FlipSprite FollowPath FormatString FormatTime GetActionStrength GetCell GetChildren "
				"GetColorComponents GetContact GetCurrentCamera GetData GetFocus GetInputVector GetLastCollision "
				"GetNavigationPoint GetOverlapping GetParent GetProperty GetScreenSize GetState GetText GetTime "
				"GetVectorComponents GetVelocity GetWaterDepth GridMapCell Group GroupSwitch HeadBob Heal Hurt "
				"InputCombo Instantiate Interaction Jump KeepApart KeepDistance LastDevice LeaveMarks LedgeGrab "
				"LookAt LookForTarget MachineVariable Math MouseLook MouseMotion MousePick MousePosition "
				"MoveCharacter MoveTo NavigateTo NextFrameEvent OffScreenIndicator OrbitCamera PaintTerrain "
				"PathProgress Patrol Pinch PlayAnimation PlayRandomSound PlaySound PlaySpriteAnimation Print Raycast "
				"RaycastAll Rotate RotateTo SampleGradient ScaleTo ScreenToWorld SearchLastKnown SendEvent "
				"SetAnimationSpeed SetBodyProperties SetCell SetColorComponents SetData SetDisabled SetJoint "
				"SetMaterialTexture SetPitch SetProperty SetText SetTreeParameter SetValue SetVariable "
				"SetVectorComponents SetVelocity SetVisible ShapeCast ShowItem Stamina StepUp StrafeAround "
				"StringToNumber Swim Swing Switch TakeCover TextToSpeech Timer ToGlobal ToLocal TouchCount "
				"TouchGesture Translate TravelTo Vector VirtualJoystick WallCling Wander WeaponSway WorldToScreen"},
		{"has_exit", ALWAYS,
				"Attack CameraFollow CameraShake ChooseFolder ClickToMove Crouch Dash Drag Drive EventOnCollision "
				"EventOnSignal Flicker ForwardEvents GetValue HeadBob Interaction JoypadConnected LastDevice "
				"LookForTarget MouseLook "
				"OffScreenIndicator OptionButton OrbitCamera Patrol PlayRandomSound PlaySound PlaySpriteAnimation Punch "
				"RebindInput RunTemplate ScreenOrientation SetGravity SetTimeScale SetVisible ShowChoices "
				"StartDialogue Swim Swing ToggleButton Translate VirtualJoystick WeaponSway"},
};
// clang-format on

using Kinds = std::map<std::string, When>;

/// Each question's unusual kinds by their class.
std::map<std::string, Kinds> listed() {
	// The outer key is the question, the inner one the full class name. The row with "Check
	// Assert" under wants_physics thus becomes two entries, SCCheckAction and SCAssertAction, both
	// with OWN_RULE.
	std::map<std::string, Kinds> questions;
	for (const Answer &each : unusual) {
		std::istringstream names(each.kinds);
		// Names are split at white space. The compiler joins the string pieces of a row without
		// adding anything between them, so a piece that is followed by another has to end with a
		// space, or the names on both sides of the break would run together into one.
		for (std::string name; names >> name;) {
			// emplace() keeps the entry that is already there and reports false, so a kind listed
			// twice for one question fails here under its short name, and the earlier row stays in
			// force. The built name has to match the class name exactly, because the test looks it
			// up by what get_class() returns.
			EXPECT_TRUE(questions[each.question].emplace("SC" + name + "Action", each.when).second) << name;
		}
	}
	return questions;
}

// Works out the answer for the action as it is at this moment. REPEATING, NOT_REPEATING and
// LIKE_THE_BASE ask repeats(), so the caller has to set the run mode first.
bool expected(When p_when, const SCMachineAction *p_action) {
	switch (p_when) {
		case NEVER: return false;
		case REPEATING: return p_action->repeats();
		case NOT_REPEATING: return !p_action->repeats();
		// An action without a run mode counts as yes, one with a run mode just while it repeats.
		// CameraFollow is not listed under uses_run_mode, so yes is expected in both modes;
		// Raycast is listed there, so its answer has to follow repeats().
		case LIKE_THE_BASE: return !p_action->uses_run_mode() || p_action->repeats();
		// This is the branch for ALWAYS. OWN_RULE would end up here as well and read as yes, which
		// is why the test leaves those kinds out before it calls this.
		default: return true;
	}
}

/// A new one of every kind that is a T.
template <typename T>
std::vector<Ref<T>> one_of_each() {
	// Both macros are defined just for this include and turn each entry of kinds.inc into its
	// class name as text; folder, stem and id are dropped. A kind added to kinds.inc is therefore
	// tested without a change here, and has to give the usual answers until it is listed as an
	// exception.
	const char *const kinds[] = {
#define SC_ACTION_KIND(m_class, m_folder, m_stem, m_id) #m_class,
#define SC_CONDITION_KIND(m_class, m_stem) #m_class,
#include "kinds/kinds.inc"
	};
	std::vector<Ref<T>> made;
	for (const char *kind : kinds) {
		// The array mixes actions and conditions. This keeps the classes that descend from T, so
		// the same list serves both tests.
		if (ClassDB::is_parent_class(kind, T::get_class_static())) {
			// The object is counted by reference, and the Ref in the vector is what keeps it alive
			// while the test uses it.
			made.push_back(ClassDB::instantiate(kind));
		}
	}
	return made;
}

class KindAnswersTest : public Stage {};

} // namespace

// One action serves for all its questions, so the run mode is set again before each call and
// nothing depends on the order in which the questions come.
TEST_F(KindAnswersTest, EachKindWorksWhenItShould) {
	// Built once and outside the loop, so that a name listed twice is reported one time and not
	// again for each action.
	std::map<std::string, Kinds> questions = listed();
	for (const Ref<SCMachineAction> &action : one_of_each<SCMachineAction>()) {
		const std::string name = action->get_class().utf8().get_data();
		for (const auto &[question, others] : usual) {
			// A question without a row in unusual, such as has_enter, gets an empty map from the
			// brackets here. Nothing is found in it, and the usual answer holds.
			const auto found = questions[question].find(name);
			const When when = found == questions[question].end() ? others : found->second;
			// No comparison is made for these. Wait, for one, is skipped for finishes_as_it_starts
			// but still checked on the other questions.
			if (when == OWN_RULE) {
				continue;
			}
			// Kinds that don't use the run mode go through both as well: their answer must not
			// change with a setting that means nothing to them.
			for (const int mode : {SCMachineAction::ONCE, SCMachineAction::EVERY_FRAME}) {
				action->set_run_mode(mode);
				// The question doubles as the name of the method, which is called by that name
				// through Godot and so has to be bound under it. The result is a Variant, and the
				// cast makes it a plain bool to compare.
				EXPECT_EQ((bool)action->call(question.c_str()), expected(when, action.ptr()))
						<< name << " " << question << " in run mode " << mode;
			}
		}
	}
}

// The sets are checked in both directions: a listed condition has to say yes, and one that isn't
// listed has to say no. A new condition that reads physics or depends on variables alone must be
// added to its set.
TEST_F(KindAnswersTest, ConditionsSayWhatTheirAnswerDependsOn) {
	const std::set<std::string> in_physics = {"SCInWaterCondition", "SCTouchingCondition"};
	const std::set<std::string> on_variables = {
			"SCCompareCondition", "SCStringCompareCondition", "SCVariableCondition"};
	for (const Ref<SCMachineCondition> &condition : one_of_each<SCMachineCondition>()) {
		const std::string name = condition->get_class().utf8().get_data();
		EXPECT_EQ(condition->wants_physics(), in_physics.count(name) > 0) << name;
		EXPECT_EQ(condition->depends_only_on_variables(), on_variables.count(name) > 0) << name;
	}
}
