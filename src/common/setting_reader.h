// What a setting of an action or a condition holds now, whether a kind declares it or a script.
//
// A kind's setting is a plain field, and whoever wants its type gets it straight from there: no call into the engine, no
// Variant. Everything else, such as what a script declares, takes the road through one.
#pragma once

#include "common/names.h"

#include <godot_cpp/classes/object.hpp>
#include <godot_cpp/classes/ref.hpp>
#include <godot_cpp/core/type_info.hpp>
#include <godot_cpp/variant/variant.hpp>

#include <concepts>
#include <cstring>
#include <optional>
#include <type_traits>

using namespace godot;

/// The current value of a setting: `const double seconds = SC_SETTING(action, seconds);`
/// Name the type, since `auto` would read the setting only later.
#define SC_SETTING(m_object, m_setting) read_setting_cached(m_object, SC_NAME(#m_setting))

/// What a field may be to be read without a Variant: one type for each of the engine's.
template <typename T>
concept SCPlain = !std::is_arithmetic_v<T> || std::same_as<T, bool> || std::same_as<T, int> || std::same_as<T, double>;

template <typename T>
concept SCReference = requires(T p_reference) {
	p_reference.unref();
};

/// How a setting of one class is read.
struct SCReader {
	/// Null when only the engine can read it, as with what a script declares.
	Variant (*read)(const Object *p_object) = nullptr;
	/// For a plain field, where it lies in the object; for a reference, the object that it holds. Else null.
	const void *(*field)(const Object *p_object) = nullptr;
	Variant::Type type = Variant::VARIANT_MAX;
	StringName setting = {};
};

template <typename T>
class SCPeek;

/// A setting that is about to be read as what it is wanted for.
class SCSetting {
	const Object *object;
	const SCReader *reader;

	template <typename T>
	friend class SCPeek;

	template <typename T>
	const T *field_of() const {
		const bool is_that = reader->type == (Variant::Type)GetTypeInfo<T>::VARIANT_TYPE;
		return is_that ? static_cast<const T *>(reader->field(object)) : nullptr;
	}

	template <typename T>
	T number() const {
		if (const double *real = field_of<double>(); real && std::is_floating_point_v<T>) {
			return (T)*real;
		}
		if (reader->type == Variant::INT) {
			int whole; // An enum may lie there.
			std::memcpy(&whole, reader->field(object), sizeof(whole));
			return (T)whole;
		}
		return (T)value();
	}

public:
	SCSetting(const Object *p_object, const SCReader *p_reader) : object(p_object), reader(p_reader) {}

	Variant value() const;
	/// Puts a value of the field's own type right into it. False when there is no such field.
	bool take_as_it_is(const Variant &p_value) const;
	bool booleanize() const {
		const bool *yes = field_of<bool>();
		return yes ? *yes : value().booleanize();
	}

	template <typename T>
	requires(std::is_convertible_v<Variant, T> && (!std::is_pointer_v<T> || std::same_as<T, Object *>))
	operator T() const {
		if constexpr (std::same_as<T, Variant>) {
			return value();
		} else if constexpr (std::is_arithmetic_v<T> && !std::same_as<T, bool>) {
			return number<T>();
		} else if constexpr (std::same_as<T, Object *>) {
			return reader->type == Variant::OBJECT ? held_object() : (Object *)value();
		} else if constexpr (SCReference<T>) {
			return reader->type == Variant::OBJECT ? T(Object::cast_to<Held<T>>(held_object())) : T(value());
		} else {
			const T *field = field_of<T>();
			return field ? *field : (T)value();
		}
	}

private:
	template <typename T>
	using Held = std::remove_pointer_t<decltype(std::declval<T>().ptr())>;

	Object *held_object() const { return const_cast<Object *>(static_cast<const Object *>(reader->field(object))); }
};

/// A setting that is only looked at: where the kind keeps it, or a copy of what only a script declares.
///
///     const SCPeek<StringName> variable = SC_SETTING(condition, variable_name);
///
/// The game's own code can fill the shared setting anew, so it holds only until that runs. Never hand it to set_value or
/// send_event: those need a copy, which any other type gets.
template <typename T>
class SCPeek {
	std::optional<T> copy;
	const T *held;

public:
	SCPeek(const SCSetting &p_setting) : held(p_setting.field_of<T>()) {
		if (!held) {
			held = &copy.emplace((T)p_setting);
		}
	}
	SCPeek(const SCPeek &) = delete;
	void operator=(const SCPeek &) = delete;

	operator const T &() const { return *held; }
	const T &operator*() const { return *held; }
	const T *operator->() const { return held; }
};

/// The same for an object. One that a script gives may be its own gift to whoever asks, so that is kept meanwhile.
template <>
class SCPeek<Object *> {
	Variant kept;
	Object *held;

public:
	SCPeek(const SCSetting &p_setting) {
		if (p_setting.reader->type == Variant::OBJECT) {
			held = p_setting.held_object();
		} else {
			kept = p_setting.value();
			held = kept.get_validated_object();
		}
	}
	SCPeek(const SCPeek &) = delete;
	void operator=(const SCPeek &) = delete;

	operator Object *() const { return held; }
};

/// Says how to read a setting of a class, and of those that derive from it, without asking the engine.
void add_reader(const StringName &p_class, const StringName &p_setting, const SCReader &p_reader);
/// The current value of an action's or condition's setting. Fast: its reader is found once for each class and name.
SCSetting read_setting_cached(const Object *p_object, const StringName &p_setting);
