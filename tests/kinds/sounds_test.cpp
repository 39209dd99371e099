// Play Sound, Play Random Sound, Play Sound At Position, Stop Sound and Pause Sound: what is to be heard is heard, whoever
// waits for its end goes on, and no player is left behind.
#include "inspected.h"
#include "sound_stage.h"

#include <godot_cpp/classes/control.hpp>

#include <cmath>
#include <set>

using namespace stage;

namespace {

constexpr const char *PLAY = "SCPlaySoundAction", *RANDOM = "SCPlayRandomSoundAction",
					 *AT = "SCPlaySoundAtPositionAction", *STOP = "SCStopSoundAction", *PAUSE = "SCPauseSoundAction";
/// From a machine below the hero.
const char *const HORN = "../Horn";

} // namespace

// Most tests start an action, let time pass with run and judge by players(), which also lists
// players that are silent. The machine variable is whichever was started last, so a test that
// needs an earlier one keeps its own pointer.
class SoundsTest : public SoundStage {
protected:
	/// What a sound's own state does with its frames: it is left after a second.
	static Settings waiting(const Ref<AudioStream> &p_sound) { return {{"stream", p_sound}, {"wait_for_end", true}}; }
};

TEST_F(SoundsTest, TheirLinesAndSettings) {
	const Ref<AudioStream> step = sound_of(1);
	// The lines name a sound by its file, so this one needs a path, although nothing is loaded
	// from it.
	step->set_path("res://sounds/step.wav");
	const Variant horn = NodePath(HORN);
	// The empty slot is there on purpose: the line must say 1 sound, not 2.
	const Array steps = Array::make(step, Variant());
	expect_summaries({
			{PLAY, {}, "Play (no sound)"},
			{PLAY, {{"player_path", horn}}, "Play Horn's own sound"},
			{PLAY, {{"player_path", horn}, {"stream", step}}, "Play step.wav on Horn"},
			{RANDOM, {}, "Pick some sounds to choose between"},
			{RANDOM, {{"sounds", steps}}, "Play one of 1 sounds"},
			{AT, {}, "Pick a sound to play"},
			{AT, {{"stream", step}}, "Play step.wav where it is"},
			{STOP, {}, "Stop the sound"},
			{STOP, {{"player_path", NodePath("..")}}, "Stop Self"},
			{STOP, {{"player_path", horn}, {"fade_seconds", 1.5}}, "Fade Horn out over 1.5 s"},
			{PAUSE, {}, "Pause the music"},
			{PAUSE, {{"what", 1}, {"mode", 1}}, "Resume a sound"},
			{PAUSE, {{"what", 2}, {"mode", 2}}, "Pause or resume every sound at Self"},
	});
	// A picked player hides the bus, since only a player made for the sound needs one. Pause Sound
	// shows its player only when a single sound is meant.
	expect_shown({
			{PLAY, {}, "stream player_path volume_db wait_for_end bus"},
			{PLAY, {{"player_path", horn}}, "stream player_path volume_db wait_for_end"},
			{PAUSE, {}, "what mode"},
			{PAUSE, {{"what", 1}}, "what player_path mode"},
	});
	EXPECT_EQ(property_of(make(RANDOM).ptr(), "sounds")["hint_string"], Variant("24/17:AudioStream"));
}

