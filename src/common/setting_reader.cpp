// The cached reader of settings; see the header.
//
// A reader is found once for each class and setting and kept for good: what a class has doesn't change, and a kept name
// is never given to another text. Each thread looks into a small table of its own first, so that a hit takes no lock.
#include "common/setting_reader.h"

#include "common/name_map.h"

#include <godot_cpp/core/class_db.hpp>

#include <mutex>
#include <typeinfo>

using namespace godot;

namespace {

struct SettingKey {
	/// Stands for the class: every object of it has the same.
	const std::type_info *type = nullptr;
	const void *setting = nullptr;

	bool operator==(const SettingKey &p_other) const { return type == p_other.type && setting == p_other.setting; }
	uint64_t hash() const { return ((uint64_t)type >> 4) * 31 ^ (uint64_t)setting >> 4; }
};

struct HashSettingKey {
	size_t operator()(const SettingKey &p_key) const { return p_key.hash(); }
};

struct KnownReader {
	/// Null when only the engine can read it, as with what a script declares.
	SCReader reader = nullptr;
	/// Keeps the name, and with it its identity.
	StringName setting;
};

struct NearReader {
	SettingKey key;
	SCReader reader = nullptr;
};

constexpr uint64_t NEAR_READERS = 512;
thread_local NearReader near_readers[NEAR_READERS];

} // namespace

static SCNameTable<SCNameTable<SCReader>> &readers_by_class() {
	static auto &readers = *new SCNameTable<SCNameTable<SCReader>>();
	return readers;
}

void add_reader(const StringName &p_class, const StringName &p_setting, SCReader p_reader) {
	readers_by_class()[p_class][p_setting] = p_reader;
}

static SCReader find_reader(const Object *p_object, const StringName &p_setting) {
	for (StringName each = p_object->get_class(); !each.is_empty(); each = ClassDB::get_parent_class(each)) {
		const auto of_class = readers_by_class().find(each);
		if (of_class == readers_by_class().end()) {
			continue;
		}
		if (const auto found = of_class->second.find(p_setting); found != of_class->second.end()) {
			return found->second;
		}
	}
	return nullptr;
}

static SCReader shared_reader(const SettingKey &p_key, const Object *p_object, const StringName &p_setting) {
	static std::mutex mutex;
	static auto &readers = *new std::unordered_map<SettingKey, KnownReader, HashSettingKey>();
	const std::lock_guard lock(mutex);
	const auto [place, is_new] = readers.try_emplace(p_key);
	if (is_new) {
		place->second = {find_reader(p_object, p_setting), p_setting};
	}
	return place->second.reader;
}

Variant read_setting_cached(const Object *p_object, const StringName &p_setting) {
	if (!p_object) {
		return Variant();
	}
	const SettingKey key = {&typeid(*p_object), name_identity(p_setting)};
	NearReader &near_reader = near_readers[key.hash() % NEAR_READERS];
	if (!(near_reader.key == key)) {
		near_reader = {key, shared_reader(key, p_object, p_setting)};
	}
	return near_reader.reader ? near_reader.reader(p_object) : p_object->get(p_setting);
}
