// What Set Text and Get Text do while a machine runs.
#include "kinds/action_shapes.h"
#include "kinds/property_text.h"
#include "kinds/ui/texts.h"
#include "world/input.h"

#include <godot_cpp/classes/rich_text_label.hpp>

namespace {

// ---- Set Text ----

/// A line is left half shown when its state is left in the middle. The mark on the node tells the next words that they would
/// be cut off.
const StringName &being_revealed() { return SC_NAME("tallowmere_revealing"); }

void show_part(Node *node, double share) {
	node->set(SC_NAME("visible_ratio"), share);
	if (share < 1.0) {
		node->set_meta(being_revealed(), true);
	} else {
		node->remove_meta(being_revealed());
	}
}

struct SetText final : SCNativeAction {
	using K = SCSetTextAction;

	void enter(SCMachineBase *machine, Object *action, int index) override {
		Node *node = write(machine, action, index);
		const double seconds = SC_SETTING(action, reveal_seconds);
		if (node && seconds > 0 && has_property(node, SC_NAME("visible_ratio"))) {
			show_part(node, 0.0);
			machine->slot(index)[SC_NAME("revealed")] = 0.0;
			return;
		}
		if (node && seconds > 0) {
			warn(machine, action, index, K::SHOWS_ALL_AT_ONCE);
		} else if (node && node->has_meta(being_revealed())) {
			show_part(node, 1.0);
		}
		if (!runs_every_frame(action)) {
			machine->finish(index);
		}
	}

	void update(SCMachineBase *machine, Object *action, int index, double delta) override {
		Dictionary memory = machine->slot(index);
		const Variant revealed = memory.get(SC_NAME("revealed"), Variant());
		if (revealed.get_type() == Variant::NIL) {
			if (runs_every_frame(action)) {
				write(machine, action, index);
			}
			return;
		}
		constexpr double SHORTEST = 0.001;
		const double seconds = SC_SETTING(action, reveal_seconds);
		const StringName skip_input = SC_SETTING(action, skip_input);
		const bool skipped = !skip_input.is_empty() && machine->is_inside_tree() && take_press(machine, skip_input);
		const double share = skipped ? 1.0 : (double)revealed + delta / std::max(seconds, SHORTEST);
		Node *node = node_for_path(machine, SC_SETTING(action, node_path));
		if (node) {
			show_part(node, std::min(share, 1.0));
		}
		if (node && share < 1.0) {
			memory[SC_NAME("revealed")] = share;
			return;
		}
		memory.erase(SC_NAME("revealed"));
		machine->finish(index);
	}

private:
	static void warn(SCMachineBase *machine, Object *action, int index, K::Problem which) {
		warn_action_once(machine, action, index, SC_NAME("_warn_text"), which);
	}

	/// The node that shows the words now; null when there is none.
	static Node *write(SCMachineBase *machine, Object *action, int index) {
		Node *node = node_for_path(machine, SC_SETTING(action, node_path));
		if (!node || !has_property(node, SC_NAME("text"))) {
			warn(machine, action, index, node ? K::NO_WORDS : K::NO_NODE);
			return nullptr;
		}
		const StringName variable = SC_SETTING(action, text_variable);
		const String words =
				variable.is_empty() ? (String)SC_SETTING(action, text) : machine->get_value(variable, "").stringify();
		const String filled = fill_in_translated(words, machine, node, node);
		if (filled.contains("{")) {
			warn(machine, action, index, K::NO_VARIABLE);
		}
		// A box in which the player types would put the caret elsewhere.
		if (node->get(SC_NAME("text")) != Variant(filled)) {
			node->set(SC_NAME("text"), filled);
		}
		return node;
	}
};

// ---- Get Text ----

struct GetText final : SCRepeatingAction {
	using K = SCGetTextAction;

	void act(SCMachineBase *machine, Object *action, int index, double scale) override {
		const auto warn = [&](K::Problem which, const Variant &node, const Variant &now = Variant()) {
			warn_action_once(machine, action, index, SC_NAME("_warn_get_text"), which, node, now);
		};
		const Node *node = node_for_path(machine, SC_SETTING(action, node_path));
		const StringName store_in = SC_SETTING(action, store_in);
		if (!node) {
			warn(K::NO_NODE, Variant());
		} else if (!has_property(node, SC_NAME("text"))) {
			warn(K::NO_WORDS, node);
		} else if (store_in.is_empty()) {
			warn(K::NO_STORE, node);
		} else {
			const RichTextLabel *rich = Object::cast_to<RichTextLabel>(node);
			const String words = rich ? rich->get_parsed_text() : node->get(SC_NAME("text")).stringify();
			store_fitted(machine, store_in, words, [&](const Variant &now) { warn(K::NOT_FOR_TEXT, node, now); });
		}
	}
};

} // namespace

SC_NATIVES(texts) {
	register_native_action<SetText>("set_text");
	register_native_action<GetText>("get_text");
}