TEST_F(SoundsTest, TheySayWhatTheyMiss) {
	const Ref<AudioStream> sound = sound_of(0.01);
	// Seen from a machine below the hero, the first path leads up to the root and back to the
	// hero, who exists but can't play sounds. The second leads nowhere, and the two get different
	// words.
	const Variant label = NodePath("../../Hero"), gone = NodePath("../Gone");
	// A missing sound is named before a wrong player, as the second case shows. Bus names count by
	// case: effects is not found, although Effects is the bus that players use by default.
	expect_complaints({
			{PLAY, {}, "Play Sound on Machine has no sound to play."},
			{PLAY, {{"player_path", label}}, "Play Sound on Machine has no sound to play."},
			{PLAY, {{"stream", sound}, {"player_path", label}},
					"Play Sound on Machine: Player points at Hero, which is not a sound player, so"},
			{PLAY, {{"stream", sound}, {"player_path", gone}},
					"Play Sound on Machine: Player points at Gone, which is not there, so"},
			{PLAY, {{"stream", sound}, {"bus", "effects"}},
					"Play Sound on Machine: there is no mixer bus called effects, so the sound plays through Master"},
			{PLAY, waiting(looping(0.01)), "Play Sound on Machine: the sound loops, so it never ends and"},
			{RANDOM, {{"wait_for_end", true}}, "Play Random Sound on Machine has no sounds to choose from."},
			{RANDOM, {{"sounds", Array::make(sound)}, {"player_path", gone}},
					"Play Random Sound on Machine: Player points at Gone, which is not there, so"},
			{RANDOM, {{"sounds", Array::make(looping(0.01))}, {"wait_for_end", true}},
					"Play Random Sound on Machine: the sound picked loops, so"},
			{AT, {}, "Play Sound At Position on Machine has no sound to play."},
			{AT, {{"stream", sound}, {"at_path", gone}},
					"Play Sound At Position on Machine: At points at Gone, which is not there, so"},
			{AT, {{"stream", sound}, {"bus", "Radio"}},
					"Play Sound At Position on Machine: there is no mixer bus called Radio, so"},
			{STOP, {{"player_path", label}}, "Stop Sound on Machine: Hero is not a sound player, so"},
			{STOP, {{"player_path", gone}}, "Stop Sound on Machine: Player points at Gone, which is not there, so"},
			{PAUSE, {}, "Pause Sound on Machine: no music is playing, so there is nothing to pause."},
			{PAUSE, {{"what", 1}, {"player_path", gone}}, "Pause Sound on Machine: ../Gone is not a sound player."},
	});
}

// ---- Playing ----

TEST_F(SoundsTest, ASoundComesFromWhatMakesIt) {
	// The player's class follows the node that makes the sound. A Control is heard without a place
	// from Play Sound, but from a place on the screen with Play Sound At Position. A plain node
	// has no place in either.
	const struct {
		Node *self;
		const char *player, *player_at;
	} cases[] = {
			{hero, "AudioStreamPlayer2D", "AudioStreamPlayer2D"},
			{add<Node3D>("Car"), "AudioStreamPlayer3D", "AudioStreamPlayer3D"},
			{add<Control>("Button"), "AudioStreamPlayer", "AudioStreamPlayer2D"},
			{add("Rules"), "AudioStreamPlayer", "AudioStreamPlayer"},
	};
	hero->set_position(Vector2(30, 40));
	for (const auto &test : cases) {
		act(PLAY, {{"stream", sound_of(0.5)}, {"volume_db", -6}}, test.self);
		ASSERT_EQ(players().size(), 1u);
		const Node *player = players()[0];
		EXPECT_EQ(player->get_class(), String(test.player));
		EXPECT_EQ(player->get_parent(), test.self);
		// This mark tells a player made for one sound from a player that belongs to the scene;
		// only the first kind may be removed when the sound is over.
		EXPECT_TRUE(player->has_meta(make(PLAY)->call("temporary")));
		EXPECT_EQ(player->get("volume_db"), Variant(-6.0));
		EXPECT_EQ(player->get("bus"), Variant(StringName("Effects")));
		// The sound lasts 0.5 s. The rest is room for the mixer to finish and for the player to be
		// removed.
		run(0.6);
		EXPECT_TRUE(players().empty());

		act(AT, {{"stream", sound_of(0.5)}}, test.self);
		ASSERT_EQ(players().size(), 1u);
		EXPECT_EQ(players()[0]->get_class(), String(test.player_at));
		// Below the root instead of below the node, so that the sound outlives the node that made
		// it.
		EXPECT_EQ(players()[0]->get_parent(), root);
		if (test.self == hero) {
			EXPECT_EQ(players()[0]->get("global_position"), Variant(Vector2(30, 40)));
		}
		run(0.6);
		EXPECT_TRUE(players().empty());
	}
	// The mixer is shared by the whole process, so no sound may add a bus to it.
	EXPECT_EQ(AudioServer::get_singleton()->get_bus_count(), 2);
}

