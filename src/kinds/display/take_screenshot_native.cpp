// What Take Screenshot does while a machine runs.
#include "common/ids.h"
#include "kinds/action_shapes.h"
#include "kinds/display/take_screenshot.h"
#include "world/focus_owner.h"

#include <godot_cpp/classes/control.hpp>
#include <godot_cpp/classes/dir_access.hpp>
#include <godot_cpp/classes/display_server.hpp>
#include <godot_cpp/classes/file_access.hpp>
#include <godot_cpp/classes/parallax_background.hpp>
#include <godot_cpp/classes/project_settings.hpp>
#include <godot_cpp/classes/rendering_server.hpp>
#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/classes/sub_viewport_container.hpp>
#include <godot_cpp/classes/time.hpp>
#include <godot_cpp/classes/viewport_texture.hpp>
#include <godot_cpp/classes/window.hpp>

#include <algorithm>
#include <cmath>
#include <memory>
#include <vector>

namespace {

// ---- The file ----

String save_picture(const Ref<Image> &picture, const String &named, bool timed) {
	if (picture.is_null() || picture->is_empty()) {
		return String();
	}
	// Where this fails, saving does too.
	DirAccess::make_dir_recursive_absolute(
			ProjectSettings::get_singleton()->globalize_path(SCTakeScreenshotAction::folder()));
	String stem = named.strip_edges().validate_filename();
	if (stem.is_empty()) {
		stem = "screenshot";
	}
	if (timed) {
		stem += " " + Time::get_singleton()->get_datetime_string_from_system(false, true).replace(":", "-");
	}
	String path = vformat("%s/%s.png", SCTakeScreenshotAction::folder(), stem);
	for (int number = 2; timed && FileAccess::file_exists(path); number++) {
		path = vformat("%s/%s (%d).png", SCTakeScreenshotAction::folder(), stem, number);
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
		} else if (Object::cast_to<SubViewportContainer>(control)) {
			// A game of large pixels is shown in one, with an interface of its own.
			hide_the_ui(control, items, layers, false);
			for (int at = 0; at < control->get_child_count(); at++) {
				if (const Viewport *view = Object::cast_to<Viewport>(control->get_child(at))) {
					hide_the_ui(view, items, layers, false);
				}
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

/// The interface while a frame is drawn without it. No other code of the game runs meanwhile, so that a menu that is closed
/// or opened for good in the same state stays so.
struct HiddenInterface {
	const TypedArray<CanvasItem> items;
	const TypedArray<CanvasLayer> layers;
	/// A control that is hidden loses it, and whoever plays with a gamepad would be stuck in the menu afterwards.
	SCKeptFocus focus;

	void hide(const Window *window) {
		focus = SCKeptFocus(focus_owner(window->get_tree()));
		hide_the_ui(window, items, layers, false);
	}
	void show() const {
		show_again(items, layers);
		focus.give_back();
	}
};

// ---- Taking it ----

/// With HDR 2D, a view counts light, but for the Compatibility renderer's.
bool counts_light(const Viewport *view) {
	return view->is_using_hdr_2d() && RenderingServer::get_singleton()->get_rendering_device();
}

/// Files count as eyes do. The engine's own linear_to_srgb needs 8 bits before it begins,
/// which hold only a few dark tones.
Ref<Image> as_eyes_see(const Ref<Image> &picture) {
	constexpr int HALVES = 1 << 16, CHANNELS = 4, ALPHA = 3;
	const auto in_byte = [](double share) { return (uint8_t)std::lround(share * 255); };
	// There are so many more pixels than numbers of 16 bits.
	std::vector<uint8_t> tone(HALVES), opacity(HALVES);
	PackedByteArray number;
	number.resize(2);
	for (int half = 0; half < HALVES; half++) {
		number.encode_u16(0, half);
		const double read = number.decode_half(0), light = read > 0 ? std::min(read, 1.0) : 0;
		tone[half] = in_byte(light <= 0.0031308 ? 12.92 * light : 1.055 * std::pow(light, 1 / 2.4) - 0.055);
		opacity[half] = in_byte(light);
	}
	picture->convert(Image::FORMAT_RGBAH);
	const PackedByteArray halves = picture->get_data();
	PackedByteArray bytes;
	bytes.resize(halves.size() / 2);
	const uint8_t *from = halves.ptr();
	uint8_t *to = bytes.ptrw();
	for (int64_t i = 0; i < bytes.size(); i++) {
		const int half = from[i * 2] | from[i * 2 + 1] << 8;
		to[i] = i % CHANNELS == ALPHA ? opacity[half] : tone[half];
	}
	return Image::create_from_data(picture->get_width(), picture->get_height(), false, Image::FORMAT_RGBA8, bytes);
}

void after(SCMachineBase *machine, Object *action, const String &path) {
	if (path.is_empty()) {
		action->call(SC_NAME("_warn_screenshot"), machine, -1, SCTakeScreenshotAction::NOT_SAVED);
		machine->send_event(SC_SETTING(action, failed_event));
	} else {
		store(machine, SC_SETTING(action, store_path_in), path);
	}
}

Ref<Image> picture_of(const Viewport *shown) {
	const Ref<Image> picture = shown ? shown->get_texture()->get_image() : Ref<Image>();
	return picture.is_valid() && counts_light(shown) ? as_eyes_see(picture) : picture;
}

/// hidden: null for a picture with the interface.
Callable when_picture_taken(SCMachineBase *machine, Object *action, int index, const String &name,
		const std::shared_ptr<HiddenInterface> &hidden) {
	// The state may have ended, and its template with it, before the frame is drawn.
	const Ref<Resource> kept_action = Object::cast_to<Resource>(action);
	return when_called(action, "Take Screenshot: picture taken",
			[=, view = id_of(machine->get_viewport()), id = id_of(machine), finish = machine->finisher(index)](
					Object *asking) {
				const Ref<Image> taken = picture_of(Object::cast_to<Viewport>(node_of(view)));
				if (hidden) {
					hidden->show();
				}
				SCMachineBase *asker = node_of<SCMachineBase>(id);
				if (asker) {
					refresh_settings(asker, kept_action.ptr());
				}
				const String path = save_picture(taken, name, SC_SETTING(asking, add_date_and_time));
				if (asker) {
					after(asker, asking, path);
				}
				if (finish.is_valid()) {
					finish.call();
				}
			});
}

void once_drawn(const Callable &taken) {
	RenderingServer::get_singleton()->connect(SC_NAME("frame_post_draw"), taken, Object::CONNECT_ONE_SHOT);
}

struct TakeScreenshot final : SCNativeAction {
	void enter(SCMachineBase *machine, Object *action, int index) override {
		if (DisplayServer::get_singleton()->get_name() == "headless" || !machine->is_inside_tree()) {
			action->call(SC_NAME("_warn_screenshot"), machine, index, SCTakeScreenshotAction::NO_SCREEN);
			send_and_finish(machine, index, SC_SETTING(action, failed_event));
			return;
		}
		const bool hides = SC_SETTING(action, hide_ui);
		const String name = fill_in(SC_SETTING(action, file_name), machine, machine_target(machine), Dictionary());
		const auto hidden = hides ? std::make_shared<HiddenInterface>() : nullptr;
		const Callable taken = when_picture_taken(machine, action, index, name, hidden);
		Window *root = machine->get_tree()->get_root();
		if (hides) {
			const auto hide = [hidden, taken](Window *window) {
				// First, since the game may do anything when it hears of it; what is hidden comes back all the same.
				once_drawn(taken);
				hidden->hide(window);
			};
			RenderingServer::get_singleton()->connect(SC_NAME("frame_pre_draw"),
					when_called(root, "Take Screenshot: hide the interface", hide), Object::CONNECT_ONE_SHOT);
		} else {
			once_drawn(taken);
		}
		// In the Low Processor Mode, the engine draws nothing unless something is set, even to what it is.
		root->set_canvas_cull_mask(root->get_canvas_cull_mask());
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
