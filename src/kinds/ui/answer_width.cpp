// The room that an answer asks for; see the header.
#include "kinds/ui/answer_width.h"

#include "common/callable.h"

#include <godot_cpp/classes/container.hpp>

#include <algorithm>

/// How wide the designer made a control. One that is to be as wide as what is in it has no width of its own.
static double given_width(const Control *p_control) {
	const double anchored = p_control->get_anchor(SIDE_RIGHT) - p_control->get_anchor(SIDE_LEFT);
	return anchored * p_control->get_parent_area_size().x + p_control->get_offset(SIDE_RIGHT) -
			p_control->get_offset(SIDE_LEFT);
}

/// A quarter of the screen, but never so much that it would widen the designer's panel.
static double widest(const Button *p_answer) {
	const double quarter = p_answer->get_viewport_rect().size.x / 4;
	const Control *outermost = p_answer;
	while (const Container *around = Object::cast_to<Container>(outermost->get_parent())) {
		outermost = around;
	}
	const double given = outermost == p_answer ? 0 : given_width(outermost);
	return given > 0 ? std::min(quarter, given / 2) : quarter;
}

static void ask_for_room(Button *p_answer) {
	p_answer->set_autowrap_mode(TextServer::AUTOWRAP_OFF);
	const double all_words = p_answer->get_minimum_size().x;
	p_answer->set_custom_minimum_size(Vector2((float)std::min(all_words, widest(p_answer)), 0));
	p_answer->set_autowrap_mode(TextServer::AUTOWRAP_WORD_SMART);
}

void wrap_answer(Button *p_answer) {
	if (!p_answer || !p_answer->is_inside_tree()) {
		return;
	}
	ask_for_room(p_answer);
	// In another language the words need other room.
	p_answer->connect("minimum_size_changed", when_called(p_answer, "Show Choices: the words changed", ask_for_room));
}
