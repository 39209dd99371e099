// The words of Play Music and Stop Music; see the header.
#include "kinds/audio/music.h"

#include "kinds/audio/play_sound.h"

void SCPlayMusicAction::_bind_methods() {
	using K = SCPlayMusicAction;
	about<K>("Play a music track. The music is kept outside the scene, so changing scene does not cut it off. It plays "
			 "on while the game is paused, under the pause menu. One track plays at a time. Asking for the one already "
			 "playing leaves it playing, so a state entered twice does not restart the music. Asking for a different "
			 "one fades the old out as the new fades in.");
	setting<&K::music>(resource("AudioStream"), "The music to play.");
	setting<&K::volume_db>(range("-40.0,12.0,0.5"),
			"Loudness, in decibels. Zero is the track's own level, and -6 is noticeably quieter.");
	setting<&K::fade_seconds>(SC::seconds(),
			"Seconds to fade in over, and to fade the track before it out over. Zero starts it at once.");
	setting<&K::loop>("Play it again from its end, for ever. Off lets it finish and stop.");
	setting<&K::bus>(
			"The mixer bus it plays through. Music, as it starts, is the bus an Options menu's music volume turns up "
			"and down, and is made for you when the Audio tab has none.");
	setting<&K::from_the_top>("Start it again from the beginning even when this very track is already playing.");
	ClassDB::bind_method(D_METHOD("_warn_music", "m", "index", "which"), &K::_warn_music);
}

String SCPlayMusicAction::_summary() const {
	return music.is_null() ? String("Pick some music to play") : "Play " + music->get_path().get_file();
}

void SCPlayMusicAction::_warn_music(SCMachineBase *m, int index, int which) {
	if (!m) {
		return;
	}
	if (which == NO_MUSIC) {
		say_warning(vformat("Play Music on %s has no music to play.", name_of(m)));
	} else if (which == NO_BUS) {
		const String missing = SCPlaySoundAction::bus_missing(m, bus);
		warn_once(m, index, "Play Music on " + missing.replace("the sound plays", "the music plays"));
	}
}

void SCStopMusicAction::_bind_methods() {
	using K = SCStopMusicAction;
	about<K>("Stop the music, or fade it out. Whatever Play Music started, wherever it was started, this ends.");
	setting<&K::fade_seconds>(SC::seconds(), "Seconds to fade out over. Zero stops it at once.");
}

String SCStopMusicAction::_summary() const {
	return fade_seconds <= 0 ? String("Stop the music") : vformat("Fade the music out over %s s", number(fade_seconds));
}
