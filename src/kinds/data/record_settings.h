// The settings that say which Data record is meant, and which of its fields.
#pragma once

#include "kinds/data/records.h"

inline SCHint record_places() { return choices_of("SCDataReach.From", "A Data File:0,A Variable:1,Data On A Node:2"); }

/// Those that follow the setting "from".
template <typename K>
void record_settings(const char *p_data_variable, const char *p_node_path, const char *p_field) {
	setting<&K::data>(resource("SCData"), "The Data record, for A Data File.")
			.template shown_for<&K::from>({SCDataFrom::A_DATA_FILE});
	setting<&K::data_variable>(p_data_variable).template shown_for<&K::from>({SCDataFrom::A_VARIABLE});
	setting<&K::node_path>(p_node_path).template shown_for<&K::from>({SCDataFrom::DATA_ON_A_NODE});
	setting<&K::field>(p_field);
}
