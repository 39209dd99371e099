// What the inspector shows of an action or a condition; see the header.
#include "design/inspector.h"

#include "common/name_map.h"
#include "common/names.h"
#include "common/nodes.h"
#include "design/settings.h"
#include "design/shown_design.h"
#include "sc_action.h"

#include <godot_cpp/classes/editor_inspector.hpp>
#include <godot_cpp/classes/editor_interface.hpp>
#include <godot_cpp/classes/engine.hpp>
#include <godot_cpp/classes/gd_script.hpp>
#include <godot_cpp/classes/line_edit.hpp>
#include <godot_cpp/classes/viewport.hpp>
#include <godot_cpp/variant/callable_method_pointer.hpp>
#include <godot_cpp/variant/utility_functions.hpp>

#include <mutex>
#include <optional>

static const char *const TWIN_ENDING = "_variable";

static StringName twin_name(const String &p_setting) { return p_setting + String(TWIN_ENDING); }

static Script *script_in(const Variant &p_value) { return Object::cast_to<Script>(live_object(p_value)); }

static bool is_base_name(const StringName &p_class) {
	return p_class == SC_NAME("SCMachineAction") || p_class == SC_NAME("SCMachineCondition");
}

// ---- What is known about each kind ----

namespace {

/// Worked out once for each kind and kept, until files of the project change.
struct KnownKind {
	/// Keeps the class's name, by whose identity the kind is found.
	Variant class_name;
	std::optional<TypedArray<StringName>> readable;
	SCNameTable<StringName> setting_of_twin;
	std::optional<int> starting_run_mode;
};

} // namespace

uint64_t kind_key(const Variant &p_kind) {
	if (p_kind.get_type() == Variant::OBJECT) {
		const Object *script = live_object(p_kind);
		return script ? script->get_instance_id() : 0;
	}
	return (uint64_t)name_identity(p_kind);
}

/// Scenes that load on other threads ask as well. Nobody may hold it while a game's own code runs: that may wait for a file
/// which another thread is loading, and that one for this.
static std::mutex kinds_mutex;

static std::unordered_map<uint64_t, KnownKind> &known_kinds() {
	static auto *const kinds = new std::unordered_map<uint64_t, KnownKind>;
	return *kinds;
}

static KnownKind &known_kind(const Variant &p_kind) {
	KnownKind &known = known_kinds()[kind_key(p_kind)];
	if (p_kind.get_type() != Variant::OBJECT) {
		known.class_name = StringName(p_kind);
	}
	return known;
}

// ---- Settings that can be read from a variable ----

using PropertyLists = std::vector<TypedArray<Dictionary>>;

/// The properties of a kind's own scripts, then of its classes, the most special first; the two bases are left out.
static PropertyLists own_property_lists(const Variant &p_kind) {
	PropertyLists lists;
	StringName class_name;
	if (Ref<Script> script = script_in(p_kind); script.is_valid()) {
		for (; script.is_valid(); script = script->get_base_script()) {
			if (is_base_name(script->get_global_name())) {
				return lists;
			}
			lists.push_back(script->get_script_property_list());
			class_name = script->get_instance_base_type();
		}
	} else {
		class_name = p_kind;
	}
	const bool is_ours = ClassDB::is_parent_class(class_name, SC_NAME("SCMachineAction")) ||
			ClassDB::is_parent_class(class_name, SC_NAME("SCMachineCondition"));
	for (; is_ours && !is_base_name(class_name); class_name = ClassDB::get_parent_class(class_name)) {
		lists.push_back(ClassDB::class_get_property_list(class_name, true));
	}
	return lists;
}

/// A value from a variable would make no sense in a choice from a list or in layers.
static bool is_plain_number(int64_t p_hint) {
	switch (p_hint) {
		case PROPERTY_HINT_ENUM:
		case PROPERTY_HINT_FLAGS:
		case PROPERTY_HINT_LAYERS_2D_RENDER:
		case PROPERTY_HINT_LAYERS_2D_PHYSICS:
		case PROPERTY_HINT_LAYERS_3D_RENDER:
		case PROPERTY_HINT_LAYERS_3D_PHYSICS:
		case PROPERTY_HINT_LAYERS_AVOIDANCE: return false;
		default: return true;
	}
}

