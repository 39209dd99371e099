// The warnings; see the header.
#include "common/warnings.h"

#include "common/addon_script.h"
#include "common/names.h"

static SCAddonScript warnings("tallowmere_warnings.gd");

Script *warnings_script() { return warnings.get(); }

void warn_once(Object *p_machine, int p_index, const String &p_message) {
	warnings.call(SC_NAME("once"), p_machine, p_index, p_message);
}

void warn_once_for(Object *p_about, const String &p_key, const String &p_message) {
	warnings.call(SC_NAME("once_for"), p_about, p_key, p_message);
}

void say_warning(const String &p_message) { warnings.call(SC_NAME("say"), p_message); }
