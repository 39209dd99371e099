// What Start Dialogue does while a machine runs.
//
// Nearly every step runs code of the game: an answer's change can lead out of the state, a box can be freed or taken by
// another dialogue. A Talk is looked up anew for each of them by the action's memory, which says whether it still goes on.
#include "common/ids.h"
#include "common/kept_memory.h"
#include "common/twins.h"
#include "kinds/action_shapes.h"
#include "kinds/quests/quest_script.h"
#include "kinds/ui/dialogue_scripts.h"
#include "kinds/ui/paused_box.h"
#include "kinds/ui/start_dialogue.h"
#include "world/mouse_owner.h"
#include "world/passing.h"

#include <godot_cpp/classes/collision_object2d.hpp>
#include <godot_cpp/classes/collision_object3d.hpp>
#include <godot_cpp/classes/display_server.hpp>
#include <godot_cpp/classes/rigid_body2d.hpp>
#include <godot_cpp/classes/rigid_body3d.hpp>
#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/classes/window.hpp>
#include <godot_cpp/variant/utility_functions.hpp>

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

/// Holds the player still and shows the mouse, as long as the talk lasts.
void hold_player(SCMachineBase *machine, Dictionary memory) {
	Node *player = machine->is_inside_tree() ? machine->get_tree()->get_first_node_in_group("player") : nullptr;
	if (!player || player == machine_target(machine) ||
			at_rest(player, SC_NAME("process_mode")) == Variant(Node::PROCESS_MODE_DISABLED)) {
		return;
	}
	memory[SC_NAME("held")] = player;
	memory[SC_NAME("speeds")] = keep_bodies_in_world(player, memory);
	change(memory, player, SC_NAME("process_mode"), becomes((int64_t)Node::PROCESS_MODE_DISABLED));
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

/// Ends the talk on the screen and lets everybody go. A second call does nothing.
void release(Dictionary memory) {
	if (memory.get(SC_NAME("let_go"), false)) {
		return;
	}
	memory[SC_NAME("let_go")] = true;
	Node *box = live_node(memory.get(SC_NAME("box"), Variant()));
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
		roll_on(memory[SC_NAME("speeds")]);
		give_back_mouse(MouseUse::TALKING);
	}
	stop_voice(memory);
	if (box) {
		box->call(SC_NAME("close"));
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
		const Callable finish = memory[SC_NAME("finish")];
		const uint64_t machine_id = machine->get_instance_id();
		release(memory);
		quest_script().call(SC_NAME("talked"), dialogue, machine->is_inside_tree() ? machine->get_tree() : nullptr);
		finish.call();
		if (!finished_event.is_empty() && ObjectDB::get_instance(machine_id)) {
			pass_on(machine, StringName(), finished_event, Variant(), SCLedBy::ITS_END);
		}
	}

	/// The box goes to somebody else, or is gone: the state goes on, and nobody hears that the talk was had.
	void break_off() {
		const Callable finish = memory[SC_NAME("finish")];
		release(memory);
		finish.call();
	}

private:
	Node *open_box() const { return is_over() ? nullptr : live_node(memory.get(SC_NAME("box"), Variant())); }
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

// ---- The action ----

/// One that was saved in its midst knows where it was. All else that it remembers was about that time.
Dictionary memory_at_its_line(SCMachineBase *machine, int index) {
	Dictionary memory = kept_memory(machine, index);
	const StringName line = memory.get(SC_NAME("line"), StringName());
	memory.clear();
	memory[SC_NAME("line")] = line;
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
		const uint64_t box_id = box->get_instance_id();
		if (box->call(SC_NAME("is_talking"))) {
			box->emit_signal(SC_NAME("taken_over"));
		}
		// The other dialogue's state went on, which may have ended this one, or begun a third dialogue in the box.
		box = node_of(box_id);
		if (!machine->still_here()) {
			return;
		}
		if (!box || box->call(SC_NAME("is_talking"))) {
			machine->finish(index);
			return;
		}
		warn_of_paused_box(machine, action, index, box);
		begin(machine, action, index, box);
	}

	void exit(SCMachineBase *machine, Object *action, int index) override { release(machine->slot(index)); }

	void translate(SCMachineBase *machine, Object *action, int index) override {
		Talk{machine, action, machine->slot(index)}.translate();
	}

private:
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

	static void begin(SCMachineBase *machine, Object *action, int index, Node *box) {
		Dictionary memory = memory_at_its_line(machine, index);
		memory[SC_NAME("box")] = box;
		memory[SC_NAME("finish")] = machine->finisher(index);
		Array listeners;
		const std::pair<const char *, void (*)(Talk &, const Variant &)> signals[] = {
				{"moved_on", [](Talk &talk, const Variant &) { talk.move_on(); }},
				{"answered",
						[](Talk &talk, const Variant &answer) {
							talk.take_answer(answer.get_type() == Variant::NIL ? -1 : (int64_t)answer);
						}},
				{"taken_over", [](Talk &talk, const Variant &) { talk.break_off(); }},
				{"tree_exited", break_off_if_gone}};
		for (const auto &[signal, work] : signals) {
			const Callable listener = when_talking(machine, action, memory, work);
			listeners.push_back(Array::make(StringName(signal), listener));
			box->connect(signal, listener);
		}
		memory[SC_NAME("listeners")] = listeners;
		if (SC_SETTING(action, hold_the_player_still)) {
			hold_player(machine, memory);
		}
		keep_awake(box, memory);
		Talk{machine, action, memory}.go_on();
	}
};

} // namespace

SC_NATIVES(start_dialogue) { register_native_action<StartDialogue>("have_conversation"); }
