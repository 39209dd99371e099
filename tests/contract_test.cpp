// The contract: what scripts, scenes and saved games elsewhere ask for is there. Whoever takes away what looks unused hears of
// it here.
#include "machine_stage.h"
#include "script_stage.hpp"

#include "sc_native_actions.h"

#include <godot_cpp/classes/gd_script.hpp>
#include <godot_cpp/classes/resource_loader.hpp>

#include <map>
#include <set>

using namespace stage;

// Holds the rows of contract.inc against what classes, scripts and helpers really offer. The first
// test collects the names of each row's owner and strikes out those asked for: a missing one
// fails, and so does a saved one that is left over. The second uses the same rows to check that
// kinds find their compiled code, with and without a script, and that no kind lacks a row.
class ContractTest : public MachineStage {
protected:
	// Both are split at spaces. In who, the owner comes first, then perhaps a script's path, then
	// perhaps the name of a native action.
	struct Row {
		const char *who, *names;
	};
	static constexpr Row contract[] = {
#include "contract.inc"
	};
	static constexpr const char *kinds[] = {
#define SC_ACTION_KIND(m_class, m_folder, m_stem, m_id) #m_class,
#define SC_CONDITION_KIND(m_class, m_stem) #m_class,
#include "kinds/kinds.inc"
	};

	static std::string plain(const String &p_text) { return p_text.utf8().get_data(); }

	/// Each with whether it is saved with scenes.
	using Names = std::map<std::string, bool>;

	static void add(const TypedArray<Dictionary> &p_list, Names &r_names) {
		for (int64_t i = 0; i < p_list.size(); i++) {
			const Dictionary about = p_list[i];
			// An entry that tells no usage counts as not saved.
			r_names[plain(about["name"])] = (int64_t)about.get("usage", 0) & PROPERTY_USAGE_STORAGE;
		}
	}

	static Names names_of_class(const StringName &p_class) {
		// The true leaves out what is inherited, so a row lists only the class's own names.
		Names names;
		add(ClassDB::class_get_method_list(p_class, true), names);
		add(ClassDB::class_get_signal_list(p_class, true), names);
		add(ClassDB::class_get_property_list(p_class, true), names);
		for (const String &choice : ClassDB::class_get_integer_constant_list(p_class, true)) {
			// The value is part of the name, so a constant whose number changes counts as gone. It
			// is marked as saved, so a new one needs its place in the row too.
			names[plain(vformat("%s=%d", choice, ClassDB::class_get_integer_constant(p_class, choice)))] = true;
		}
		return names;
	}

	static Names names_of_script(const String &p_path) {
		const Ref<Script> script = ResourceLoader::get_singleton()->load("res://addons/tallowmere/" + p_path);
		if (script.is_null()) {
			// With no names at all, each name asked for is then reported as gone.
			return {};
		}
		Names names = {{plain(script->get_global_name()), false}};
		add(script->get_script_method_list(), names);
		add(script->get_script_signal_list(), names);
		add(script->get_script_property_list(), names);
		const Dictionary constants = script->get_script_constant_map();
		for (const Variant &name : constants.keys()) {
			names[plain(name)] = false;
			// Enums are dictionaries among the constants, so their choices are listed with their
			// values as well.
			if (constants[name].get_type() == Variant::DICTIONARY) {
				const Dictionary choices = constants[name];
				for (const Variant &choice : choices.keys()) {
					names[plain(vformat("%s=%s", choice, choices[choice]))] = false;
				}
			}
		}
		// Static variables are the script's own.
		for (const Variant &about : Array(script->get_property_list())) {
			names[plain(Dictionary(about)["name"])] = false;
		}
		return names;
	}

	/// They can only be called. Without anything to work on they do nothing.
	Names names_of_helpers(const PackedStringArray &p_asked) {
		Names names;
		for (const String &name : p_asked) {
			sc_native_helper(name, Array());
			// Taken out of the list, so that one helper's errors aren't read as the next one's.
			// Any other complaint still means that the helper exists.
			const std::vector<std::string> said = std::exchange(errors, {});
			if (said.empty() || said[0].find("no compiled helper") == std::string::npos) {
				names[plain(name)] = false;
			}
		}
		return names;
	}

	Names names_of(const String &p_who, const PackedStringArray &p_asked) {
		if (p_who == "native_helper") {
			return names_of_helpers(p_asked);
		}
		return p_who.ends_with(".gd") ? names_of_script(p_who) : names_of_class(p_who);
	}
};

TEST_F(ContractTest, WhatOthersAskForIsThere) {
	for (const auto &[who, asked_for] : contract) {
		const String owner = String(who).get_slice(" ", 0);
		const PackedStringArray asked = String(asked_for).split(" ", false);
		Names names = names_of(owner, asked);
		for (const String &name : asked) {
			// Erasing does two jobs: it tells whether the name was there, and it leaves only
			// newcomers behind. A name written twice in a row would fail the second time.
			EXPECT_TRUE(names.erase(plain(name))) << plain(name) << " is gone from " << who;
		}
		std::string newcomers;
		for (const auto &[name, is_saved] : names) {
			newcomers += is_saved ? name + " " : "";
		}
		EXPECT_EQ(newcomers, "") << "is saved from now on. Add it to contract.inc, under " << who;
	}
}

TEST_F(ContractTest, EachKindRunsItsCompiledCode) {
	std::set<std::string> held;
	for (const auto &[who, names] : contract) {
		const PackedStringArray words = String(who).split(" ");
		held.insert(plain(words[0]));
		if (words.size() == 1) {
			continue;
		}
		const Ref<Resource> kind = make(plain(words[0]).c_str());
		// Null for a row without a third word, and the kind must then have a check and no action.
		SCNativeAction *const action = words.size() == 3 ? find_native_action(words[2]) : nullptr;
		const SCNativeCheck check = native_check_for(kind.ptr());
		EXPECT_TRUE(action || check) << who;
		EXPECT_EQ(native_action_for(kind.ptr()), action) << who;
		const Ref<GDScript> script = compiled("extends " + plain(words[0]));
		// The script adds nothing but its path, and the kind must find the same code with it as
		// without.
		script->take_over_path("res://addons/tallowmere/" + words[1]);
		kind->set_script(script);
		EXPECT_EQ(native_action_for(kind.ptr()), action) << who;
		EXPECT_EQ(native_check_for(kind.ptr()), check) << who;
	}
	for (const char *kind : kinds) {
		EXPECT_TRUE(held.contains(kind)) << kind << " has no row in contract.inc";
	}
}