TEST_F(SoundsTest, AStateWaitsForTheEndOfItsSound) {
	// An end can only be noticed on a frame, so the error allowed grows with the frame: at 1/20 s
	// it is MIX and 0.1 s, at 1/240 s MIX and less than 0.01 s.
	for (const double frame : {1.0 / 20, 1.0 / 60, 1.0 / 240}) {
		EXPECT_NEAR(seconds_until_done(wait_for(make(PLAY, waiting(sound_of(0.5)))), frame), 0.5, MIX + frame * 2);
		Node *sings = wait_for(make(RANDOM, {{"sounds", Array::make(sound_of(0.5))}, {"wait_for_end", true}}));
		EXPECT_NEAR(seconds_until_done(sings, frame), 0.5, MIX + frame * 2);
	}
	// Held for a second on the way, on a player that the scene has.
	AudioStreamPlayer2D *player = horn(sound_of(0.5));
	Node *waits = wait_for(make(PLAY, {{"player_path", NodePath(HORN)}, {"wait_for_end", true}}));
	run(0.2);
	player->set_stream_paused(true);
	// Twice as long as the whole sound, so a wait that went by the clock instead of the playback
	// would be over here.
	run(1);
	EXPECT_EQ(state_of(waits), "Waiting");
	player->set_stream_paused(false);
	// Of 0.5 s, 0.2 s were heard before the hold, so 0.3 s are left. The held second doesn't
	// count.
	EXPECT_NEAR(seconds_until_done(waits), 0.3, 2 * FRAME);
	// Freed half way.
	waits = wait_for(make(PLAY, {{"player_path", NodePath(HORN)}, {"wait_for_end", true}}));
	memdelete(player);
	// A freed player can't report an end, so its absence has to count as one, or the state would
	// wait forever.
	run(2 * FRAME);
	EXPECT_EQ(state_of(waits), "Done");
}

TEST_F(SoundsTest, NobodyWaitsForASoundThatTookThePlaceOfTheirs) {
	const Settings line = {{"player_path", NodePath(HORN)}, {"wait_for_end", true}};
	AudioStreamPlayer2D *player = horn(Ref<AudioStream>());
	// One successor is much longer and the other never ends. Waiting for either instead of the
	// first sound would go far beyond the two frames allowed below.
	for (const Ref<AudioStream> &next : {Ref<AudioStream>(sound_of(5)), Ref<AudioStream>(looping(1))}) {
		player->set_stream(sound_of(0.5));
		Node *waits = wait_for(make(PLAY, line));
		// Leaves 0.3 s of the first sound unheard, so that its own end can't be what lets the
		// state go on.
		run(0.2);
		act(PLAY, {{"player_path", NodePath(HORN)}, {"stream", next}});
		EXPECT_LE(seconds_until_done(waits), 2.1 * FRAME);
		player->stop();
	}
	player->set_stream(sound_of(0.5));
	Node *waits = wait_for(make(PLAY, line));
	run(0.2);
	act("SCSetSoundLoopAction", {{"player_path", NodePath(HORN)}, {"loop", true}});
	// By now 1.2 s have passed for a sound of 0.5 s. Looping it must lengthen the wait and not
	// count as another sound.
	run(1);
	EXPECT_EQ(state_of(waits), "Waiting") << "It is still the same sound.";
	player->stop();
	EXPECT_LE(seconds_until_done(waits), 2.1 * FRAME);
}

TEST_F(SoundsTest, AClickIsHeardInAPausedMenu) {
	const Ref<Resource> pause = make("SCPauseGameAction"), click = make(PLAY, waiting(sound_of(0.2)));
	// Both orders matter: the click may begin in a game that already stands still, or be caught by
	// the pause just after it began. The wait has to end in either case.
	for (const Array &actions : {Array::make(pause, click), Array::make(click, pause)}) {
		Node *waits = play_states(Array::make(state("Waiting", actions, Array::make(transition("FINISHED", "Done"))),
										  state("Done", Array())),
				{}, hero);
		EXPECT_NEAR(seconds_until_done(waits), 0.2, 2.1 * FRAME);
		// The pause belongs to the tree, not to the machine, so it would last into the next round.
		ClassDB::class_call_static("SCPauseGameAction", "resume", tree);
	}
}

