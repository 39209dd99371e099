// The words of Play Video; see the header.
#include "kinds/video/play_video.h"

#include "kinds/summary_parts.h"

void SCPlayVideoAction::_bind_methods() {
	using K = SCPlayVideoAction;
	about<K>("Play a video on a VideoStreamPlayer, or pause, stop or skip through it. It suits an intro before the "
			 "title screen, a cutscene between levels, or a film on a screen in the world. With Wait For End the state "
			 "waits while it plays, so the next state begins as the video ends. Finished Event is sent when it plays "
			 "to its end either way. Godot plays Ogg Theora videos, files ending .ogv. A video in another format has "
			 "to be turned into one first, with a free video converter. The VideoStreamPlayer is a control. Stretch it "
			 "over the screen, with Expand on, for a video that fills the window.");
	setting<&K::player_path>("The VideoStreamPlayer. Leave empty for Self when it is one, or the first "
							 "VideoStreamPlayer under Self, whatever it is called.");
	setting<&K::mode>(choices<K::Mode>({{"PLAY", "Play"}, {"PAUSE", "Pause"}, {"RESUME", "Resume"}, {"STOP", "Stop"},
							  {"SEEK", "Seek"}}),
			"Play starts the video from its beginning. Pause holds it where it is, Resume plays on from there, Stop "
			"ends it and goes back to the start, and Seek jumps to Stream Position.");
	setting<&K::stream>(resource("VideoStream"),
			"For Play, the video to play, an .ogv file. Empty plays the one the player has already.")
			.shown_for<&K::mode>({PLAY});
	setting<&K::stream_position>(SC::seconds(), "For Seek, how far into the video to jump, in seconds from its start.")
			.shown_for<&K::mode>({SEEK});
	setting<&K::wait_for_end>("For Play and Resume, the state waits while the video plays and carries on once it has "
							  "played to its end. Off, the state carries on at once and the video plays by itself.")
			.shown_for<&K::mode>({PLAY, RESUME});
	setting<&K::finished_event>("For Play and Resume, this is sent when the video plays to its end, even after the "
								"state has been left. Empty sends nothing.")
			.shown_for<&K::mode>({PLAY, RESUME});
	ClassDB::bind_method(D_METHOD("_warn_video", "m", "index", "which", "player"), &K::_warn_video);
}

bool SCPlayVideoAction::_finishes_as_it_starts() const { return !wait_for_end || (mode != PLAY && mode != RESUME); }
TypedArray<StringName> SCPlayVideoAction::_optional_names() const { return Array::make(SC_NAME("finished_event")); }

String SCPlayVideoAction::_summary() const {
	const String place = on_node(player_path), wait = wait_for_end ? " and wait for its end" : "";
	const String file = stream.is_valid() ? stream->get_path().get_file().get_basename() : String();
	switch (mode) {
		case PAUSE: return "Pause the video" + place;
		case RESUME: return "Resume the video" + place + wait;
		case STOP: return "Stop the video" + place;
		case SEEK: return vformat("Jump the video%s to %s s", place, number(stream_position));
		default: return vformat("Play %s%s%s", file.is_empty() ? String("the video") : file, place, wait);
	}
}

void SCPlayVideoAction::_warn_video(SCMachineBase *m, int index, int which, Node *player) {
	if (which == NO_PLAYER) {
		const Node *self = machine_target(m);
		complain(m, index,
				"there is no VideoStreamPlayer here. Pick one under Player, or add a VideoStreamPlayer under %s.",
				self ? name_of(self) : String("Self"));
		return;
	}
	const char *problem = nullptr;
	switch (which) {
		case NO_VIDEO: problem = "%s has no video to play. Pick an .ogv video under Stream."; break;
		case NOTHING_PAUSED: problem = "%s has nothing paused to resume. Play Video set to Play starts a video."; break;
		case NOTHING_TO_PAUSE:
			problem = "%s is not playing a video, so there is nothing to pause. Play Video set to Play starts one.";
			break;
		case NOTHING_TO_SEEK:
			problem = "%s is not playing a video, so there is nothing to jump through. Play it first, as Seek works on "
					  "a video playing or paused.";
			break;
		case NEVER_ENDS:
			problem = "%s is set to Loop, so its video never ends and the state waits for ever. Turn Loop off, or turn "
					  "Wait For End off.";
			break;
	}
	if (problem && player) {
		complain(m, index, problem, player->get_name());
	}
}
