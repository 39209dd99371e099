// A character's senses; see the header.
#include "world/senses.h"

#include "common/addon_script.h"
#include "common/names.h"

static SCAddonScript senses("senses.gd");

bool is_senses(const Node *p_node) { return senses.is_script_of(p_node); }

Node *senses_of(const Node *p_body) {
	const int count = p_body && senses.get() ? p_body->get_child_count() : 0;
	for (int i = 0; i < count; i++) {
		if (Node *child = p_body->get_child(i); is_senses(child)) {
			return child;
		}
	}
	return nullptr;
}

Variant last_known_place(const Node *p_senses) {
	const Variant known = p_senses->get(SC_NAME("last_known_position"));
	return known.get_type() == Variant::NIL ? p_senses->get(SC_NAME("last_lost_position")) : known;
}

Variant eyes_of(Node *p_body, double p_height) { return senses.call(SC_NAME("eyes_of"), p_body, p_height); }

bool is_line_clear(Node *p_viewer, const Variant &p_from, const Variant &p_to, Node *p_other, int64_t p_mask,
		const Array &p_ignored) {
	return senses.call(SC_NAME("line_is_clear"), p_viewer, p_from, p_to, p_other, p_mask, p_ignored);
}
