// The conditions about the screen; see the header.
#include "kinds/conditions/screen.h"

#include "world/pointer_over_ui.h"

// ---- On Screen ----

void SCOnScreenCondition::_bind_methods() {
	using K = SCOnScreenCondition;
	about<K>("True while a node is on the screen. Think of an enemy that only shoots once the player can see it, a "
			 "spawner that waits until its spot is out of view, or a bullet cleared away once it has flown off the "
			 "edge. Works in 2D and in 3D. It asks where the node is against what the camera shows, the same way each "
			 "time it is asked, so nothing is added to the scene. In 2D that is the screen as the current Camera2D "
			 "shows it. In 3D it is what the current Camera3D can see, in front of it and inside its edges. A node "
			 "that is hidden is not on the screen. Something standing in the way does not count, because Can See is "
			 "the check for a clear line of sight.");
	setting<&K::node_path>("The node to ask about. Leave empty for Self, the node this Machine works on.");
	setting<&K::margin>(
			"How far off the edge of the screen still counts as on it, in pixels in 2D or metres in 3D. The node's "
			"middle is what is measured, so give a big thing about half its size here and it counts while any of it "
			"shows. Below 0 it has to be that far inside.");
	ClassDB::bind_method(D_METHOD("_warn_on_screen", "m", "which", "node"), &K::_warn_on_screen);
}

String SCOnScreenCondition::_summary() const {
	constexpr double NO_MARGIN = 0.00001;
	const String node = name_in_line(node_path);
	return std::abs(margin) < NO_MARGIN ? vformat("%s is on the screen", node)
										: vformat("%s is on the screen, give or take %s", node, number(margin));
}

void SCOnScreenCondition::_warn_on_screen(SCMachineBase *m, int which, Node *node) {
	if (which == NOT_ON_ANY_SCREEN) {
		const String why = node
				? vformat("%s is not a 2D node, a 3D node or a Control, so it is never anywhere on the screen",
						  name_of(node))
				: String("there is no node here to look for");
		say_warning(
				vformat("On Screen on %s: %s. Pick a 2D node, a 3D node or a Control under Node.", name_of(m), why));
		return;
	}
	say_warning(vformat("On Screen on %s: there is no Camera3D showing the game, so %s is never on the screen. Add a "
						"Camera3D to the scene.",
			name_of(m), name_of(node)));
}

// ---- Pointer Over Ui ----

void SCPointerOverUiCondition::_bind_methods() {
	using K = SCPointerOverUiCondition;
	about<K>("True while the mouse pointer, or a finger, is over something on the screen that takes clicks, such as a "
			 "button, a slider, a text box, a panel or an open inventory. Ask it before a click walks the hero, fires "
			 "a shot or places a building, so a click on a button does only what the button does. A Control whose "
			 "Mouse Filter is Ignore lets clicks through and does not count. Nor does an empty container that only "
			 "passes clicks on, such as a MarginContainer stretched over the whole screen to hold the HUD. Godot sends "
			 "those clicks on to the game, and so does this.");
	ClassDB::bind_static_method(get_class_static(), D_METHOD("is_over_ui", "viewport"), &pointer_over_ui);
}

String SCPointerOverUiCondition::_summary() const { return "The pointer is over UI"; }
