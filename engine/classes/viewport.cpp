// Viewports: the way of an event through the tree, what the pointer and the focus are on, and who looks at the world.
//
// An event goes to `_input` from the last node to the first, then to the controls, then to `_shortcut_input`,
// `_unhandled_key_input` and `_unhandled_input`, until somebody says that it is handled.
#include <godot_cpp/classes/viewport.hpp>

#include "core/canvas_access.hpp"
#include "core/engine_class.hpp"
#include "core/physics/picking.hpp"
#include "core/tree_data.hpp"
#include "core/view_access.hpp"

#include <godot_cpp/classes/camera2d.hpp>
#include <godot_cpp/classes/camera3d.hpp>
#include <godot_cpp/classes/canvas_layer.hpp>
#include <godot_cpp/classes/input_event_action.hpp>
#include <godot_cpp/classes/input_event_joypad_button.hpp>
#include <godot_cpp/classes/input_event_key.hpp>
#include <godot_cpp/classes/input_event_mouse_button.hpp>
#include <godot_cpp/classes/input_event_mouse_motion.hpp>
#include <godot_cpp/classes/input_event_screen_drag.hpp>
#include <godot_cpp/classes/input_event_screen_touch.hpp>
#include <godot_cpp/classes/viewport_texture.hpp>
#include <godot_cpp/classes/world2d.hpp>
#include <godot_cpp/classes/world3d.hpp>
#include <godot_cpp/core/error_macros.hpp>
#include <godot_cpp/core/gdvirtual.gen.inc>

#include <algorithm>

// Takes an event through its stages and keeps what they share in the viewport's GuiState: the
// handled flag, the pressed and hovered controls, the held buttons and the focus owner.
// push_input() clears the flag, updates the hover, and then runs the stages, which give up once
// the flag is set. Controls are remembered by id and looked up again, because a listener may free
// them at any step; Watched objects answer the same question for the viewport. The canvas roots
// found in the tree serve both the search under the pointer and the layout after a resize.
ENGINE_ABSTRACT_CLASS(Viewport)

