// The module in the editor: a plug-in without any surface, which the editor asks as it asks those of a project.
//
// It learns whether the machine that is selected works on a 2D node, since settings start and look otherwise there. And it
// takes the messages of running games, as the editor warns of each that nobody takes. Other plug-ins get them all the same.
#include "design/editor_side.h"

#include "common/engine_bridge.h"
#include "design/inspector.h"
#include "sc_action.h"
#include "sc_machine_base.h"

#include <godot_cpp/classes/editor_debugger_plugin.hpp>
#include <godot_cpp/classes/editor_plugin_registration.hpp>
#include <godot_cpp/classes/engine.hpp>

using namespace godot;

namespace {

class SCMessageTaker : public EditorDebuggerPlugin {
	GDCLASS(SCMessageTaker, EditorDebuggerPlugin)

public:
	bool _has_capture(const String &p_capture) const override { return p_capture.begins_with("tallowmere"); }
	bool _capture(const String &p_message, const Array &p_data, int32_t p_session_id) override { return true; }

protected:
	static void _bind_methods() {}
};

class SCEditorSide : public EditorPlugin {
	GDCLASS(SCEditorSide, EditorPlugin)

public:
	void _enter_tree() override {
		messages.instantiate();
		add_debugger_plugin(messages);
	}
	void _exit_tree() override {
		remove_debugger_plugin(messages);
		messages.unref();
	}
	/// The editor asks this about all that is selected.
	bool _handles(Object *p_object) const override {
		if (SCMachineBase *machine = Object::cast_to<SCMachineBase>(p_object)) {
			const int on_2d = SCMachineAction::shown_on_2d(machine);
			if (on_2d != SCMachineAction::get_shown_on_2d()) {
				SCMachineAction::set_shown_on_2d(on_2d);
				machine->notify_property_list_changed();
			}
		}
		return false;
	}

protected:
	static void _bind_methods() {}

private:
	Ref<SCMessageTaker> messages;
};

} // namespace

void join_the_editor() {
	// An engine that has its editor comes to this level in games, too.
	if (!Engine::get_singleton()->is_editor_hint()) {
		return;
	}
	add_editor_help(docs_as_xml().c_str());
	keep_own_resources_unusual();
	ClassDB::register_internal_class<SCMessageTaker>();
	ClassDB::register_internal_class<SCEditorSide>();
	EditorPlugins::add_by_type<SCEditorSide>();
}
