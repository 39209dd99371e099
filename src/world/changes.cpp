// What changes a thing just now; see the header.
#include "world/changes.h"

#include "common/names.h"
#include "common/nodes.h"

// A copy of a node has the node's metadata and with it the tween, which says here whom it changes.
static const StringName &changes() { return SC_NAME("tallowmere_changes"); }

/// The change that the object keeps under this key, if it still goes on.
static Ref<Tween> running_change(const Object *object, const StringName &key) {
	const Ref<Tween> tween =
			object->has_meta(key) ? Object::cast_to<Tween>(live_object(object->get_meta(key))) : nullptr;
	// A tween that somebody put there by hand names nobody.
	const Variant id = object->get_instance_id();
	return tween.is_valid() && tween->get_meta(changes(), id) == id && tween->is_valid() ? tween : Ref<Tween>();
}

bool is_changing(const Object *object, const StringName &key) { return running_change(object, key).is_valid(); }

Ref<Tween> stop_change(Object *object, const StringName &key, const Ref<Tween> &in_place) {
	const Ref<Tween> earlier = running_change(object, key);
	object->remove_meta(key);
	if (in_place.is_valid()) {
		in_place->set_meta(changes(), object->get_instance_id());
		object->set_meta(key, in_place);
	}
	if (earlier.is_valid()) {
		earlier->kill();
	}
	return earlier;
}

void end_stopped_change(const Ref<Tween> &stopped) {
	if (stopped.is_valid()) {
		stopped->emit_signal(SC_NAME("finished"));
	}
}