namespace engine {

namespace {

// Gives null for 0 and for a control that has been freed. The cast is not checked, so the id has
// to be that of a Control.
Control *control_with(uint64_t p_id) { return static_cast<Control *>(ObjectDB::get_instance(p_id)); }

/// The topmost control at a place among an item and what is below it; later children lie on top.
Control *control_at(CanvasItem *p_item, const Vector2 &p_place) {
	// Asking for the item's own flag is enough: the search comes from above, so a hidden parent
	// has already cut off its branch.
	if (!p_item->is_visible()) {
		return nullptr;
	}
	const std::vector<Node *> &children = TreeAccess::of(p_item).children;
	for (auto child = children.rbegin(); child != children.rend(); ++child) {
		// A child that is no canvas item ends the search here. Items below such a child are roots
		// of their own in collect_canvas_roots().
		CanvasItem *item = Object::cast_to<CanvasItem>(*child);
		if (Control *found = item ? control_at(item, p_place) : nullptr) {
			return found;
		}
	}
	Control *control = Object::cast_to<Control>(p_item);
	// A control that ignores the mouse cannot be hit itself, but its children were tried before
	// this point and can be.
	if (!control || control->get_mouse_filter_with_override() == Control::MOUSE_FILTER_IGNORE) {
		return nullptr;
	}
	// The children come before this test, so a child that sticks out of its parent can still be
	// hit there.
	return control->_has_point(control->make_canvas_position_local(p_place)) ? control : nullptr;
}

// A place where a search or a layout can start, with the layer that decides what lies on top.
struct CanvasRoot {
	int layer;
	CanvasItem *item;
};

/// An item without an item right above it. Layers stand on their own, also in the middle of a 2D scene.
void collect_canvas_roots(Node *p_node, int p_layer, std::vector<CanvasRoot> &r_roots) {
	const bool is_item = Object::cast_to<CanvasItem>(p_node) != nullptr;
	for (Node *child : TreeAccess::of(p_node).children) {
		CanvasItem *item = Object::cast_to<CanvasItem>(child);
		const CanvasLayer *layer = Object::cast_to<CanvasLayer>(child);
		// An item right below another item is reached through its parent, so adding it here would
		// visit it twice.
		if (item && !is_item) {
			r_roots.push_back({p_layer, item});
		}
		// Another viewport has its own controls and pointer, so the walk does not enter it. A
		// hidden layer takes everything below it out of the list.
		if (!Object::cast_to<Viewport>(child) && (!layer || layer->is_visible())) {
			// A layer's number replaces the one from above and is not added to it: items in a
			// layer 2 inside a layer 5 count as 2.
			collect_canvas_roots(child, layer ? layer->get_layer() : p_layer, r_roots);
		}
	}
}

Control *control_under(Viewport *p_viewport, const Vector2 &p_place) {
	std::vector<CanvasRoot> roots;
	collect_canvas_roots(p_viewport, 0, roots);
	// The sort has to be stable, since roots of one layer must stay in tree order. Roots A on
	// layer 0, B on 1 and C on 0 become A, C, B, and the loop from the back asks B, C, A.
	std::stable_sort(
			roots.begin(), roots.end(), [](const CanvasRoot &a, const CanvasRoot &b) { return a.layer < b.layer; });
	for (auto root = roots.rbegin(); root != roots.rend(); ++root) {
		if (Control *found = control_at(root->item, p_place)) {
			return found;
		}
	}
	return nullptr;
}

/// Tells controls that the pointer came or went. A parent counts as entered while its child passes the mouse on.
void hover(Viewport *p_viewport, Control *p_under) {
	static const StringName entered("mouse_entered"), exited("mouse_exited");
	// The chain runs from the innermost control outwards. A button that passes the mouse on,
	// inside a panel that stops it, gives button, panel.
	std::vector<uint64_t> now;
	for (Control *control = p_under; control; control = control->get_parent_control()) {
		now.push_back(control->get_instance_id());
		// The control that ends the chain is already in it, so the one that stops the mouse counts
		// as entered too.
		if (control->get_mouse_filter_with_override() != Control::MOUSE_FILTER_PASS || control->is_set_as_top_level()) {
			break;
		}
	}
	// This is a copy, as the stored list is replaced before the controls are told. Outside a tree
	// it equals the new list, so nothing is told.
	const std::vector<uint64_t> before = TreeAccess::of(p_viewport).tree ? ViewAccess::gui(p_viewport).hovered : now;
	if (before == now) {
		return;
	}
	// The new chain is stored before anyone hears of it. Listeners then read the new state, and a
	// hover() call made from one of them compares with the right list.
	ViewAccess::gui(p_viewport).hovered = now;
	const auto in = [](const std::vector<uint64_t> &p_list, uint64_t p_id) {
		return std::find(p_list.begin(), p_list.end(), p_id) != p_list.end();
	};
	// The id is looked up for each call, because an earlier listener may have freed the control.
	const auto tell_and_emit = [](uint64_t p_id, int p_what, const StringName &p_signal) {
		Control *control = control_with(p_id);
		if (control && tell(control, p_what)) {
			control->emit_signal(p_signal);
		}
	};
	// Exits go from the inside out and entries from the outside in. When the pointer moves from A
	// to B inside the same panel, A exits and B enters, while the panel hears nothing.
	for (const uint64_t id : before) {
		if (!in(now, id)) {
			tell_and_emit(id, Control::NOTIFICATION_MOUSE_EXIT, exited);
		}
	}
	for (auto id = now.rbegin(); id != now.rend(); ++id) {
		if (!in(before, *id)) {
			tell_and_emit(*id, Control::NOTIFICATION_MOUSE_ENTER, entered);
		}
	}
}

// Pointer events obey the mouse filters and are not sent to the focus owner, so touches and drags
// have to count here as well as the mouse.
bool is_pointer_event(const InputEvent *p_event) {
	return Object::cast_to<InputEventMouse>(p_event) || Object::cast_to<InputEventScreenTouch>(p_event) ||
			Object::cast_to<InputEventScreenDrag>(p_event);
}

/// From a control upwards, until one stops it. True when somebody took the event.
bool call_controls(Viewport *p_viewport, Control *p_first, Ref<InputEvent> p_event) {
	static const StringName gui_input("gui_input"), own_input("_gui_input");
	// Mouse filters hold for pointer events alone. A key climbs past controls that stop or ignore
	// the mouse.
	const bool pointer = is_pointer_event(p_event.ptr());
	const GuiState &gui = ViewAccess::gui(p_viewport);
	// The event must arrive in the coordinates of this first control; the loop changes it to those
	// of the parent at each step up.
	CanvasItem *item = p_first;
	while (item) {
		Control *control = Object::cast_to<Control>(item);
		// Items that are not controls get the passing filter, so the event climbs through them
		// without being delivered.
		const Control::MouseFilter filter =
				control ? control->get_mouse_filter_with_override() : Control::MOUSE_FILTER_PASS;
		if (control && (filter != Control::MOUSE_FILTER_IGNORE || !pointer)) {
			// A listener can free the control or take it out of the tree. Then there is no way up
			// to follow, and the handled flag is the answer.
			const Watched there(control);
			control->emit_signal(gui_input, p_event);
			if (!there.still_here() || !control->is_inside_tree() || gui.handled) {
				return gui.handled;
			}
			const Variant argument = p_event;
			Variant nothing;
			// The class's own method runs when call_script_method() returns false, so a script's
			// _gui_input takes its place.
			if (!godot::internal::call_script_method(control, own_input, &argument, 1, nothing) && there.still_here()) {
				control->_gui_input(p_event);
			}
			if (!there.still_here() || !control->is_inside_tree() || gui.handled) {
				return gui.handled;
			}
		}
		// A stopping control takes a pointer event even if nobody marked it as handled, so what
		// lies behind does not get it.
		if (pointer && control && filter == Control::MOUSE_FILTER_STOP) {
			return true;
		}
		if (item->is_set_as_top_level()) {
			break;
		}
		// The item's transform leads from its own coordinates to its parent's. For an item at (10,
		// 20) without rotation or scale, the place (5, 5) becomes (15, 25).
		p_event = p_event->xformed_by(item->get_transform());
		item = Object::cast_to<CanvasItem>(item->get_parent());
	}
	return false;
}

// Gives the focus to the nearest control, from the clicked one upwards, that accepts it. The focus
// mode is tested before the filter, so a control that stops the mouse can still get the focus
// itself. If none is found, the present focus stays.
void focus_by_click(Control *p_control) {
	for (Control *control = p_control; control; control = control->get_parent_control()) {
		if (control->get_focus_mode_with_override() != Control::FOCUS_NONE) {
			control->grab_focus();
			return;
		}
		if (control->get_mouse_filter_with_override() == Control::MOUSE_FILTER_STOP || control->is_set_as_top_level()) {
			return;
		}
	}
}

// The control under the first press is kept in gui.pressed until the last button is up. Further
// presses, releases and motions go to it, wherever the pointer is by then.
bool send_mouse_button(Viewport *p_viewport, const Ref<InputEventMouseButton> &p_event) {
	GuiState &gui = ViewAccess::gui(p_viewport);
	// One bit stands for one button: index 1 gives 2 and index 2 gives 4. The limit at 0 keeps a
	// negative index out of the shift.
	const int64_t bit = int64_t(1) << std::max<int64_t>(p_event->get_button_index(), 0);
	Control *target = control_with(gui.pressed);
	if (p_event->is_pressed()) {
		// With left held on A, a right press above B still goes to A. A new search is made when no
		// button was held or the pressed control is gone.
		if (!gui.held_buttons || !target) {
			target = control_under(p_viewport, p_event->get_position());
			gui.pressed = target ? target->get_instance_id() : 0;
		}
		gui.held_buttons |= bit;
		if (target && p_event->get_button_index() == MOUSE_BUTTON_LEFT) {
			focus_by_click(target);
			// Focus listeners may have freed the control or made forget() clear it, so the old
			// pointer must not be used any more.
			target = control_with(gui.pressed);
		}
	} else {
		gui.held_buttons &= ~bit;
	}
	// The target was read before this, so the last release still reaches the control that had the
	// press.
	if (!gui.held_buttons) {
		gui.pressed = 0;
	}
	if (!target || !target->is_inside_tree()) {
		return false;
	}
	// The event has a place in the viewport, and the inverse transform brings it into the
	// coordinates of the target, as call_controls() needs.
	return call_controls(
			p_viewport, target, p_event->xformed_by(target->get_global_transform_with_canvas().affine_inverse()));
}

bool send_mouse_motion(Viewport *p_viewport, const Ref<InputEventMouseMotion> &p_event) {
	const uint64_t pressed = ViewAccess::gui(p_viewport).pressed;
	// While a control is pressed, it gets the motion even outside its area, which lets it follow a
	// drag.
	Control *target = pressed ? control_with(pressed) : control_under(p_viewport, p_event->get_position());
	if (!target || !target->is_inside_tree()) {
		return false;
	}
	return call_controls(
			p_viewport, target, p_event->xformed_by(target->get_global_transform_with_canvas().affine_inverse()));
}

// Runs one stage for the nodes that asked for it, the last in tree order first. p_own is the
// class's own method, used for a node when call_script_method() returns false.
template <typename F>
void call_takers(
		Viewport *p_viewport, InputStage p_stage, const char *p_method, const Ref<InputEvent> &p_event, F p_own) {
	SceneTree *tree = p_viewport->get_tree();
	// As this is tested here, push_input() can start the later stages without asking whether an
	// earlier one handled the event.
	if (!tree || ViewAccess::gui(p_viewport).handled) {
		return;
	}
	const Watched viewport(p_viewport);
	// The ids are a snapshot, so nodes may come, go or be freed during the calls without harm to
	// the loop.
	const std::vector<uint64_t> ids = TreeAccess::of(tree).input_nodes[(int)p_stage].ids_in_tree_order();
	const StringName method(p_method);
	const Variant argument = p_event;
	for (auto id = ids.rbegin(); id != ids.rend(); ++id) {
		Node *node = static_cast<Node *>(ObjectDB::get_instance(*id));
		// The list belongs to the whole tree, so nodes of other viewports have to be left out
		// here.
		if (!node || node->get_viewport() != p_viewport || !node->can_process()) {
			continue;
		}
		Variant nothing;
		if (!godot::internal::call_script_method(node, method, &argument, 1, nothing) && ObjectDB::get_instance(*id)) {
			(node->*p_own)(p_event);
		}
		// The viewport is tested first, because its GuiState is deleted together with it.
		if (!viewport.still_here() || ViewAccess::gui(p_viewport).handled) {
			return;
		}
	}
}

} // namespace

bool ViewAccess::send_to_controls(Viewport *p_viewport, const Ref<InputEvent> &p_event) {
	// The Ref becomes null when the event is of another class, so these two tests also choose the
	// path.
	if (const Ref<InputEventMouseButton> button = p_event; button.is_valid()) {
		return send_mouse_button(p_viewport, button);
	}
	if (const Ref<InputEventMouseMotion> motion = p_event; motion.is_valid()) {
		return send_mouse_motion(p_viewport, motion);
	}
	Control *focused = p_viewport->gui_get_focus_owner();
	// Touches and drags end here: they are pointer events, but no control is searched for them.
	if (!focused || is_pointer_event(p_event.ptr())) {
		return false;
	}
	return call_controls(p_viewport, focused, p_event);
}

// Moves the focus in a fixed order: store the new owner, tell the old one, announce the change,
// tell the new one. Passing null clears the focus.
void ViewAccess::set_focus_owner(Viewport *p_viewport, Control *p_control) {
	static const StringName focus_entered("focus_entered"), focus_exited("focus_exited");
	const uint64_t id = p_control ? p_control->get_instance_id() : 0;
	const uint64_t before = gui(p_viewport).focus_owner;
	if (before == id) {
		return;
	}
	// Storing the id first lets an exit listener see the new owner, and makes a second call with
	// the same control return at once.
	gui(p_viewport).focus_owner = id;
	const Watched viewport(p_viewport);
	if (Control *previous = control_with(before)) {
		if (tell(previous, Control::NOTIFICATION_FOCUS_EXIT)) {
			previous->emit_signal(focus_exited);
		}
	}
	// An exit listener may have moved the focus on or freed the new control, and then the rest is
	// out of date. Clearing the focus ends here too, so gui_focus_changed is not emitted for null.
	if (!viewport.still_here() || gui(p_viewport).focus_owner != id || !control_with(id)) {
		return;
	}
	p_viewport->emit_signal("gui_focus_changed", p_control);
	// The listeners of gui_focus_changed may have freed the control, so it is looked up once more
	// before the pointer is used.
	if (control_with(id) && tell(p_control, Control::NOTIFICATION_FOCUS_ENTER)) {
		p_control->emit_signal(focus_entered);
	}
}

// Removes a control from the viewport's pointer and focus state. It has to be called while the
// control still finds its viewport; otherwise nothing is cleared.
void ViewAccess::forget(Control *p_control) {
	Viewport *viewport = p_control->get_viewport();
	if (!viewport) {
		return;
	}
	GuiState &state = gui(viewport);
	const uint64_t id = p_control->get_instance_id();
	if (state.pressed == id) {
		// The held buttons stay as they are. The next press finds no target and searches for a new
		// one.
		state.pressed = 0;
	}
	if (std::find(state.hovered.begin(), state.hovered.end(), id) != state.hovered.end()) {
		// The whole hover chain is emptied, so its other controls hear an exit too. The next mouse
		// event builds it again.
		hover(viewport, nullptr);
	}
	if (viewport->gui_get_focus_owner() == p_control) {
		set_focus_owner(viewport, nullptr);
	}
}

} // namespace engine

