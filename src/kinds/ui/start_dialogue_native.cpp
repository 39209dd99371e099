// What Start Dialogue does while a machine runs.
//
// Nearly every step runs code of the game: an answer's change can lead out of the state, a box can be freed or taken by
// another dialogue. A Talk is looked up anew for each of them by the action's memory, which says whether it still goes on.
#include "common/ids.h"
#include "common/kept_memory.h"
#include "common/twins.h"
#include "design/state.h"
#include "kinds/action_shapes.h"
#include "kinds/quests/quest_script.h"
#include "kinds/ui/dialogue_scripts.h"
#include "kinds/ui/paused_box.h"
#include "kinds/ui/start_dialogue.h"
#include "world/mouse_owner.h"
#include "world/passing.h"
#include "world/users.h"

#include <godot_cpp/classes/collision_object2d.hpp>
#include <godot_cpp/classes/collision_object3d.hpp>
#include <godot_cpp/classes/display_server.hpp>
#include <godot_cpp/classes/rigid_body2d.hpp>
#include <godot_cpp/classes/rigid_body3d.hpp>
#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/classes/window.hpp>
#include <godot_cpp/variant/utility_functions.hpp>

#include <algorithm>
#include <initializer_list>
#include <utility>

namespace {

bool is_dialogue_box(const Node *node) { return node && dialogue_box_script().is_script_of(node); }

// ---- What changes for a talk ----

/// As long as the talk lasts: a game that is saved or left meanwhile goes on with everybody as they were.
void change(Dictionary memory, Object *object, const StringName &property, const SCMake &make) {
	Array changes = memory.get(SC_NAME("changes"), Array());
	changes.push_back(put_on(object, property, make, COVERS));
	memory[SC_NAME("changes")] = changes;
}

void put_changes_back(Dictionary memory) {
	const Array changes = memory.get(SC_NAME("changes"), Array());
	memory.erase(SC_NAME("changes"));
	for (int64_t i = changes.size(); i-- > 0;) {
		take_off((int64_t)changes[i]);
	}
}

// ---- The player waits ----

/// Bodies of a disabled node leave the physics world. Whoever noticed the player would hear that he went and, after the
/// talk, that he came: that would begin it anew. So his stay. Gives the speeds of those that roll, by their ids.
Dictionary keep_bodies_in_world(Node *player, Dictionary memory) {
	Array all = player->find_children("*", "", true, false);
	all.push_front(player);
	Dictionary speeds;
	for (const Variant &each : std::as_const(all)) {
		with_twin<CollisionObject2D, CollisionObject3D>(live_object(each), [&](auto *body) {
			if (body != player && body->get_process_mode() != Node::PROCESS_MODE_INHERIT) {
				// It goes on by itself.
				return;
			}
			int64_t mode = body->DISABLE_MODE_KEEP_ACTIVE;
			with_twin<RigidBody2D, RigidBody3D>(body, [&](auto *rolling) {
				// He would roll on, and forgets his speeds when he stands.
				mode = rolling->DISABLE_MODE_MAKE_STATIC;
				speeds[(int64_t)rolling->get_instance_id()] =
						Array::make(rolling->get_linear_velocity(), rolling->get_angular_velocity());
			});
			change(memory, body, SC_NAME("disable_mode"), becomes(mode));
		});
	}
	return speeds;
}

/// Who can't move can't get out of the way either.
void keep_from_harm(Node *player, Dictionary memory) {
	for (const Variant &hurt_box : player->find_children("*", "SCHurtBox", true, false)) {
		change(memory, live_object(hurt_box), SC_NAME("process_mode"), becomes((int64_t)Node::PROCESS_MODE_DISABLED));
	}
}

/// Once the player goes on.
void roll_on(const Dictionary &speeds) {
	for (const Variant &id : std::as_const(speeds).keys()) {
		if (Object *body = ObjectDB::get_instance((int64_t)id)) {
			const Array before = speeds[id];
			body->set(SC_NAME("linear_velocity"), before[0]);
			body->set(SC_NAME("angular_velocity"), before[1]);
		}
	}
}

/// Of several players the one who has used whoever talks, otherwise the first.
Node *player_to_hold(SCMachineBase *machine) {
	const Array players = machine->is_inside_tree() ? machine->get_tree()->get_nodes_in_group("player") : Array();
	const int64_t index = players.find(last_user_of(machine_target(machine)));
	return players.is_empty() ? nullptr : live_node(players[std::max<int64_t>(index, 0)]);
}

/// Holds the player still and shows the mouse, as long as the talk lasts.
void hold_player(SCMachineBase *machine, Dictionary memory) {
	Node *player = player_to_hold(machine);
	if (!player || player == machine_target(machine) ||
			at_rest(player, SC_NAME("process_mode")) == Variant(Node::PROCESS_MODE_DISABLED)) {
		return;
	}
	memory[SC_NAME("held")] = player;
	memory[SC_NAME("speeds")] = keep_bodies_in_world(player, memory);
	keep_from_harm(player, memory);
	change(memory, player, SC_NAME("process_mode"), becomes((int64_t)Node::PROCESS_MODE_DISABLED));
	sc_native_helper(SC_NAME("work_out_time_scale"), Array());
	take_mouse(MouseUse::TALKING);
}

// ---- The box ----

bool goes_on_in_pause(int64_t mode) {
	return mode == Node::PROCESS_MODE_ALWAYS || mode == Node::PROCESS_MODE_WHEN_PAUSED;
}

/// A box below the player, such as a HUD, would stand still with him. What keeps it going in a pause of the game stays, and
/// the talk goes on after that, too.
void keep_awake(Node *box, Dictionary memory) {
	const Node *player = live_node(memory.get(SC_NAME("held"), Variant()));
	if (!player || !player->is_ancestor_of(box)) {
		return;
	}
	Node *deciding = box;
	while (deciding->get_process_mode() == Node::PROCESS_MODE_INHERIT && deciding->get_parent() != player) {
		deciding = deciding->get_parent();
	}
	change(memory, goes_on_in_pause(deciding->get_process_mode()) ? deciding : box, SC_NAME("process_mode"),
			[](const Variant &now) -> Variant {
				return goes_on_in_pause(now) ? now : Variant((int64_t)Node::PROCESS_MODE_PAUSABLE);
			});
}

void stop_voice(Dictionary memory) {
	if (memory.get(SC_NAME("spoke"), false)) {
		DisplayServer::get_singleton()->tts_stop();
		memory[SC_NAME("spoke")] = false;
	}
}

/// Gives the box back and lets everybody go.
void leave_box(Dictionary memory) {
	Node *box = live_node(memory.get(SC_NAME("box"), Variant()));
	const bool only_waited = memory.erase(SC_NAME("waits"));
	// The listeners hold this memory, so it must not go on holding them.
	const Array listeners = memory.get(SC_NAME("listeners"), Array());
	memory.erase(SC_NAME("listeners"));
	memory.erase(SC_NAME("box"));
	for (const Variant &each : listeners) {
		const Array pair = each;
		if (box && box->is_connected(pair[0], pair[1])) {
			box->disconnect(pair[0], pair[1]);
		}
	}
	put_changes_back(memory);
	if (memory.erase(SC_NAME("held"))) {
		sc_native_helper(SC_NAME("work_out_time_scale"), Array());
		roll_on(memory[SC_NAME("speeds")]);
		give_back_mouse(MouseUse::TALKING);
	}
	stop_voice(memory);
	if (box && !only_waited) {
		const uint64_t id = box->get_instance_id();
		box->call(SC_NAME("close"));
		if (node_of(id)) {
			box->emit_signal(SC_NAME("given_back"));
		}
	}
}

/// Ends the talk. A second call does nothing.
void release(Dictionary memory) {
	if (!memory.get(SC_NAME("let_go"), false)) {
		memory[SC_NAME("let_go")] = true;
		leave_box(memory);
	}
}

// ---- The talk ----

struct Talk {
	SCMachineBase *machine;
	Object *action;
	Dictionary memory;

