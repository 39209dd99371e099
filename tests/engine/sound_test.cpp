// Sounds that last as long as they should, and the buses they go to.
#include "media.h"
#include "script_stage.hpp"
#include "stage.h"

#include <godot_cpp/classes/audio_effect_reverb.hpp>
#include <godot_cpp/classes/audio_server.hpp>
#include <godot_cpp/classes/audio_stream_mp3.hpp>
#include <godot_cpp/classes/audio_stream_ogg_vorbis.hpp>
#include <godot_cpp/classes/audio_stream_player2d.hpp>
#include <godot_cpp/variant/callable_method_pointer.hpp>

using namespace stage;

namespace {

// Class names for ClassDB::instantiate, so that one test body can run over the three kinds of
// player.
constexpr const char *PLAYERS[] = {"AudioStreamPlayer", "AudioStreamPlayer2D", "AudioStreamPlayer3D"};

// Plays sounds frame by frame and measures how long they last. player_of builds a player with its
// sound and a probe on "finished"; the tests then drive it by property and method names, so the
// same steps fit each class. time_left advances the engine itself, so a test that calls it has
// also moved everything else in the tree.
class Sounds : public Stage {
protected:
	/// A player of any class with a sound, driven by name as games do. Its probe logs "CLASS heard" at each end.
	Node *player_of(const char *p_class, const Ref<AudioStream> &p_sound, Node *p_parent = nullptr) {
		Node *player = Object::cast_to<Node>(ClassDB::instantiate(p_class));
		player->set("stream", p_sound);
		(p_parent ? p_parent : root)->add_child(player);
		player->connect("finished", callable_mp(add<Probe>(p_class), &Probe::tell_heard));
		return player;
	}
	bool plays(const Node *p_player) const { return p_player->get("playing"); }
	double place(Node *p_player) const { return p_player->call("get_playback_position"); }
	/// Seconds until it no longer plays, or 10.
	double time_left(const Node *p_player, double p_frame = FRAME) const {
		double seconds = 0.0;
		// The limit keeps a sound that loops from holding up the test for good.
		while (plays(p_player) && seconds < 10.0) {
			engine::iterate(p_frame);
			seconds += p_frame;
		}
		return seconds;
	}
};

} // namespace

TEST_F(Sounds, LastsItsLengthInRealSeconds) {
	// Only the pitch changes the length: 1.5 seconds last 0.75 at pitch 2 and 3 at pitch 0.5,
	// while the time scale changes nothing, even at 0. Each expected time is a whole number of
	// frames, such as 90 at 1/60, which allows the narrow tolerance.
	const struct {
		double pitch, time_scale, frame, expected;
	} cases[] = {
			{1, 1, 1.0 / 60, 1.5},
			{1, 0.1, 1.0 / 60, 1.5},
			{1, 0, 1.0 / 20, 1.5},
			{2, 1, 1.0 / 240, 0.75},
			{0.5, 3, 1.0 / 20, 3},
	};
	for (const char *kind : PLAYERS) {
		Node *player = player_of(kind, sound_of(1.5));
		for (const auto &test : cases) {
			Engine::get_singleton()->set_time_scale(test.time_scale);
			player->set("pitch_scale", test.pitch);
			player->call("play");
			EXPECT_NEAR(time_left(player, test.frame), test.expected, 1e-6) << kind << test.expected;
		}
		// One end for each case, with the count starting anew for each kind of player.
		EXPECT_EQ(told("heard").size(), std::size(cases)) << kind;
	}
}

