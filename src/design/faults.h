// What keeps a design from doing what it says, in words for its designer: the editor shows them beside the machine, and a
// game warns of those that it meets.
#pragma once

#include "design/state.h"

#include <vector>

class SCMachineAction;
struct SceneButton;

/// Whether the action goes on until its state is left.
bool never_finishes(const SCMachineAction *p_action);
/// What waits for an end that never comes: an action of the state, or a transition on FINISHED, of its own or of the
/// state around it. Empty when nothing does.
String words_for_vain_wait(const SCMachineState *p_state, const SCMachineState *p_around);
/// For a transition whose target isn't there.
String words_for_no_target(const SCMachineState *p_state, const StringName &p_event, const StringName &p_to_state);
/// For one to a state around its own. Empty for others, and when the same event leads on from that one as was meant.
String words_for_state_around(const SCMachineState *p_state, const StringName &p_event, const SCMachineState *p_target);
/// Whether a transition of the state leads to the one of that name, on this event or on any.
bool leads_to(const SCMachineState *p_from, const StringName &p_to, const StringName &p_event = StringName());
/// Whether one lies inside of the other, or in a region beside it.
bool are_active_together(const Array &p_all_states, const SCMachineState *p_a, const SCMachineState *p_b);
/// Adds the loops that keep each other from ending.
void add_loop_faults(const Array &p_all_states, PackedStringArray &r_faults);

/// Adds the actions that hold a file which needs the one that they lie in: the edited scene, the template, if it is one of its
/// own, or whatever else they were loaded from.
void add_scene_faults(
		const Array &p_all_states, const String &p_scene, const Resource *p_template, PackedStringArray &r_faults);
/// Adds the names that other machines share and that this design uses without sharing them. p_design: whose states they are.
void add_unshared_faults(const Array &p_all_states, const Array &p_variables, const Object *p_design, Node *p_scene,
		PackedStringArray &r_faults);
/// To be called when some file may need others than before.
void forget_files();

/// The variables that a machine's own actions and transitions fill, declared or not.
PackedStringArray variables_filled_in(const Array &p_all_states);
/// Adds the conditions that ask for a variable which the machine can't have, as after it was renamed. p_others: those that it
/// has without declaring them.
void add_unknown_faults(const Array &p_all_states, const Array &p_variables, const PackedStringArray &p_others,
		PackedStringArray &r_faults);

/// Adds the questions that are asked before the answer that leads on can come.
void add_question_faults(const Array &p_all_states, const Array &p_variables, const Object *p_design, Node *p_scene,
		PackedStringArray &r_faults);

/// The buttons of a scene, as neighbours.h tells them.
std::vector<SceneButton> find_buttons(Node *p_scene);
/// Whether one of these states does. Only then a machine has to do with buttons that stand still.
bool pauses_game(const Array &p_states);
/// Adds the pauses that stop a button which they wait for.
void add_pause_faults(const Node *p_machine, const Array &p_all_states, Node *p_scene, PackedStringArray &r_faults);

/// Adds a first state that was made by itself, where one of the list was meant.
void add_first_state_faults(const Array &p_listed, const SCMachineState *p_first, PackedStringArray &r_faults);

/// All that is wrong with these states, nested ones included, and these variables. p_first: the one to start in, if there
/// is one.
PackedStringArray faults_in(const Array &p_all_states, const SCMachineState *p_first, const Array &p_variables);