static bool can_read_from_variable(const Dictionary &p_property, const SCNameTable<bool> &p_all_names) {
	const StringName name = p_property["name"];
	const int64_t usage = p_property["usage"];
	if (!(usage & PROPERTY_USAGE_EDITOR) || is_setting_variable_name(name) ||
			SCMachineAction::the_machines_own().has(name) || p_all_names.contains(twin_name(name))) {
		return false;
	}
	switch ((int64_t)p_property["type"]) {
		case Variant::NODE_PATH:
			// target_path and target_variable already are such a pair.
			return !p_all_names.contains(twin_name(String(name).trim_suffix("_path")));
		case Variant::NIL: return usage & PROPERTY_USAGE_NIL_IS_VARIANT;
		case Variant::BOOL:
		case Variant::FLOAT:
		case Variant::STRING:
		case Variant::VECTOR2:
		case Variant::VECTOR3:
		case Variant::COLOR: return true;
		case Variant::INT: return is_plain_number(p_property["hint"]);
		case Variant::STRING_NAME: return name == SC_NAME("input_action");
		default: return false;
	}
}

static void find_readable_settings(const Variant &p_kind, KnownKind &r_known) {
	const PropertyLists lists = own_property_lists(p_kind);
	SCNameTable<bool> all_names;
	for (const TypedArray<Dictionary> &list : lists) {
		for (int64_t i = 0; i < list.size(); i++) {
			all_names[Dictionary(list[i])["name"]] = true;
		}
	}
	TypedArray<StringName> readable;
	for (const TypedArray<Dictionary> &list : lists) {
		for (int64_t i = 0; i < list.size(); i++) {
			const StringName name = Dictionary(list[i])["name"];
			if (can_read_from_variable(list[i], all_names) &&
					r_known.setting_of_twin.try_emplace(twin_name(name), name).second) {
				readable.push_back(name);
			}
		}
	}
	r_known.readable = readable;
}

TypedArray<StringName> readable_settings(const Variant &p_kind) {
	if (is_null_or_freed(p_kind)) {
		return TypedArray<StringName>();
	}
	const std::lock_guard lock(kinds_mutex);
	KnownKind &known = known_kind(p_kind);
	if (!known.readable) {
		find_readable_settings(p_kind, known);
	}
	return *known.readable;
}

StringName setting_behind_kind(const Variant &p_kind, const StringName &p_property) {
	if (is_null_or_freed(p_kind)) {
		return StringName();
	}
	const std::lock_guard lock(kinds_mutex);
	KnownKind &known = known_kind(p_kind);
	if (!known.readable) {
		find_readable_settings(p_kind, known);
	}
	const auto found = known.setting_of_twin.find(p_property);
	return found == known.setting_of_twin.end() ? StringName() : found->second;
}

// ---- Twins ----

bool is_setting_variable_name(const StringName &p_name) {
	struct Answer {
		const void *name = nullptr;
		bool is_twin = false;
	};
	constexpr size_t NEAR_ANSWERS = 256;
	thread_local Answer near_answers[NEAR_ANSWERS];
	if (p_name.is_empty()) {
		return false;
	}
	const void *identity = name_identity(p_name);
	Answer &near_answer = near_answers[((uint64_t)identity >> 4) % NEAR_ANSWERS];
	if (near_answer.name != identity) {
		// The table holds the names themselves, so that none of them is ever given to another text.
		static std::mutex mutex;
		static auto &answers = *new SCNameTable<bool>();
		const std::lock_guard lock(mutex);
		const auto [place, is_new] = answers.try_emplace(p_name, false);
		if (is_new) {
			place->second = p_name.ends_with(TWIN_ENDING);
		}
		near_answer = {identity, place->second};
	}
	return near_answer.is_twin;
}

bool get_twin(const Object *p_object, const Dictionary &p_from_variables, const StringName &p_name, Variant &r_value) {
	const StringName setting = setting_behind_kind(SCMachineAction::kind_of(p_object), p_name);
	if (setting.is_empty()) {
		return false;
	}
	r_value = p_from_variables.get(setting, StringName());
	return true;
}

