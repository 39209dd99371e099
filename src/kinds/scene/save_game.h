// The Save Game kind: keeps variables and whole scenes between one run of the game and the next.
#pragma once

#include "kinds/kind.h"

class SCSaveGameAction : public SCMachineAction {
	SC_KIND(SCSaveGameAction, SCMachineAction, .uses_run_mode = false, .finishes_as_it_starts = When::ALWAYS)

public:
	enum What : int { SAVE, LOAD, DELETE, EXISTS, SAVE_THE_SCENE, LOAD_THE_SCENE };

	What what = SAVE;
	String slot = "save";
	StringName slot_variable;
	TypedArray<StringName> variables;
	StringName store_worked_in;
	StringName worked_event;
	StringName failed_event;

	/// Where all saves lie.
	static String folder() { return "user://tallowmere"; }

	// For scripts.
	bool _save(SCMachineBase *m, const String &path);
	bool _load(SCMachineBase *m, const String &path);
	String _path(SCMachineBase *m);
	static bool _holds_an_object(const Variant &value);

	void _warn_lost(SCMachineBase *m, const String &file, const PackedStringArray &names);
	void _warn_lost_scene(SCMachineBase *m, int index, const String &scene);
	void _warn_no_slot(SCMachineBase *m, int index);
	void _warn_items(SCMachineBase *m, const String &variable, bool is_global);

	/// Whoever comes back to a scene hasn't asked for another save.
	bool _is_outside_of_scene() const override { return what != SAVE && what != SAVE_THE_SCENE; }

	bool _saves_the_scene() const override { return what == SAVE_THE_SCENE; }
	bool _loads_the_scene() const override { return what == LOAD_THE_SCENE; }

	String _summary() const override;
	PackedStringArray _variables_read() const override;
};
