// The kind that saves what is on the screen as a picture.
#pragma once

#include "kinds/kind.h"

#include <godot_cpp/classes/canvas_item.hpp>
#include <godot_cpp/classes/canvas_layer.hpp>
#include <godot_cpp/classes/image.hpp>

class SCTakeScreenshotAction : public SCMachineAction {
	SC_KIND(SCTakeScreenshotAction, SCMachineAction, .uses_run_mode = false, .works_after_finishing = When::NEVER,
			.needs_every_tick = When::NEVER)

public:
	/// What _warn_screenshot has words for.
	enum Problem : int { NO_SCREEN, NOT_SAVED };

	String file_name = "screenshot";
	bool add_date_and_time = true;
	bool hide_ui = false;
	StringName store_path_in;
	StringName failed_event;

	static String folder() { return "user://screenshots"; }

	// The steps of taking a picture, for scripts.

	/// The path of the new file; empty when it couldn't be saved.
	static String save_picture(const Ref<Image> &picture, const String &named, bool timed);
	/// Adds to both lists what it has hidden. behind: the root belongs to the game's world, so its controls stay.
	static void hide_the_ui(
			Node *root, const TypedArray<CanvasItem> &items, const TypedArray<CanvasLayer> &layers, bool behind);
	static void show_again(const TypedArray<CanvasItem> &items, const TypedArray<CanvasLayer> &layers);
	/// Stores the path, or tells that there is none.
	void _after(SCMachineBase *m, const String &path);

	String _summary() const override;
	TypedArray<StringName> _optional_names() const override;
	void _warn_screenshot(SCMachineBase *m, int index, int which);
};