namespace godot {

using engine::InputStage;
using engine::ViewAccess;

// The texture gets the viewport's id and no pointer, so it can outlive the viewport and find out
// that it is gone.
Viewport::Viewport() : gui(new engine::GuiState), cameras_2d(new engine::Cameras), cameras_3d(new engine::Cameras) {
	Ref<ViewportTexture> picture;
	picture.instantiate();
	picture->viewport = get_instance_id();
	texture = picture;
}

// The constructor made these three with new, and the viewport owns them.
Viewport::~Viewport() {
	delete gui;
	delete cameras_2d;
	delete cameras_3d;
}

void Viewport::_notification(int p_what) {}

// Needs a viewport inside the tree and an event that is not null. When input is disabled, it
// returns before the handled flag is touched, so the flag keeps its last value.
void Viewport::push_input(const Ref<InputEvent> &p_event, bool p_in_local_coords) {
	ERR_FAIL_COND(!is_inside_tree());
	ERR_FAIL_COND(p_event.is_null());
	if (disable_input) {
		return;
	}
	const engine::Watched self(this);
	// The flag belongs to one event and has to be cleared before the first stage, or call_takers()
	// would return at once.
	gui->handled = false;
	// With a global canvas scale of 2, a place of (100, 60) becomes (50, 30). An event already in
	// local coordinates is used as it is.
	const Ref<InputEvent> event =
			p_in_local_coords ? p_event : p_event->xformed_by(get_final_transform().affine_inverse());
	if (const Ref<InputEventMouse> mouse = event; mouse.is_valid()) {
		gui->mouse_position = mouse->get_position();
		// Whoever hears of the event can already ask what is under the pointer.
		engine::hover(this, engine::control_under(this, gui->mouse_position));
		// A listener of mouse_entered or mouse_exited may have freed the viewport.
		if (!self.still_here()) {
			return;
		}
	}

	engine::call_takers(this, InputStage::INPUT, "_input", event, &Node::_input);
	// The second test of the viewport comes after the controls ran, because writing the flag would
	// otherwise touch a deleted GuiState.
	if (self.still_here() && !gui->handled && ViewAccess::send_to_controls(this, event) && self.still_here()) {
		gui->handled = true;
	}
	const bool key = cast_to<InputEventKey>(event.ptr());
	// A key goes through both of the next stages, while joypad buttons and actions go through the
	// shortcut stage alone.
	const bool shortcut = key || cast_to<InputEventJoypadButton>(event.ptr()) || cast_to<InputEventAction>(event.ptr());
	if (self.still_here() && shortcut) {
		engine::call_takers(this, InputStage::SHORTCUT, "_shortcut_input", event, &Node::_shortcut_input);
	}
	if (self.still_here() && key) {
		engine::call_takers(
				this, InputStage::UNHANDLED_KEY, "_unhandled_key_input", event, &Node::_unhandled_key_input);
	}
	if (self.still_here()) {
		engine::call_takers(this, InputStage::UNHANDLED, "_unhandled_input", event, &Node::_unhandled_input);
	}
	// Picking also hears of handled events and gets the flag along with them.
	if (self.still_here() && physics_object_picking) {
		engine::pick_later(this, event, gui->handled);
	}
}

// Sends one pressed key event for each character, with just its unicode value set. No release
// follows.
void Viewport::push_text_input(const String &p_text) {
	for (int64_t i = 0; i < p_text.length(); i++) {
		Ref<InputEventKey> letter;
		letter.instantiate();
		letter->set_unicode(p_text.unicode_at(i));
		letter->set_pressed(true);
		push_input(letter);
	}
}

void Viewport::set_input_as_handled() { gui->handled = true; }
bool Viewport::is_input_handled() const { return gui->handled; }

// Pointer and focus.

Vector2 Viewport::get_mouse_position() const { return gui->mouse_position; }
// Changes the stored place alone: no motion event is sent and the hover stays until the next mouse
// event.
void Viewport::warp_mouse(const Vector2 &p_position) { gui->mouse_position = p_position; }
Control *Viewport::gui_get_focus_owner() const { return engine::control_with(gui->focus_owner); }
void Viewport::gui_release_focus() { ViewAccess::set_focus_owner(this, nullptr); }
Control *Viewport::gui_get_hovered_control() const {
	// The chain starts with the innermost control, so the front is the one right under the
	// pointer.
	return gui->hovered.empty() ? nullptr : engine::control_with(gui->hovered.front());
}

// Places.

void Viewport::view_resized() {
	static const StringName size_changed("size_changed");
	// This comes before size_changed, so listeners run after the camera has been followed.
	ViewAccess::follow_camera(this);
	const engine::Watched self(this);
	emit_signal(size_changed);
	if (!self.still_here()) {
		return;
	}
	// The roots are collected after the signal, since its listeners may have changed the tree.
	std::vector<engine::CanvasRoot> roots;
	engine::collect_canvas_roots(this, 0, roots);
	for (const engine::CanvasRoot &root : roots) {
		if (Control *control = cast_to<Control>(root.item)) {
			ViewAccess::lay_out(control);
		}
	}
}
Rect2 Viewport::get_visible_rect() const { return Rect2(Vector2(), view_size()); }
void Viewport::set_canvas_transform(const Transform2D &p_xform) { canvas_transform = p_xform; }
Transform2D Viewport::get_canvas_transform() const { return canvas_transform; }
void Viewport::set_global_canvas_transform(const Transform2D &p_xform) { global_canvas_transform = p_xform; }
Transform2D Viewport::get_global_canvas_transform() const { return global_canvas_transform; }
// The canvas transform is not part of this, so push_input() does not undo it either.
Transform2D Viewport::get_final_transform() const { return global_canvas_transform; }
Transform2D Viewport::get_screen_transform() const { return get_final_transform(); }
Ref<ViewportTexture> Viewport::get_texture() const { return texture; }

// Cameras.

Camera2D *Viewport::get_camera_2d() const {
	// Gives null when the stored camera has been freed. The cast is not checked, so cameras_2d may
	// hold ids of 2D cameras alone.
	return static_cast<Camera2D *>(ObjectDB::get_instance(cameras_2d->get_current()));
}
Camera3D *Viewport::get_camera_3d() const {
	return static_cast<Camera3D *>(ObjectDB::get_instance(cameras_3d->get_current()));
}

// Worlds.

static const Viewport *viewport_around(const Viewport *p_viewport) {
	// Asks the parent, so that the search starts outside this viewport. The root has no parent and
	// gives null.
	const Node *parent = p_viewport->get_parent();
	return parent ? parent->get_viewport() : nullptr;
}
void Viewport::set_world_2d(const Ref<World2D> &p_world_2d) { world_2d = p_world_2d; }
Ref<World2D> Viewport::get_world_2d() const { return world_2d; }
Ref<World2D> Viewport::find_world_2d() const {
	// A world of its own wins. Without one, the search goes outwards viewport by viewport, and the
	// outermost gives what it has, which may be null.
	const Viewport *around = world_2d.is_valid() ? nullptr : viewport_around(this);
	return around ? around->find_world_2d() : get_world_2d();
}
void Viewport::set_world_3d(const Ref<World3D> &p_world_3d) { world_3d = p_world_3d; }
Ref<World3D> Viewport::get_world_3d() const { return world_3d; }
Ref<World3D> Viewport::find_world_3d() const {
	// Works like the 2D search, so a viewport without a 3D world shares that of the one around it.
	const Viewport *around = world_3d.is_valid() ? nullptr : viewport_around(this);
	return around ? around->find_world_3d() : get_world_3d();
}

// Plain values.

void Viewport::set_disable_input(bool p_disable) { disable_input = p_disable; }
bool Viewport::is_input_disabled() const { return disable_input; }
void Viewport::set_handle_input_locally(bool p_enable) { handle_input_locally = p_enable; }
bool Viewport::is_handling_input_locally() const { return handle_input_locally; }
void Viewport::set_physics_object_picking(bool p_enable) { physics_object_picking = p_enable; }
bool Viewport::get_physics_object_picking() { return physics_object_picking; }
// Values outside the range are moved to its nearer end: 3 becomes 2 and 0 becomes 0.1.
void Viewport::set_scaling_3d_scale(float p_scale) { scaling_3d_scale = std::clamp(p_scale, 0.1f, 2.0f); }
float Viewport::get_scaling_3d_scale() const { return scaling_3d_scale; }

void Viewport::_bind_methods() {
	ClassDB::bind_method(D_METHOD("set_canvas_transform", "xform"), &Viewport::set_canvas_transform);
	ClassDB::bind_method(D_METHOD("get_canvas_transform"), &Viewport::get_canvas_transform);
	ClassDB::bind_method(D_METHOD("set_global_canvas_transform", "xform"), &Viewport::set_global_canvas_transform);
	ClassDB::bind_method(D_METHOD("get_global_canvas_transform"), &Viewport::get_global_canvas_transform);
	ClassDB::bind_method(D_METHOD("get_final_transform"), &Viewport::get_final_transform);
	ClassDB::bind_method(D_METHOD("get_screen_transform"), &Viewport::get_screen_transform);
	ClassDB::bind_method(D_METHOD("get_visible_rect"), &Viewport::get_visible_rect);
	ClassDB::bind_method(D_METHOD("push_text_input", "text"), &Viewport::push_text_input);
	ClassDB::bind_method(D_METHOD("push_input", "event", "in_local_coords"), &Viewport::push_input, DEFVAL(false));
	ClassDB::bind_method(D_METHOD("get_mouse_position"), &Viewport::get_mouse_position);
	ClassDB::bind_method(D_METHOD("warp_mouse", "position"), &Viewport::warp_mouse);
	ClassDB::bind_method(D_METHOD("gui_release_focus"), &Viewport::gui_release_focus);
	ClassDB::bind_method(D_METHOD("gui_get_focus_owner"), &Viewport::gui_get_focus_owner);
	ClassDB::bind_method(D_METHOD("gui_get_hovered_control"), &Viewport::gui_get_hovered_control);
	ClassDB::bind_method(D_METHOD("set_disable_input", "disable"), &Viewport::set_disable_input);
	ClassDB::bind_method(D_METHOD("is_input_disabled"), &Viewport::is_input_disabled);
	ClassDB::bind_method(D_METHOD("set_input_as_handled"), &Viewport::set_input_as_handled);
	ClassDB::bind_method(D_METHOD("is_input_handled"), &Viewport::is_input_handled);
	ClassDB::bind_method(D_METHOD("set_handle_input_locally", "enable"), &Viewport::set_handle_input_locally);
	ClassDB::bind_method(D_METHOD("is_handling_input_locally"), &Viewport::is_handling_input_locally);
	ClassDB::bind_method(D_METHOD("set_physics_object_picking", "enable"), &Viewport::set_physics_object_picking);
	ClassDB::bind_method(D_METHOD("get_physics_object_picking"), &Viewport::get_physics_object_picking);
	ClassDB::bind_method(D_METHOD("set_scaling_3d_scale", "scale"), &Viewport::set_scaling_3d_scale);
	ClassDB::bind_method(D_METHOD("get_scaling_3d_scale"), &Viewport::get_scaling_3d_scale);
	// The 2D world is neither saved nor shown in the editor, unlike the 3D world in the next line.
	BIND_VALUE(world_2d, PROPERTY_HINT_RESOURCE_TYPE, "World2D", PROPERTY_USAGE_NONE);
	BIND_VALUE(world_3d, PROPERTY_HINT_RESOURCE_TYPE, "World3D");
	BIND_METHOD(find_world_2d);
	BIND_METHOD(find_world_3d);
	BIND_METHOD(get_camera_2d);
	BIND_METHOD(get_camera_3d);
	BIND_METHOD(get_texture);

	ADD_PROPERTY(PropertyInfo(Variant::FLOAT, "scaling_3d_scale", PROPERTY_HINT_RANGE, "0.25,2.0,0.01"),
			"set_scaling_3d_scale", "get_scaling_3d_scale");
	ADD_PROPERTY(PropertyInfo(Variant::BOOL, "handle_input_locally"), "set_handle_input_locally",
			"is_handling_input_locally");
	ADD_PROPERTY(PropertyInfo(Variant::BOOL, "physics_object_picking"), "set_physics_object_picking",
			"get_physics_object_picking");
	// The property has another name than its two methods, so scripts and scenes must use
	// gui_disable_input.
	ADD_PROPERTY(PropertyInfo(Variant::BOOL, "gui_disable_input"), "set_disable_input", "is_input_disabled");
	// Both canvas transforms are open to scripts but are not stored with a scene.
	ADD_PROPERTY(PropertyInfo(Variant::TRANSFORM2D, "canvas_transform", PROPERTY_HINT_NONE, "", PROPERTY_USAGE_NONE),
			"set_canvas_transform", "get_canvas_transform");
	ADD_PROPERTY(
			PropertyInfo(Variant::TRANSFORM2D, "global_canvas_transform", PROPERTY_HINT_NONE, "", PROPERTY_USAGE_NONE),
			"set_global_canvas_transform", "get_global_canvas_transform");
	ADD_SIGNAL(MethodInfo("size_changed"));
	ADD_SIGNAL(MethodInfo(
			"gui_focus_changed", PropertyInfo(Variant::OBJECT, "node", PROPERTY_HINT_RESOURCE_TYPE, "Control")));
}

} // namespace godot
