// Play Music, Stop Music, Mute, Set Volume, Set Pitch, Set Sound Loop and Set Bus Effect: the music goes on through scenes
// and pauses, and every fade reaches its goal.
#include "inspected.h"
#include "sound_stage.h"

#include <godot_cpp/classes/audio_effect_reverb.hpp>
#include <godot_cpp/classes/audio_stream_randomizer.hpp>
#include <godot_cpp/classes/resource_loader.hpp>

using namespace stage;

namespace {

constexpr const char *MUSIC = "SCPlayMusicAction", *STOP_MUSIC = "SCStopMusicAction", *MUTE = "SCMuteAction",
					 *VOLUME = "SCSetVolumeAction", *PITCH = "SCSetPitchAction", *LOOP = "SCSetSoundLoopAction",
					 *EFFECT = "SCSetBusEffectAction";

} // namespace

// Each test gives orders through act(), lets time pass with run(), and then looks at the music
// player, the other players or the mixer itself. GoogleTest builds the fixture anew for each test,
// so tune and battle are fresh, unlooped sounds. Both last 2 s, so they are told apart by which
// resource they are, not by their length.
class MixingTest : public SoundStage {
protected:
	AudioServer *mixer = AudioServer::get_singleton();
	Ref<AudioStreamWAV> tune = sound_of(2), battle = sound_of(2);

	// Finds the current track by its name right under root. A track that is fading out has given
	// up that name, so this returns the new player as soon as a cross fade begins. A test that
	// still needs the old one must keep its pointer, as calm does below.
	AudioStreamPlayer *music() const { return root->get_node<AudioStreamPlayer>("TallowMereMusic"); }
	// p_more is a copy, so the track and the fade can be appended without touching the caller's
	// list. The fade is 0 unless a test asks for one, which makes the volume exact right after the
	// order.
	void play_music(const Ref<AudioStream> &p_track, double p_fade = 0, Settings p_more = {}) {
		p_more.insert(p_more.end(), {{"music", p_track}, {"fade_seconds", p_fade}});
		act(MUSIC, p_more);
	}
	// Counts what players() finds whatever its name, so a track that is still fading out counts
	// beside the one that took its place: 2 during a cross fade, 1 when it is over.
	int tracks() const { return (int)players().size(); }
	// The method is called on the script itself and not on an instance, so it must be a static
	// function there. The tree is all it is given to find the music by.
	Variant ask(const char *p_method) {
		const Ref<Script> script =
				ResourceLoader::get_singleton()->load("res://addons/tallowmere/runtime/tallowmere_music.gd");
		return script->call(p_method, tree);
	}
	// Appends to the bus, so on an empty bus the first effect gets index 0 and the next one 1.
	// Tests that switch or list effects rely on that order. An effect without a name is shown by
	// its kind, here Reverb.
	Ref<AudioEffect> add_effect(int p_bus, const char *p_name = "") {
		const Ref<AudioEffectReverb> effect = make("AudioEffectReverb");
		effect->set_name(p_name);
		mixer->add_bus_effect(p_bus, effect);
		return effect;
	}
};

