// What stays of the kicks that a view gets. Whoever aims a camera anew on every frame overwrites its own turn, and goes by this.
#pragma once

#include "common/by_object.h"

/// Up and aside, in degrees, since somebody has last taken them.
inline SCByObject<Vector2> &lasting_kicks() {
	static auto *const all = new SCByObject<Vector2>;
	return *all;
}
inline Vector2 take_lasting_kicks(const Object *view) {
	const Vector2 *kicks = lasting_kicks().find(view->get_instance_id());
	const Vector2 taken = kicks ? *kicks : Vector2();
	lasting_kicks().forget(view->get_instance_id());
	return taken;
}
