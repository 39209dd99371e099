// The registry of compiled implementations; see the header.
//
// Every question ends at a row of the table in kinds.inc: by the kind's id, by its class, or by the path of the add-on's
// script for it. A script is looked up by its path once and remembered by its instance id, which the engine never uses
// again; "nothing found" is remembered as well.
#include "sc_native_actions.h"

#include "common/addon_script.h"
#include "common/name_map.h"
#include "common/unloading.h"
#include "sc_machine_base.h"

#include <typeinfo>
#include <unordered_map>
#include <vector>

// ---- The table of kinds ----

struct KindRow {
	const char *class_name;
	const char *script;
	/// Null for conditions: their checks are found by class and script only.
	const char *id;
};

static constexpr KindRow kind_rows[] = {
#define SC_ACTION_KIND(m_class, m_folder, m_stem, m_id)                                                                \
	{#m_class, "res://addons/tallowmere/actions/" #m_folder "/action_" #m_stem ".gd", #m_id},
#define SC_CONDITION_KIND(m_class, m_stem)                                                                             \
	{#m_class, "res://addons/tallowmere/conditions/condition_" #m_stem ".gd", nullptr},
#include "kinds/kinds.inc"
#undef SC_ACTION_KIND
#undef SC_CONDITION_KIND
};

static const SCKindClass *first_kind_class = nullptr;

SCKindClass::SCKindClass(const char *p_name, void (*p_register_class)()) :
		name(p_name), register_class(p_register_class), next(first_kind_class) {
	first_kind_class = this;
}

void register_kind_classes() {
	std::unordered_map<std::string_view, const SCKindClass *> written;
	for (const SCKindClass *each = first_kind_class; each; each = each->next) {
		if (each->name) {
			written[each->name] = each;
		} else {
			each->register_class();
		}
	}
	for (const KindRow &row : kind_rows) {
		if (const auto found = written.find(row.class_name); found != written.end()) {
			found->second->register_class();
		}
	}
}

// ---- The registry ----

namespace {

/// What is compiled for one row of the table: an action's implementation or a condition's check.
struct Kind {
	std::unique_ptr<SCNativeAction> action;
	SCNativeCheck check = nullptr;
};

struct Registry {
	Kind kinds[std::size(kind_rows)];
	SCNameTable<Kind *> by_id;
	SCNameTable<Kind *> by_class;
	SCNameTable<Kind *> by_script;
	SCNameTable<SCNativeHelper> helpers;
	/// The same as by_class, for objects in hand: the engine would have to write out the name of their class first.
	std::unordered_map<const std::type_info *, const Kind *> by_type;

	std::unordered_map<uint64_t, SCNativeAction *> action_of_script;
	std::unordered_map<uint64_t, SCNativeCheck> check_of_script;
	std::unordered_map<uint64_t, SCNativeCheck> inherited_check_of_script;

	Registry() {
		for (size_t i = 0; i < std::size(kind_rows); i++) {
			by_class[kind_rows[i].class_name] = &kinds[i];
			by_script[kind_rows[i].script] = &kinds[i];
			if (kind_rows[i].id) {
				by_id[kind_rows[i].id] = &kinds[i];
			}
		}
	}
};

} // namespace

static const SCNativeSource *first_source = nullptr;

SCNativeSource::SCNativeSource(void (*p_add)()) : add(p_add), next(first_source) { first_source = this; }

static std::unique_ptr<Registry> built;

static Registry &registry() {
	if (!built) {
		built = std::make_unique<Registry>();
		for (const SCNativeSource *each = first_source; each; each = each->next) {
			each->add();
		}
	}
	return *built;
}

SC_AT_UNLOADING(native_registry) { built.reset(); }

template <typename Table, typename Key>
static auto found_in(const Table &p_table, const Key &p_key) -> typename Table::mapped_type {
	const auto found = p_table.find(p_key);
	return found == p_table.end() ? nullptr : found->second;
}

void register_native_action(const char *p_kind_id, std::unique_ptr<SCNativeAction> p_implementation) {
	Kind *kind = found_in(built->by_id, StringName(p_kind_id));
	ERR_FAIL_NULL_MSG(kind, vformat("There is no kind of action with the id %s in kinds.inc.", p_kind_id));
	kind->action = std::move(p_implementation);
}

void register_native_condition(const char *p_class, SCNativeCheck p_check) {
	Kind *kind = found_in(built->by_class, StringName(p_class));
	ERR_FAIL_NULL_MSG(kind, vformat("There is no kind of condition called %s in kinds.inc.", p_class));
	kind->check = p_check;
}

void register_native_helper(const char *p_name, SCNativeHelper p_helper) { built->helpers[p_name] = p_helper; }

// ---- Questions ----

SCNativeAction *find_native_action(const StringName &p_kind_id) {
	const Kind *kind = found_in(registry().by_id, p_kind_id);
	return kind ? kind->action.get() : nullptr;
}

SCNativeAction *native_action_of_class(const StringName &p_class) {
	const Kind *kind = found_in(registry().by_class, p_class);
	return kind ? kind->action.get() : nullptr;
}

/// The row of the object's class, or null.
static const Kind *kind_of(const Object *p_object) {
	Registry &all = registry();
	const auto [place, is_new] = all.by_type.try_emplace(&typeid(*p_object), nullptr);
	if (is_new) {
		place->second = found_in(all.by_class, StringName(p_object->get_class()));
	}
	return place->second;
}

static Script *script_of(const Object *p_object) {
	return Object::cast_to<Script>(p_object->get_script().get_validated_object());
}

SCNativeAction *native_action_for(Object *p_action) {
	Script *script = script_of(p_action);
	if (!script) {
		const Kind *kind = kind_of(p_action);
		return kind ? kind->action.get() : nullptr;
	}
	Registry &all = registry();
	const auto [place, is_new] = all.action_of_script.try_emplace(script->get_instance_id(), nullptr);
	if (is_new) {
		const Kind *kind = found_in(all.by_script, StringName(script->get_path()));
		place->second = kind ? kind->action.get() : nullptr;
	}
	return place->second;
}

static SCNativeCheck native_check_for_script(Script *p_script) {
	Registry &all = registry();
	const auto [place, is_new] = all.check_of_script.try_emplace(p_script->get_instance_id(), nullptr);
	if (is_new) {
		const Kind *kind = found_in(all.by_script, StringName(p_script->get_path()));
		place->second = kind ? kind->check : nullptr;
	}
	return place->second;
}

/// The check of the class or of the nearest class above it.
static SCNativeCheck native_check_for_class(StringName p_class) {
	for (; !p_class.is_empty(); p_class = ClassDB::get_parent_class(p_class)) {
		const Kind *kind = found_in(registry().by_class, p_class);
		if (kind && kind->check) {
			return kind->check;
		}
	}
	return nullptr;
}

SCNativeCheck native_check_for(Object *p_condition) {
	if (Script *script = script_of(p_condition)) {
		return native_check_for_script(script);
	}
	const Kind *kind = kind_of(p_condition);
	return kind ? kind->check : nullptr;
}

SCNativeCheck inherited_native_check_for(Object *p_condition) {
	Script *own = script_of(p_condition);
	if (!own) {
		return native_check_for_class(p_condition->get_class());
	}
	Registry &all = registry();
	if (const auto known = all.inherited_check_of_script.find(own->get_instance_id());
			known != all.inherited_check_of_script.end()) {
		return known->second;
	}
	SCNativeCheck check = nullptr;
	for (Ref<Script> script(own); script.is_valid() && !check; script = script->get_base_script()) {
		check = native_check_for_script(script.ptr());
	}
	if (!check) {
		check = native_check_for_class(own->get_instance_base_type());
	}
	all.inherited_check_of_script[own->get_instance_id()] = check;
	return check;
}

Variant sc_native_helper(const StringName &p_name, const Array &p_arguments) {
	const SCNativeHelper found = found_in(registry().helpers, p_name);
	ERR_FAIL_NULL_V_MSG(found, Variant(), vformat("TallowMere has no compiled helper called %s.", p_name));
	return found(p_arguments);
}
