// Counted objects: the last handle takes the object with it.
#include <godot_cpp/classes/ref_counted.hpp>

#include "core/engine_class.hpp"

ENGINE_CLASS(RefCounted)

namespace godot {

bool RefCounted::init_ref() {
	// The first handle takes over the count that the object is born with.
	if (unclaimed.exchange(false)) {
		return true;
	}
	return reference();
}

bool RefCounted::reference() {
	int count = references.load();
	while (count > 0) {
		if (references.compare_exchange_weak(count, count + 1)) {
			return true;
		}
	}
	return false;
}

bool RefCounted::unreference() { return references.fetch_sub(1) == 1; }

void RefCounted::_bind_methods() {
	ClassDB::bind_method(D_METHOD("init_ref"), &RefCounted::init_ref);
	ClassDB::bind_method(D_METHOD("reference"), &RefCounted::reference);
	ClassDB::bind_method(D_METHOD("unreference"), &RefCounted::unreference);
	ClassDB::bind_method(D_METHOD("get_reference_count"), &RefCounted::get_reference_count);
}

} // namespace godot