bool set_twin(Resource *p_object, Dictionary p_from_variables, Dictionary p_typed_in, const StringName &p_name,
		const StringName &p_variable) {
	const StringName setting = setting_behind_kind(SCMachineAction::kind_of(p_object), p_name);
	if (setting.is_empty()) {
		return false;
	}
	if (p_variable.is_empty()) {
		p_from_variables.erase(setting);
		if (p_typed_in.has(setting)) {
			p_object->set(setting, p_typed_in[setting]);
			p_typed_in.erase(setting);
		}
	} else {
		p_from_variables[setting] = p_variable;
	}
	p_object->emit_changed();
	return true;
}

static PropertyInfo twin_of(const StringName &p_setting) {
	PropertyInfo twin(Variant::STRING_NAME, twin_name(p_setting), PROPERTY_HINT_NONE, "", PROPERTY_USAGE_EDITOR);
	offer_names(twin);
	return twin;
}

void list_twins(const Object *p_object, const StringName &p_class, List<PropertyInfo> *p_list) {
	const TypedArray<StringName> settings = readable_settings(SCMachineAction::kind_of(p_object));
	for (int64_t i = 0; i < settings.size(); i++) {
		PropertyInfo twin = twin_of(settings[i]);
		if (!is_setting_shown(p_object, p_class, settings[i])) {
			hide_from_inspector(twin);
		}
		p_list->push_back(twin);
	}
}

static TypedArray<Dictionary> described_twins(const Variant &p_kind) {
	TypedArray<Dictionary> twins;
	const TypedArray<StringName> settings = readable_settings(p_kind);
	for (int64_t i = 0; i < settings.size(); i++) {
		const PropertyInfo info = twin_of(settings[i]);
		Dictionary twin;
		twin["name"] = String(info.name);
		twin["type"] = (int64_t)info.type;
		twin["usage"] = (int64_t)info.usage;
		twins.push_back(twin);
	}
	return twins;
}

// ---- Settings that hold any type ----

static SCNameTable<SCNameTable<SCTakes>> &any_type_settings() {
	static auto &settings = *new SCNameTable<SCNameTable<SCTakes>>();
	return settings;
}

void add_any_type_setting(const StringName &p_class, const StringName &p_setting, SCTakes p_takes) {
	any_type_settings()[p_class][p_setting] = p_takes;
}

/// Null for a setting of one type.
static const SCTakes *any_type_setting(const Object *p_object, const StringName &p_setting) {
	for (StringName each = p_object->get_class(); !each.is_empty(); each = ClassDB::get_parent_class(each)) {
		const auto of_class = any_type_settings().find(each);
		if (of_class == any_type_settings().end()) {
			continue;
		}
		if (const auto found = of_class->second.find(p_setting); found != of_class->second.end()) {
			return &found->second;
		}
	}
	return nullptr;
}

SCTakes takes_from_variable(const Object *p_object, const StringName &p_setting) {
	const SCTakes *takes = any_type_setting(p_object, p_setting);
	return takes ? *takes : SCTakes::NOTHING_ELSE;
}

/// The name declared by a line such as "@export var goal: Variant", else an empty text.
static String declared_any_type(const String &p_line) {
	const String line = p_line.strip_edges();
	if (!line.begins_with("@export") || !line.contains(": Variant") || !line.contains("var ")) {
		return String();
	}
	return line.substr(line.find("var ") + 4).get_slice(":", 0).strip_edges();
}

/// By script.
static std::unordered_map<uint64_t, PackedStringArray> &settings_declared_any_type() {
	static auto *const settings = new std::unordered_map<uint64_t, PackedStringArray>;
	return *settings;
}

/// The engine lists an exported Variant by the type of its value, so the source has to say what it was declared as.
static bool script_holds_any_type(const Ref<Script> &p_script, const String &p_setting) {
	const auto [place, is_new] = settings_declared_any_type().try_emplace(p_script->get_instance_id());
	for (Ref<Script> each = p_script; is_new && each.is_valid(); each = each->get_base_script()) {
		for (const String &line : each->get_source_code().split("\n")) {
			if (const String name = declared_any_type(line); !name.is_empty()) {
				place->second.push_back(name);
			}
		}
	}
	return place->second.has(p_setting);
}

