// A character's senses; see the header.
#include "kinds/senses.h"

#include "common/addon_script.h"

using namespace godot;

static SCAddonScript senses("senses.gd");

Node *senses_of(const Node *p_body) {
	const int count = p_body && senses.get() ? p_body->get_child_count() : 0;
	for (int i = 0; i < count; i++) {
		if (Node *child = p_body->get_child(i); senses.is_script_of(child)) {
			return child;
		}
	}
	return nullptr;
}