	bool is_over() const { return memory.get(SC_NAME("let_go"), false); }

	void show(Object *line) {
		Object *dialogue = live_object(SC_SETTING(action, conversation));
		const StringName id = line->get(SC_NAME("id"));
		memory[SC_NAME("line")] = id;
		conversation_script().call(
				SC_NAME("note_heard"), conversation_script().call(SC_NAME("heard_key"), dialogue, id));
		PackedStringArray words;
		TypedArray<int64_t> offered;
		const Array answers = line->get(SC_NAME("answers"));
		for (int64_t i = 0; i < answers.size(); i++) {
			Object *answer = live_object(answers[i]);
			if (answer && is_offered(dialogue, id, answer, i)) {
				words.push_back(answer->get(SC_NAME("words")));
				offered.push_back(i);
			}
		}
		memory[SC_NAME("offered")] = offered;
		memory[SC_NAME("answers")] = is_picked_at_random(line) ? PackedStringArray() : words;
		const String speaker = line->call(SC_NAME("shown_speaker"));
		// An answer's condition is code of the game, too.
		if (Node *box = open_box()) {
			const String said = shown(box, line->get(SC_NAME("words"))), spoken = box->atr(said);
			box->call(SC_NAME("show_line"), shown(box, speaker), said, line->call(SC_NAME("shown_portrait")),
					shown_answers(box), line->get(SC_NAME("actor")));
			speak(dialogue, speaker, spoken);
		}
	}

