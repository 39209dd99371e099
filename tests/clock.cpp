// Answers what the engine asks about time, in place of the system.
//
// The engine reads one clock, which nobody else does, and its threads nap: the one that mixes sounds does so between two
// mixes. So tests last as long as they say, however quick or busy the machine is, and sounds go on with them.
#include "clock.h"

#include <dlfcn.h>
#include <pthread.h>
#include <time.h>

#include <algorithm>
#include <condition_variable>
#include <mutex>
#include <vector>

namespace {

template <typename F>
F *next(const char *p_name) {
	return reinterpret_cast<F *>(dlsym(RTLD_NEXT, p_name));
}

struct Napper {
	uint64_t until = 0;
	/// Woken, and not asleep again.
	bool is_up = false;

	~Napper();
};

struct Clock {
	std::mutex mutex;
	std::condition_variable woken, asleep;
	const pthread_t main_thread = pthread_self();
	/// Some time after the machine's start, as real ones are.
	uint64_t now = 1'000'000'000;
	std::vector<Napper *> nappers;
	int up = 0;
	bool is_real = false;
	/// How far it is ahead of the machine's since it was let go of.
	int64_t ahead = 0;
};

/// Threads may nap until the very end, so it is never destroyed.
Clock &clock_of_all() {
	static Clock &clock = *new Clock;
	return clock;
}

void lie_down(Napper &r_napper) {
	Clock &clock = clock_of_all();
	clock.up -= r_napper.is_up;
	r_napper.is_up = false;
	clock.asleep.notify_all();
}

/// A thread that ends won't nap again.
Napper::~Napper() {
	const std::lock_guard lock(clock_of_all().mutex);
	lie_down(*this);
}

int real_gettime(clockid_t p_clock, timespec *r_time) {
	static const auto ask = next<int(clockid_t, timespec *)>("clock_gettime");
	return ask(p_clock, r_time);
}

uint64_t real_usec() {
	timespec time;
	real_gettime(CLOCK_MONOTONIC_RAW, &time);
	return time.tv_sec * 1'000'000ull + time.tv_nsec / 1000;
}

} // namespace

void stage_clock::move(uint64_t p_usec) {
	Clock &clock = clock_of_all();
	std::unique_lock lock(clock.mutex);
	const uint64_t then = clock.now + p_usec;
	while (!clock.nappers.empty()) {
		const auto first = std::min_element(clock.nappers.begin(), clock.nappers.end(),
				[](const Napper *p_a, const Napper *p_b) { return p_a->until < p_b->until; });
		if ((*first)->until > then) {
			break;
		}
		clock.now = std::max(clock.now, (*first)->until);
		(*first)->is_up = true;
		clock.up++;
		clock.nappers.erase(first);
		clock.woken.notify_all();
		clock.asleep.wait(lock, [&] { return clock.up == 0; });
	}
	clock.now = then;
}

void stage_clock::leap(uint64_t p_usec) {
	Clock &clock = clock_of_all();
	const std::lock_guard lock(clock.mutex);
	clock.now += p_usec;
	for (Napper *napper : clock.nappers) {
		napper->until += p_usec;
	}
}

void stage_clock::let_go() {
	Clock &clock = clock_of_all();
	const std::lock_guard lock(clock.mutex);
	if (clock.is_real) {
		return;
	}
	clock.is_real = true;
	clock.ahead = (int64_t)(clock.now - real_usec());
	clock.woken.notify_all();
}

extern "C" int clock_gettime(clockid_t p_clock, timespec *r_time) noexcept {
	if (p_clock != CLOCK_MONOTONIC_RAW) {
		return real_gettime(p_clock, r_time);
	}
	Clock &clock = clock_of_all();
	const std::lock_guard lock(clock.mutex);
	const uint64_t now = clock.is_real ? real_usec() + clock.ahead : clock.now;
	*r_time = {(time_t)(now / 1'000'000), (long)(now % 1'000'000 * 1000)};
	return 0;
}

extern "C" int nanosleep(const timespec *p_time, timespec *r_left) {
	Clock &clock = clock_of_all();
	std::unique_lock lock(clock.mutex);
	if (!clock.is_real) {
		// While the main thread sleeps, nobody could move the clock.
		if (pthread_equal(pthread_self(), clock.main_thread)) {
			return 0;
		}
		thread_local Napper me;
		me.until = clock.now + p_time->tv_sec * 1'000'000ull + p_time->tv_nsec / 1000;
		clock.nappers.push_back(&me);
		lie_down(me);
		clock.woken.wait(lock, [&] { return me.is_up || clock.is_real; });
		return 0;
	}
	lock.unlock();
	static const auto sleep = next<int(const timespec *, timespec *)>("nanosleep");
	return sleep(p_time, r_left);
}

/// The engine keeps each library's names to itself, which the address sanitizer doesn't allow.
extern "C" void *dlopen(const char *p_file, int p_how) noexcept {
	static const auto open = next<void *(const char *, int)>("dlopen");
	return open(p_file, p_how & ~RTLD_DEEPBIND);
}
