// How a kind of action or condition is written: jump.h has its settings, jump.cpp its words, jump_native.cpp what it does.
//
// The three stand in the folder that the kind's row in kinds.inc names, a condition's in conditions/. Tools that several
// categories need have files of their own beside this one.
//
// ---- Settings ----
//
//     class SCWaitAction : public SCMachineAction {
//         SC_KIND(SCWaitAction, SCMachineAction, .uses_run_mode = false)
//
//     public:
//         double seconds = 1.0;                        // settings: plain fields with their starting values
//         Unit unit = SECONDS;                         // enum Unit : int { SECONDS, BEATS };
//
//         String _summary() const override;
//     };
//
//     void SCWaitAction::_bind_methods() {
//         using K = SCWaitAction;
//         about<K>("What the kind does, for the game maker.");
//         setting<&K::seconds>(SC::seconds(), "How long to wait.");
//         setting<&K::unit>(choices<K::Unit>({{"SECONDS", "Seconds"}, {"BEATS", "Beats"}}), "In what.")
//                 .shown_if([](const K &k) { return k.seconds > 0; });
//     }
//
// A setting is called like its field. So a field that game makers have saved is never renamed. Choices are saved by their
// numbers, which stay as well.
// From a setting's line follow its accessors set_NAME and get_NAME, its property, its text in the editor, whether it
// takes a value of any type, and when the inspector shows it. From the facts in SC_KIND follow the answers to the
// base's questions (design/answers.h); a kind with a rule of its own overrides that one question. Facts aren't inherited: a
// kind that derives from another states them all. Enter, update and exit are forwarded by the base to the compiled
// implementation. A kind that starts with other values in what it inherits sets them in a set_starting_values().
// A condition says SC_CONDITION(class, facts...) and is otherwise the same.
//
// Further words: anything(Variant::FLOAT) for a Variant field that looks like a float to scripts,
// anything(Variant::VECTOR3, SCTakes::NUMBERS) for a size that a variable may give as a single number, list_of(type),
// resource("SCItem"), range("0,10,1"), multiline(), layers_3d(), hinted(hint, text). A setter that does more stands
// first: setting<&K::set_feel, &K::get_feel>("feel", ...), with the field private. A kind with an enum called When
// writes its facts with SCWhen.
//
// ---- What it does ----
//
// An implementation starts from action_shapes.h, which has what many of them do alike. What it asks about the things of a
// game has one home in src/world, so that all kinds go by the same answer:
//
//     what a thing is like at rest, and what passes on it    passing.h; added_pose.h for its place, fades.h for how it shows
//     where it looks, and which way it went last             facing.h, body_notes.h
//     whether it takes part in the game                      in_the_game.h
//     whether what was started is still on                   playback.h
//     who has the mouse, and whose a click is                mouse_owner.h, pointer_over_ui.h
//     who has the focus, and gets it back                    focus_owner.h
//
// Memory: a struct of the action's own, see common/own_memory.h. What is to end with the state is handed to lasts_with_state
// and needs no exit; a kind without any other says .is_taken_off.
//
// When a scene comes back, its machines enter their states again, but for the actions that are over. Those that had begun are
// entered anew, and can ask machine->begins_again(index). What can't be seen from outside is told: .begins_once for a jump or a
// blow; .outside_part for music or the pointer, or _outside_part when the settings decide; and, as the action is
// entered, machine->goes_on_with_state(index) when something of it outlasts its finish and ends with the state.
//
// A machine that leads out of the scene itself comes back to the state from which something outside last led it on; see
// machine/way_back.cpp. What an action sends while it is called is its end. One that finds what the machine waits for says so
// with send_event_led_by. And one that asks the player something, pauses the game or leads away is .passed_over, or answers
// _is_passed_over when the settings decide.
//
// ---- How to add one, such as Hop ----
//
//  1. Write hop.h, hop.cpp and hop_native.cpp. The last one ends with SC_NATIVES(hop) { register_native_action<Hop>("hop"); }
//     or, for a condition, with register_native_condition("SCHopCondition", &check_hop) in there.
//  2. Give it a row in kinds.inc, or it is passed over: SC_ACTION_KIND(SCHopAction, transform, hop, hop). The first "hop" names
//     the script that a project may have for it, the second one is the id in hop_native.cpp.
//  3. Name its lengths, speeds and places in design/suit_2d.cpp: on 2D nodes they begin with pixels.
//  4. Write a test of what it does, in tests/kinds.
//  5. Run ./test, which says what the tables of all kinds lack: tests/contract.inc what is saved of it,
//     tests/scripts/kinds_at_work.gd how an action is played, and tests/kinds/kind_answers_test.cpp what it answers unlike most.
#pragma once

#include "common/nodes.h"
#include "common/values.h"
#include "common/warnings.h"
#include "common/words.h"
#include "design/settings.h"
#include "sc_action.h"
#include "sc_condition.h"
#include "sc_machine_base.h"
#include "sc_native_actions.h"

using namespace godot;

/// Ends the text of a setting that holds a group.
#define SC_JOIN_GROUP " Put nodes into a group in the Node dock, under Groups."
/// Ends the text of a setting for what changes by the second.
#define SC_INT_IS_ROUNDED                                                                                              \
	" An int variable is rounded each time the state is left. Where that is often, take a float one, or put this "     \
	"into a state around."

// ---- The class ----

#define SC_KIND(m_class, m_base, ...)                                                                                  \
	GDCLASS(m_class, m_base)                                                                                           \
	SC_FIELD_ACCESSORS                                                                                                 \
	SC_KIND_CLASS(m_class)                                                                                             \
	SC_ANSWERS(SCActionAnswers, __VA_ARGS__)                                                                           \
	static void _bind_methods();                                                                                       \
                                                                                                                       \
public:                                                                                                                \
	m_class() {                                                                                                        \
		run_mode =                                                                                                     \
				m_class::_own_answers().every_frame_at_first ? SCMachineAction::EVERY_FRAME : SCMachineAction::ONCE;   \
		m_class::set_starting_values();                                                                                \
	}                                                                                                                  \
                                                                                                                       \
private:

#define SC_CONDITION(m_class, ...)                                                                                     \
	GDCLASS(m_class, SCMachineCondition)                                                                               \
	SC_FIELD_ACCESSORS                                                                                                 \
	SC_KIND_CLASS(m_class)                                                                                             \
	SC_ANSWERS(SCConditionAnswers, __VA_ARGS__)                                                                        \
	static void _bind_methods();                                                                                       \
                                                                                                                       \
private:

/// The registry learns of the class from its declaration.
#define SC_KIND_CLASS(m_class)                                                                                         \
	static inline const SCKindClass _kind_entry =                                                                      \
			SCKindClass(#m_class, [] { ::godot::ClassDB::register_class<m_class>(); });

#define SC_ANSWERS(m_type, ...)                                                                                        \
protected:                                                                                                             \
	static const m_type &_own_answers() {                                                                              \
		static constexpr m_type answers = {__VA_ARGS__};                                                               \
		return answers;                                                                                                \
	}                                                                                                                  \
	const m_type &_answers() const override { return _own_answers(); }                                                 \
	const ::godot::StringName &_kind_class() const override { return get_class_static(); }