TEST_F(MixingTest, TheirLinesAndSettings) {
	// Setting the path loads nothing. It only gives the sound a file name, from which the summary
	// takes the last part.
	tune->set_path("res://music/tune.ogg");
	add_effect(0);
	add_effect(0, "Cave");
	const Variant horn = NodePath("../Horn");
	// Numbers are rounded and combined for reading: a level of 0.333 becomes 33%, and a wobble of
	// 0.25 around pitch 1 becomes 0.75 to 1.25. Effects are counted from 1, so index 5, which is
	// beyond the two on Master, is still named, as effect 6.
	expect_summaries({
			{MUSIC, {}, "Pick some music to play"},
			{MUSIC, {{"music", tune}}, "Play tune.ogg"},
			{STOP_MUSIC, {}, "Fade the music out over 1 s"},
			{STOP_MUSIC, {{"fade_seconds", 0}}, "Stop the music"},
			{MUTE, {}, "Mute Master"},
			{MUTE, {{"what", 1}, {"mode", 2}}, "Mute or unmute a sound"},
			{MUTE, {{"what", 2}, {"mode", 1}}, "Unmute the music"},
			{VOLUME, {}, "Music to 0 dB"},
			{VOLUME, {{"what", 0}, {"measure", 1}, {"level", 0.333}}, "Sound to 33%"},
			{VOLUME, {{"what", 2}, {"volume_db", -6.5}, {"over_seconds", 2}}, "Master to -6.5 dB over 2 s"},
			{PITCH, {}, "Sound pitch 1×"},
			{PITCH, {{"player_path", horn}, {"wobble", 0.25}}, "Horn pitch 0.75 to 1.25×"},
			{PITCH, {{"what", 1}, {"pitch", 2}}, "Music pitch 2×"},
			{LOOP, {}, "Loop the sound"},
			{LOOP, {{"what", 1}, {"loop", false}}, "Stop the music looping"},
			{EFFECT, {}, "Switch on Reverb on Master"},
			{EFFECT, {{"effect", 1}, {"mode", 1}}, "Switch off Cave on Master"},
			{EFFECT, {{"effect", 5}, {"mode", 2}}, "Switch effect 6 on Master on or off"},
	});
	expect_shown({
			{MUTE, {}, "what bus mode"},
			{MUTE, {{"what", 1}}, "what player_path mode"},
			{VOLUME, {}, "what measure volume_db over_seconds"},
			{VOLUME, {{"what", 2}, {"measure", 1}}, "what bus measure level over_seconds"},
			{PITCH, {{"what", 1}}, "what pitch wobble"},
			{LOOP, {}, "what player_path loop"},
	});
	const Ref<Resource> effect = make(EFFECT);
	// Each entry is a label and a value. The label counts from 1, while the value is the mixer's
	// own index from 0, so Cave is number 2 with the value 1.
	EXPECT_EQ(property_of(effect.ptr(), "effect")["hint_string"], Variant("1. Reverb:0,2. Cave:1"));
	// Music has no effects to list, so the property changes from a menu to a plain number that may
	// go beyond 100.
	effect->set("bus", "Music");
	EXPECT_EQ(property_of(effect.ptr(), "effect")["hint_string"], Variant("0,100,1,or_greater,hide_slider"));
	EXPECT_EQ(property_of(make(VOLUME).ptr(), "measure")["hint_string"], Variant("Volume dB:0,Volume Linear:1"));
}

TEST_F(MixingTest, TheySayWhatTheyMiss) {
	add_effect(0);
	add<AudioStreamPlayer2D>("Silent");
	// A bare AudioStream has no loop setting, while Silent has no stream at all. The two cases
	// lead to different complaints from Set Sound Loop.
	add<AudioStreamPlayer2D>("Odd")->set_stream(make("AudioStream"));
	// The machine sits inside Hero, and Hero under root, so two steps up lead to root and from
	// there down to any of its children.
	const auto at = [](const char *p_name) {
		return std::pair<const char *, Variant>("player_path", NodePath(p_name));
	};
	const auto hero_self = at("../../Hero");
	expect_complaints({
			{MUTE, {{"bus", "radio"}}, "Mute on Machine: there is no mixer bus called radio."},
			{MUTE, {{"what", 1}}, "Mute on Machine: nothing is not a sound player."},
			{VOLUME, {}, "Set Volume on Machine: no music is playing, so"},
			{VOLUME, {{"what", 2}, {"bus", "radio"}}, "Set Volume on Machine: there is no mixer bus called radio."},
			{VOLUME, {{"what", 0}, hero_self}, "Set Volume on Machine found no sound player to set."},
			{PITCH, {{"what", 1}}, "Set Pitch on Machine: no music is playing, so"},
			{PITCH, {}, "Set Pitch on Machine found no sound player to set."},
			{LOOP, {{"what", 1}}, "Set Sound Loop on Machine: no music is playing, so"},
			{LOOP, {}, "Set Sound Loop on Machine: there is no sound player under Self to loop."},
			{LOOP, {hero_self}, "Set Sound Loop on Machine: Hero is not a sound player."},
			{LOOP, {at("../../Silent")}, "Set Sound Loop on Machine: Silent has no sound to loop."},
			{LOOP, {at("../../Odd")},
					"Set Sound Loop on Machine: Odd's sound is AudioStream, which cannot be told to loop."},
			{EFFECT, {{"bus", "radio"}}, "Set Bus Effect on Machine: there is no mixer bus called radio."},
			{EFFECT, {{"effect", 1}},
					"Set Bus Effect on Machine: the Master bus has one effect, so there is no effect 2"},
			{EFFECT, {{"bus", "Music"}},
					"Set Bus Effect on Machine: the Music bus has no effects, so there is no effect 1"},
			{MUSIC, {}, "Play Music on Machine has no music to play."},
			{MUSIC, {{"music", tune}, {"bus", "radio"}},
					"Play Music on Machine: there is no mixer bus called radio, so the music plays through Master"},
	});
	// On every frame, too, it is said once.
	warnings.clear();
	act(PITCH, {{"run_mode", EVERY_FRAME}});
	// Half a second is many frames, and the player is missing on each of them, so a warning per
	// run would fill the list.
	run(0.5);
	EXPECT_EQ(warnings.size(), 1u);
}

