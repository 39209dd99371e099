// What Set Visible does while a machine runs: show, hide, fade and blink one node.
//
// A fade is known by its direction: a node that fades in counts as shown, one that fades out as hidden.
#include "common/callable.h"
#include "common/helper_of.h"
#include "common/kept_memory.h"
#include "kinds/action_shapes.h"
#include "kinds/ui/visibility.h"
#include "kinds/ui/visible.h"
#include "world/fades.h"
#include "world/passing.h"

#include <godot_cpp/classes/canvas_item.hpp>
#include <godot_cpp/classes/control.hpp>
#include <godot_cpp/classes/tween.hpp>

#include <cmath>

namespace {

// ---- A control's input ----

void put_back_input(Control *p_control) {
	if (p_control->has_meta(SC_MOUSE_FILTER)) {
		p_control->set_mouse_filter((Control::MouseFilter)(int64_t)p_control->get_meta(SC_MOUSE_FILTER));
		p_control->remove_meta(SC_MOUSE_FILTER);
	}
	if (p_control->has_meta(SC_INPUT_INSIDE)) {
		const Array inside = p_control->get_meta(SC_INPUT_INSIDE);
		p_control->set_mouse_behavior_recursive((Control::MouseBehaviorRecursive)(int64_t)inside[0]);
		p_control->set_focus_behavior_recursive((Control::FocusBehaviorRecursive)(int64_t)inside[1]);
		p_control->remove_meta(SC_INPUT_INSIDE);
	}
	if (p_control->has_meta(SC_INPUT_WATCH)) {
		const Callable watch = p_control->get_meta(SC_INPUT_WATCH);
		if (p_control->is_connected(SC_NAME("visibility_changed"), watch)) {
			p_control->disconnect(SC_NAME("visibility_changed"), watch);
		}
		p_control->remove_meta(SC_INPUT_WATCH);
	}
}

/// Gives a control its input back when anything shows it.
void answer_when_shown(Control *p_control) {
	const bool fades_out = !fades_in(p_control).value_or(true);
	if (p_control->is_visible() && !fades_out) {
		put_back_input(p_control);
	}
}

/// A saved game brings back what was blocked, but not who waits for the control to be shown.
void wait_to_be_shown(Control *p_control) {
	if (p_control->has_meta(SC_INPUT_INSIDE) && !p_control->has_meta(SC_INPUT_WATCH)) {
		const Callable watch = when_called(p_control, "Set Visible: shown again", answer_when_shown);
		p_control->set_meta(SC_INPUT_WATCH, watch);
		p_control->connect(SC_NAME("visibility_changed"), watch);
	}
}

/// What was there before the first block is kept, however often the input is blocked again.
void block_input(Control *p_control) {
	if (!p_control->has_meta(SC_MOUSE_FILTER)) {
		p_control->set_meta(SC_MOUSE_FILTER, p_control->get_mouse_filter());
	}
	p_control->set_mouse_filter(Control::MOUSE_FILTER_IGNORE);
	if (!p_control->has_meta(SC_INPUT_INSIDE)) {
		p_control->set_meta(SC_INPUT_INSIDE,
				Array::make(p_control->get_mouse_behavior_recursive(), p_control->get_focus_behavior_recursive()));
		wait_to_be_shown(p_control);
	}
	p_control->set_mouse_behavior_recursive(Control::MOUSE_BEHAVIOR_DISABLED);
	p_control->set_focus_behavior_recursive(Control::FOCUS_BEHAVIOR_DISABLED);
}

/// A control about to be shown answers again; one about to be hidden stops answering where the designer wants that.
void suit_input(Node *p_node, Object *p_action, bool p_shown) {
	Control *control = Object::cast_to<Control>(p_node);
	if (!control) {
		return;
	}
	if (p_shown) {
		put_back_input(control);
	} else if ((bool)SC_SETTING(p_action, block_input_when_hidden)) {
		block_input(control);
	}
}

// ---- Fades ----

const SCShown &how_it_shows() {
	static const SCShown *const shown = new SCShown{.seen = "visible",
			.strength = "modulate",
			.in_mark = "metadata/" + String(SC_FADING_IN),
			.full_mark = "metadata/" + String(SC_ALPHA),
			.tween_mark = "metadata/" + String(SC_FADE)};
	return *shown;
}

/// What is to be shown must not be transparent for good.
void be_opaque(CanvasItem *p_item) {
	if (Color(without_short_changes(p_item, SC_NAME("modulate"))).a <= 0) {
		set_for_good(p_item, SC_NAME("modulate:a"), Color(0, 0, 0, 1));
	}
}

Ref<Tween> start_fade(CanvasItem *p_item, bool p_in, double p_seconds) {
	const Ref<Tween> tween = p_item->create_tween();
	tween->set_pause_mode(Tween::TWEEN_PAUSE_PROCESS);
	fade(p_item, how_it_shows(), p_in, p_seconds, tween);
	return tween;
}

// ---- Set Visible ----

struct SetVisible final : SCNativeAction {
	using enum SCSetVisibleAction::What;