bool holds_any_type_on(const Object *p_object, const StringName &p_property) {
	if (!p_object || !Engine::get_singleton()->is_editor_hint()) {
		return false;
	}
	const Ref<Script> script = p_object->get_script();
	if (script.is_valid() && script_holds_any_type(script, p_property)) {
		return true;
	}
	return any_type_setting(p_object, p_property) != nullptr;
}

void forget_kinds() {
	const std::lock_guard lock(kinds_mutex);
	known_kinds().clear();
	known_naming_settings().clear();
	settings_declared_any_type().clear();
}

// ---- Settings that bring up others ----

static bool is_inspected(const Object *p_object) {
	static const bool in_editor = Engine::get_singleton()->is_editor_hint();
	return in_editor && p_object->has_connections(SC_NAME("property_list_changed"));
}

/// Of each inspected object that has a change under way: the hash of its list of properties from before.
static std::unordered_map<uint64_t, int64_t> &lists_before() {
	static auto &lists = *new std::unordered_map<uint64_t, int64_t>();
	return lists;
}

static void list_anew_when_changed(uint64_t p_object) {
	const auto before = lists_before().find(p_object);
	if (before == lists_before().end()) {
		return;
	}
	Object *object = ObjectDB::get_instance(p_object);
	if (object && object->get_property_list().hash() != before->second) {
		list_settings_anew(object);
	} else {
		lists_before().erase(before);
	}
}

void before_setting_changes(Object *p_object) {
	if (!is_inspected(p_object)) {
		return;
	}
	const uint64_t id = p_object->get_instance_id();
	if (!lists_before().contains(id)) {
		lists_before()[id] = p_object->get_property_list().hash();
		callable_mp_static(&list_anew_when_changed).call_deferred(id);
	}
}

static LineEdit *field_with_focus() {
	// Its dock may be closed.
	const EditorInspector *inspector = EditorInterface::get_singleton()->get_inspector();
	const Viewport *window = inspector ? inspector->get_viewport() : nullptr;
	return window ? Object::cast_to<LineEdit>(window->gui_get_focus_owner()) : nullptr;
}

static void put_caret_back(const String &p_text, int32_t p_column) {
	LineEdit *field = field_with_focus();
	if (field && field->get_text() == p_text) {
		field->set_caret_column(p_column);
	}
}
static void keep_caret_of(const LineEdit *p_field) {
	callable_mp_static(&put_caret_back).call_deferred(p_field->get_text(), p_field->get_caret_column());
}

/// A new list has another field for the one in which somebody types, with the caret before all that was typed. So there
/// is none without need, and the caret goes back to its place.
void list_settings_anew(Object *p_object) {
	if (is_inspected(p_object)) {
		lists_before().erase(p_object->get_instance_id());
		if (LineEdit *field = field_with_focus()) {
			const Callable keep_caret = callable_mp_static(&keep_caret_of).bind(field);
			if (!field->is_connected("tree_exiting", keep_caret)) {
				field->connect("tree_exiting", keep_caret, Object::CONNECT_ONE_SHOT);
			}
		}
	}
	p_object->notify_property_list_changed();
}

void list_made_in_inspector(List<PropertyInfo> *p_list) {
	if (Engine::get_singleton()->is_editor_hint()) {
		p_list->push_back(PropertyInfo(Variant::OBJECT, "made_in_inspector", PROPERTY_HINT_NONE, "",
				PROPERTY_USAGE_EDITOR_INSTANTIATE_OBJECT, "RefCounted"));
	}
}

// ---- Settings that begin with a resource ----

static const SCNameTable<StringName> &own_resources() {
	static const auto &settings = *new SCNameTable<StringName>{
			{"SCAssertAction", "condition"},
			{"SCEaseAlongCurveAction", "curve"},
			{"SCRandomColorAction", "gradient"},
			{"SCSampleGradientAction", "gradient"},
	};
	return settings;
}

static bool begins_with_resource(const StringName &p_class, const StringName &p_setting) {
	const auto found = own_resources().find(p_class);
	return found != own_resources().end() && found->second == p_setting;
}

