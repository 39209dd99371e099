// The clean-up of the module; see the header.
#include "common/unloading.h"

static const SCUnloading *first_to_unload = nullptr;

SCUnloading::SCUnloading(void (*p_let_go)()) : let_go(p_let_go), next(first_to_unload) { first_to_unload = this; }

void SCUnloading::let_go_of_all() {
	for (const SCUnloading *each = first_to_unload; each; each = each->next) {
		each->let_go();
	}
}
