# The mixer's buses by their names.
extends RefCounted


# The bus's number, below 0 when there is none. A running game always has Music, Effects and Voice: a missing one is made.
static func index_of(bus: StringName) -> int:
	return SCMachineBase.native_helper(&"ensure_bus", [bus])