// ---- Music ----

TEST_F(MixingTest, MusicGoesOnThroughScenesAndPauses) {
	play_music(tune);
	ASSERT_TRUE(music());
	// An instance id tells more than a pointer would: a new player could be given the address of a
	// freed one, but not its id.
	const uint64_t first = music()->get_instance_id();
	run(1);
	tree->set_pause(true);
	// Freeing Hero takes away the machine that gave the order, as a change of scene does. A new
	// Hero follows, because later orders need somebody to give them.
	memdelete(hero);
	hero = add<Node2D>("Hero");
	// 1 s before the pause and 1.5 s during it make 2.5 s. In a looped track of 2 s that is 0.5 s
	// into the second round.
	run(1.5);
	tree->set_pause(false);
	EXPECT_NEAR(music()->get_playback_position(), 0.5, 0.08) << "It loops.";
	EXPECT_EQ(tune->get_loop_mode(), AudioStreamWAV::LOOP_DISABLED) << "Its file doesn't.";

	// The same track plays on, also when its player has a copy of it that ends.
	act(LOOP, {{"what", 1}, {"loop", false}});
	// Play Music must recognise the track although the player now holds a copy of it rather than
	// tune itself. The same id and an unbroken position show that it was not begun again.
	play_music(tune, 1, {{"loop", false}});
	EXPECT_EQ(music()->get_instance_id(), first);
	EXPECT_NEAR(music()->get_playback_position(), 0.5, 0.08);
	EXPECT_EQ(tracks(), 1);
	// 1.5 s of the track were left and it no longer loops, so after 1.6 s it has ended and its
	// player is gone.
	run(1.6);
	EXPECT_EQ(tracks(), 0);
	EXPECT_FALSE((bool)ask("is_playing"));

	// One that can't loop is begun again.
	const Ref<AudioStreamRandomizer> odd = make("AudioStreamRandomizer");
	odd->add_stream(0, sound_of(1));
	play_music(odd);
	// The sound inside lasts 1 s, so 0.5 s after its end a position of 0.5 shows that it was
	// started a second time.
	run(1.5);
	EXPECT_NEAR(music()->get_playback_position(), 0.5, 0.1);
	const uint64_t before = music()->get_instance_id();
	// With from_the_top even the track that is playing gets a new player, hence the new id and a
	// position that counts from this order. The old player has gone by the next check.
	play_music(odd, 0, {{"from_the_top", true}});
	run(0.1);
	EXPECT_NE(music()->get_instance_id(), before);
	EXPECT_NEAR(music()->get_playback_position(), 0.1, 0.02);
	EXPECT_EQ(tracks(), 1);
}

