// See the header.
#include "kinds/ui/dialogue_scripts.h"

SCAddonScript &conversation_script() {
	static SCAddonScript script("conversation.gd");
	return script;
}
SCAddonScript &dialogue_box_script() {
	static SCAddonScript script("dialogue_box.gd");
	return script;
}