	/// From the line that it has come to, which may be the first.
	void go_on() {
		Object *line = current_line();
		if (!line) {
			Object *dialogue = live_object(SC_SETTING(action, conversation));
			line = dialogue ? live_object(dialogue->call(SC_NAME("first_line"))) : nullptr;
		}
		if (line) {
			show(line);
		}
	}

	void translate() {
		Object *line = current_line();
		if (Node *box = line ? open_box() : nullptr) {
			box->call(SC_NAME("translate_line"), shown(box, line->call(SC_NAME("shown_speaker"))),
					shown(box, line->get(SC_NAME("words"))), shown_answers(box));
		}
	}

	void move_on() {
		Object *line = current_line();
		if (!line) {
			return;
		}
		const Array offered = memory.get(SC_NAME("offered"), Array());
		if (is_picked_at_random(line) && !offered.is_empty()) {
			take_answer((int64_t)((uint32_t)UtilityFunctions::randi() % (uint64_t)offered.size()));
		} else {
			go_to(line->get(SC_NAME("next_line")));
		}
	}

	void note_choice() {
		machine->forget_arrival();
		// A single answer decides nothing.
		if (Array(memory.get(SC_NAME("offered"), Array())).size() > 1) {
			machine->forget_save();
		}
	}

	void take_answer(int64_t pick) {
		const Array offered = memory.get(SC_NAME("offered"), Array());
		Object *line = current_line();
		if (!line || pick < 0 || pick >= offered.size()) {
			return;
		}
		const int64_t place = offered[pick];
		const Array answers = line->get(SC_NAME("answers"));
		const Variant kept = place < answers.size() ? answers[place] : Variant();
		Object *answer = live_object(kept);
		if (!answer) {
			return;
		}
		const Variant conversation = SC_SETTING(action, conversation);
		conversation_script().call(SC_NAME("note_heard"),
				conversation_script().call(
						SC_NAME("heard_key"), live_object(conversation), line->get(SC_NAME("id")), place));
		const StringName next = answer->get(SC_NAME("to_line")), event = answer->get(SC_NAME("send_event"));
		const bool is_last = !line_behind(next);
		const Variant quest = answer->get(SC_NAME("start_quest"));
		SceneTree *tree = machine->is_inside_tree() ? machine->get_tree() : nullptr;
		const uint64_t machine_id = machine->get_instance_id();
		answer->call(SC_NAME("make_change"), machine);
		if (live_object(quest)) {
			quest_script().call(SC_NAME("start"), quest, tree);
		}
		if (!event.is_empty() && ObjectDB::get_instance(machine_id)) {
			pass_on(machine, StringName(), event, Variant(), SCLedBy::ITS_END);
		}
		// Any of the three may have led out of the state.
		if (!is_over() && ObjectDB::get_instance(machine_id)) {
			go_to(next);
		} else if (is_last) {
			quest_script().call(SC_NAME("talked"), conversation, tree);
		}
	}

	/// With nothing to go to, the talk is over.
	void go_to(const StringName &next) {
		if (Object *found = line_behind(next)) {
			show(found);
			return;
		}
		Object *dialogue = live_object(SC_SETTING(action, conversation));
		const StringName finished_event = SC_SETTING(action, finished_event);
		const uint64_t machine_id = machine->get_instance_id();
		const Callable finish = end();
		quest_script().call(SC_NAME("talked"), dialogue, machine->is_inside_tree() ? machine->get_tree() : nullptr);
		finish.call();
		if (!finished_event.is_empty() && ObjectDB::get_instance(machine_id)) {
			pass_on(machine, StringName(), finished_event, Variant(), SCLedBy::ITS_END);
		}
	}

	/// The box goes to somebody else, or is gone: the state goes on, and nobody hears that the talk was had.
	void break_off() { end().call(); }

private:
	/// Gives what finishes the action. Whoever comes back to a talk that is over has it anew.
	Callable end() {
		const Callable finish = memory[SC_NAME("finish")];
		release(memory);
		memory.erase(SC_NAME("line"));
		return finish;
	}