TEST_F(MixingTest, AnotherTrackCrossFades) {
	play_music(tune, 0, {{"volume_db", -3}});
	EXPECT_EQ(music()->get_volume_db(), -3);
	AudioStreamPlayer *const calm = music();
	run(0.5);
	play_music(battle, 2);
	AudioStreamPlayer *const wild = music();
	ASSERT_NE(wild, calm);
	// Half way, both are still well heard.
	run(1);
	// After 1 s of the 2 s fade each track has lost only some 3 dB: calm from -3 to about -6, and
	// wild is about as far below its goal of 0. A fade that ran evenly in decibels down to silence
	// would leave a hole here.
	EXPECT_NEAR(calm->get_volume_db(), -6, 2);
	EXPECT_NEAR(wild->get_volume_db(), -4, 2);
	// The enemies are gone already: the calm music comes back from where it is.
	play_music(tune, 1);
	EXPECT_EQ(music(), calm);
	// calm had played 0.5 s alone and 1 s during the fade. It kept playing while it was leaving,
	// so it is at 1.5 s and not back at the start.
	EXPECT_NEAR(calm->get_playback_position(), 1.5, 0.08);
	run(1.1);
	EXPECT_EQ(calm->get_volume_db(), 0);
	EXPECT_EQ(tracks(), 1);

	act(STOP_MUSIC, {});
	// The music counts as stopped from the order on, although it can still be heard for the second
	// that the default fade takes.
	EXPECT_FALSE((bool)ask("is_playing"));
	run(0.5);
	// Half way through that fade the same player is called back. If the stop were not cancelled,
	// it would remove the player within the second that follows.
	play_music(tune);
	run(1);
	EXPECT_EQ(music(), calm);
	EXPECT_EQ(calm->get_volume_db(), 0);
	act(STOP_MUSIC, {{"fade_seconds", 0}});
	play_music(battle);
	EXPECT_EQ(music()->get_stream()->get_length(), 2) << "The name is free at once.";
	act(STOP_MUSIC, {});
	run(1.1);
	EXPECT_EQ(tracks(), 0);
}

TEST_F(MixingTest, ATrackThatPlaysGetsAsLoudAsItIsAskedFor) {
	play_music(tune, 0, {{"volume_db", -12}});
	AudioStreamPlayer *const track = music();
	play_music(tune, 0.5);
	run(1);
	EXPECT_EQ(track->get_volume_db(), 0) << "In a fight.";

	// Ducks and slows the track, then asks for it again. In the same scene the repeated order must
	// leave both settings alone, or a Play Music that runs again would end a duck. After a new
	// scene or a stop, the same order puts them back to 0 dB and pitch 1.
	const auto make_quiet_and_slow = [&] {
		act(VOLUME, {{"volume_db", -20}});
		act(PITCH, {{"what", 1}, {"pitch", 0.5}});
		play_music(tune);
	};
	make_quiet_and_slow();
	EXPECT_EQ(track->get_volume_db(), -20) << "Under a talk.";
	EXPECT_EQ(track->get_pitch_scale(), 0.5);
	tree->set_current_scene(add<Node2D>("LevelAgain"));
	play_music(tune);
	EXPECT_EQ(track->get_volume_db(), 0);
	EXPECT_EQ(track->get_pitch_scale(), 1);

	make_quiet_and_slow();
	act(STOP_MUSIC, {});
	run(0.5);
	play_music(tune);
	EXPECT_EQ(track->get_volume_db(), 0) << "He stands up again.";
	EXPECT_EQ(track->get_pitch_scale(), 1);
	EXPECT_EQ(music(), track);
}

// tune is leaving over 5 s when the first stop gives both tracks 0.5 s. 0.3 s later both are still
// there. The second stop asks for 3 s, but both are gone after another 0.3 s, so a later and
// longer fade doesn't prolong one that is already under way.
TEST_F(MixingTest, MusicThatLeavesCanOnlyBeHurried) {
	play_music(tune);
	play_music(battle, 5);
	run(0.5);
	act(STOP_MUSIC, {{"fade_seconds", 0.5}});
	run(0.3);
	EXPECT_EQ(tracks(), 2);
	act(STOP_MUSIC, {{"fade_seconds", 3}});
	run(0.3);
	EXPECT_EQ(tracks(), 0);
}

TEST_F(MixingTest, TheFirstSceneMayChangeItsMind) {
	new_machine({{"states",
			Array::make(state("Loading",
					Array::make(
							make(MUSIC, {{"music", tune}}), make(STOP_MUSIC), make(MUSIC, {{"music", battle}}))))}});
	machine->set("initial_state", Array(machine->get("states"))[0]);
	Node *level = memnew(Node);
	// The machine is put into the level before the level enters the tree, so its three orders come
	// while root is still busy adding children and refuses others. The players can join only
	// afterwards, which idle() allows, and by then just the last order may count.
	level->add_child(machine);
	root->add_child(level);
	idle();
	EXPECT_EQ(tracks(), 1);
	EXPECT_TRUE(music()->is_playing());
}