TEST_F(Sounds, StandsStillWhileItsNodeCannotProcess) {
	// The player sits below this node, so disabling or removing the room reaches it through its
	// parent.
	Node *room = add("Room");
	for (const char *kind : PLAYERS) {
		Node *player = player_of(kind, sound_of(1), room);
		const struct {
			const char *what;
			std::function<void()> stop, go_on;
		} cases[] = {
				{"held", [&] { player->set("stream_paused", true); }, [&] { player->set("stream_paused", false); }},
				{"the game is paused", [&] { tree->set_pause(true); }, [&] { tree->set_pause(false); }},
				{"disabled", [&] { room->set_process_mode(Node::PROCESS_MODE_DISABLED); },
						[&] { room->set_process_mode(Node::PROCESS_MODE_INHERIT); }},
				{"out of the tree", [&] { root->remove_child(room); }, [&] { root->add_child(room); }},
		};
		for (const auto &test : cases) {
			player->call("play");
			run(0.25);
			test.stop();
			// Reads as paused for each of the four reasons, though only the first case sets the
			// property.
			EXPECT_TRUE(player->get("stream_paused")) << test.what;
			// Twice the length of the sound, so one that ran on unseen would have ended by now.
			run(2.0);
			EXPECT_TRUE(plays(player)) << test.what;
			EXPECT_NEAR(place(player), 0.25, 1e-6) << test.what;
			test.go_on();
			EXPECT_FALSE(player->get("stream_paused")) << test.what;
			EXPECT_NEAR(time_left(player), 0.75, 1e-6) << test.what;
		}
	}
}

TEST_F(Sounds, TellsOnlyOfAnEndOfItsOwn) {
	Node *player = player_of(PLAYERS[0], sound_of(1));
	// Starts halfway and is stopped at 0.75, before the sound could end by itself.
	player->call("play", 0.5);
	run(0.25);
	player->call("stop");
	run(2.0);
	player->call("play");
	// A new stream ends the playing without a "finished" signal.
	player->set("stream", sound_of(2));
	EXPECT_FALSE(plays(player));
	run(2.0);
	EXPECT_EQ(told("heard"), Log{});

	// It begins anew a quarter of a second in, and leaves off at three quarters.
	const Ref<AudioStreamWAV> loop = sound_of(1);
	loop->set_loop_mode(AudioStreamWAV::LOOP_FORWARD);
	// Loop points count samples. 250 lies a quarter of a second in, as this sound has 1000 samples
	// a second.
	loop->set_loop_begin(250);
	loop->set_loop_end(750);
	player->set("stream", loop);
	player->call("play");
	run(5.0);
	// The first 0.75 seconds lead to the loop's end. The other 4.25 are eight and a half rounds of
	// 0.5, which leaves it halfway between 0.25 and 0.75.
	EXPECT_NEAR(place(player), 0.5, 1e-5);
	// Takes effect while playing: the sound now runs past the old loop end to its full second.
	loop->set_loop_mode(AudioStreamWAV::LOOP_DISABLED);
	EXPECT_NEAR(time_left(player), 0.5, 1e-5);
	// Going round the loop does not count as an end.
	EXPECT_EQ(told("heard").size(), 1u);
}

TEST_F(Sounds, MayBeFreedOrBegunAnewWhenItEnds) {
	for (const char *kind : PLAYERS) {
		Node *again = player_of(kind, sound_of(0.1));
		// Starts again inside its own signal. Each later round begins at 0.05 and so lasts half as
		// long as the first.
		again->connect("finished", Callable(again, "play").bind(0.05));
		again->call("play");
		Node *gone = player_of(kind, sound_of(0.1));
		// Kept because the pointer must not be used once queue_free has done its work.
		const uint64_t id = gone->get_instance_id();
		gone->connect("finished", Callable(gone, "queue_free"));
		gone->call("play");
		Probe *killer = add<Probe>("Killer");
		AudioStreamPlayer2D *freed = add<AudioStreamPlayer2D>("Freed");
		// Deletes the player in the middle of its own signal, with no wait for the end of the
		// frame, so the player must not touch itself after telling of its end.
		killer->reaction = [freed](const std::string &p_what) {
			if (p_what == "heard") {
				memdelete(freed);
			}
		};
		freed->set_stream(sound_of(0.1));
		freed->connect("finished", callable_mp(killer, &Probe::tell_heard));
		freed->play();
		run(0.35);
		EXPECT_TRUE(plays(again));
		EXPECT_EQ(ObjectDB::get_instance(id), nullptr);
		// It would go on starting itself while the next kind is tested.
		memdelete(again);
	}
}

