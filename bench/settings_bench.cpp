// What compiled actions do at every tick before anything else: read their settings.
#include "bench.h"

#include "kinds/flow/flow.h"

/// What a setting costs at least: a call that hands out the field as a Variant.
[[gnu::noinline]] static Variant read_field(const SCWaitAction *p_action) { return p_action->seconds; }

BENCH("Reading a setting") {
	Ref<SCWaitAction> wait;
	wait.instantiate();
	bench::compare(
			5'000'000, [&] { bench::keep((double)SC_SETTING(wait.ptr(), seconds)); },
			[&] { bench::keep((double)read_field(wait.ptr())); });
}

BENCH("Reading two actions' settings in turn") {
	Ref<SCWaitAction> wait;
	wait.instantiate();
	Ref<SCMachineAction> plain;
	plain.instantiate();
	bench::compare(
			2'000'000,
			[&] {
				bench::keep((double)SC_SETTING(wait.ptr(), random_extra));
				bench::keep((int64_t)SC_SETTING(plain.ptr(), run_mode));
			},
			[&] {
				bench::keep((double)read_field(wait.ptr()));
				bench::keep((double)read_field(wait.ptr()));
			});
}
