// The module in the editor: a plug-in without any surface, which the editor asks as it asks those of a project.
//
// It learns whether the machine that is selected works on a 2D node, since settings start and look otherwise there. And it
// takes the messages of running games, as the editor warns of each that nobody takes. Other plug-ins get them all the same.
#include "design/editor_side.h"

#include "common/engine_bridge.h"
#include "design/faults.h"
#include "design/inspector.h"
#include "design/lists.h"
#include "design/mended_design.h"
#include "design/neighbours.h"
#include "design/shown_design.h"
#include "design/template.h"
#include "sc_action.h"
#include "sc_machine_base.h"

#include <godot_cpp/classes/display_server.hpp>
#include <godot_cpp/classes/editor_debugger_plugin.hpp>
#include <godot_cpp/classes/editor_debugger_session.hpp>
#include <godot_cpp/classes/editor_file_system.hpp>
#include <godot_cpp/classes/editor_interface.hpp>
#include <godot_cpp/classes/editor_paths.hpp>
#include <godot_cpp/classes/editor_plugin.hpp>
#include <godot_cpp/classes/editor_plugin_registration.hpp>
#include <godot_cpp/classes/editor_undo_redo_manager.hpp>
#include <godot_cpp/classes/engine.hpp>
#include <godot_cpp/classes/file_access.hpp>
#include <godot_cpp/classes/gd_extension_manager.hpp>
#include <godot_cpp/core/class_db.hpp>
#include <godot_cpp/core/object.hpp>
#include <godot_cpp/variant/callable_method_pointer.hpp>

#include <unordered_set>
#include <utility>

/// The editor keeps a file of the texts about its own classes. While it makes that, at its very first start, it forgets
/// those of extensions. It gathers all again when it hears that extensions were loaded anew.
static bool editor_has_its_texts() {
	const Dictionary version = Engine::get_singleton()->get_version_info();
	return FileAccess::file_exists(vformat("%s/editor_doc_cache-%d.%d.res",
			EditorInterface::get_singleton()->get_editor_paths()->get_cache_dir(), version["major"], version["minor"]));
}
static void gather_texts_again() {
	// Without a screen, nobody reads them.
	if (DisplayServer::get_singleton()->get_name() != "headless") {
		GDExtensionManager::get_singleton()->emit_signal("extensions_reloaded");
	}
}

namespace {

class SCMessageTaker : public EditorDebuggerPlugin {
	GDCLASS(SCMessageTaker, EditorDebuggerPlugin)

public:
	bool _has_capture(const String &p_capture) const override { return p_capture.begins_with("tallowmere"); }
	bool _capture(const String &p_message, const Array &p_data, int32_t p_session_id) override {
		if (p_message == "tallowmere:paused" && !p_data.is_empty()) {
			get_session(p_session_id)->send_message("tallowmere_control:show", Array::make(p_data[0]));
		}
		return true;
	}

protected:
	static void _bind_methods() {}
};

class SCEditorSide : public EditorPlugin {
	GDCLASS(SCEditorSide, EditorPlugin)

public:
	void _enter_tree() override {
		messages.instantiate();
		add_debugger_plugin(messages);
		const Callable changed = callable_mp(this, &SCEditorSide::learn_later);
		get_undo_redo()->connect("history_changed", changed);
		get_undo_redo()->connect("version_changed", changed);
		connect("scene_changed", changed.unbind(1));
		EditorInterface::get_singleton()->get_resource_filesystem()->connect(
				"filesystem_changed", callable_mp(this, &SCEditorSide::look_anew_at_files));
	}
	void _exit_tree() override {
		remove_debugger_plugin(messages);
		messages.unref();
	}
	/// The editor asks this about all that is selected or unfolded. By then, the selected machine may have got another
	/// target.
	bool _handles(Object *p_object) const override {
		if (Object::cast_to<SCMachineBase>(p_object)) {
			shown_machine = p_object->get_instance_id();
			shown_template = 0;
		} else if (Object::cast_to<SCMachineTemplate>(p_object)) {
			shown_template = p_object->get_instance_id();
		}
		if (Object *machine = ObjectDB::get_instance(shown_machine)) {
			const int on_2d = SCMachineAction::shown_on_2d(machine);
			if (on_2d != SCMachineAction::get_shown_on_2d()) {
				SCMachineAction::set_shown_on_2d(on_2d);
				machine->notify_property_list_changed();
			}
		}
		learn_shown_design();
		return false;
	}

protected:
	static void _bind_methods() {}

private:
	Ref<SCMessageTaker> messages;
	mutable uint64_t shown_machine = 0;
	/// One that was opened by itself, or lies in another.
	mutable uint64_t shown_template = 0;
	bool learns_later = false;
	/// What many machines of the scene may have to do with: its global variables, and its buttons.
	PackedStringArray known_shared;
	std::vector<SceneButton> known_buttons;