TEST_F(SoundsTest, ALoopEndsWithItsState) {
	// Gives back how many players are left after the event. It takes the machine as an argument
	// because an act in between makes another one the current machine.
	const auto leave = [&](Node *p_machine) {
		run(0.1);
		p_machine->call("send_event", "on");
		run(0.1);
		return players().size();
	};
	const Array hum = Array::make(looping(0.5));
	EXPECT_EQ(leave(act(PLAY, {{"stream", hum[0]}})), 1u) << "still in its state";
	// A machine that is deleted never leaves its state in the usual way, yet its loop has to end
	// too.
	memdelete(machine);
	run(FRAME);
	EXPECT_TRUE(players().empty());
	// Keeps the state busy for 5 s, far longer than the few tenths each case takes, so that only
	// the event can end it.
	const auto hold = make("SCWaitAction", {{"seconds", 5}});
	const auto leaves_behind = [&](const Ref<Resource> &p_action, const std::function<void()> &p_meanwhile = {}) {
		Node *const hums = play_states(
				Array::make(state("Humming", Array::make(p_action, hold), Array::make(transition("on", "Done"))),
						state("Done", Array())),
				{}, hero);
		run(0.1);
		if (p_meanwhile) {
			p_meanwhile();
		}
		return leave(hums);
	};
	EXPECT_EQ(leaves_behind(make(PLAY, {{"stream", hum[0]}})), 0u);
	EXPECT_EQ(leaves_behind(make(RANDOM, {{"sounds", hum}})), 0u);
	// It is the sound that plays that counts, not what the action says by now.
	const Ref<Resource> changed = make(PLAY, {{"stream", hum[0]}});
	// The action names a sound without a loop by the time the state is left, but the one being
	// heard still loops. Going by the setting would leave it humming.
	EXPECT_EQ(leaves_behind(changed, [&] { changed->set("stream", sound_of(1)); }), 0u);
	// The other way round: it began as a sound that ends and was made to loop on the way. Only a
	// few tenths of its second have passed, so it can't have run out by itself.
	EXPECT_EQ(leaves_behind(make(PLAY, {{"stream", sound_of(1)}}), [&] { act("SCSetSoundLoopAction", {}); }), 0u);
	// What ends by itself plays on, and so does a player that the scene has.
	EXPECT_EQ(leaves_behind(make(PLAY, {{"stream", sound_of(1)}})), 1u);
	// Lets the last sound run out, so that its player doesn't disturb what follows.
	run(1);
	AudioStreamPlayer2D *player = horn(hum[0]);
	// The count is of no use here, since the horn stays in the scene either way. What matters is
	// that it still plays.
	leaves_behind(make(PLAY, {{"player_path", NodePath(HORN)}}));
	EXPECT_TRUE(player->is_playing());
}

TEST_F(SoundsTest, AThousandFootstepsLeaveNobodyBehind) {
	const Ref<Resource> step = make(PLAY, {{"stream", sound_of(0.05)}});
	// Two states that lead to each other, so each event enters a state anew and starts another
	// step.
	play_states(Array::make(state("Left", Array::make(step), Array::make(transition("step", "Right"))),
						state("Right", Array::make(step), Array::make(transition("step", "Left")))),
			{}, hero);
	for (int i = 0; i < 1000; i++) {
		machine->call("send_event", "step");
		if (i % 10 == 0) {
			// He enters his state again while the tree is still busy with him.
			root->remove_child(hero);
			run(FRAME);
			root->add_child(hero);
		}
		engine::iterate(FRAME);
	}
	// Makes sure that steps were really being played; otherwise the empty list below would prove
	// nothing.
	EXPECT_GT(players().size(), 0u);
	run(0.2);
	EXPECT_TRUE(players().empty());
	// Players for single sounds become children of the hero, so the one child left is his machine.
	EXPECT_EQ(hero->get_child_count(), 1);
}

TEST_F(SoundsTest, ATwinHasNoSilentPlayers) {
	horn(sound_of(1));
	act(PLAY, {{"stream", sound_of(0.1)}});
	// The twin is made while the short sound still has its player below the hero. The machine sits
	// below another node, so it is not copied along.
	act("SCDuplicateAction", {{"node_path", "../../Hero"}}, add("Laboratory"));
	// The short sound ends by itself in this time. A copy of its player would not be playing, so
	// no end would ever remove it, and it would be the third.
	run(0.2);
	EXPECT_EQ(players().size(), 2u) << "Both have their horn.";
}

TEST_F(SoundsTest, IsHeardAsSoonAsItsSceneIsReady) {
	const auto begin_level = [&](const Array &actions) {
		// The machine is ready before its parent, which takes no children until then.
		Node2D *level = memnew(Node2D);
		new_machine({{"states", Array::make(state("Loading", actions))}});
		// The first state has to be set by hand and taken from the machine's own list. It then
		// starts while the level is still entering the tree.
		machine->set("initial_state", Array(machine->get("states"))[0]);
		level->add_child(machine);
		// Placed before it enters the tree, because the sounds begin during that call and have to
		// be heard at this spot.
		level->set_position(Vector2(5, 5));
		root->add_child(level);
		return level;
	};
	const auto expect_heard_there = [&](size_t count) {
		// A player that couldn't be added while the level was getting ready gets its chance here.
		idle();
		ASSERT_EQ(players().size(), count);
		for (const Node *player : players()) {
			EXPECT_TRUE(player->get("playing"));
			EXPECT_EQ(player->get("global_position"), Variant(Vector2(5, 5)));
		}
		run(0.2);
		EXPECT_TRUE(players().empty());
	};
	const Ref<Resource> explosion = make(AT, {{"stream", sound_of(0.1)}});
	begin_level(Array::make(make(PLAY, waiting(sound_of(0.1))), explosion));
	expect_heard_there(2);
	// What explodes as the level begins is gone by then.
	memdelete(begin_level(Array::make(explosion)));
	expect_heard_there(1);
}