TEST_F(MixingTest, MusicIsHeldAndMuted) {
	// These are the values of the actions' mode setting, so their order matters: 0 switches on, 1
	// off and 2 over.
	enum { ON, OFF, TOGGLE };
	const auto pause = [&](int p_mode) { act("SCPauseSoundAction", {{"mode", p_mode}}); };
	const auto mute = [&](int p_mode) { act(MUTE, {{"what", 2}, {"mode", p_mode}}); };
	mute(ON);
	play_music(tune);
	run(0.5);
	EXPECT_LT(music()->get_playback_position(), MIX) << "The box in the options holds for what comes later.";
	// Pausing and muting hold the music independently. One is switched on here and the other off,
	// and the track still stands, because either is enough to hold it.
	pause(TOGGLE);
	mute(TOGGLE);
	run(0.5);
	EXPECT_LT(music()->get_playback_position(), MIX);
	EXPECT_TRUE((bool)ask("is_paused"));
	pause(OFF);
	run(0.5);
	EXPECT_NEAR(music()->get_playback_position(), 0.5, 0.02);
	pause(ON);
	// A new track ends the pause that held the last one. Otherwise battle would begin in silence
	// without anybody having asked for that.
	play_music(battle);
	EXPECT_FALSE((bool)ask("is_paused"));
	run(0.5);
	EXPECT_NEAR(music()->get_playback_position(), 0.5, 0.02);
	EXPECT_TRUE(warnings.empty());
	// At half the pitch the track also runs at half the speed, so the next 0.5 s add 0.25 to the
	// position.
	act(PITCH, {{"what", 1}, {"pitch", 0.5}});
	run(0.5);
	EXPECT_NEAR(music()->get_playback_position(), 0.75, 0.02);
}

TEST_F(MixingTest, WithoutATreeThereIsNoMusic) {
	const Ref<Script> script =
			ResourceLoader::get_singleton()->load("res://addons/tallowmere/runtime/tallowmere_music.gd");
	// An empty Variant stands in for the tree. The orders must then do nothing, not even to the
	// music that really plays, and the questions must answer false rather than null.
	const Variant nothing;
	play_music(tune);
	script->call("play", nothing, battle, 0.0, 0.0, "Music", true, false);
	script->call("stop", nothing, 0.0);
	script->call("pause", nothing, true);
	script->call("set_muted", nothing, true);
	script->call("set_pitch", nothing, 2.0);
	for (const char *question : {"is_playing", "is_paused", "is_muted_by_player"}) {
		EXPECT_EQ(script->call(question, nothing), Variant(false)) << question;
	}
	EXPECT_TRUE(music()->is_playing());
	EXPECT_EQ(music()->get_pitch_scale(), 1);
}

// ---- Levels ----

TEST_F(MixingTest, LevelsAreDecibelsInTheEnd) {
	AudioStreamPlayer2D *player = horn(looping(1), add<Node2D>("Arm", hero));
	// A level is turned into decibels by 20 × log10, so 0.5 gives -6.02. The logarithm has no
	// finite value at 0 and none below it, so those levels end at -60, and levels above 1 are cut
	// to 1, which is 0 dB. A volume given in decibels passes that floor, down to -80.
	const struct {
		Settings settings;
		double expected;
	} cases[] = {
			{{{"measure", 1}, {"level", 0.5}}, -6.0206},
			{{{"measure", 1}, {"level", 0}}, -60},
			{{{"measure", 1}, {"level", -1}}, -60},
			{{{"measure", 1}, {"level", 7}}, 0},
			{{{"volume_db", -80}}, -80},
	};
	for (const auto &test : cases) {
		Settings settings = test.settings;
		settings.push_back({"what", 0});
		act(VOLUME, settings);
		EXPECT_NEAR(player->get_volume_db(), test.expected, 1e-3);
		// The last pair is the "what" that was pushed above. Changing it to 2 sends the same case
		// to a bus, which must arrive at the same decibels as the player.
		settings.back().second = 2;
		settings.push_back({"bus", "Effects"});
		act(VOLUME, settings);
		EXPECT_NEAR(mixer->get_bus_volume_db(mixer->get_bus_index("Effects")), test.expected, 1e-3);
	}
}