	void learn_shown_design() const {
		Object *machine = ObjectDB::get_instance(shown_machine);
		Object *design = design_of(machine);
		Object *opened = ObjectDB::get_instance(shown_template);
		if (opened == design) {
			// The machine may have got another one by the next time.
			shown_template = 0;
		}
		if (Object *shown = opened ? opened : design) {
			const Node *selected = Object::cast_to<Node>(machine);
			learn_design(shown, mend_design(shown, selected), selected);
		}
	}
	/// Machines may hold scenes that were saved just now and hold theirs, and scripts may have other settings.
	void look_anew_at_files() {
		forget_files();
		forget_kinds();
		const Array machines = machines_in(EditorInterface::get_singleton()->get_edited_scene_root());
		for (SCMachineBase *machine : live_in<SCMachineBase>(machines)) {
			machine->update_configuration_warnings();
		}
	}
	/// A step may change others than the shown one: nodes are pasted, and steps are undone.
	static void mend_all_designs() {
		std::unordered_set<const Object *> known;
		// What was pasted belongs to the edited one, so that comes first.
		Array scenes = EditorInterface::get_singleton()->get_open_scene_roots();
		scenes.push_front(EditorInterface::get_singleton()->get_edited_scene_root());
		for (Node *scene : live_in<Node>(scenes)) {
			const Array machines = machines_in(scene);
			for (SCMachineBase *machine : live_in<SCMachineBase>(machines)) {
				Object *design = design_of(machine);
				if (known.insert(design).second) {
					mend_design(design, machine);
				}
			}
		}
	}
	/// A change may come in many parts.
	void learn_later() {
		if (!std::exchange(learns_later, true)) {
			callable_mp(this, &SCEditorSide::learn_now).call_deferred();
		}
	}
	void learn_now() {
		learns_later = false;
		forget_neighbours();
		mend_all_designs();
		learn_shown_design();
		const Object *shown = design_of(ObjectDB::get_instance(shown_machine));
		Node *scene = EditorInterface::get_singleton()->get_edited_scene_root();
		const PackedStringArray shared = names_shared_in(scene);
		const std::vector<SceneButton> buttons = buttons_in(scene);
		const bool is_shared_anew = std::exchange(known_shared, shared) != shared,
				   has_other_buttons = std::exchange(known_buttons, buttons) != buttons;
		const Array machines = machines_in(scene);
		for (SCMachineBase *machine : live_in<SCMachineBase>(machines)) {
			const Object *design = design_of(machine);
			if (is_shared_anew || design == shown || (has_other_buttons && pauses_game(states_of(design)))) {
				machine->update_configuration_warnings();
			}
		}
	}
};

} // namespace

void join_the_editor() {
	// An engine that has its editor comes to this level in games, too.
	if (!Engine::get_singleton()->is_editor_hint()) {
		return;
	}
	add_editor_help(docs_as_xml().c_str());
	if (!editor_has_its_texts()) {
		callable_mp_static(&gather_texts_again).call_deferred();
	}
	ClassDB::register_internal_class<SCMessageTaker>();
	ClassDB::register_internal_class<SCEditorSide>();
	EditorPlugins::add_by_type<SCEditorSide>();
}
