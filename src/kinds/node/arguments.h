// The values that an action hands to a method or a signal: the settings that hold them, and whether their number fits.
//
// A kind has the fields argument_count, argument_1 and argument_2, and registers them with one line:
//
//     argument_settings<K>(range("0,2,1,hide_slider"), "How many values ...", "First value ...", "Second value ...");
#pragma once

#include "kinds/kind.h"

// ---- The settings ----

template <typename K>
void argument_settings(const SCHint &p_count, const char *p_about_count, const char *p_about_1, const char *p_about_2) {
	setting<&K::argument_count>(p_count, p_about_count);
	setting<&K::argument_1>(anything(), p_about_1).shown_if([](const K &k) { return k.argument_count >= 1; });
	setting<&K::argument_2>(anything(), p_about_2).shown_if([](const K &k) { return k.argument_count >= 2; });
}

// ---- The values ----

/// Read before the call, which can do anything to the action.
class SCArguments {
	const int64_t count;
	Variant first;
	Variant second;

public:
	static constexpr int64_t MOST = 2;

	/// count: from 0 to MOST.
	SCArguments(Object *action, int64_t count);

	/// A script's method may take only lists and tables with a kind of elements. Makes those that are handed over such ones,
	/// as far as they can be. Answers whether there were any.
	bool fit_lists(const Dictionary &method);

	/// p_call: takes any number of values.
	template <typename F>
	auto hand_to(F &&p_call) const {
		switch (count) {
			case 0: return p_call();
			case 1: return p_call(first);
			default: return p_call(first, second);
		}
	}
};

// ---- How many a method or a signal takes ----

/// What the engine tells of a method or a signal; empty when there is none of that name.
Dictionary record_named(const TypedArray<Dictionary> &list, const StringName &name);
/// For a script, only what it declares itself. For anything else, its script's methods and its own.
Dictionary method_record(Object *object, const StringName &method);
/// A method of an engine class that needs no object.
Dictionary static_method_record(const StringName &class_name, const StringName &method);
bool is_static(const Dictionary &record);

struct SCTaken {
	int64_t least;
	int64_t most;
	bool any_number;

	/// Nothing is known of an empty record, so that everything fits.
	explicit SCTaken(const Dictionary &record);
	bool fits(int64_t count) const { return any_number || (least <= count && count <= most); }
	/// "2", "0 to 2". Two neighbours can go with another word between them.
	static String in_words(int64_t least, int64_t most, const char *between_neighbours = "to");
};

/// The engine makes its lists of methods and signals anew at each question. So an action that runs every frame remembers
/// for what it found that the number fits: the node with its script, the method or signal, and the number.
struct SCFitting {
	uint64_t node = 0;
	Variant script;
	StringName name;
	int64_t count = 0;

	SCFitting() = default;
	SCFitting(const Node *node, const StringName &name, int64_t count) :
			node(node->get_instance_id()), script(node->get_script()), name(name), count(count) {}
	bool operator==(const SCFitting &) const = default;

	// As scripts see it.
	explicit SCFitting(const Variant &list);
	operator Variant() const;
};
struct SCCallMemory {
	SCFitting known;
	static void each(auto &&field) { field(SC_NAME("fits_for"), &SCCallMemory::known); }
};
