// See the header.
#include "design/node_events.h"

#include "common/addon_script.h"
#include "common/name_map.h"

#include <algorithm>

static SCAddonScript hurt_box_script("hurt_box.gd");

using Senders = SCNodeEvent::Senders;

static constexpr Senders NOTICE_BODIES = {
		"an Area2D, an Area3D or a rigid body", {"Area2D", "Area3D", "RigidBody2D", "RigidBody3D"}};
static constexpr Senders AREAS = {"an Area2D or an Area3D", {"Area2D", "Area3D"}};
static constexpr Senders UNDER_MOUSE = {
		"a Control, or a body or area with a collision shape", {"Control", "CollisionObject2D", "CollisionObject3D"}};
static constexpr Senders PRESSED = {"a button, another Control, or a body or area with a collision shape",
		{"Control", "CollisionObject2D", "CollisionObject3D", "TouchScreenButton"}};
static constexpr Senders CONTROLS = {"a Control", {"Control"}};
static constexpr Senders LINES = {"a LineEdit", {"LineEdit"}};
static constexpr Senders SEEN = {"a node that can be seen", {"CanvasItem", "Node3D"}};
static constexpr Senders ALL = {"any node", {"Node"}};
static constexpr Senders WINDOW = {"the game's window", ALL.classes};

static constexpr SCNodeEvent node_events[] = {
		{"body_entered", SCNodeEvent::TOUCH, NOTICE_BODIES},
		{"body_exited", SCNodeEvent::TOUCH, NOTICE_BODIES},
		{"area_entered", SCNodeEvent::TOUCH, AREAS},
		{"area_exited", SCNodeEvent::TOUCH, AREAS},
		{"text_submitted", SCNodeEvent::WITH_DATA, LINES},
		{"pressed", SCNodeEvent::MOUSE_BUTTON, PRESSED},
		{"button_down", SCNodeEvent::MOUSE_BUTTON, UNDER_MOUSE},
		{"button_up", SCNodeEvent::MOUSE_BUTTON, UNDER_MOUSE},
		{"right_pressed", SCNodeEvent::MOUSE_BUTTON, UNDER_MOUSE},
		{"middle_pressed", SCNodeEvent::MOUSE_BUTTON, UNDER_MOUSE},
		{"mouse_entered", SCNodeEvent::MOUSE_OVER, UNDER_MOUSE},
		{"mouse_exited", SCNodeEvent::MOUSE_OVER, UNDER_MOUSE},
		{"focus_entered", SCNodeEvent::PLAIN, CONTROLS},
		{"focus_exited", SCNodeEvent::PLAIN, CONTROLS},
		{"shown", SCNodeEvent::VISIBILITY, SEEN, "visibility_changed"},
		{"hidden", SCNodeEvent::VISIBILITY, SEEN, "visibility_changed"},
		{"child_order_changed", SCNodeEvent::PLAIN, ALL},
		{"application_focus_in", SCNodeEvent::OF_WINDOW, WINDOW, "focus_entered"},
		{"application_focus_out", SCNodeEvent::OF_WINDOW, WINDOW, "focus_exited"},
		{"close_requested", SCNodeEvent::OF_WINDOW, WINDOW},
};

bool SCNodeEvent::is_sent_by(const Node *p_node) const {
	return p_node && std::any_of(begin(senders.classes), end(senders.classes), [p_node](const char *p_class) {
		return p_class && p_node->is_class(p_class);
	});
}

const SCNodeEvent *find_node_event(const StringName &p_name) {
	static const auto &by_name = *[] {
		auto *made = new SCNameTable<const SCNodeEvent *>;
		for (const SCNodeEvent &event : node_events) {
			(*made)[event.name] = &event;
		}
		return made;
	}();
	const auto found = by_name.find(p_name);
	return found == by_name.end() ? nullptr : found->second;
}

PackedStringArray events_of_node(const Node *p_node) {
	PackedStringArray events;
	for (int32_t i = 0; p_node && i < p_node->get_child_count(); i++) {
		if (hurt_box_script.is_script_of(p_node->get_child(i))) {
			events.append_array({"HURT", "DIED"});
			break;
		}
	}
	for (const SCNodeEvent &event : node_events) {
		if (event.is_sent_by(p_node)) {
			events.push_back(event.name);
		}
	}
	return events;
}
