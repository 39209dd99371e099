// How Play Video works while a machine runs.
//
// Whoever plays a film or lets it go on is told when it ends, also when the state has been left by then: a menu that
// resumes a cutscene hears of its end beside the state that began it. A player keeps those who are to be told, until
// another film is played or this one is stopped. With another film, whoever waits for the end goes on.
#include "common/ids.h"
#include "kinds/action_shapes.h"
#include "kinds/video/play_video.h"
#include "world/found_node.h"

#include <godot_cpp/classes/texture2d.hpp>
#include <godot_cpp/classes/video_stream_player.hpp>

#include <algorithm>

namespace {

const StringName &finished() { return SC_NAME("finished"); }
const StringName &told_at_the_end() { return SC_NAME("tallowmere_when_video_ends"); }

/// Those who are still to be told. The list of a player that was copied came along and means nothing.
Array listeners_of(const VideoStreamPlayer *player) {
	const Array kept = player->get_meta(told_at_the_end(), Array());
	Array listeners;
	for (const Variant &each : kept) {
		if (player->is_connected(finished(), each)) {
			listeners.push_back(each);
		}
	}
	return listeners;
}

void keep_listeners(VideoStreamPlayer *player, const Array &listeners) {
	// Nothing at all removes it.
	player->set_meta(told_at_the_end(), listeners.is_empty() ? Variant() : Variant(listeners));
}

void forget_listeners(VideoStreamPlayer *player, bool is_replaced) {
	const Array listeners = listeners_of(player);
	keep_listeners(player, Array());
	for (const Variant &each : listeners) {
		player->disconnect(finished(), each);
		if (is_replaced) {
			Callable(each).call_deferred(is_replaced);
		}
	}
}

/// Belongs to the player. Those of one action on one machine are equal, so that none is told twice. Called with anything at
/// all, the film hasn't ended, but another took its place.
class WhenItEnds final : public SCCallable {
	const uint64_t machine_id, action_id;
	const StringName event;
	/// Lets the action finish that waits; else nothing.
	const Callable finisher;

	void run(Object *owner, const Variant **arguments, int argument_count) const override {
		SCMachineBase *machine = node_of<SCMachineBase>(machine_id);
		const StringName sent = event;
		const Callable then = finisher;
		if (argument_count == 0) {
			// The player may hold the last reference to this.
			VideoStreamPlayer *player = static_cast<VideoStreamPlayer *>(owner);
			keep_listeners(player, listeners_of(player));
			if (machine && !sent.is_empty()) {
				machine->send_event_led_by(SCLedBy::ITS_END, sent);
			}
		}
		if (then.is_valid()) {
			then.call();
		}
	}

public:
	WhenItEnds(const VideoStreamPlayer *player, SCMachineBase *machine, const Object *action, const StringName &event,
			const Callable &finisher) :
			SCCallable(player, "Play Video: when it ends"),
			machine_id(machine->get_instance_id()), action_id(action->get_instance_id()), event(event),
			finisher(finisher) {}
	~WhenItEnds() override {
		// Gone with its player: there is no end to wait for.
		if (!is_valid() && finisher.is_valid()) {
			finisher.call_deferred();
		}
	}

	uint32_t hash() const override { return (uint32_t)(machine_id ^ action_id); }
	CompareEqualFunc get_compare_equal_func() const override {
		return [](const CallableCustom *one, const CallableCustom *other) {
			const WhenItEnds *a = static_cast<const WhenItEnds *>(one), *b = static_cast<const WhenItEnds *>(other);
			return a->machine_id == b->machine_id && a->action_id == b->action_id;
		};
	}
};

struct PlayVideo final : SCNativeAction {
	void enter(SCMachineBase *machine, Object *action, int index) override {
		if (!begin(machine, action, index)) {
			machine->finish(index);
		}
	}

private:
	/// Answers whether there is an end to wait for.
	static bool begin(SCMachineBase *machine, Object *action, int index) {
		VideoStreamPlayer *player =
				picked_or_found<VideoStreamPlayer>(machine, SC_SETTING(action, player_path), machine->slot(index));
		const auto warn = [&](int which) {
			action->call(SC_NAME("_warn_video"), machine, index, which, player);
			return false;
		};
		if (!player) {
			return warn(SCPlayVideoAction::NO_PLAYER);
		}
		if (!player->is_inside_tree()) {
			return false;
		}
		switch ((int)SC_SETTING(action, mode)) {
			case SCPlayVideoAction::PLAY: {
				const Ref<VideoStream> film = SC_SETTING(action, stream);
				if (film.is_valid()) {
					player->set_stream(film);
				}
				if (player->get_stream().is_null()) {
					return warn(SCPlayVideoAction::NO_VIDEO);
				}
				forget_listeners(player, true);
				// One that plays or is held would only go on.
				player->stop();
				player->set_paused(false);
				player->play();
				if (!shows_a_film(player)) {
					player->stop();
					return warn(SCPlayVideoAction::NO_VIDEO);
				}
				return listen(machine, action, index, player);
			}
			case SCPlayVideoAction::PAUSE:
				if (!player->is_playing()) {
					return warn(SCPlayVideoAction::NOTHING_TO_PAUSE);
				}
				player->set_paused(true);
				return false;
			case SCPlayVideoAction::RESUME:
				if (!player->is_playing()) {
					return warn(SCPlayVideoAction::NOTHING_PAUSED);
				}
				player->set_paused(false);
				return listen(machine, action, index, player);
			case SCPlayVideoAction::STOP:
				forget_listeners(player, false);
				player->stop();
				return false;
			case SCPlayVideoAction::SEEK: {
				if (!player->is_playing()) {
					return warn(SCPlayVideoAction::NOTHING_TO_SEEK);
				}
				// The engine doesn't jump to the very end.
				constexpr double HAIR = 0.001;
				const double wanted = SC_SETTING(action, stream_position), length = player->get_stream_length();
				const double place = wanted > 0 ? wanted : 0;
				player->set_stream_position(length > HAIR ? std::min(place, length - HAIR) : place);
				return false;
			}
			default: return false;
		}
	}

	/// What can't be read, or is no film, "plays" for ever: without a length, and without a picture.
	static bool shows_a_film(const VideoStreamPlayer *player) {
		if (!player->is_playing()) {
			return false;
		}
		const Ref<Texture2D> picture = player->get_video_texture();
		return player->get_stream_length() > 0 || (picture.is_valid() && picture->get_width() > 0);
	}

	static bool listen(SCMachineBase *machine, Object *action, int index, VideoStreamPlayer *player) {
		const bool waits = SC_SETTING(action, wait_for_end);
		if (waits && player->has_loop()) {
			action->call(SC_NAME("_warn_video"), machine, index, (int)SCPlayVideoAction::NEVER_ENDS, player);
		}
		const Callable listener(memnew(WhenItEnds(player, machine, action, SC_SETTING(action, finished_event),
				waits ? machine->finisher(index) : Callable())));
		if (player->is_connected(finished(), listener)) {
			player->disconnect(finished(), listener);
		}
		Array listeners = listeners_of(player);
		player->connect(finished(), listener, Object::CONNECT_ONE_SHOT);
		listeners.push_back(listener);
		keep_listeners(player, listeners);
		return waits;
	}
};

} // namespace

SC_NATIVES(play_video) { register_native_action<PlayVideo>("play_video"); }
