// The mixer. Nothing is mixed here: the buses keep what they are told. "Master" is always the first.
#include <godot_cpp/classes/audio_server.hpp>

#include "core/engine_class.hpp"
#include "core/testing.hpp"

#include <godot_cpp/classes/audio_effect.hpp>
#include <godot_cpp/core/error_macros.hpp>

#include <algorithm>

// Keeps the buses as plain data in one list that the server's methods read and write by index,
// checking the index before each access. Index 0 stays "Master": adding puts nothing before it,
// and removing or renaming it is refused. Names pass through free_name, so no two buses share one
// and a lookup by name has one answer at most. Adding, removing and renaming send signals; changes
// to volume, mute, send and effects don't.
ENGINE_SINGLETON(AudioServer)

namespace {

using namespace godot;

struct Effect {
	Ref<AudioEffect> effect;
	bool enabled = true;
};

// `send` holds a name rather than an index, so it still names the same bus when others are
// inserted or removed before it.
struct Bus {
	String name;
	StringName send;
	float volume_db = 0.0f;
	bool mute = false;
	std::vector<Effect> effects;
};

// Made on first use and never deleted, so no destructor releases the effects while the program
// shuts down.
std::vector<Bus> &buses() {
	static auto *const all = new std::vector<Bus>{{"Master", {}, 0.0f, false, {}}};
	return *all;
}

/// With a number behind it when another bus has it already.
String free_name(const String &p_name, const Bus *p_own = nullptr) {
	const auto is_taken = [&](const String &p_wanted) {
		return std::any_of(buses().begin(), buses().end(),
				[&](const Bus &p_bus) { return &p_bus != p_own && p_bus.name == p_wanted; });
	};
	String name = p_name;
	// The number goes behind the wanted name, not the last try: with "New Bus" and "New Bus 2"
	// taken, the result is "New Bus 3".
	for (int64_t number = 2; is_taken(name); number++) {
		name = p_name + String(" ") + String::num_int64(number);
	}
	return name;
}

} // namespace

void engine::reset_buses() {
	// Shrinking drops the other buses with their effects; the line after it clears what was set on
	// "Master" itself. No signal is sent.
	buses().resize(1);
	buses().front() = {"Master", {}, 0.0f, false, {}};
}