	/// Null once the talk has left it, and while it waits for it.
	Node *open_box() const {
		return is_over() || memory.has(SC_NAME("waits")) ? nullptr : live_node(memory.get(SC_NAME("box"), Variant()));
	}
	String shown(const Node *box, const Variant &words) const {
		return fill_in_translated(words, machine, machine_target(machine), box);
	}
	PackedStringArray shown_answers(const Node *box) const {
		PackedStringArray answers = memory[SC_NAME("answers")];
		for (String &words : answers) {
			words = shown(box, words);
		}
		return answers;
	}
	static bool is_picked_at_random(const Object *line) { return (int64_t)line->get(SC_NAME("answers_are")) == 1; }

	bool is_offered(Object *dialogue, const StringName &id, Object *answer, int64_t place) const {
		return answer->call(SC_NAME("offered"), machine, Dictionary()) &&
				!(answer->get(SC_NAME("only_once")).booleanize() &&
						conversation_script().call(SC_NAME("was_picked"), dialogue, id, place));
	}

	Object *line_called(const StringName &id) const {
		Object *dialogue = live_object(SC_SETTING(action, conversation));
		return dialogue ? live_object(dialogue->call(SC_NAME("line"), id)) : nullptr;
	}
	/// Null at the end of the talk.
	Object *line_behind(const StringName &next) const { return next.is_empty() ? nullptr : line_called(next); }
	Object *current_line() const {
		return is_over() ? nullptr : line_called(memory.get(SC_NAME("line"), StringName()));
	}