bool SCMachineAction::_property_get_revert(const StringName &p_name, Variant &r_value) const {
	if (!begins_with_resource(_kind_class(), p_name)) {
		return false;
	}
	r_value = live_object(ClassDB::instantiate(_kind_class()))->get(p_name);
	return true;
}

/// The engine keeps the usual values of a class when it is first asked for one.
static bool is_asked_for_usual_values = false;

void keep_own_resources_unusual() {
	is_asked_for_usual_values = true;
	for (const auto &[class_name, setting] : own_resources()) {
		ClassDB::class_get_property_default_value(class_name, setting);
	}
	is_asked_for_usual_values = false;
}

bool SCMachineAction::_property_can_revert(const StringName &p_name) const {
	Variant usual;
	return _property_get_revert(p_name, usual) &&
			UtilityFunctions::var_to_str(usual) != UtilityFunctions::var_to_str(get(p_name));
}

// ---- An action's list of properties ----

/// Where a setting means something, for the few that only one kind of world has.
static const char *only_place_of(const SCMachineAction *p_action, const StringName &p_property) {
	static constexpr const char *only[][3] = {
			{"SCSetVelocityAction", "set_z", "3D"},
			{"SCTakeCoverAction", "eye_height", "3D"},
			{"SCSetGravityAction", "turn_picture", "2D"},
	};
	for (const auto &[class_name, setting, place] : only) {
		if (String(p_property) == setting && SCMachineAction::kind_name(p_action) == class_name) {
			return place;
		}
	}
	return nullptr;
}

/// The rules for every action. The first that applies is the only one.
static void apply_base_rules(const SCMachineAction *p_action, PropertyInfo &r_property) {
	const char *place = only_place_of(p_action, r_property.name);
	if (place && SCMachineAction::shown_on_2d_known() &&
			(String(place) == "2D") != SCMachineAction::shown_on_2d(p_action)) {
		hide_from_inspector(r_property);
	} else if (SCMachineAction::is_plumbing(r_property.name) || r_property.name == SC_NAME("from_variables")) {
		hide_from_inspector(r_property);
	} else if (r_property.name == SC_NAME("run_mode") && !p_action->uses_run_mode()) {
		r_property.usage = PROPERTY_USAGE_STORAGE;
	} else if (holds_any_type_on(p_action, r_property.name)) {
		show_any_type(r_property);
	} else if (r_property.hint == PROPERTY_HINT_LAYERS_3D_PHYSICS && SCMachineAction::shown_on_2d(p_action)) {
		r_property.hint = PROPERTY_HINT_LAYERS_2D_PHYSICS;
	}
}

void SCMachineAction::_validate_property(PropertyInfo &p_property) const {
	apply_base_rules(this, p_property);
	leave_out_given_name(this, p_property);
	offer_names(p_property);
	offer_names_of_node(this, p_property);
	if (!is_setting_shown(this, _kind_class(), p_property.name)) {
		hide_from_inspector(p_property);
	}
	if (begins_with_resource(_kind_class(), p_property.name)) {
		// Files leave out what is empty, and a loaded action would have its first resource again.
		p_property.usage |= PROPERTY_USAGE_STORE_IF_NULL;
		if (is_asked_for_usual_values) {
			p_property.usage = PROPERTY_USAGE_NONE;
		}
	}
}

void SCMachineAction::validate_setting(const Dictionary &property) const {
	validate_as_dictionary(property, [this](PropertyInfo &r_info) { _validate_property(r_info); });
}

void SCMachineAction::_get_property_list(List<PropertyInfo> *p_list) const {
	list_twins(this, _kind_class(), p_list);
	list_made_in_inspector(p_list);
	const Variant kind = kind_of(this);
	if (script_in(kind) && _starting_run_mode(kind) != ONCE) {
		p_list->push_back(PropertyInfo(Variant::INT, "run_mode_saved", PROPERTY_HINT_NONE, "", PROPERTY_USAGE_STORAGE));
	}
}

