// The clock since the engine's start, and the calendar.
#pragma once

#include <godot_cpp/classes/object.hpp>

namespace godot {

// Offers calendar conversions from Unix seconds, the system's date and time, and two tick
// counters, all as const queries on one shared object that callers reach through get_singleton.
// The class declares no data of its own. The casts after the namespace let both enums travel as
// Variant arguments and results of bound methods.
class Time : public Object {
	GDCLASS(Time, Object)

public:
	enum Month {
		MONTH_JANUARY = 1,
		MONTH_FEBRUARY = 2,
		MONTH_MARCH = 3,
		MONTH_APRIL = 4,
		MONTH_MAY = 5,
		MONTH_JUNE = 6,
		MONTH_JULY = 7,
		MONTH_AUGUST = 8,
		MONTH_SEPTEMBER = 9,
		MONTH_OCTOBER = 10,
		MONTH_NOVEMBER = 11,
		MONTH_DECEMBER = 12,
	};
	// Counted from 0, while months count from 1. A weekday can index a seven-entry array as it is,
	// but a month needs 1 taken off: MONTH_MARCH - 1 is 2.
	enum Weekday {
		WEEKDAY_SUNDAY = 0,
		WEEKDAY_MONDAY = 1,
		WEEKDAY_TUESDAY = 2,
		WEEKDAY_WEDNESDAY = 3,
		WEEKDAY_THURSDAY = 4,
		WEEKDAY_FRIDAY = 5,
		WEEKDAY_SATURDAY = 6,
	};

	static Time *get_singleton();

	Dictionary get_datetime_dict_from_unix_time(int64_t p_unix_time_val) const;
	Dictionary get_date_dict_from_unix_time(int64_t p_unix_time_val) const;
	Dictionary get_time_dict_from_unix_time(int64_t p_unix_time_val) const;
	String get_datetime_string_from_unix_time(int64_t p_unix_time_val, bool p_use_space = false) const;
	String get_date_string_from_unix_time(int64_t p_unix_time_val) const;
	String get_time_string_from_unix_time(int64_t p_unix_time_val) const;
	Dictionary get_datetime_dict_from_system(bool p_utc = false) const;
	Dictionary get_date_dict_from_system(bool p_utc = false) const;
	Dictionary get_time_dict_from_system(bool p_utc = false) const;
	String get_datetime_string_from_system(bool p_utc = false, bool p_use_space = false) const;
	String get_date_string_from_system(bool p_utc = false) const;
	String get_time_string_from_system(bool p_utc = false) const;
	Dictionary get_time_zone_from_system() const;
	double get_unix_time_from_system() const;
	// Unsigned, so take the earlier reading from the later one; 5 - 8 wraps to a huge number
	// instead of giving -3.
	uint64_t get_ticks_msec() const;
	uint64_t get_ticks_usec() const;

protected:
	static void _bind_methods();
};

} // namespace godot

VARIANT_ENUM_CAST(Time::Month);
VARIANT_ENUM_CAST(Time::Weekday);
