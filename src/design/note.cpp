// See the header.
#include "design/note.h"

#include "design/settings.h"

using namespace godot;

SCMachineNote::SCMachineNote() : holds(TypedArray<StringName>()) {}

void SCMachineNote::_bind_methods() {
	using K = SCMachineNote;
	core_setting<&K::title>("title");
	core_setting<&K::text>("text", multiline());
	core_setting<&K::color>("color");
	core_setting<&K::graph_position>("graph_position");
	core_setting<&K::graph_size>("graph_size");
	core_setting<&K::fits_its_states>("fits_its_states");
	core_setting<&K::holds>("holds", list_of(Variant::STRING_NAME));
	core_setting<&K::level>("level");
}