int SCMachineAction::_starting_run_mode(const Variant &kind) {
	if (is_null_or_freed(kind)) {
		return ONCE;
	}
	{
		const std::lock_guard lock(kinds_mutex);
		std::optional<int> &known = known_kind(kind).starting_run_mode;
		if (known) {
			return *known;
		}
		// The new one may ask for its properties as it is made, which leads here again.
		known = ONCE;
	}
	Variant made;
	if (GDScript *script = Object::cast_to<GDScript>(live_object(kind))) {
		made = script->new_();
	} else if (!live_object(kind) && ClassDB::can_instantiate(kind)) {
		made = ClassDB::instantiate(kind);
	}
	Object *instance = live_object(made);
	const int mode = instance ? (int)(int64_t)instance->get(SC_NAME("run_mode")) : (int)ONCE;
	if (instance && !Object::cast_to<RefCounted>(instance)) {
		memdelete(instance);
	}
	const std::lock_guard lock(kinds_mutex);
	known_kind(kind).starting_run_mode = mode;
	return mode;
}

// ---- What scripts and the editor's tools ask ----

bool SCMachineAction::is_plumbing(const StringName &property) {
	return property == SC_NAME("resource_local_to_scene") || property == SC_NAME("resource_path") ||
			property == SC_NAME("resource_name");
}

PackedStringArray SCMachineAction::the_machines_own() {
	static const auto &names = *new PackedStringArray({"run_mode", "run_mode_saved", "update_interval",
			"wait_for_previous", "disabled", "display_name", "from_variables", "invert", "wait_for_actions"});
	return names;
}

bool SCMachineAction::_is_a_base(const Ref<Script> &p_script) {
	ERR_FAIL_COND_V(p_script.is_null(), false);
	return is_base_name(p_script->get_global_name());
}

// What is known about a kind is kept, so whoever asks gets a copy to do with as they like.

TypedArray<StringName> SCMachineAction::can_be_read_from_a_variable(const Ref<Script> &script) {
	return readable_settings(script).duplicate();
}
TypedArray<StringName> SCMachineAction::can_be_read_from_a_variable_of(const Object *object) {
	return readable_settings(kind_of(object)).duplicate();
}
StringName SCMachineAction::setting_behind(const Ref<Script> &script, const StringName &property) {
	return setting_behind_kind(script, property);
}
StringName SCMachineAction::setting_behind_of(const Object *object, const StringName &property) {
	return setting_behind_kind(kind_of(object), property);
}
TypedArray<Dictionary> SCMachineAction::twin_settings(const Ref<Script> &script) { return described_twins(script); }
TypedArray<Dictionary> SCMachineAction::twin_settings_of(const Object *object) {
	return described_twins(kind_of(object));
}

bool SCMachineAction::holds_any_type(const Ref<Script> &script, const String &setting) {
	return script.is_valid() && Engine::get_singleton()->is_editor_hint() && script_holds_any_type(script, setting);
}

void SCMachineAction::show_as_any_type(Dictionary property) {
	property["type"] = (int64_t)Variant::NIL;
	property["usage"] = (int64_t)property.get("usage", 0) | PROPERTY_USAGE_NIL_IS_VARIANT;
}

void SCMachineAction::hide_from_panels(Dictionary property) {
	property["usage"] = (int64_t)property.get("usage", 0) & ~(int64_t)PROPERTY_USAGE_EDITOR;
}

TypedArray<StringName> SCMachineAction::shown_settings(const Object *p_object, const Array &settings) {
	TypedArray<StringName> shown;
	ERR_FAIL_NULL_V(p_object, shown);
	SCNameTable<bool> in_editor;
	for (int64_t i = 0; i < settings.size(); i++) {
		const StringName setting = settings[i];
		const Variant value = p_object->get(setting);
		if (is_null_or_freed(value) || value.stringify().is_empty()) {
			continue;
		}
		// The list is long to make, and most objects hold none of the settings.
		if (in_editor.empty()) {
			const TypedArray<Dictionary> properties = p_object->get_property_list();
			for (int64_t j = 0; j < properties.size(); j++) {
				const Dictionary property = properties[j];
				in_editor.try_emplace(property["name"], (int64_t)property["usage"] & PROPERTY_USAGE_EDITOR);
			}
		}
		if (in_editor[setting]) {
			shown.push_back(setting);
		}
	}
	return shown;
}
