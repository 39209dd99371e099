// The condition about a field of a Data record; see the header.
#include "kinds/conditions/records.h"

#include "common/addon_script.h"
#include "common/names.h"
#include "kinds/data/record_settings.h"

static SCAddonScript reach_script("tallowmere_data.gd");

void SCDataCondition::_bind_methods() {
	using K = SCDataCondition;
	about<K>("Ask about a field of a Data record, for example is this enemy's Health below 1, is the weapon's Rarity "
			 "Legendary, or is the level's Unlocked on.");
	setting<&K::set_from, &K::get_from>("from", record_places(), "Where the record is.");
	record_settings<K>("The variable holding the record, for A Variable.",
			"The node whose Data node it asks about, for Data On A Node. Leave empty for Self, the node this Machine "
			"works on.",
			"The field to ask about, by name.");
	setting<&K::test>(SCComparison::tests(), "How to compare it.");
	setting<&K::value>(anything(Variant::FLOAT), "What to compare it with. Ignored by Is True and Is False.")
			.shown_if([](const K &k) { return k.test != IS_TRUE && k.test != IS_FALSE; });
	ClassDB::bind_method(D_METHOD("_warn_data", "m", "which", "about"), &K::_warn_data);
}

/// The inspector asks for another place then.
void SCDataCondition::set_from(int64_t p_from) {
	from = (SCDataFrom)p_from;
	list_settings_anew(this);
}

String SCDataCondition::_summary() const {
	static constexpr const char *symbols[] = {"==", "!=", ">", ">=", "<", "<="};
	if (test == IS_TRUE || test == IS_FALSE) {
		return vformat(test == IS_TRUE ? "%s is on" : "%s is off", field);
	}
	return vformat("%s %s %s", field.is_empty() ? String("?") : String(field),
			test >= EQUALS && test <= LESS_OR_EQUAL ? symbols[test] : "", said(value));
}

void SCDataCondition::_warn_data(SCMachineBase *m, int which, const Variant &about) {
	const String named = which == NOT_A_RECORD ? data_variable : field;
	say_warning(
			vformat("Data check on %s%s", name_of(m), reach_script.call(SC_NAME("words_for"), which, about, named)));
}
