// Whoever is called may free anything: the one who called, itself, or those whose turn would be next.
#include "script_stage.hpp"
#include "stage.h"

#include <godot_cpp/classes/callback_tweener.hpp>
#include <godot_cpp/classes/interval_tweener.hpp>
#include <godot_cpp/classes/property_tweener.hpp>
#include <godot_cpp/classes/timer.hpp>
#include <godot_cpp/classes/tween.hpp>
#include <godot_cpp/variant/callable_method_pointer.hpp>

using namespace godot;
using namespace stage;

namespace {

// Pairs each way of calling in WAYS with four victims, so that the first callable frees the
// parent, the caller, itself or the second while the calling is still going on. A way gets a timer
// and two callables bound to probes; the test then runs the stage, checks that the first was
// reached, and that a second which is gone was not heard.
constexpr double SOON = 1.0 / 60.0;

/// Sees to it that first and second are called, one after the other, on behalf of the caller.
using Way = void (*)(Timer *p_caller, const Callable &p_first, const Callable &p_second);

const std::pair<const char *, Way> WAYS[] = {
		{"signal",
				[](Timer *p_caller, const Callable &p_first, const Callable &p_second) {
					p_caller->connect("timeout", p_first);
					p_caller->connect("timeout", p_second, Object::CONNECT_ONE_SHOT);
					p_caller->start(SOON);
				}},
		{"deferred call",
				[](Timer *p_caller, const Callable &p_first, const Callable &p_second) {
					p_first.call_deferred();
					p_second.call_deferred();
				}},
		{"tween",
				[](Timer *p_caller, const Callable &p_first, const Callable &p_second) {
					const Ref<Tween> tween = p_caller->create_tween();
					tween->tween_property(p_caller, NodePath("wait_time"), 3.0, SOON);
					tween->tween_callback(p_first);
					// This joins the step of the first callback, so a tweener aimed at the caller
					// shares the step in which things are freed. Its full second outlasts the 0.1
					// given to run, which holds back the second callback.
					tween->parallel()->tween_property(p_caller, NodePath("wait_time"), 5.0, 1.0);
					tween->tween_callback(p_second);
				}},
		{"end of a tween",
				[](Timer *p_caller, const Callable &p_first, const Callable &p_second) {
					const Ref<Tween> tween = p_caller->create_tween();
					tween->tween_interval(SOON);
					tween->connect("finished", p_first);
					tween->connect("finished", p_second);
				}},
		{"script",
				[](Timer *p_caller, const Callable &p_first, const Callable &p_second) {
					// The script goes on after the first returns: it writes its own member and
					// asks whether the second is still valid, even if its timer was freed
					// meanwhile.
					p_caller->set_script(compiled(R"(extends Timer
var times := 0
func act(first: Callable, second: Callable):
	first.call()
	times += 1
	if second.is_valid(): second.call()
)"));
					p_caller->call("act", p_first, p_second);
				}},
};

TEST_F(Stage, WhoeverIsCalledMayFreeAnything) {
	for (const auto &[name, way] : WAYS) {
		for (const char *victim : {"Parent", "Caller", "First", "Second"}) {
			SCOPED_TRACE(std::string(name) + ": the first frees " + victim);
			Node *parent = add("Parent");
			Timer *caller = add<Timer>("Caller", parent);
			Probe *first = add<Probe>("First", parent), *second = add<Probe>("Second", parent);
			// Taken now because the pointer is useless once the probe is freed, while a lookup by
			// id then gives null.
			const uint64_t second_id = second->get_instance_id();
			bool was_there = false;
			first->reaction = [&](const std::string &p_what) {
				if (p_what == "heard") {
					first->reaction = nullptr;
					was_there = true;
					// memdelete frees at once, so the victim is gone before the caller gets
					// control back.
					memdelete(victim == std::string("Parent") ? parent : parent->get_node_or_null(NodePath(victim)));
				}
			};
			way(caller, callable_mp(first, &Probe::tell_heard), callable_mp(second, &Probe::tell_heard));
			run(0.1);
			EXPECT_TRUE(was_there);
			const Log heard = told("heard");
			EXPECT_TRUE(ObjectDB::get_instance(second_id) || !std::count(heard.begin(), heard.end(), "Second heard"));
			// Clears the names for the next round, unless the parent was itself the victim.
			if (Node *left = root->get_node_or_null(NodePath("Parent"))) {
				memdelete(left);
			}
		}
	}
}

} // namespace