TEST_F(Sounds, NeedsATreeAndASound) {
	AudioStreamPlayer2D *player = memnew(AudioStreamPlayer2D);
	// Without a stream this does nothing and raises no error.
	player->play();
	EXPECT_EQ(take_errors(), 0u);
	player->set_stream(sound_of(1));
	player->play();
	player->set_pitch_scale(0);
	// One error for playing outside the tree, one for a pitch of 0.
	EXPECT_EQ(take_errors(), 2u);
	EXPECT_FALSE(player->is_playing());
	// Autoplay waits until the node enters the tree.
	player->set_autoplay(true);
	root->add_child(player);
	EXPECT_TRUE(player->is_playing());
}

TEST_F(Sounds, CanBeMadeToRefuseAHold) {
	Node *player = player_of(PLAYERS[1], sound_of(1));
	player->call("play");
	// The number is how many holds this player lets pass: the first two leave it unpaused, the
	// third works.
	engine::deaf_players()[player->get_instance_id()] = 2;
	for (const bool expected : {false, false, true}) {
		player->set("stream_paused", true);
		EXPECT_EQ((bool)player->get("stream_paused"), expected);
	}
}

TEST_F(Sounds, FilesTellTheirLength) {
	// Joins groups of hex digits into bytes. The spaces only help the reader and are removed
	// before decoding.
	const auto bytes = [](std::initializer_list<const char *> p_hex) {
		PackedByteArray all;
		for (const char *hex : p_hex) {
			all.append_array(String(hex).replace(" ", "").hex_decode());
		}
		return all;
	};
	// 16 bits, two channels, 8 samples a second, after a chunk of an odd size.
	const Ref<AudioStreamWAV> wav = AudioStreamWAV::load_from_buffer(bytes({"52494646 00000000 57415645",
			"4c495354 01000000 0000", "666d7420 10000000 0100 0200 08000000 20000000 0400 1000",
			"64617461 10000000 00000000000000000000000000000000"}));
	EXPECT_EQ(wav->get_length(), 0.5);
	// Two pages: the head with its rate of 1000, and the end of sample 2500.
	const Ref<AudioStreamOggVorbis> ogg = AudioStreamOggVorbis::load_from_buffer(bytes(
			{"4f676753 00 02 0000000000000000 00000000 00000000 00000000 01 10", "01766f72626973 00000000 01 e8030000",
					"4f676753 00 04 c409000000000000 00000000 00000000 00000000 01 02", "0000"}));
	// The last position divided by the rate: 2500 / 1000.
	EXPECT_EQ(ogg->get_length(), 2.5);
	// A title, then two frames of 32,000 bits and 32,000 samples a second: 144 bytes for 1152 samples.
	PackedByteArray mp3 = bytes({"544954"});
	for (int frame = 0; frame < 2; frame++) {
		mp3.append_array(bytes({"fffb1800"}));
		// With the 4 bytes of the head this makes the 144 bytes of a frame.
		mp3.resize(mp3.size() + 140);
	}
	// Two frames of 1152 samples make 2304, and 2304 / 32000 is 0.072.
	EXPECT_DOUBLE_EQ(AudioStreamMP3::load_from_buffer(mp3)->get_length(), 0.072);

	// Each piece goes to all three loaders, whichever format it begins like. Each must return null
	// and raise one error.
	for (const char *junk : {"", "00", "52494646", "4f676753 00", "fffb"}) {
		EXPECT_TRUE(AudioStreamWAV::load_from_buffer(bytes({junk})).is_null());
		EXPECT_TRUE(AudioStreamOggVorbis::load_from_buffer(bytes({junk})).is_null());
		EXPECT_TRUE(AudioStreamMP3::load_from_buffer(bytes({junk})).is_null());
		EXPECT_EQ(take_errors(), 3u) << junk;
	}
}