namespace godot {

int32_t AudioServer::get_bus_count() const { return (int32_t)buses().size(); }

void AudioServer::add_bus(int32_t p_at_position) {
	const int32_t count = get_bus_count();
	// With 3 buses, -1, 3 and 7 all append at 3, 2 stays 2, and 0 becomes 1 to keep "Master" in
	// front.
	const int32_t place = p_at_position < 0 || p_at_position >= count ? count : std::max(p_at_position, 1);
	Bus bus;
	bus.name = free_name("New Bus");
	// Inserting can move the whole list, so no reference to a bus may be held across this call.
	buses().insert(buses().begin() + place, bus);
	emit_signal("bus_layout_changed");
}
void AudioServer::remove_bus(int32_t p_index) {
	ERR_FAIL_INDEX(p_index, get_bus_count());
	ERR_FAIL_COND(p_index == 0);
	buses().erase(buses().begin() + p_index);
	emit_signal("bus_layout_changed");
}

void AudioServer::set_bus_name(int32_t p_bus_idx, const String &p_name) {
	ERR_FAIL_INDEX(p_bus_idx, get_bus_count());
	Bus &bus = buses()[p_bus_idx];
	// Setting the name a bus already has ends here, so no signal tells of a rename that didn't
	// happen.
	if (p_bus_idx == 0 || bus.name == p_name) {
		return;
	}
	const String before = bus.name;
	// Passing the bus itself matters: with "A" taken, renaming "A 2" to "A" gives "A 2" again, not
	// "A 3". The signal carries the name really given, which may differ from the one asked for.
	bus.name = free_name(p_name, &bus);
	emit_signal("bus_renamed", p_bus_idx, StringName(before), StringName(bus.name));
}
String AudioServer::get_bus_name(int32_t p_bus_idx) const {
	ERR_FAIL_INDEX_V(p_bus_idx, get_bus_count(), String());
	return buses()[p_bus_idx].name;
}
int32_t AudioServer::get_bus_index(const StringName &p_bus_name) const {
	const auto bus = std::find_if(buses().begin(), buses().end(),
			[name = String(p_bus_name)](const Bus &p_bus) { return p_bus.name == name; });
	// The distance from the front is the index; -1 means no bus has that name.
	return bus == buses().end() ? -1 : (int32_t)(bus - buses().begin());
}

void AudioServer::set_bus_volume_db(int32_t p_bus_idx, float p_volume_db) {
	ERR_FAIL_INDEX(p_bus_idx, get_bus_count());
	buses()[p_bus_idx].volume_db = p_volume_db;
}
float AudioServer::get_bus_volume_db(int32_t p_bus_idx) const {
	ERR_FAIL_INDEX_V(p_bus_idx, get_bus_count(), 0.0f);
	return buses()[p_bus_idx].volume_db;
}
void AudioServer::set_bus_send(int32_t p_bus_idx, const StringName &p_send) {
	ERR_FAIL_INDEX(p_bus_idx, get_bus_count());
	buses()[p_bus_idx].send = p_send;
}
StringName AudioServer::get_bus_send(int32_t p_bus_idx) const {
	ERR_FAIL_INDEX_V(p_bus_idx, get_bus_count(), StringName());
	return buses()[p_bus_idx].send;
}
void AudioServer::set_bus_mute(int32_t p_bus_idx, bool p_enable) {
	ERR_FAIL_INDEX(p_bus_idx, get_bus_count());
	buses()[p_bus_idx].mute = p_enable;
}
bool AudioServer::is_bus_mute(int32_t p_bus_idx) const {
	ERR_FAIL_INDEX_V(p_bus_idx, get_bus_count(), false);
	return buses()[p_bus_idx].mute;
}

// Effects.

/// Null with an error when there is none.
static Effect *effect_at(int32_t p_bus_idx, int32_t p_effect_idx) {
	ERR_FAIL_INDEX_V(p_bus_idx, (int32_t)buses().size(), nullptr);
	std::vector<Effect> &effects = buses()[p_bus_idx].effects;
	ERR_FAIL_INDEX_V(p_effect_idx, (int32_t)effects.size(), nullptr);
	return &effects[p_effect_idx];
}

void AudioServer::add_bus_effect(int32_t p_bus_idx, const Ref<AudioEffect> &p_effect, int32_t p_at_position) {
	ERR_FAIL_COND(p_effect.is_null());
	ERR_FAIL_INDEX(p_bus_idx, get_bus_count());
	std::vector<Effect> &effects = buses()[p_bus_idx].effects;
	// A position outside the list appends. Unlike with buses, 0 is a valid place, and a new effect
	// starts enabled.
	const bool last = p_at_position < 0 || p_at_position >= (int32_t)effects.size();
	effects.insert(last ? effects.end() : effects.begin() + p_at_position, {p_effect});
}
void AudioServer::remove_bus_effect(int32_t p_bus_idx, int32_t p_effect_idx) {
	if (const Effect *effect = effect_at(p_bus_idx, p_effect_idx)) {
		std::vector<Effect> &effects = buses()[p_bus_idx].effects;
		// Subtracting the start of the list turns the checked pointer back into an index for
		// erase.
		effects.erase(effects.begin() + (effect - effects.data()));
	}
}
int32_t AudioServer::get_bus_effect_count(int32_t p_bus_idx) {
	ERR_FAIL_INDEX_V(p_bus_idx, get_bus_count(), 0);
	return (int32_t)buses()[p_bus_idx].effects.size();
}
Ref<AudioEffect> AudioServer::get_bus_effect(int32_t p_bus_idx, int32_t p_effect_idx) {
	const Effect *effect = effect_at(p_bus_idx, p_effect_idx);
	// A wrong index gives a null reference, after the error from effect_at.
	return effect ? effect->effect : nullptr;
}
void AudioServer::set_bus_effect_enabled(int32_t p_bus_idx, int32_t p_effect_idx, bool p_enabled) {
	if (Effect *effect = effect_at(p_bus_idx, p_effect_idx)) {
		effect->enabled = p_enabled;
	}
}
bool AudioServer::is_bus_effect_enabled(int32_t p_bus_idx, int32_t p_effect_idx) const {
	const Effect *effect = effect_at(p_bus_idx, p_effect_idx);
	// False means either switched off or not there; only the second raises an error.
	return effect && effect->enabled;
}

void AudioServer::_bind_methods() {
	BIND_METHOD(get_bus_count);
	// The default of -1 falls under the rule for negative positions, so a call without one
	// appends.
	ClassDB::bind_method(D_METHOD("add_bus", "at_position"), &AudioServer::add_bus, DEFVAL(-1));
	BIND_METHOD(remove_bus, "index");
	BIND_METHOD(set_bus_name, "bus_idx", "name");
	BIND_METHOD(get_bus_name, "bus_idx");
	BIND_METHOD(get_bus_index, "bus_name");
	BIND_METHOD(set_bus_volume_db, "bus_idx", "volume_db");
	BIND_METHOD(get_bus_volume_db, "bus_idx");
	BIND_METHOD(set_bus_send, "bus_idx", "send");
	BIND_METHOD(get_bus_send, "bus_idx");
	BIND_METHOD(set_bus_mute, "bus_idx", "enable");
	BIND_METHOD(is_bus_mute, "bus_idx");
	ClassDB::bind_method(
			D_METHOD("add_bus_effect", "bus_idx", "effect", "at_position"), &AudioServer::add_bus_effect, DEFVAL(-1));
	BIND_METHOD(remove_bus_effect, "bus_idx", "effect_idx");
	BIND_METHOD(get_bus_effect_count, "bus_idx");
	BIND_METHOD(get_bus_effect, "bus_idx", "effect_idx");
	BIND_METHOD(set_bus_effect_enabled, "bus_idx", "effect_idx", "enabled");
	BIND_METHOD(is_bus_effect_enabled, "bus_idx", "effect_idx");
	ADD_SIGNAL(MethodInfo("bus_layout_changed"));
	ADD_SIGNAL(MethodInfo("bus_renamed", PropertyInfo(Variant::INT, "bus_index"),
			PropertyInfo(Variant::STRING_NAME, "old_name"), PropertyInfo(Variant::STRING_NAME, "new_name")));
}

} // namespace godot
