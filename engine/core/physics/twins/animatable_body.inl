// A platform with Sync To Physics goes where it is put with the next physics step, and tells its old place until then.
//
// The flat and the solid twin are the same but for their types. Each twin's source names them (Self) and takes this in.

namespace godot {

void Self::_notification(int p_what) {
	if (p_what == NOTIFICATION_ENTER_TREE) {
		solid->node_came();
	} else if (p_what == NOTIFICATION_LOCAL_TRANSFORM_CHANGED && sync_to_physics) {
		solid->go_with_next_step();
	}
}

void Self::_bind_methods() { BIND_PROPERTY(sync_to_physics, set_sync_to_physics, is_sync_to_physics_enabled); }

} // namespace godot
