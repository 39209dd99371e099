// The kind that fades the whole screen; see the header.
#include "kinds/camera/fade_screen.h"

void SCFadeScreenAction::_bind_methods() {
	using K = SCFadeScreenAction;
	about<K>("Fade the whole screen to a colour, or back from it, such as black when the player dies, white for a "
			 "flash of lightning or a blast, a level that opens out of black or a dream that fades to white. It "
			 "finishes once the fade is done, so the next state can wait for it. Out covers the screen with the "
			 "colour, and In takes the colour away again. The colour stays over the screen until a Fade Screen fades "
			 "it back in, even through a change of scene, so a level can fade out, change, and the next one fade in. "
			 "For a plain fade across a change of scene, Change Scene's own fade is enough. Like Change Scene's fade "
			 "it counts real seconds, so it keeps going while the game is paused or slowed down, and it carries on to "
			 "the end even when the state is left before it is done. Loading a scene with Save Game uncovers the "
			 "screen, and so does a Change Scene of somebody else, such as the door in which the player dies. A pause "
			 "menu is seen over the colour when its CanvasLayer has a Layer above 128. What follows on the fade, such "
			 "as the level's new beginning, comes in a pause, too, and may end it. With a Wait of the same length "
			 "beside the fade, it comes when the game goes on.");
	setting<&K::fade>(choices<K::Fade>({{"OUT", "Out"}, {"IN", "In"}}),
			"Out covers the screen with the colour. In takes it away again.");
	setting<&K::fade_colour>(
			"The colour the screen fades to. With In, the colour it fades back from when the screen is not covered "
			"already. A screen already covered keeps the colour it has.");
	setting<&K::fade_seconds>(
			SC::seconds(), "How many seconds the fade takes. 0 covers or uncovers the screen straight away.");
	ClassDB::bind_method(D_METHOD("_warn_fade", "m", "index", "which"), &K::_warn_fade);
}

static String colour_words(const Color &p_colour) {
	if (p_colour.is_equal_approx(Color(0, 0, 0))) {
		return "black";
	}
	return p_colour.is_equal_approx(Color(1, 1, 1)) ? String("white") : "#" + p_colour.to_html(false);
}

String SCFadeScreenAction::_summary() const {
	const String tail = fade_seconds > 0 ? vformat(" over %s s", number(fade_seconds)) : String();
	return fade == IN ? vformat("Fade the screen in%s", tail)
					  : vformat("Fade the screen out to %s%s", colour_words(fade_colour), tail);
}

bool SCFadeScreenAction::_finishes_as_it_starts() const { return fade_seconds <= 0 && is_typed_in("fade_seconds"); }

void SCFadeScreenAction::_warn_fade(SCMachineBase *m, int index, int which) {
	if (m && which == NEGATIVE_TIME) {
		complain(m, index,
				" has Fade Seconds set to %s. It is how long the fade takes, so it cannot be below 0, and the screen "
				"changed at once instead.",
				number(fade_seconds));
	}
}