TEST_F(MixingTest, ABusFadeReachesItsGoalWithoutItsScene) {
	const Settings duck = {{"what", 2}, {"volume_db", -20}, {"over_seconds", 1}};
	act(VOLUME, duck);
	run(0.5);
	EXPECT_NEAR(mixer->get_bus_volume_db(0), -10, 0.5);
	memdelete(hero);
	tree->set_pause(true);
	// 0.5 s and 0.6 s are more than the fade's 1 s. Neither the missing Hero nor the paused tree
	// may stop it half way, or the bus would stay too quiet for the rest of the game.
	run(0.6);
	EXPECT_EQ(mixer->get_bus_volume_db(0), -20);
	tree->set_pause(false);
	// The next order takes the place of a fade that still goes on.
	hero = add<Node2D>("Hero");
	act(VOLUME, {{"what", 2}, {"over_seconds", 1}});
	run(0.5);
	// This sets the bus at once in the middle of a fade to 0 dB. If the old fade were not dropped,
	// it would have overwritten -40 within the second that follows.
	act(VOLUME, {{"what", 2}, {"volume_db", -40}});
	run(1);
	EXPECT_EQ(mixer->get_bus_volume_db(0), -40);
	// A time that is not a number counts as no time at all, so the bus is at its goal straight
	// away.
	act(VOLUME, {{"what", 2}, {"volume_db", -5}, {"over_seconds", NAN}});
	EXPECT_EQ(mixer->get_bus_volume_db(0), -5);
}

TEST_F(MixingTest, OneFadeOfAPlayerTakesThePlaceOfAnother) {
	play_music(tune, 1);
	const auto fade = [&](double p_db, double p_seconds) {
		act(VOLUME, {{"volume_db", p_db}, {"over_seconds", p_seconds}});
	};
	run(0.5);
	// Half way through the fade in, the volume is set outright. The rise has to end with it, or it
	// would carry the track on to 0 dB.
	fade(-10, 0);
	run(1);
	EXPECT_EQ(music()->get_volume_db(), -10) << "It no longer rises.";
	fade(-20, 1);
	run(0.5);
	EXPECT_NEAR(music()->get_volume_db(), -15, 0.5);
	fade(0, 0.5);
	run(1);
	EXPECT_EQ(music()->get_volume_db(), 0);
	// Ducked for long, and then two tracks go and come.
	fade(-40, 5);
	play_music(battle, 1);
	run(0.5);
	// Three fades have touched tune by now: the long duck, its leaving, and this return. The last
	// one decides, so after its 0.5 s the volume is 0 and stays there.
	play_music(tune, 0.5);
	run(1);
	EXPECT_EQ(music()->get_volume_db(), 0);
}

TEST_F(MixingTest, AnEngineRisesWithItsSpeed) {
	AudioStreamPlayer2D *motor = horn(looping(1), add<Node2D>("Bonnet", hero));
	Dictionary from_variables;
	from_variables["pitch"] = "speed";
	play(Array::make(make(PITCH, {{"run_mode", EVERY_FRAME}, {"from_variables", from_variables}})), {{"speed", 1.0}},
			hero);
	// The engine takes no pitch of 0 or below, so a negative speed and one that is not a number
	// both end at 0.01. The values are floats, as the player stores them, so they can be compared
	// exactly.
	for (const auto &[speed, pitch] : std::vector<std::pair<double, float>>{{2, 2}, {-3, 0.01f}, {NAN, 0.01f}}) {
		machine->call("set_value", "speed", speed);
		run(0.1);
		EXPECT_EQ(motor->get_pitch_scale(), pitch);
	}
}

TEST_F(MixingTest, EachCoinRingsHigherWhileTheLastOneIsStillHeard) {
	for (const double pitch : {1.0, 1.1, 1.2}) {
		// The sounds last 1 s and follow each other after 0.1 s, so the earlier ones are still
		// ringing. Set Pitch must choose the newest player and leave the others as they are.
		play(Array::make(make("SCPlaySoundAction", {{"stream", sound_of(1)}}), make(PITCH, {{"pitch", pitch}})), {},
				hero);
		run(0.1);
	}
	std::vector<float> pitches;
	// The last argument lets nodes without an owner be found, which nodes that are added by code
	// don't have.
	for (const Variant &each : Array(hero->find_children("*", "AudioStreamPlayer2D", true, false))) {
		pitches.push_back(Object::cast_to<AudioStreamPlayer2D>(each)->get_pitch_scale());
	}
	EXPECT_EQ(pitches, (std::vector<float>{1, 1.1f, 1.2f}));
}

// ---- Loops and effects ----

