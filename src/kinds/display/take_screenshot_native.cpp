// What Take Screenshot does while a machine runs.
#include "common/ids.h"
#include "kinds/display/take_screenshot.h"
#include "kinds/shapes.h"

#include <godot_cpp/classes/control.hpp>
#include <godot_cpp/classes/dir_access.hpp>
#include <godot_cpp/classes/display_server.hpp>
#include <godot_cpp/classes/file_access.hpp>
#include <godot_cpp/classes/parallax_background.hpp>
#include <godot_cpp/classes/project_settings.hpp>
#include <godot_cpp/classes/rendering_server.hpp>
#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/classes/time.hpp>
#include <godot_cpp/classes/viewport_texture.hpp>
#include <godot_cpp/classes/window.hpp>

namespace {

using K = SCTakeScreenshotAction;

// ---- The file ----

String save_picture(const Ref<Image> &picture, const String &named, bool timed) {
	if (picture.is_null() || picture->is_empty()) {
		return String();
	}
	// Where this fails, saving does too.
	DirAccess::make_dir_recursive_absolute(ProjectSettings::get_singleton()->globalize_path(K::folder()));
	String stem = named.strip_edges().validate_filename();
	if (stem.is_empty()) {
		stem = "screenshot";
	}
	if (timed) {
		stem += " " + Time::get_singleton()->get_datetime_string_from_system(false, true).replace(":", "-");
	}
	String path = vformat("%s/%s.png", K::folder(), stem);
	for (int number = 2; timed && FileAccess::file_exists(path); number++) {
		path = vformat("%s/%s (%d).png", K::folder(), stem, number);
	}
	return picture->save_png(path) == OK ? path : String();
}

// ---- The interface ----

// Hiding and showing tell the game, which may free any node meanwhile: the lists are asked for what still lives.

void hide_the_ui(const Node *root, Array items, Array layers, bool behind) {
	const Array children = root->get_children();
	for (int64_t i = 0; i < children.size(); i++) {
		Node *child = live_node(children[i]);
		// A fade belongs to the picture.
		if (!child || child->get_name() == SC_NAME("TallowMereScreenFade")) {
			continue;
		}
		if (CanvasLayer *layer = Object::cast_to<CanvasLayer>(child)) {
			if (layer->get_layer() <= 0 || Object::cast_to<ParallaxBackground>(layer)) {
				hide_the_ui(layer, items, layers, true);
			} else if (layer->is_visible()) {
				layers.push_back(layer);
				layer->hide();
			}
			continue;
		}
		Control *control = behind ? nullptr : Object::cast_to<Control>(child);
		if (!control) {
			if (behind || !Object::cast_to<Viewport>(child)) {
				hide_the_ui(child, items, layers, behind);
			}
		} else if (control->is_visible()) {
			items.push_back(control);
			control->hide();
		}
	}
}

template <typename T>
void show_all(const Array &hidden) {
	for (int64_t i = 0; i < hidden.size(); i++) {
		if (T *each = Object::cast_to<T>(live_object(hidden[i]))) {
			each->show();
		}
	}
}
void show_again(const Array &items, const Array &layers) {
	show_all<CanvasItem>(items);
	show_all<CanvasLayer>(layers);
}

/// A control that is hidden loses the focus, and whoever plays with a gamepad would be stuck in the menu afterwards.
class KeptFocus {
	uint64_t id = 0;
	bool shown = false;

public:
	KeptFocus() = default;
	explicit KeptFocus(const Viewport *view) {
		if (const Control *owner = view->gui_get_focus_owner()) {
			id = owner->get_instance_id();
			shown = owner->has_focus(true);
		}
	}
	/// Unless another control has it by now.
	void give_back() const {
		Control *owner = Object::cast_to<Control>(node_of(id));
		if (owner && owner->is_inside_tree() && owner->is_visible_in_tree() &&
				owner->get_focus_mode_with_override() != Control::FOCUS_NONE &&
				!owner->get_viewport()->gui_get_focus_owner()) {
			owner->grab_focus(!shown);
		}
	}
};

// ---- Taking it ----

void after(SCMachineBase *machine, Object *action, const String &path) {
	if (path.is_empty()) {
		action->call(SC_NAME("_warn_screenshot"), machine, -1, K::NOT_SAVED);
		machine->send_event(SC_SETTING(action, failed_event));
	} else {
		store(machine, SC_SETTING(action, store_path_in), path);
	}
}

class PictureTaken final : public SCCallable {
	/// The state may have ended, and its template with it, before the frame is drawn.
	const Ref<Resource> kept_action;
	const uint64_t view;
	const uint64_t machine;
	const Array items;
	const Array layers;
	const KeptFocus focus;
	const String name;
	const Callable finish;