TEST_F(SoundsTest, ACoinThatTakesItsSoundAlongSaysSo) {
	const auto warnings_when = [&](double p_heard_for, bool p_scene_goes) {
		warnings.clear();
		Node2D *scene = add<Node2D>("Scene"), *coin = add<Node2D>("Coin", scene);
		act(PLAY, {{"stream", sound_of(0.5)}}, coin);
		run(p_heard_for);
		(p_scene_goes ? scene : coin)->queue_free();
		run(0.1);
		// Looked up anew, because the pointer from above may lead to a scene that has been freed
		// meanwhile.
		scene = Object::cast_to<Node2D>(root->get_node_or_null(NodePath("Scene")));
		if (scene) {
			memdelete(scene);
		}
		return warnings;
	};
	// The warning is for a coin that goes alone and at once. After 0.2 s the sound has been heard,
	// and when the whole scene goes, silence is what one expects.
	EXPECT_EQ(warnings_when(0, false),
			Words{"Coin is gone before its sound is heard, and the sound goes with it. Use Play Sound At Position, "
				  "which leaves the sound in the world."});
	EXPECT_EQ(warnings_when(0.2, false), Words());
	EXPECT_EQ(warnings_when(0, true), Words());
}

TEST_F(SoundsTest, AnExplosionPlaysOnWhenTheBarrelIsGone) {
	Node2D *barrel = add<Node2D>("Barrel");
	// At a pitch of 0.1 the half second takes 0.5 / 0.1 = 5 s: still there after 4.5 s, gone after
	// 5.1 s. The tree is paused all the while, which must not hold it.
	act(AT, {{"stream", sound_of(0.5)}, {"pitch", 0.1}, {"pitch_wobble", 0.0}}, barrel);
	memdelete(barrel);
	tree->set_pause(true);
	run(4.5);
	EXPECT_EQ(players().size(), 1u);
	run(0.6);
	EXPECT_TRUE(players().empty());
	tree->set_pause(false);

	std::set<double> pitches;
	for (int i = 0; i < 20; i++) {
		// A wobble of 0.2 around 0.1 would reach from -0.1 to 0.3. A pitch must stay above zero,
		// so whatever falls too low becomes 0.01, and among twenty picks some are expected to.
		act(AT, {{"stream", sound_of(0.1)}, {"pitch", 0.1}, {"pitch_wobble", 0.2}});
		pitches.insert(players().back()->get("pitch_scale"));
	}
	EXPECT_GT(pitches.size(), 5u);
	EXPECT_NEAR(*pitches.begin(), 0.01, 1e-6);
	EXPECT_LE(*pitches.rbegin(), 0.3);

	// A place out of the tree is none.
	run(20);
	Node2D *ghost = memnew(Node2D);
	// With the tree handed in, the sound can still be heard, only without a place, hence the plain
	// player.
	make(AT)->call("play_at", ghost, sound_of(0.1), 0.0, 1.0, "Effects", tree);
	EXPECT_EQ(players().at(0)->get_class(), "AudioStreamPlayer");
	// The node is in no tree and none is given, so there is nowhere to put a player and the count
	// stays at one.
	make(AT)->call("play_at", ghost, sound_of(0.1));
	EXPECT_EQ(players().size(), 1u);
	memdelete(ghost);
}

TEST_F(SoundsTest, NeverPicksTheSameTwice) {
	const Ref<AudioStream> one = sound_of(0.1), other = sound_of(0.1);
	// The empty slot between the sounds must never be picked. With two real ones left, each
	// restart has to change to the other.
	const Ref<Resource> steps = make(RANDOM, {{"sounds", Array::make(one, Variant(), other)}});
	const auto next = [&] {
		play(Array::make(steps), {}, hero);
		return steps->call("last_played_on", machine);
	};
	// Each machine remembers its own.
	next();
	Node *const walker = machine;
	Variant last = steps->call("last_played_on", walker);
	for (int i = 0; i < 50; i++) {
		walker->call("restart_state", walker->get("current_state"));
		const Variant now = steps->call("last_played_on", walker);
		EXPECT_NE(now, last);
		last = now;
	}
	// The same sound twice leaves nothing else to choose. The search for another has to give up
	// and repeat it.
	steps->set("sounds", Array::make(one, one));
	next();
	machine->call("restart_state", machine->get("current_state"));
	EXPECT_EQ(steps->call("last_played_on", machine), Variant(one));
	steps->set("sounds", Array::make(one));
	EXPECT_FALSE(next().get_validated_object()) << "Nothing to remember with a single one.";
}

