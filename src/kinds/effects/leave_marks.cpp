// The Leave Marks kind; see the header.
#include "kinds/effects/leave_marks.h"

void SCLeaveMarksAction::_bind_methods() {
	using K = SCLeaveMarksAction;
	about<K>(
			"Leave marks on the ground where something goes, for as long as its state is on. Leave tyre marks behind a "
			"sliding car, tracks in snow, or a trail of scorch behind a rocket sled. Put it in the state that means "
			"\"sliding\" and the marks start and stop with it. The marks laid stay on the ground after the state is "
			"left, and the oldest make way for new ones once there are Marks Kept of them. Point it at the part that "
			"touches the ground, such as a back wheel, and it lays each mark on whatever is under that part, following "
			"the ground over hills. 3D only.");
	setting<&K::node_path>(
			"Where the marks come from, such as the wheel, the foot or the runner. Leave empty for Self, the node this "
			"Machine works on.");
	setting<&K::width>(SC::distance(), "How wide each mark is, in metres. A car tyre is about 0.25.");
	setting<&K::colour>("The colour of the marks, and how see-through, such as dark and half clear for rubber on "
						"tarmac or a pale grey for grooves in snow. Use Colour Variable to read it from a variable, so "
						"each stage can have its own.");
	setting<&K::marks_kept>(range("1,2000,1,or_greater,hide_slider"),
			"How many marks stay on the ground together, for each part leaving them. Once there are this many, the "
			"oldest go to make room.");
	setting<&K::spacing>(SC::distance(),
			"How far the part moves between one mark and the next, in metres. Shorter follows a tight slide more "
			"closely and uses up Marks Kept sooner.");
	setting<&K::ground_layers>(layers_3d(),
			"Which layers count as ground to lay marks on. World is the ground and anything you add yourself. Tick the "
			"road's own layer too if it has one.");
	ClassDB::bind_method(D_METHOD("_warn_marks", "m", "index", "which", "part"), &K::_warn_marks);
}

String SCLeaveMarksAction::_summary() const { return vformat("Leave marks under %s", name_in_line(node_path)); }

void SCLeaveMarksAction::_warn_marks(SCMachineBase *m, int index, int which, Node *part) {
	if (which == NO_PART) {
		const int names = node_path.get_name_count();
		complain(m, index,
				"there is no %s to leave marks from, so none are laid. Pick the part that touches the ground under "
				"Node.",
				names > 0 ? String(node_path.get_name(names - 1)) : String("node"));
		return;
	}
	complain(m, index, "%s is not a 3D node, so there is no ground under it to mark. Leave Marks works in 3D.",
			name_of(part));
}
