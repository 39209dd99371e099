// What Drop Loot does while a machine runs.
#include "kinds/helper_of.h"
#include "kinds/shapes.h"

namespace {

/// For the add-on's scripts, which lay loot while scenes are still being built.
Variant add_when_free(Node *parent, Node *child) {
	add_child_when_free(parent, child);
	return Variant();
}

} // namespace

SC_NATIVES(drop_loot) { register_native_helper("add_child_when_free", &helper_of<&add_when_free>); }