TEST_F(SoundsTest, ScriptsPlaySoundsToo) {
	const Variant script = scripted(R"(
extends RefCounted
func go(machine, sound, path):
	var record = {}
	SCPlaySoundAction.play_through(machine, record, path, sound, -3.0, SCPlaySoundAction.keep_pitch())
	return record
)");
	AudioStreamPlayer2D *player = horn(Ref<AudioStream>());
	player->set_pitch_scale(2);
	// Gives the script a machine below the hero that stays in its state, so that the path to the
	// horn can be followed from it.
	act("SCWaitAction", {{"seconds", 9}});
	const Dictionary record = script.get_validated_object()->call("go", machine, sound_of(1), NodePath(HORN));
	EXPECT_EQ(record["player"], Variant(player));
	EXPECT_EQ(record["started"], Variant(true));
	// The script asked to keep the pitch, so the horn's own 2 stays, while the volume it did give
	// is taken over. Without a path a new player is made, and the pitch kept there is the usual 1.
	EXPECT_EQ(player->get_pitch_scale(), 2);
	EXPECT_EQ(player->get_volume_db(), -3);
	const Dictionary other = script.get_validated_object()->call("go", machine, sound_of(1), NodePath());
	EXPECT_EQ(Object::cast_to<Node>(other["player"])->get("pitch_scale"), Variant(1.0));
}

// ---- Stopping ----

TEST_F(SoundsTest, StopsAllOrTheOneThatIsPicked) {
	AudioStreamPlayer2D *own = horn(looping(1)), *other = horn(looping(1), add<Node2D>("Arm", hero));
	act(PLAY, {{"stream", looping(1)}});
	own->play();
	other->play();
	act(STOP, {{"player_path", NodePath(HORN)}});
	EXPECT_FALSE(own->is_playing());
	EXPECT_TRUE(other->is_playing());
	run(FRAME);
	// The horn that was stopped belongs to the scene and stays, beside the one on the arm and the
	// player made for the loop.
	EXPECT_EQ(players().size(), 3u);
	act(STOP, {});
	run(FRAME);
	EXPECT_FALSE(other->is_playing());
	EXPECT_EQ(players().size(), 2u) << "A player for one sound goes with it.";

	// What a node made for itself alone is held with the others, but not stopped.
	AudioStreamPlayer2D *inner = memnew(AudioStreamPlayer2D);
	hero->add_child(inner, false, Node::INTERNAL_MODE_FRONT);
	inner->set_stream(looping(1));
	inner->play();
	// A hold doesn't take on a sound that has only just begun, so it gets a moment before it is
	// held.
	run(0.1);
	act(STOP, {});
	EXPECT_TRUE(inner->is_playing());
	act(PAUSE, {{"what", 2}});
	EXPECT_TRUE(inner->get_stream_paused());
}

TEST_F(SoundsTest, AVolumeThatIsOnItsWayGetsThereBelowAFade) {
	AudioStreamPlayer2D *player = horn(looping(1));
	player->play();
	act("SCSetVolumeAction", {{"what", 0}, {"volume_db", -20.0}, {"over_seconds", 1.0}});
	run(0.3);
	act(STOP, {{"fade_seconds", 0.3}});
	run(0.4);
	EXPECT_FALSE(player->is_playing());
	// Now 1.2 s after the volume set out, its second is over. It must have arrived at -20, not
	// have been put back to the level that the fade found on the way.
	run(0.5);
	EXPECT_NEAR(player->get_volume_db(), -20, 0.01);
}