TEST_F(MixingTest, OnlyThisPlayerLoops) {
	const Ref<AudioStreamWAV> shared = sound_of(1);
	shared->set_path("res://horn.wav");
	AudioStreamPlayer2D *player = horn(shared);
	const auto loop = [&](bool p_on) { act(LOOP, {{"loop", p_on}}); };
	// The sound doesn't loop anyway, so the player keeps the shared resource instead of getting a
	// needless copy.
	loop(false);
	EXPECT_EQ(player->get_stream(), Ref<AudioStream>(shared)) << "nothing to change";
	player->play(0.25);
	loop(true);
	const Ref<AudioStreamWAV> own = player->get_stream();
	EXPECT_NE(own, shared);
	EXPECT_EQ(own->get_path(), "res://horn.wav");
	// The loop's end is counted in sample frames, so for a sound of 1 s it equals the mix rate.
	EXPECT_EQ(own->get_loop_end(), own->get_mix_rate()) << "after a second";
	EXPECT_EQ(shared->get_loop_mode(), AudioStreamWAV::LOOP_DISABLED);
	EXPECT_EQ(player->get_playback_position(), 0.25);
	run(1.5);
	EXPECT_TRUE(player->is_playing());
	// The player already has a copy of its own, so that one is changed in place and no second copy
	// is made.
	loop(false);
	EXPECT_EQ(player->get_stream(), Ref<AudioStream>(own));
	run(1);
	EXPECT_FALSE(player->is_playing());

	// A copy of the player has that sound in common with it.
	Node *twin = player->duplicate();
	twin->set_name("Twin");
	root->add_child(twin);
	act(LOOP, {{"player_path", NodePath("../../Twin")}});
	EXPECT_EQ(own->get_loop_mode(), AudioStreamWAV::LOOP_DISABLED);

	// What is held stays held, even if the engine doesn't take it at once.
	player->set_stream(shared);
	player->play();
	run(0.1);
	player->set_stream_paused(true);
	loop(true);
	// Giving a player another stream stops it, so the action has to start it again and hold it
	// again. Once it is released below, it must play on rather than turn out to have been stopped.
	run(0.1);
	EXPECT_TRUE(player->get_stream_paused());
	player->set_stream_paused(false);
	run(0.1);
	EXPECT_TRUE(player->is_playing());
}

TEST_F(MixingTest, BusesAreMutedAndTheirEffectsSwitched) {
	add_effect(0);
	const auto is_on = [&](int p_mode) {
		act(EFFECT, {{"mode", p_mode}});
		return mixer->is_bus_effect_enabled(0, 0);
	};
	EXPECT_FALSE(is_on(2));
	EXPECT_TRUE(is_on(0));
	EXPECT_FALSE(is_on(1));
	act(MUTE, {{"bus", "Music"}, {"mode", 2}});
	// The bus is looked up after the order, and it comes right after Master and sends to it.
	const int music_bus = mixer->get_bus_index("Music");
	ASSERT_EQ(music_bus, 1);
	EXPECT_TRUE(mixer->is_bus_mute(music_bus));
	EXPECT_EQ(mixer->get_bus_send(music_bus), StringName("Master"));
	act(MUTE, {{"bus", "Music"}, {"mode", 7}});
	EXPECT_FALSE(mixer->is_bus_mute(music_bus));
	const Ref<Script> buses =
			ResourceLoader::get_singleton()->load("res://addons/tallowmere/runtime/tallowmere_buses.gd");
	EXPECT_EQ(buses->call("index_of", "Voice"), Variant(2));
	// Bus names are told apart by upper and lower case, and a name that isn't found gives -1
	// rather than Master's 0.
	EXPECT_EQ(buses->call("index_of", "voice"), Variant(-1));
}

// In the editor, nothing of a game is on the stage.
TEST(EditorMixingTest, ADesignersBusesStayAsTheyAre) {
	AudioServer *mixer = AudioServer::get_singleton();
	// The count is taken before the call, because the buses of the project that is open in the
	// editor may be of any number.
	const int count = mixer->get_bus_count();
	const Variant bus =
			ClassDB::class_call_static("SCMachineBase", "native_helper", "ensure_bus", Array::make("Voice"));
	EXPECT_EQ(bus, Variant(-1));
	EXPECT_EQ(mixer->get_bus_count(), count);
}