TEST_F(Sounds, ScriptsCanTellTheLength) {
	// This stream holds no sound data; the player learns when to end from the script's
	// _get_length.
	const Ref<AudioStream> hum = compiled("extends AudioStream\nfunc _get_length():\n\treturn 0.5")->call("new");
	Node *player = player_of(PLAYERS[0], hum);
	player->call("play");
	EXPECT_NEAR(time_left(player), 0.5, 1e-6);
}

TEST_F(Sounds, BusesKeepWhatTheyAreTold) {
	AudioServer *server = AudioServer::get_singleton();
	EXPECT_EQ(server->get_bus_index("Master"), 0);
	EXPECT_EQ(server->get_bus_index("music"), -1);
	server->add_bus();
	server->set_bus_name(1, "Music");
	server->set_bus_send(1, "Master");
	// Asks for the front, but Master keeps index 0. The new bus lands at 1 and moves Music to 2.
	server->add_bus(0);
	// The name is taken, so the bus becomes "Music 2".
	server->set_bus_name(1, "Music");
	// Master cannot be renamed, and trying raises no error.
	server->set_bus_name(0, "Main");
	EXPECT_EQ(server->get_bus_name(0), "Master");
	EXPECT_EQ(server->get_bus_name(1), "Music 2");
	EXPECT_EQ(server->get_bus_index("Music"), 2);
	EXPECT_EQ(server->get_bus_send(2), StringName("Master"));

	Ref<AudioEffectReverb> reverb;
	reverb.instantiate();
	server->add_bus_effect(2, reverb);
	// Inserted at the front, which moves the reverb to index 1.
	server->add_bus_effect(2, memnew(AudioEffect), 0);
	server->set_bus_effect_enabled(2, 1, false);
	EXPECT_EQ(server->get_bus_effect(2, 1), Ref<AudioEffect>(reverb));
	EXPECT_TRUE(server->is_bus_effect_enabled(2, 0));
	EXPECT_FALSE(server->is_bus_effect_enabled(2, 1));
	// Music moves down to index 1 and takes its effects along.
	server->remove_bus(1);
	EXPECT_EQ(server->get_bus_effect_count(1), 2);

	EXPECT_EQ(take_errors(), 0u);
	// Only buses 0 and 1 are left, so this index, the -1 and the effect index 2 below are each out
	// of range and raise one error.
	server->set_bus_volume_db(2, -6);
	server->set_bus_mute(-1, true);
	EXPECT_TRUE(server->get_bus_effect(1, 2).is_null());
	EXPECT_EQ(take_errors(), 3u);
}

TEST_F(Sounds, SpeechLastsAsLongAsItsWords) {
	DisplayServer *server = DisplayServer::get_singleton();
	// Runs frames until the speech is over. The result is a whole number of frames, hence the
	// tolerance of one FRAME.
	const auto seconds = [&] {
		int frames = 0;
		for (; server->tts_is_speaking(); frames++) {
			engine::iterate(FRAME);
		}
		return frames * FRAME;
	};
	engine::display().seconds_per_letter = 0.1;
	// Speech ignores the time scale: five letters at 0.1 still take 0.5 seconds.
	Engine::get_singleton()->set_time_scale(0.5);
	server->tts_speak("Hello", "");
	EXPECT_NEAR(seconds(), 0.5, FRAME);
	// At half the rate these five letters take 1.0 second, and the next text waits its turn for
	// another 0.5.
	server->tts_speak("Hello", "", 50, 1, 0.5);
	server->tts_speak("Hello", "");
	EXPECT_NEAR(seconds(), 1.5, FRAME) << "one after the other";
	server->tts_speak("Hello", "");
	// The last argument interrupts: "Hello" is dropped, and only two letters remain to be spoken.
	server->tts_speak("No", "", 50, 1, 1, 0, true);
	EXPECT_NEAR(seconds(), 0.2, FRAME) << "cut off";
	server->tts_speak("Hello", "");
	server->tts_stop();
	EXPECT_FALSE(server->tts_is_speaking());
}
