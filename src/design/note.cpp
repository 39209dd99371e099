// See the header.
#include "design/note.h"

#include "design/settings.h"

SCMachineNote::SCMachineNote() : holds(TypedArray<StringName>()) {}

void SCMachineNote::_bind_methods() {
	using K = SCMachineNote;
	core_setting<&K::title>();
	core_setting<&K::text>(multiline());
	core_setting<&K::color>();
	core_setting<&K::graph_position>();
	core_setting<&K::graph_size>();
	core_setting<&K::fits_its_states>();
	core_setting<&K::holds>(list_of(Variant::STRING_NAME));
	core_setting<&K::level>();
}
