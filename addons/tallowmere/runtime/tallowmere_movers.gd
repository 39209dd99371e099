# Moves nodes on and on for machines whose action has nothing left to decide.
#
# Every mover runs in the physics frames of its machine: it rests while the machine is paused, switched off or outside of
# the tree, and a paused machine that is stepped takes its movers along. The module moves them all in one go.
extends RefCounted


# The number of the new mover.
static func add(machine: Node, node: Node, speed: float, forward: bool, direction: Variant) -> int:
	return SCMachineBase.native_helper(&"add_mover", [machine, node, speed, forward, direction])


static func remove(number: int) -> void:
	SCMachineBase.native_helper(&"remove_mover", [number])


static func step_machine(machine: Node, step: float) -> void:
	SCMachineBase.native_helper(&"step_movers", [machine, step])