TEST_F(SoundsTest, TheNextSoundIsAsLoudAsBeforeAFade) {
	AudioStreamPlayer2D *player = horn(looping(1));
	player->set_volume_db(-6);
	player->play();
	const Settings fade = {{"fade_seconds", 1}};
	act(STOP, fade);
	tree->set_pause(true);
	run(0.5);
	// Half way through the fade, which goes on in the pause: on a straight line from -6 to -60 dB
	// the middle is -33.
	EXPECT_NEAR(player->get_volume_db(), -33, 1);
	tree->set_pause(false);
	// Faded anew, it begins at the old level, and the first fade has no end any more.
	act(STOP, fade);
	EXPECT_EQ(player->get_volume_db(), -6);
	// The first fade would have ended 1 s after its start, which is 1.1 s ago. That the horn still
	// plays shows that it was called off.
	run(0.6);
	EXPECT_TRUE(player->is_playing());
	run(0.5);
	EXPECT_FALSE(player->is_playing());
	EXPECT_EQ(player->get_volume_db(), -6);

	player->play();
	act(STOP, fade);
	run(0.5);
	// A copy has the notes about the fade, but not the fade.
	AudioStreamPlayer2D *copy = Object::cast_to<AudioStreamPlayer2D>(player->duplicate());
	hero->add_child(copy);
	make(PLAY)->call("end_fade", copy);
	EXPECT_EQ(copy->get_volume_db(), -6);
	memdelete(copy);
	run(0.1);
	// At 0.6 s the fade is near -38 dB. Ending it on the copy must not have ended it on the
	// original.
	EXPECT_LT(player->get_volume_db(), -30);
	// Played anew in the middle of the fade: it has to be called off and the level put back, or
	// the horn would fall silent within the next second.
	act(PLAY, {{"player_path", NodePath(HORN)}});
	run(1);
	EXPECT_TRUE(player->is_playing());
	EXPECT_EQ(player->get_volume_db(), -6);

	// Nobody fades what nobody hears.
	hero->remove_child(player);
	act(STOP, {{"player_path", NodePath("../../Horn")}, {"fade_seconds", 1}});
	root->add_child(player);
}

TEST_F(SoundsTest, AHeldSoundGoesOnFromWhereItWas) {
	AudioStreamPlayer2D *one = horn(looping(10)), *other = horn(looping(10), add<Node2D>("Arm", hero));
	one->play();
	other->play();
	run(0.5);
	const auto order = [&](int p_mode, int p_what = 1) {
		act(PAUSE, {{"what", p_what}, {"player_path", NodePath(HORN)}, {"mode", p_mode}});
	};
	enum { HOLD, GO_ON, TOGGLE };
	order(HOLD);
	// Toggling goes by each player's own state: the one just held goes on, and the other is held.
	order(TOGGLE, 2);
	EXPECT_FALSE(one->get_stream_paused());
	EXPECT_TRUE(other->get_stream_paused());
	run(0.5);
	// Half a second has passed for the held sound without moving it on from 0.5 s; the 0.5 s after
	// it is let go bring it to 1 s.
	EXPECT_NEAR(other->get_playback_position(), 0.5, 2 * MIX);
	order(GO_ON, 2);
	run(0.5);
	EXPECT_NEAR(other->get_playback_position(), 1, 2 * MIX);

	// The engine doesn't take it from a sound that has only just begun.
	const auto begin = [&] {
		one->stop();
		one->play();
	};
	begin();
	order(HOLD);
	EXPECT_FALSE(one->get_stream_paused());
	run(0.1);
	EXPECT_TRUE(one->get_stream_paused());
	order(GO_ON);
	one->stop();
	// Nothing plays here, so the hold has nothing to take. It must not lie in wait for a sound
	// that begins later.
	order(HOLD);
	run(0.2);
	one->play();
	run(0.1);
	EXPECT_FALSE(one->get_stream_paused()) << "given up";
	// Whoever comes later has the last word.
	for (const auto &later : std::vector<std::function<void()>>{[&] { order(GO_ON); },
				 [&] {
					 act(PLAY, {{"player_path", NodePath(HORN)}});
				 }}) {
		// Each round leaves a hold that has not taken yet, and then something newer that has to
		// cancel it.
		begin();
		order(HOLD);
		later();
		run(0.2);
		EXPECT_FALSE(one->get_stream_paused());
	}
}

