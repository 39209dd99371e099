// The settings of one action or condition that follow variables: which ones they are is learnt once, since every tick reads
// them again.
#pragma once

#include <godot_cpp/classes/object.hpp>
#include <godot_cpp/variant/dictionary.hpp>

#include <vector>

using namespace godot;

class SCMachineBase;

class SCFollowedVariables {
	struct Followed {
		StringName setting;
		StringName variable;
		/// What was typed in.
		Variant::Type type;
	};
	std::vector<Followed> all;
	/// The hash of the names that this was learnt from: scripts may write into their Dictionary at any time.
	int64_t learnt_from = -1;

public:
	/// p_named: setting to variable. p_typed_in: what stood in the settings before they were first read.
	void read(Object *p_object, const Dictionary &p_named, Dictionary p_typed_in, SCMachineBase *p_machine);
	/// To be told when a setting's variable was changed or let go: what is typed in then counts afresh.
	void learn_anew() { learnt_from = -1; }
};
