// The cached reader of settings; see the header.
//
// A reader is found once for each class and setting and kept for good: what a class has doesn't change, and a kept name
// is never given to another text. Each thread looks into a small table of its own first, so that a hit takes no lock.
#include "common/setting_reader.h"

#include "common/name_map.h"

#include <godot_cpp/core/class_db.hpp>

#include <mutex>
#include <typeinfo>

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

struct NearReader {
	SettingKey key;
	const SCReader *reader = nullptr;
};

constexpr uint64_t NEAR_READERS = 512;
thread_local NearReader near_readers[NEAR_READERS];

} // namespace

static SCNameTable<SCNameTable<SCReader>> &readers_by_class() {
	static auto &readers = *new SCNameTable<SCNameTable<SCReader>>();
	return readers;
}

void add_reader(const StringName &p_class, const StringName &p_setting, const SCReader &p_reader) {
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
	return {};
}

static const SCReader *shared_reader(const SettingKey &p_key, const Object *p_object, const StringName &p_setting) {
	static std::mutex mutex;
	static auto &readers = *new std::unordered_map<SettingKey, SCReader, HashSettingKey>();
	const std::lock_guard lock(mutex);
	const auto [place, is_new] = readers.try_emplace(p_key);
	if (is_new) {
		place->second = find_reader(p_object, p_setting);
		// Keeps the name, and with it its identity.
		place->second.setting = p_setting;
	}
	return &place->second;
}

SCSetting read_setting_cached(const Object *p_object, const StringName &p_setting) {
	static const SCReader &nothing = *new SCReader;
	if (!p_object) {
		return {nullptr, &nothing};
	}
	const SettingKey key = {&typeid(*p_object), name_identity(p_setting)};
	NearReader &near_reader = near_readers[key.hash() % NEAR_READERS];
	if (!(near_reader.key == key)) {
		near_reader = {key, shared_reader(key, p_object, p_setting)};
	}
	return {p_object, near_reader.reader};
}

Variant SCSetting::value() const {
	if (reader->read) {
		return reader->read(object);
	}
	return object ? object->get(reader->setting) : Variant();
}

bool SCSetting::take_as_it_is(const Variant &p_value) const {
	if (!reader->field) {
		return false;
	}
	void *field = const_cast<void *>(reader->field(object));
	if (reader->type == Variant::NIL) {
		*static_cast<Variant *>(field) = p_value;
		return true;
	}
	if (reader->type != p_value.get_type()) {
		return false;
	}
	switch (reader->type) {
		case Variant::BOOL: *static_cast<bool *>(field) = p_value; return true;
		case Variant::INT: {
			const int whole = p_value; // An enum may lie there.
			std::memcpy(field, &whole, sizeof(whole));
			return true;
		}
		case Variant::FLOAT: *static_cast<double *>(field) = p_value; return true;
		case Variant::STRING: *static_cast<String *>(field) = p_value; return true;
		case Variant::STRING_NAME: *static_cast<StringName *>(field) = p_value; return true;
		case Variant::COLOR: *static_cast<Color *>(field) = p_value; return true;
		default: return false;
	}
}
