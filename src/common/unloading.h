// What must be let go of before the engine goes: a source that keeps something for the life of the module says here,
// beside it, how it is let go of.
//
//     SC_AT_UNLOADING(formulas) { all_kept.reset(); }
//
// The order is nobody's business: whatever is asked for afterwards is made anew.
#pragma once

struct SCUnloading {
	void (*let_go)();
	const SCUnloading *next;
	explicit SCUnloading(void (*p_let_go)());
	/// Called when the last tree is gone, and again as the module's last act.
	static void let_go_of_all();
};

#define SC_AT_UNLOADING(m_name)                                                                                        \
	static void let_go_of_##m_name();                                                                                  \
	static const SCUnloading m_name##_unloading(&let_go_of_##m_name);                                                  \
	static void let_go_of_##m_name()