	Ref<Image> picture() const {
		const Viewport *shown = Object::cast_to<Viewport>(node_of(view));
		return shown ? shown->get_texture()->get_image() : Ref<Image>();
	}

	void run(Object *action, const Variant **arguments, int argument_count) const override {
		const Ref<Image> taken = picture();
		show_again(items, layers);
		focus.give_back();
		SCMachineBase *asker = Object::cast_to<SCMachineBase>(node_of(machine));
		if (asker) {
			refresh_settings(asker, action);
		}
		const String path = save_picture(taken, name, SC_SETTING(action, add_date_and_time));
		if (asker) {
			after(asker, action, path);
		}
		if (finish.is_valid()) {
			finish.call();
		}
	}

public:
	PictureTaken(SCMachineBase *p_machine, Object *p_action, int p_index, const String &p_name, const Array &p_items,
			const Array &p_layers, const KeptFocus &p_focus) :
			SCCallable(p_action, "Take Screenshot: picture taken"),
			kept_action(Object::cast_to<Resource>(p_action)), view(id_of(p_machine->get_viewport())),
			machine(id_of(p_machine)), items(p_items), layers(p_layers), focus(p_focus), name(p_name),
			finish(p_machine->finisher(p_index)) {}
};

struct TakeScreenshot final : SCNativeAction {
	void enter(SCMachineBase *machine, Object *action, int index) override {
		if (DisplayServer::get_singleton()->get_name() == "headless" || !machine->is_inside_tree()) {
			action->call(SC_NAME("_warn_screenshot"), machine, index, K::NO_SCREEN);
			send_and_finish(machine, index, SC_SETTING(action, failed_event));
			return;
		}
		const bool hides = SC_SETTING(action, hide_ui);
		const String name = fill_in(SC_SETTING(action, file_name), machine, machine_target(machine), Dictionary());
		const TypedArray<CanvasItem> items;
		const TypedArray<CanvasLayer> layers;
		const Window *window = machine->get_tree()->get_root();
		const KeptFocus focus = hides ? KeptFocus(window) : KeptFocus();
		const Callable taken(memnew(PictureTaken(machine, action, index, name, items, layers, focus)));
		RenderingServer::get_singleton()->connect(SC_NAME("frame_post_draw"), taken, Object::CONNECT_ONE_SHOT);
		// Last, since the game may do anything when it hears of it; what is hidden comes back all the same.
		if (hides) {
			hide_the_ui(window, items, layers, false);
		}
	}
};

// ---- For scripts ----

Variant save_picture_helper(const Array &p_arguments) {
	ERR_FAIL_COND_V(p_arguments.size() != 3, String());
	return save_picture(
			Ref<Image>(Object::cast_to<Image>(live_object(p_arguments[0]))), p_arguments[1], is_truthy(p_arguments[2]));
}
Variant hide_the_ui_helper(const Array &p_arguments) {
	ERR_FAIL_COND_V(p_arguments.size() != 4, Variant());
	const Node *root = live_node(p_arguments[0]);
	ERR_FAIL_NULL_V(root, Variant());
	hide_the_ui(root, p_arguments[1], p_arguments[2], is_truthy(p_arguments[3]));
	return Variant();
}
Variant show_again_helper(const Array &p_arguments) {
	ERR_FAIL_COND_V(p_arguments.size() != 2, Variant());
	show_again(p_arguments[0], p_arguments[1]);
	return Variant();
}
Variant after_helper(const Array &p_arguments) {
	ERR_FAIL_COND_V(p_arguments.size() != 3, Variant());
	Object *action = live_object(p_arguments[0]);
	SCMachineBase *machine = Object::cast_to<SCMachineBase>(live_object(p_arguments[1]));
	ERR_FAIL_COND_V(action == nullptr || machine == nullptr, Variant());
	after(machine, action, p_arguments[2]);
	return Variant();
}

} // namespace

SC_NATIVES(take_screenshot) {
	register_native_action<TakeScreenshot>("take_screenshot");
	register_native_helper("take_screenshot_save_picture", &save_picture_helper);
	register_native_helper("take_screenshot_hide_the_ui", &hide_the_ui_helper);
	register_native_helper("take_screenshot_show_again", &show_again_helper);
	register_native_helper("take_screenshot_after", &after_helper);
}
