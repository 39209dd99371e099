// What passes and what stays on the things of a game.
//
// A property is what the changes on it make, one after the other, of what it is at rest. So whoever takes a change off needs
// to know nothing of the others, and the last one leaves the property as it was:
//
//     const uint64_t change = put_on(body, SC_NAME("gravity_scale"), becomes(0.25), COVERS);
//     lasts_with_state(machine, index, change);
//
// Whatever else is to happen to such a property, happens through here as well: changes that stay, and the way to them.
//
// A property may be one of the object's own, some parts of it ("modulate:rgb"), something in its metadata
// ("metadata/tallowmere_gravity_scale"), or an SCOwnProperty. Changes go for a value as a whole; of what they make, only the
// named parts count.
#pragma once

#include <godot_cpp/classes/node.hpp>
#include <godot_cpp/classes/ref.hpp>
#include <godot_cpp/classes/tween.hpp>
#include <godot_cpp/variant/variant.hpp>

#include <functional>
#include <memory>

using namespace godot;

class SCMachineBase;

/// What a change makes of what the property is without it.
using SCMake = std::function<Variant(const Variant &now)>;
template <typename T>
SCMake becomes(const T &value) {
	return [value](const Variant &now) -> Variant { return value; };
}
SCMake stays();
/// For a number, or for the opacity of a colour.
SCMake shows_a_share(double share);

enum SCManner {
	/// Frozen, weightless, off. It ends as soon as somebody changes the property for good.
	COVERS,
	/// A fade, a kick, the water. It lies over all that covers, and stays on whatever the property becomes.
	SHADES,
};

constexpr uint64_t ALL_OF_IT = UINT64_MAX;

// ---- What passes ----

/// Gives the number of the change. Like all of these, it can run the game's own code, which may free anything.
uint64_t put_on(Object *object, const StringName &property, const SCMake &make, SCManner manner);
/// Makes something else from now on.
void remake(uint64_t change, const SCMake &make);
/// Does nothing for one that has ended, or for 0.
void take_off(uint64_t change);
bool is_on(uint64_t change);
/// For a tween or a signal that is to take the change off. It works as long as the object lives.
Callable takes_off(const Object *object, uint64_t change);
/// After so many seconds of game time. A pause holds the time, unless it runs through.
void take_off_later(const Node *machine, double seconds, uint64_t change, bool runs_through_pause = false);

/// "freeze" and "disabled" change as the frame ends, since physics may be busy with them. For whoever throws a body that was
/// frozen until now: at once.
void land_now(Object *object, const StringName &property);

/// Takes all off that no state will take off. What is on its way to something is there at once.
void end_short_changes(Object *object);

/// The state of the action takes the change off when it is left. Until then, what somebody else changes for good only counts
/// for this change, and goes with it. Gives the change.
uint64_t lasts_with_state(SCMachineBase *machine, int index, uint64_t change);
/// For so many seconds, or for good with none. What is so already isn't changed.
/// bits: of a set of layers, those that are meant.
void change_for_a_time(const SCMachineBase *machine, double seconds, Object *object, const StringName &property,
		const SCMake &make, uint64_t bits = ALL_OF_IT);

// ---- What stays ----

void set_for_good(Object *object, const StringName &property, const Variant &value);
/// For a thing's own copy of what the property is at rest: takes its place, below all that passes.
void replace_at_rest(Object *object, const StringName &property, const Variant &value);
void change_for_good(Object *object, const StringName &property, const SCMake &make, uint64_t bits = ALL_OF_IT);
/// Over time: adds the way there to the tween. At rest, the property has arrived already; when the tween is
/// stopped, it stays where it has come to. False when it can't become that.
bool go_for_good(
		Object *object, const StringName &property, const Variant &value, double seconds, const Ref<Tween> &tween);
/// Tells those who waited for a way in whose place another one has come that it has finished, once the new one is complete.
/// Each can change the same property again, so it comes last.
void let_replaced_go_on();

// ---- What is so at rest ----

/// The property as a whole, with nothing on it that passes.
Variant at_rest(const Object *object, const StringName &property);
/// The same, but with what covers it as long as a state lasts.
Variant without_short_changes(const Object *object, const StringName &property);
/// All properties that something passing is on, each with what it is at rest.
Dictionary all_at_rest(const Object *object);
/// An action waits for what the tween changes, and goes on with it when its scene comes back. Until the end, `all_at_rest` has
/// that as far as it has come.
void note_awaited(const Ref<Tween> &tween);
/// What passes on a thing isn't on its copy, where nobody would end it. Whatever changes a copy sees to that by itself; call it
/// for one that nobody may ever change. A node's children are put at rest, too.
void put_copy_at_rest(Object *copy);

// ---- Properties that the engine hasn't ----

/// What is changed by how much, and not to what: a body stands the other way round, whatever way that is; a head is a little
/// lower than where it is carried. Declare it once, as a static constant.
struct SCOwnProperty {
	/// Whether the game's own code changes it as well, or it is only added to how a node is.
	enum Use { ANYBODYS, ADDED, ADDED_ON_TOP };

	const char *name;
	Use use;
	Variant (*read)(const Object *object);
	void (*write)(Object *object, const Variant &value);
	const SCOwnProperty *next;

	SCOwnProperty(const char *p_name, Use p_use, Variant (*p_read)(const Object *),
			void (*p_write)(Object *, const Variant &));
};

/// Whoever reads where a node belongs, or puts it somewhere outright, does so without what is added to it. That is back on the
/// node as soon as the result is gone:
///
///     const SCHeldOff added = hold_off_added(node);
///     node->set_position(goal);
///
/// but_for: a change that stays on meanwhile.
using SCHeldOff = std::shared_ptr<void>;
[[nodiscard]] SCHeldOff hold_off_added(const Object *object, uint64_t but_for = 0);
/// The same for all properties that the engine hasn't: the thing stands as it does at rest.
[[nodiscard]] SCHeldOff hold_off_own(const Object *object);
