// What the module costs, beside a plain C++ loop that does the same work: the ratio holds on any machine.
//
//     BENCH("Reading a setting") {
//         compare(1'000'000, [&] { ... as the module does it ... }, [&] { ... as a plain loop would ... });
//     }
#pragma once

#include <algorithm>
#include <chrono>
#include <cstdint>
#include <cstdio>

namespace bench {

struct Scenario {
	const char *name;
	void (*play)();
	const Scenario *next;
	static inline const Scenario *first = nullptr;

	Scenario(const char *p_name, void (*p_play)()) : name(p_name), play(p_play), next(first) { first = this; }
};

/// Keeps the compiler from leaving out work whose result nobody looks at.
template <typename T>
inline void keep(const T &p_value) {
	asm volatile("" : : "g"(&p_value) : "memory");
}

/// Blocks that the process took from the heap so far; main counts them.
extern uint64_t allocations;

/// Blocks taken from the heap for one call, once the first calls have made what is kept.
template <typename F>
double allocations_of(F &&p_work) {
	constexpr int WARM_UP = 100;
	constexpr int TIMES = 1000;
	for (int i = 0; i < WARM_UP; i++) {
		p_work();
	}
	const uint64_t before = allocations;
	for (int i = 0; i < TIMES; i++) {
		p_work();
	}
	return (double)(allocations - before) / TIMES;
}

/// Nanoseconds for one call, in the best of a few rounds: the others were disturbed.
template <typename F>
double time_of(int64_t p_times, F &&p_work) {
	constexpr int ROUNDS = 5;
	double best = 1e300;
	for (int round = 0; round < ROUNDS; round++) {
		const auto start = std::chrono::steady_clock::now();
		for (int64_t i = 0; i < p_times; i++) {
			p_work();
		}
		const std::chrono::duration<double, std::nano> taken = std::chrono::steady_clock::now() - start;
		best = std::min(best, taken.count() / (double)p_times);
	}
	return best;
}

inline void print(double p_module, double p_plain, double p_allocations) {
	std::printf("%10.1f ns %10.1f ns %8.1f x %8.2f\n", p_module, p_plain, p_module / p_plain, p_allocations);
}

/// p_pieces: into how many pieces of work one call's time is shared out.
template <typename M, typename P>
void compare(int64_t p_times, M &&p_module, P &&p_plain, int p_pieces = 1) {
	const double module = time_of(p_times, p_module) / p_pieces;
	const double plain = time_of(p_times, p_plain) / p_pieces;
	print(module, plain, allocations_of(p_module) / p_pieces);
}

} // namespace bench

#define _BENCH_NAME(m_line) scenario_##m_line
#define _BENCH(m_text, m_function, m_scenario)                                                                         \
	static void m_function();                                                                                          \
	static const bench::Scenario m_scenario(m_text, &m_function);                                                      \
	static void m_function()
#define _BENCH_AT(m_text, m_line) _BENCH(m_text, play_##m_line, _BENCH_NAME(m_line))
#define _BENCH_HERE(m_text, m_line) _BENCH_AT(m_text, m_line)
#define BENCH(m_text) _BENCH_HERE(m_text, __LINE__)
