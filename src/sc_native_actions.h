// The compiled implementations of the kinds, and the registry that finds them.
//
// Each kind of action has one stateless SCNativeAction, each kind of condition one check function; scripts can call a
// few compiled helpers by name. A source file hands its own to the registry with one block:
//
//     SC_NATIVES(step_up) {
//         register_native_action<StepUp>("step_up");
//         register_native_condition("SCInWaterCondition", &check_in_water);
//         register_native_helper("set_gravity_apply", &set_gravity_apply);
//     }
//
// Which script and class belong to a kind id stands in kinds.inc and nowhere else. The registry fills itself at the
// first question.
#pragma once

#include <godot_cpp/classes/object.hpp>
#include <godot_cpp/classes/script.hpp>
#include <godot_cpp/core/class_db.hpp>
#include <godot_cpp/variant/array.hpp>
#include <godot_cpp/variant/variant.hpp>

#include <memory>
#include <type_traits>

using namespace godot;

class SCMachineBase;

/// What one kind of action does. Keeps nothing about a run: that lives in the machine's memory for the action.
struct SCNativeAction {
	virtual ~SCNativeAction() = default;

	virtual void enter(SCMachineBase *machine, Object *action, int index) = 0;
	virtual void update(SCMachineBase *machine, Object *action, int index, double delta) {}
	virtual void exit(SCMachineBase *machine, Object *action, int index) {}
	/// The follow-up that enter scheduled; phase is what the scheduler passed on.
	virtual void run_later(SCMachineBase *machine, Object *action, int index, int phase) {}

	/// The player has picked another language, perhaps in a pause, while the action's state goes on.
	virtual void translate(SCMachineBase *machine, Object *action, int index) {}

	// Set by the registry: what isn't overridden is never called.
	bool has_update = false;
	bool has_exit = false;
	bool has_run_later = false;
};

/// The raw answer of a condition; the machine turns it round where the designer asked for that.
using SCNativeCheck = bool (*)(SCMachineBase *machine, Object *condition);
using SCNativeHelper = Variant (*)(const Array &arguments);

// ---- Questions ----

/// The implementation with this kind id, or null.
SCNativeAction *find_native_action(const StringName &p_kind_id);
/// The implementation that serves this kind class, or null. A script may extend the class.
SCNativeAction *native_action_of_class(const StringName &p_class);
/// The implementation that runs this action, by its script or its class; null for one that runs its own script.
SCNativeAction *native_action_for(Object *p_action);
/// The check of the condition's own script or class, or null.
SCNativeCheck native_check_for(Object *p_condition);
/// The same, also through base scripts and parent classes.
SCNativeCheck inherited_native_check_for(Object *p_condition);
/// Calls a compiled helper; an unknown name is reported and gives nil.
Variant sc_native_helper(const StringName &p_name, const Array &p_arguments);

// ---- Life of the module ----

/// Registers the kinds' classes that exist, in their fixed order.
void register_kind_classes();

// ---- Filling the registry ----

/// Says that a kind's class exists. SC_KIND and SC_CONDITION hold one; what has no row in kinds.inc is passed over.
/// SC_HELPER_CLASS is for the few classes that kinds use and nobody else should see.
struct SCKindClass {
	const char *name;
	void (*register_class)();
	const SCKindClass *next;
	SCKindClass(const char *p_name, void (*p_register_class)());
};

#define SC_HELPER_CLASS(m_class)                                                                                       \
	static const SCKindClass m_class##_kind(nullptr, [] { ::godot::ClassDB::register_internal_class<m_class>(); })

/// One source file's share of the registry; see SC_NATIVES.
struct SCNativeSource {
	void (*add)();
	const SCNativeSource *next;
	explicit SCNativeSource(void (*p_add)());
};

#define SC_NATIVES(m_name)                                                                                             \
	static void add_##m_name##_natives();                                                                              \
	static const SCNativeSource m_name##_natives(&add_##m_name##_natives);                                             \
	static void add_##m_name##_natives()

/// Takes the implementation over. The template below also finds out what it overrides, so use that.
void register_native_action(const char *p_kind_id, std::unique_ptr<SCNativeAction> p_implementation);

template <typename T, typename... Args>
void register_native_action(const char *p_kind_id, Args &&...p_args) {
	auto made = std::make_unique<T>(std::forward<Args>(p_args)...);
	made->has_update = !std::is_same_v<decltype(&T::update), decltype(&SCNativeAction::update)>;
	made->has_exit = !std::is_same_v<decltype(&T::exit), decltype(&SCNativeAction::exit)>;
	made->has_run_later = !std::is_same_v<decltype(&T::run_later), decltype(&SCNativeAction::run_later)>;
	register_native_action(p_kind_id, std::move(made));
}

/// p_class: the condition's kind class.
void register_native_condition(const char *p_class, SCNativeCheck p_check);
/// Scripts of games may ask for a helper as well as the add-on's own, so it may have no caller in the sources.
void register_native_helper(const char *p_name, SCNativeHelper p_helper);
