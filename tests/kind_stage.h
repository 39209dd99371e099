// The stage for kinds: their lines, what the inspector shows of them, what they say when something is missing, and what
// one action does to a variable. Each is a table of cases.
#pragma once

#include "machine_stage.h"

namespace stage {

inline const Color red(1, 0, 0), green(0, 1, 0), blue(0, 0, 1), white(1, 1, 1);

class KindStage : public MachineStage {
protected:
	struct Summary {
		const char *kind;
		Settings settings;
		const char *line;
	};
	void expect_summaries(const std::vector<Summary> &p_cases) {
		for (const Summary &each : p_cases) {
			EXPECT_EQ(String(make(each.kind, each.settings)->call("summary")), String::utf8(each.line)) << each.kind;
		}
	}

	struct Shown {
		const char *kind;
		Settings settings;
		/// The kind's own settings that the inspector shows, in their order: "variable_name operation".
		const char *names;
	};
	void expect_shown(const std::vector<Shown> &p_cases) {
		for (const Shown &each : p_cases) {
			EXPECT_EQ(shown_settings(make(each.kind, each.settings)), String(each.names)) << each.kind;
		}
	}

	struct Complaint {
		const char *kind;
		Settings settings;
		/// How the one warning begins.
		const char *warning;
		Settings variables = {};
	};
	/// Each lacks something, says so once, and holds its state no longer than without the fault.
	void expect_complaints(const std::vector<Complaint> &p_cases) {
		for (const Complaint &each : p_cases) {
			warnings.clear();
			play_states(Array::make(state("Trying", Array::make(make(each.kind, each.settings)),
											Array::make(transition("FINISHED", "Done"))),
								state("Done", Array())),
					each.variables, add("Self"));
			run(0.05);
			ASSERT_EQ(warnings.size(), 1u) << each.warning << testing::PrintToString(warnings);
			EXPECT_TRUE(warnings[0].starts_with(each.warning)) << warnings[0];
			EXPECT_EQ(machine->get("current_state").stringify(), "Done") << each.warning;
			memdelete(machine);
		}
	}

	/// What the variable holds once an action of the kind was entered on a machine with these variables.
	Variant after(const char *p_kind, const Settings &p_settings, const Settings &p_variables, const char *p_variable) {
		play(Array::make(make(p_kind, p_settings)), p_variables);
		const Variant held = value(p_variable);
		memdelete(machine);
		return held;
	}

private:
	static String shown_settings(const Ref<Resource> &p_object) {
		PackedStringArray own;
		for (const Variant &property : Array(ClassDB::class_get_property_list(p_object->get_class(), true))) {
			own.push_back(Dictionary(property)["name"]);
		}
		PackedStringArray shown;
		for (const Variant &property : Array(p_object->get_property_list())) {
			const String name = Dictionary(property)["name"];
			if ((int64_t)Dictionary(property)["usage"] & PROPERTY_USAGE_EDITOR && own.has(name)) {
				shown.push_back(name);
			}
		}
		return String(" ").join(shown);
	}
};

/// The same value of the same type; a float isn't an int that compares equal to it. The engine's clock counts microseconds,
/// so what grows with time is a hair off.
inline void expect_same(const Variant &p_value, const Variant &p_expected, const std::string &p_what) {
	EXPECT_EQ(p_value.get_type(), p_expected.get_type()) << p_what;
	if (p_expected.get_type() == Variant::FLOAT) {
		EXPECT_NEAR((double)p_value, (double)p_expected, 1e-5) << p_what;
	} else {
		EXPECT_EQ(p_value, p_expected) << p_what;
	}
}

} // namespace stage
