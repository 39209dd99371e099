// The kind that saves what is on the screen as a picture; see the header.
#include "kinds/display/take_screenshot.h"

void SCTakeScreenshotAction::_bind_methods() {
	using K = SCTakeScreenshotAction;
	about<K>("Save what is on the screen as a picture, for a photo mode, a key that keeps a screenshot, or the picture "
			 "shown beside each save slot. It is saved as a PNG file in the screenshots folder of the game's own save "
			 "folder (user://), the one place a game may write on every computer, and the file's path goes into a "
			 "variable, to show the picture later or keep it with a save. With Hide UI on, the interface is hidden for "
			 "the picture and shown again straight afterwards. That covers every CanvasLayer drawn over the game and "
			 "every control not on one. The picture is taken at the end of the next frame drawn, so the state carries "
			 "on a moment later. A game run with no screen at all, as a server or a test is, has nothing to take a "
			 "picture of. It says so and sends Failed Event.");
	setting<&K::file_name>(
			"The picture's file name, without .png. {name} drops a variable's value in, so a save slot's picture can "
			"be named after the slot.");
	setting<&K::add_date_and_time>(
			"Add the date and time to the name, so every picture is kept and none replaces the last. Turn it off for a "
			"save slot's picture, which should replace the old one.");
	setting<&K::hide_ui>(
			"Hide the interface for the picture, meaning the menus, bars and labels, leaving only the game.");
	setting<&K::store_path_in>("The String variable the saved picture's path goes into. Empty stores nothing.");
	setting<&K::failed_event>(
			"Sent when no picture could be taken or saved. Empty sends nothing, and the state carries on either way.");
	const StringName &self = get_class_static();
	ClassDB::bind_static_method(self, D_METHOD("folder"), &K::folder);
	ClassDB::bind_method(D_METHOD("_warn_screenshot", "m", "index", "which"), &K::_warn_screenshot);
	ClassDB::bind_method(D_METHOD("_after", "m", "path"), &K::_after);
	ClassDB::bind_static_method(self, D_METHOD("save_picture", "picture", "named", "timed"), &K::save_picture);
	ClassDB::bind_static_method(
			self, D_METHOD("hide_the_ui", "root", "items", "layers", "behind"), &K::hide_the_ui, DEFVAL(false));
	ClassDB::bind_static_method(self, D_METHOD("show_again", "items", "layers"), &K::show_again);
}

String SCTakeScreenshotAction::save_picture(const Ref<Image> &picture, const String &named, bool timed) {
	return sc_native_helper(SC_NAME("take_screenshot_save_picture"), Array::make(picture, named, timed));
}
void SCTakeScreenshotAction::hide_the_ui(
		Node *root, const TypedArray<CanvasItem> &items, const TypedArray<CanvasLayer> &layers, bool behind) {
	sc_native_helper(SC_NAME("take_screenshot_hide_the_ui"), Array::make(root, items, layers, behind));
}
void SCTakeScreenshotAction::show_again(const TypedArray<CanvasItem> &items, const TypedArray<CanvasLayer> &layers) {
	sc_native_helper(SC_NAME("take_screenshot_show_again"), Array::make(items, layers));
}
void SCTakeScreenshotAction::_after(SCMachineBase *m, const String &path) {
	sc_native_helper(SC_NAME("take_screenshot_after"), Array::make(this, m, path));
}

TypedArray<StringName> SCTakeScreenshotAction::_optional_names() const { return Array::make(SC_NAME("store_path_in")); }

String SCTakeScreenshotAction::_summary() const {
	return vformat("Save the screen as %s.png%s", file_name.is_empty() ? String("screenshot") : file_name,
			hide_ui ? " without the UI" : "");
}

void SCTakeScreenshotAction::_warn_screenshot(SCMachineBase *m, int index, int which) {
	if (which == NO_SCREEN) {
		complain(m, index,
				"the game is running with no screen, so there is no picture to take. It works when the game runs in a "
				"window.");
		return;
	}
	warn_once_for(m, "Take Screenshot could not save",
			vformat("Take Screenshot on %s: the picture could not be saved into %s. Check the disk is not full.",
					name_of(m), folder()));
}