	void enter(SCMachineBase *machine, Object *action, int index) override {
		Node *node = node_for_path(machine, SC_SETTING(action, node_path));
		const Variant shown = node ? node->get(SC_NAME("visible")) : Variant();
		if (shown.get_type() != Variant::BOOL) {
			action->call(SC_NAME("_say_cannot"), machine, index);
			machine->finish(index);
			return;
		}
		if ((double)SC_SETTING(action, blink_every) > 0) {
			start_blinking(machine, index, node, action, shown);
			return;
		}
		if (CanvasItem *item = Object::cast_to<CanvasItem>(node)) {
			if (const Ref<Tween> fade = set_shown(machine, index, item, action); fade.is_valid()) {
				machine->slot(index)[SC_NAME("tween")] = fade;
				return;
			}
		} else {
			set_for_good(node, SC_NAME("visible"), wanted(machine, action, index, shown));
		}
		machine->finish(index);
	}

	void update(SCMachineBase *machine, Object *action, int index, double delta) override {
		Dictionary memory = machine->slot(index);
		if (memory.has(SC_NAME("blink_node"))) {
			blink(memory, action, delta);
			return;
		}
		const Ref<Tween> tween = memory.get(SC_NAME("tween"), Variant());
		if (tween.is_null() || !tween->is_valid() || !tween->is_running()) {
			machine->finish(index);
		}
	}

	void exit(SCMachineBase *machine, Object *action, int index) override {
		const Dictionary memory = machine->slot(index);
		if (!memory.has(SC_NAME("blink"))) {
			return;
		}
		take_off(memory[SC_NAME("blink")]);
		Node *node = blinking_node(memory);
		if (Control *control = Object::cast_to<Control>(node)) {
			const bool stays_blocked = !control->is_visible() && (bool)SC_SETTING(action, block_input_when_hidden);
			stays_blocked ? block_input(control) : put_back_input(control);
		}
	}

private:
	static bool wanted(SCMachineBase *machine, Object *action, int index, bool shown_now) {
		const int64_t what = SC_SETTING(action, what);
		return what == TOGGLE ? toggled(machine, index, shown_now) : what == SHOW;
	}

	/// Gives the fade that was started, or null when the node is as wanted at once.
	static Ref<Tween> set_shown(SCMachineBase *machine, int index, CanvasItem *item, Object *action) {
		const std::optional<bool> fades = fades_in(item);
		const bool shown_now = fades.value_or(item->is_visible() && item->get_modulate().a > 0);
		const bool shown = wanted(machine, action, index, shown_now);
		suit_input(item, action, shown);
		if (shown) {
			be_opaque(item);
		}
		const double seconds = SC_SETTING(action, fade_seconds);
		if (seconds > 0 && item->is_inside_tree() && (fades || shown != shown_now)) {
			return start_fade(item, shown, seconds);
		}
		show_at_once(item, how_it_shows(), shown);
		return {};
	}

	static void start_blinking(SCMachineBase *machine, int index, Node *node, Object *action, bool shown) {
		if (fades_in(node)) {
			show_at_once(node, how_it_shows(), shown);
		}
		Dictionary memory = machine->slot(index);
		memory[SC_NAME("blink_node")] = node;
		memory[SC_NAME("blink_time")] = 0.0;
		const bool first = wanted(machine, action, index, shown);
		suit_input(node, action, first);
		const uint64_t blink = put_on(node, SC_NAME("visible"), becomes(first), COVERS);
		memory[SC_NAME("blink")] = lasts_with_state(machine, index, blink);
	}

	static Node *blinking_node(const Dictionary &memory) {
		return Object::cast_to<Node>(memory.get(SC_NAME("blink_node"), Variant()).get_validated_object());
	}

	static void blink(Dictionary memory, Object *action, double delta) {
		Node *node = blinking_node(memory);
		const double every = SC_SETTING(action, blink_every);
		if (!node || every <= 0) {
			return;
		}
		const double time = (double)memory[SC_NAME("blink_time")] + delta;
		const double flips = std::trunc(time / every);
		memory[SC_NAME("blink_time")] = time - flips * every;
		if (std::fmod(flips, 2) == 1) {
			const bool shown = !(bool)node->get(SC_NAME("visible"));
			suit_input(node, action, shown);
			remake(memory[SC_NAME("blink")], becomes(shown));
		}
	}
};

} // namespace

SC_NATIVES(visibility) {
	register_native_action<SetVisible>("set_visible");
	register_native_helper("wait_to_be_shown", &helper_of<&wait_to_be_shown>);
}
