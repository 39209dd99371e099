// What Set Visible does while a machine runs: show, hide, fade and blink one node.
//
// Several actions can work on the same node, so what they must know of each other lives on the node itself, as
// metadata: the running fade, where it goes, and how the node was before. A fade is known by its direction: a node that
// fades in counts as shown, one that fades out as hidden.
#include "common/callable.h"
#include "kinds/lasting_changes.h"
#include "kinds/shapes.h"
#include "kinds/ui/visibility.h"
#include "kinds/ui/visible.h"

#include <godot_cpp/classes/callback_tweener.hpp>
#include <godot_cpp/classes/canvas_item.hpp>
#include <godot_cpp/classes/control.hpp>
#include <godot_cpp/classes/property_tweener.hpp>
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
class ShownAgain final : public SCCallable {
	void run(Object *owner, const Variant **arguments, int argument_count) const override {
		Control *control = Object::cast_to<Control>(owner);
		if (!control || !control->is_visible()) {
			return;
		}
		const bool fading_out = control->has_meta(SC_FADE) && !(bool)control->get_meta(SC_FADING_IN, false);
		if (!fading_out) {
			put_back_input(control);
		}
	}

public:
	explicit ShownAgain(Control *p_control) : SCCallable(p_control, "Set Visible: shown again") {}
};

/// What was there before the first block is kept, however often the input is blocked again.
void block_input(Control *p_control) {
	if (!p_control->has_meta(SC_MOUSE_FILTER)) {
		p_control->set_meta(SC_MOUSE_FILTER, p_control->get_mouse_filter());
	}
	p_control->set_mouse_filter(Control::MOUSE_FILTER_IGNORE);
	if (!p_control->has_meta(SC_INPUT_INSIDE)) {
		p_control->set_meta(SC_INPUT_INSIDE,
				Array::make(p_control->get_mouse_behavior_recursive(), p_control->get_focus_behavior_recursive()));
		const Callable watch(memnew(ShownAgain(p_control)));
		p_control->set_meta(SC_INPUT_WATCH, watch);
		p_control->connect(SC_NAME("visibility_changed"), watch);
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

void set_alpha(CanvasItem *p_item, double p_alpha) {
	Color color = p_item->get_modulate();
	color.a = (float)p_alpha;
	p_item->set_modulate(color);
}

/// How opaque the node is when it is fully shown.
double resting_alpha(CanvasItem *p_item) {
	if (p_item->has_meta(SC_ALPHA)) {
		return p_item->get_meta(SC_ALPHA);
	}
	const double alpha = p_item->get_modulate().a;
	return alpha > 0 ? alpha : 1;
}

/// True when a fade was running.
bool cancel_fade(CanvasItem *p_item) {
	if (!p_item->has_meta(SC_FADE)) {
		return false;
	}
	const Ref<Tween> tween = p_item->get_meta(SC_FADE);
	p_item->remove_meta(SC_FADE);
	p_item->remove_meta(SC_FADING_IN);
	if (tween.is_valid() && tween->is_valid()) {
		tween->kill();
	}
	return true;
}

/// The last step of a fade.
class FadeDone final : public SCCallable {
	bool fading_in;
	double alpha;

	void run(Object *owner, const Variant **arguments, int argument_count) const override {
		CanvasItem *item = Object::cast_to<CanvasItem>(owner);
		if (!fading_in) {
			// The next show must not find it transparent.
			item->set_visible(false);
			set_alpha(item, alpha);
		}
		for (const StringName &mark : {SC_FADE, SC_FADING_IN, SC_ALPHA}) {
			item->remove_meta(mark);
		}
	}

public:
	FadeDone(CanvasItem *p_item, bool p_fading_in, double p_alpha) :
			SCCallable(p_item, "Set Visible: fade done"), fading_in(p_fading_in), alpha(p_alpha) {}
};

Ref<Tween> start_fade(CanvasItem *p_item, bool p_fading_in, double p_seconds) {
	const double alpha = resting_alpha(p_item);
	p_item->set_meta(SC_ALPHA, alpha);
	if (!p_item->is_visible()) {
		set_alpha(p_item, 0);
	}
	p_item->set_visible(true);
	const Ref<Tween> tween = p_item->create_tween();
	tween->set_pause_mode(Tween::TWEEN_PAUSE_PROCESS);
	tween->tween_property(p_item, NodePath("modulate:a"), p_fading_in ? alpha : 0.0, p_seconds);
	tween->tween_callback(Callable(memnew(FadeDone(p_item, p_fading_in, alpha))));
	p_item->set_meta(SC_FADE, tween);
	p_item->set_meta(SC_FADING_IN, p_fading_in);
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
			start_blinking(machine->slot(index), node, action, shown);
			return;
		}
		note_lasting_change(node, SC_NAME("visible"));
		if (CanvasItem *item = Object::cast_to<CanvasItem>(node)) {
			if (const Ref<Tween> fade = set_shown(item, action); fade.is_valid()) {
				machine->slot(index)[SC_NAME("tween")] = fade;
				return;
			}
		} else {
			node->set(SC_NAME("visible"), wanted(action, shown));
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
		Dictionary memory = machine->slot(index);
		Node *node = blinking_node(memory);
		memory.erase(SC_NAME("blink_node"));
		if (!node) {
			return;
		}
		if (Control *control = Object::cast_to<Control>(node);
				control && !(bool)SC_SETTING(action, block_input_when_hidden)) {
			put_back_input(control);
		}
		node->remove_meta(seen_at_rest_key());
		show(node, action, memory[SC_NAME("was_visible")]);
	}

private:
	static bool wanted(Object *action, bool shown_now) {
		const int64_t what = SC_SETTING(action, what);
		return what == TOGGLE ? !shown_now : what == SHOW;
	}

	static void show(Node *node, Object *action, bool shown) {
		suit_input(node, action, shown);
		node->set(SC_NAME("visible"), shown);
	}

	/// Gives the fade that was started, or null when the node is as wanted at once.
	static Ref<Tween> set_shown(CanvasItem *item, Object *action) {
		const bool shown_now = item->has_meta(SC_FADE) ? (bool)item->get_meta(SC_FADING_IN, false)
													   : item->is_visible() && item->get_modulate().a > 0;
		const bool shown = wanted(action, shown_now);
		const bool was_fading = cancel_fade(item);
		suit_input(item, action, shown);

		const double seconds = SC_SETTING(action, fade_seconds);
		if (seconds <= 0 || !item->is_inside_tree()) {
			if (shown || was_fading) {
				set_alpha(item, resting_alpha(item));
			}
			item->remove_meta(SC_ALPHA);
			item->set_visible(shown);
			return {};
		}
		if (!was_fading && shown == shown_now) {
			if (!shown) {
				item->set_visible(false);
			}
			return {};
		}
		return start_fade(item, shown, seconds);
	}

	static void start_blinking(Dictionary memory, Node *node, Object *action, bool shown) {
		if (CanvasItem *item = Object::cast_to<CanvasItem>(node); item && cancel_fade(item)) {
			set_alpha(item, resting_alpha(item));
			item->remove_meta(SC_ALPHA);
		}
		node->set_meta(seen_at_rest_key(), shown);
		memory[SC_NAME("blink_node")] = node;
		memory[SC_NAME("was_visible")] = shown;
		memory[SC_NAME("blink_time")] = 0.0;
		show(node, action, wanted(action, shown));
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
			show(node, action, !(bool)node->get(SC_NAME("visible")));
		}
	}
};

} // namespace

SC_NATIVES(visibility) { register_native_action<SetVisible>("set_visible"); }