	void speak(Object *dialogue, const String &speaker, const String &words) {
		Object *voice = dialogue ? live_object(dialogue->call(SC_NAME("voice_of"), speaker)) : nullptr;
		if (voice && !String(voice->get(SC_NAME("voice"))).is_empty()) {
			voice->call(SC_NAME("speak"), words);
			memory[SC_NAME("spoke")] = true;
		} else {
			stop_voice(memory);
		}
	}
};

// ---- What the box tells ----

/// Belongs to the box's talk: the memory holds this, until the talk lets go of it.
template <typename Work>
Callable when_talking(SCMachineBase *machine, Object *action, const Dictionary &memory, Work work) {
	return when_heard(machine, action, "Start Dialogue",
			[memory, work](SCMachineBase *hearing, Object *heard, const Variant &told) {
				Talk talk{hearing, heard, memory};
				if (!talk.is_over()) {
					work(talk, told);
				}
			});
}

/// The box has left the tree. It may only have changed its parent.
void break_off_if_gone(Talk &talk, const Variant &told) {
	when_talking(talk.machine, talk.action, talk.memory, [](Talk &later, const Variant &) {
		const Node *box = live_node(later.memory.get(SC_NAME("box"), Variant()));
		if (!box || !box->is_inside_tree()) {
			later.break_off();
		}
	}).call_deferred();
}

// ---- Whose the box is ----

using Hearing = void (*)(Talk &, const Variant &);

/// Until it leaves the box, the talk hears of these signals.
void listen_to(Node *box, Talk &talk, std::initializer_list<std::pair<const char *, Hearing>> signals) {
	talk.memory[SC_NAME("box")] = box;
	Array listeners;
	for (const auto &[signal, work] : signals) {
		const Callable listener = when_talking(talk.machine, talk.action, talk.memory, work);
		listeners.push_back(Array::make(StringName(signal), listener));
		box->connect(signal, listener);
	}
	talk.memory[SC_NAME("listeners")] = listeners;
}

void make_way(Talk &talk, const Variant &);

void talk_in(Node *box, Talk &talk) {
	listen_to(box, talk,
			{{"moved_on", [](Talk &heard, const Variant &) { heard.move_on(); }},
					{"answered",
							[](Talk &heard, const Variant &answer) {
								heard.note_choice();
								heard.take_answer(answer.get_type() == Variant::NIL ? -1 : (int64_t)answer);
							}},
					{"taken_over", make_way}, {"tree_exited", break_off_if_gone}});
	if (SC_SETTING(talk.action, hold_the_player_still)) {
		hold_player(talk.machine, talk.memory);
	}
	keep_awake(box, talk.memory);
	talk.go_on();
}

/// The next talk may take the box in the same frame.
void come_back(Talk &talk, const Variant &) {
	when_talking(talk.machine, talk.action, talk.memory, [](Talk &later, const Variant &) {
		Node *box = live_node(later.memory.get(SC_NAME("box"), Variant()));
		if (box && !box->call(SC_NAME("is_talking"))) {
			leave_box(later.memory);
			talk_in(box, later);
		}
	}).call_deferred();
}

void wait_for(Node *box, Talk &talk) {
	listen_to(box, talk, {{"given_back", come_back}, {"tree_exited", break_off_if_gone}});
	talk.memory[SC_NAME("waits")] = true;
}

/// Another dialogue needs the box. Where only its answers lead on, the talk comes back afterwards.
void make_way(Talk &talk, const Variant &) {
	if (!talk.memory[SC_NAME("comes_back")]) {
		talk.break_off();
		return;
	}
	Node *box = live_node(talk.memory.get(SC_NAME("box"), Variant()));
	const uint64_t id = id_of(box);
	leave_box(talk.memory);
	if (node_of(id) && !talk.is_over()) {
		wait_for(box, talk);
	}
}

// ---- The action ----

/// One that was saved in its midst knows where it was, and whether it waited. All else that it remembers was about that time.
Dictionary memory_at_its_line(SCMachineBase *machine, int index) {
	Dictionary memory = kept_memory(machine, index);
	const Variant line = memory.get(SC_NAME("line"), StringName()), waits = memory.has(SC_NAME("waits"));
	memory.clear();
	memory[SC_NAME("line")] = line;
	memory[SC_NAME("waited")] = waits;
	return memory;
}

struct StartDialogue final : SCNativeAction {
	void enter(SCMachineBase *machine, Object *action, int index) override {
		const auto give_up = [&](SCStartDialogueAction::Problem which, Node *there = nullptr) {
			action->call(SC_NAME("_warn_dialogue"), machine, index, which, there);
			machine->finish(index);
		};
		Object *dialogue = live_object(SC_SETTING(action, conversation));
		if (!dialogue || !live_object(dialogue->call(SC_NAME("first_line")))) {
			return give_up(SCStartDialogueAction::NO_DIALOGUE);
		}
		const NodePath path = SC_SETTING(action, box_path);
		Node *box = find_box(machine, path);
		if (!box) {
			return path.is_empty() ? give_up(SCStartDialogueAction::NO_BOX)
								   : give_up(SCStartDialogueAction::NO_BOX_THERE, machine_node_at(machine, path));
		}
		Talk talk{machine, action, memory_at_its_line(machine, index)};
		talk.memory[SC_NAME("finish")] = machine->finisher(index);
		talk.memory[SC_NAME("comes_back")] = !leads_on_by_itself(machine->running_state());
		const uint64_t box_id = box->get_instance_id();
		if (box->call(SC_NAME("is_talking")) && !talk.memory[SC_NAME("waited")]) {
			box->emit_signal(SC_NAME("taken_over"));
		}
		// The other dialogue's state went on, which may have ended this one, or begun a third dialogue in the box.
		box = node_of(box_id);
		if (!machine->still_here()) {
			return;
		}
		if (box && !box->call(SC_NAME("is_talking"))) {
			warn_of_paused_box(machine, action, index, box);
			talk_in(box, talk);
		} else if (box && talk.memory[SC_NAME("comes_back")]) {
			wait_for(box, talk);
		} else {
			machine->finish(index);
		}
	}

	void exit(SCMachineBase *machine, Object *action, int index) override { release(machine->slot(index)); }

	void translate(SCMachineBase *machine, Object *action, int index) override {
		Talk{machine, action, machine->slot(index)}.translate();
	}

private:
	static bool leads_on_by_itself(const Ref<SCMachineState> &state) {
		return state.is_null() || state->waits_for_finish() || state->is_end_state;
	}

	static Node *find_box(SCMachineBase *machine, const NodePath &path) {
		if (!path.is_empty()) {
			Node *node = machine_node_at(machine, path);
			return is_dialogue_box(node) ? node : nullptr;
		}
		if (!machine->is_inside_tree()) {
			return nullptr;
		}
		SceneTree *tree = machine->get_tree();
		for (Node *from : {tree->get_current_scene(), (Node *)tree->get_root()}) {
			for (const Variant &each :
					from ? Array(from->find_children("*", "PanelContainer", true, false)) : Array()) {
				if (Node *node = live_node(each); is_dialogue_box(node)) {
					return node;
				}
			}
		}
		return nullptr;
	}
};

} // namespace

SC_NATIVES(start_dialogue) { register_native_action<StartDialogue>("have_conversation"); }
