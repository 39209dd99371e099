// See the header.
#include "kinds/ui/paused_box.h"

#include "common/ids.h"
#include "kinds/action_shapes.h"
#include "kinds/scene/stopping.h"

void warn_of_paused_box(SCMachineBase *machine, const Object *action, int index, const Node *box) {
	const auto look = [index, box_id = id_of(box)](SCMachineBase *asking, const Object *heard) {
		const Node *shown = node_of(box_id);
		const SCMachineAction *kind = Object::cast_to<SCMachineAction>(heard);
		if (kind && shown && shown->is_inside_tree() && is_paused_by_game(shown->get_tree()) && !shown->can_process() &&
				asking->can_process()) {
			kind->complain(asking, index,
					"the game is paused, and %s with it, so nobody can answer and it stays paused. Pick %s, or the "
					"menu that it is in, under Keep Running Path in Pause Game.",
					name_of(shown), name_of(shown));
		}
	};
	when_heard(machine, action, "answers: look whether they are paused", look).call_deferred();
}