TEST_F(SoundsTest, WhatIsHeldStaysSoThroughPauses) {
	Node2D *const car = add<Node2D>("Car");
	AudioStreamPlayer2D *const radio = horn(looping(30), car);
	radio->play();
	run(0.1);
	// The engine holds a player that stops processing and lets it go again afterwards. That would
	// undo a hold of our own, so it has to be restored after each of these.
	const std::pair<const char *, std::function<void()>> breaks[] = {
			{"a pause",
					[&] {
						tree->set_pause(true);
						run(0.05);
						tree->set_pause(false);
					}},
			{"a time out of the tree",
					[&] {
						root->remove_child(car);
						run(0.05);
						root->add_child(car);
					}},
			{"being switched off",
					[&] {
						car->set_process_mode(Node::PROCESS_MODE_DISABLED);
						run(0.05);
						car->set_process_mode(Node::PROCESS_MODE_INHERIT);
					}},
	};
	enum { HOLD, GO_ON };
	for (const char *kind : {PAUSE, "SCMuteAction"}) {
		const auto order = [&](int p_mode) {
			// The machine is deleted at once, so what it ordered has to last without it.
			memdelete(act(kind, {{"what", 1}, {"player_path", NodePath(HORN)}, {"mode", p_mode}}, car));
			run(0.1);
		};
		for (const int mode : {HOLD, GO_ON}) {
			order(mode);
			for (const auto &[name, happens] : breaks) {
				happens();
				// Checked at once and again a little later, because a hold could be lost, or come
				// back, only on one of the next frames.
				EXPECT_EQ(radio->get_stream_paused(), mode == HOLD) << kind << " after " << name;
				run(0.05);
				EXPECT_EQ(radio->get_stream_paused(), mode == HOLD) << kind << " later than " << name;
			}
		}
		// A script in the pause menu has the last word.
		order(HOLD);
		tree->set_pause(true);
		run(0.05);
		// Changed while the tree is paused, so the hold may not simply be restored when the pause
		// ends.
		radio->set_stream_paused(false);
		run(0.05);
		tree->set_pause(false);
		run(0.05);
		EXPECT_FALSE(radio->get_stream_paused()) << kind;
	}
}

TEST_F(SoundsTest, ASoundAtEndlessPitchEnds) {
	const Ref<AudioStream> click = sound_of(0.2);
	// An endless pitch gives no usable length to wait for, so the end must come in some other way.
	const Settings settings = {{"sounds", Array::make(click)}, {"pitch", INFINITY}, {"wait_for_end", true}};
	EXPECT_LT(seconds_until_done(wait_for(make(RANDOM, settings))), 1);
	AudioStreamPlayer2D *const player = horn(click);
	player->play();
	// Finite as a double but far beyond what a float can hold, so it can turn endless on the way
	// to the player.
	act("SCSetPitchAction", {{"player_path", NodePath(HORN)}, {"pitch", 1e300}});
	run(1);
	EXPECT_FALSE(player->is_playing());
	EXPECT_EQ(players().size(), 1u);
}

TEST_F(SoundsTest, ARadioThatIsOffStaysOff) {
	AudioStreamPlayer2D *radio = horn(looping(10));
	radio->set_autoplay(true);
	const auto begin_anew = [&] {
		hero->remove_child(radio);
		hero->add_child(radio);
	};
	const auto pause = [&](bool p_on) {
		tree->set_pause(p_on);
		run(0.1);
	};
	const auto press_its_switch = [&] {
		act("SCMuteAction", {{"what", 1}, {"player_path", NodePath(HORN)}, {"mode", 2}});
		run(0.1);
	};
	// The scene begins behind a title menu.
	for (const int presses : {2, 1}) {
		tree->set_pause(true);
		begin_anew();
		for (int i = 0; i < presses; i++) {
			press_its_switch();
		}
		pause(false);
		EXPECT_EQ(radio->get_stream_paused(), presses == 1) << "began in a pause";
	}
	begin_anew();
	run(0.1);
	EXPECT_TRUE(radio->get_stream_paused()) << "began anew";
	// In a pause the engine holds all, which is no answer to whether the radio is on.
	for (const bool is_off : {false, true}) {
		pause(true);
		press_its_switch();
		pause(false);
		EXPECT_EQ(radio->get_stream_paused(), is_off);
	}
}

TEST_F(SoundsTest, WhoeverHearsOfItMayDoAnything) {
	// Freed by whoever watches the hero's children.
	for (const bool frees_hero : {false, true}) {
		Node2D *body = add<Node2D>("Body");
		const Ref<Resource> sound = make(PLAY, waiting(looping(1)));
		new_machine({{"states", Array::make(state("Playing", Array::make(sound)))}});
		machine->set("initial_state", Array(machine->get("states"))[0]);
		body->add_child(machine);
		Node *const gone = frees_hero ? static_cast<Node *>(body) : machine;
		// Connected only after the machine is in place, so that the machine's own arrival doesn't
		// set it off. The signal hands over the new child, which the callback doesn't take, hence
		// the unbind.
		body->connect("child_entered_tree", doing([gone] { gone->queue_free(); }).unbind(1));
		// Starts the sound anew with the watcher in place. The node is marked for deletion in the
		// middle of adding the player, and the action has to get through that.
		machine->call("restart_state", machine->get("current_state"));
		run(0.1);
		EXPECT_EQ(players().size(), 0u);
	}
}
