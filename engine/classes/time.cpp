// Clock and calendar. Ticks follow the engine's clock, dates the machine's.
#include <godot_cpp/classes/time.hpp>

#include "core/engine_class.hpp"
#include "core/frames.hpp"

#include <chrono>
#include <ctime>

// Turns Unix times and the machine's clock into dictionaries and text, and hands out the engine's
// ticks. Each calendar method first gets a std::tm, from utc for a given time or from now for the
// present, and then passes it to date_of, time_of or text_of. Given times are read as UTC; system
// times are local unless UTC is asked for.
ENGINE_SINGLETON(Time)

namespace godot {

static std::tm utc(int64_t p_unix_time) {
	const std::time_t seconds = p_unix_time;
	std::tm parts = {};
	// The _r forms write into the caller's struct, not into a buffer shared by all threads.
	gmtime_r(&seconds, &parts);
	return parts;
}

static std::tm now(bool p_utc) {
	const std::time_t seconds = std::time(nullptr);
	std::tm parts = {};
	p_utc ? gmtime_r(&seconds, &parts) : localtime_r(&seconds, &parts);
	return parts;
}

static Dictionary date_of(const std::tm &p_parts) {
	Dictionary date;
	// std::tm counts years from 1900 and months from 0, but days from 1 and weekdays from Sunday
	// as 0. Unix time 0 thus gives year 70 + 1900 = 1970, month 0 + 1 = 1, day 1 and weekday 4, a
	// Thursday.
	date["year"] = p_parts.tm_year + 1900;
	date["month"] = p_parts.tm_mon + 1;
	date["day"] = p_parts.tm_mday;
	date["weekday"] = p_parts.tm_wday;
	return date;
}

static Dictionary time_of(const std::tm &p_parts) {
	Dictionary time;
	time["hour"] = p_parts.tm_hour;
	time["minute"] = p_parts.tm_min;
	time["second"] = p_parts.tm_sec;
	return time;
}

static String text_of(const std::tm &p_parts, const char *p_format) {
	// Has to hold the whole text and its end mark, because strftime leaves the buffer undefined if
	// it doesn't fit. The longest format here takes 19 characters with a four-digit year.
	// Returning makes a String of it before the buffer goes.
	char text[64];
	std::strftime(text, sizeof(text), p_format, &p_parts);
	return text;
}

static const char *date_and_time(bool p_use_space) { return p_use_space ? "%Y-%m-%d %H:%M:%S" : "%Y-%m-%dT%H:%M:%S"; }

Dictionary Time::get_datetime_dict_from_unix_time(int64_t p_unix_time_val) const {
	// The two dictionaries share no key, so neither overwrites anything of the other.
	return date_of(utc(p_unix_time_val)).merged(time_of(utc(p_unix_time_val)));
}
Dictionary Time::get_date_dict_from_unix_time(int64_t p_unix_time_val) const { return date_of(utc(p_unix_time_val)); }
Dictionary Time::get_time_dict_from_unix_time(int64_t p_unix_time_val) const { return time_of(utc(p_unix_time_val)); }
String Time::get_datetime_string_from_unix_time(int64_t p_unix_time_val, bool p_use_space) const {
	return text_of(utc(p_unix_time_val), date_and_time(p_use_space));
}
String Time::get_date_string_from_unix_time(int64_t p_unix_time_val) const {
	return text_of(utc(p_unix_time_val), "%Y-%m-%d");
}
String Time::get_time_string_from_unix_time(int64_t p_unix_time_val) const {
	return text_of(utc(p_unix_time_val), "%H:%M:%S");
}
Dictionary Time::get_datetime_dict_from_system(bool p_utc) const {
	// The clock is read once for both halves. With two readings, midnight could fall between them
	// and pair the old date with the new time.
	const std::tm parts = now(p_utc);
	Dictionary both = date_of(parts).merged(time_of(parts));
	// Negative means that the system doesn't know, which counts as no daylight saving time. In UTC
	// it is false.
	both["dst"] = parts.tm_isdst > 0;
	return both;
}
Dictionary Time::get_date_dict_from_system(bool p_utc) const { return date_of(now(p_utc)); }
Dictionary Time::get_time_dict_from_system(bool p_utc) const { return time_of(now(p_utc)); }
String Time::get_datetime_string_from_system(bool p_utc, bool p_use_space) const {
	return text_of(now(p_utc), date_and_time(p_use_space));
}
String Time::get_date_string_from_system(bool p_utc) const { return text_of(now(p_utc), "%Y-%m-%d"); }
String Time::get_time_string_from_system(bool p_utc) const { return text_of(now(p_utc), "%H:%M:%S"); }
Dictionary Time::get_time_zone_from_system() const {
	const std::tm parts = now(false);
	Dictionary zone;
	// Seconds east of UTC become minutes: 19800 for UTC+5:30 gives 330, and zones to the west come
	// out negative. Daylight saving time is included while it is in force.
	zone["bias"] = (int64_t)parts.tm_gmtoff / 60;
	zone["name"] = parts.tm_zone;
	return zone;
}
double Time::get_unix_time_from_system() const {
	const auto since = std::chrono::system_clock::now().time_since_epoch();
	// Seconds with their fraction. This clock jumps when the machine's time is set, so it suits
	// dates better than measuring how long something took.
	return std::chrono::duration<double>(since).count();
}
// Whole milliseconds, rounded down: 1999 microseconds give 1. Both ticks read the same engine
// clock, so they agree with each other, but not with the dates above.
uint64_t Time::get_ticks_msec() const { return engine::clock_usec() / 1000; }
uint64_t Time::get_ticks_usec() const { return engine::clock_usec(); }

void Time::_bind_methods() {
	ClassDB::bind_method(
			D_METHOD("get_datetime_dict_from_unix_time", "unix_time_val"), &Time::get_datetime_dict_from_unix_time);
	ClassDB::bind_method(
			D_METHOD("get_date_dict_from_unix_time", "unix_time_val"), &Time::get_date_dict_from_unix_time);
	ClassDB::bind_method(
			D_METHOD("get_time_dict_from_unix_time", "unix_time_val"), &Time::get_time_dict_from_unix_time);
	// Default values fill the arguments from the last one backwards, so here only use_space may be
	// left out. The system variant further down has two defaults and can be called with none.
	ClassDB::bind_method(D_METHOD("get_datetime_string_from_unix_time", "unix_time_val", "use_space"),
			&Time::get_datetime_string_from_unix_time, DEFVAL(false));
	ClassDB::bind_method(
			D_METHOD("get_date_string_from_unix_time", "unix_time_val"), &Time::get_date_string_from_unix_time);
	ClassDB::bind_method(
			D_METHOD("get_time_string_from_unix_time", "unix_time_val"), &Time::get_time_string_from_unix_time);
	ClassDB::bind_method(
			D_METHOD("get_datetime_dict_from_system", "utc"), &Time::get_datetime_dict_from_system, DEFVAL(false));
	ClassDB::bind_method(D_METHOD("get_date_dict_from_system", "utc"), &Time::get_date_dict_from_system, DEFVAL(false));
	ClassDB::bind_method(D_METHOD("get_time_dict_from_system", "utc"), &Time::get_time_dict_from_system, DEFVAL(false));
	ClassDB::bind_method(D_METHOD("get_datetime_string_from_system", "utc", "use_space"),
			&Time::get_datetime_string_from_system, DEFVAL(false), DEFVAL(false));
	ClassDB::bind_method(
			D_METHOD("get_date_string_from_system", "utc"), &Time::get_date_string_from_system, DEFVAL(false));
	ClassDB::bind_method(
			D_METHOD("get_time_string_from_system", "utc"), &Time::get_time_string_from_system, DEFVAL(false));
	ClassDB::bind_method(D_METHOD("get_time_zone_from_system"), &Time::get_time_zone_from_system);
	ClassDB::bind_method(D_METHOD("get_unix_time_from_system"), &Time::get_unix_time_from_system);
	ClassDB::bind_method(D_METHOD("get_ticks_msec"), &Time::get_ticks_msec);
	ClassDB::bind_method(D_METHOD("get_ticks_usec"), &Time::get_ticks_usec);
	// Months count from 1 and weekdays from Sunday as 0, the same numbers that date_of puts under
	// "month" and "weekday", so scripts can compare them directly.
	BIND_ENUM_CONSTANT(MONTH_JANUARY);
	BIND_ENUM_CONSTANT(MONTH_FEBRUARY);
	BIND_ENUM_CONSTANT(MONTH_MARCH);
	BIND_ENUM_CONSTANT(MONTH_APRIL);
	BIND_ENUM_CONSTANT(MONTH_MAY);
	BIND_ENUM_CONSTANT(MONTH_JUNE);
	BIND_ENUM_CONSTANT(MONTH_JULY);
	BIND_ENUM_CONSTANT(MONTH_AUGUST);
	BIND_ENUM_CONSTANT(MONTH_SEPTEMBER);
	BIND_ENUM_CONSTANT(MONTH_OCTOBER);
	BIND_ENUM_CONSTANT(MONTH_NOVEMBER);
	BIND_ENUM_CONSTANT(MONTH_DECEMBER);
	BIND_ENUM_CONSTANT(WEEKDAY_SUNDAY);
	BIND_ENUM_CONSTANT(WEEKDAY_MONDAY);
	BIND_ENUM_CONSTANT(WEEKDAY_TUESDAY);
	BIND_ENUM_CONSTANT(WEEKDAY_WEDNESDAY);
	BIND_ENUM_CONSTANT(WEEKDAY_THURSDAY);
	BIND_ENUM_CONSTANT(WEEKDAY_FRIDAY);
	BIND_ENUM_CONSTANT(WEEKDAY_SATURDAY);
}

} // namespace godot
