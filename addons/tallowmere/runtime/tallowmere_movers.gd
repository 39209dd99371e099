# Moves nodes on and on for machines whose action has nothing left to decide.
#
# Every mover runs in the physics frames of its machine: it rests while the machine is paused, switched off or outside of
# the tree, and a paused machine that is stepped takes its movers along.
extends RefCounted


class Mover:
	var machine: Node
	var node: Node
	var speed: float
	var forward: bool
	var direction: Variant

	func is_gone() -> bool:
		return not is_instance_valid(machine) or not is_instance_valid(node)

	func is_resting() -> bool:
		return not machine.is_inside_tree() or not machine.can_process() or machine._paused

	func velocity() -> Variant:
		if node is Node3D:
			return (-node.global_basis.z if forward else direction).normalized() * speed
		if not forward or node is Control:
			return direction.normalized() * speed
		return Vector2.from_angle(SCMachineBase.native_helper(&"facing_angle_2d", [node])) * speed

	func move(step: float) -> void:
		if not node.is_inside_tree():
			return
		if node is RigidBody2D or node is RigidBody3D:
			node.linear_velocity = velocity()
		elif node is CharacterBody2D or node is CharacterBody3D:
			node.velocity = velocity()
			machine.move_character(node, false, 0.0, step)
		elif node is AnimatableBody2D or node is AnimatableBody3D:
			# It may not stand yet where it was put last.
			SCMachineBase.native_helper(&"shift_node", [node, velocity() * step])
		elif node is Node2D or node is Node3D:
			node.global_position += velocity() * step
		elif node is Control:
			node.position += velocity() * step


# Mover by number.
static var _movers := {}
static var _last_number := 0


static func add(machine: Node, node: Node, speed: float, forward: bool, direction: Variant) -> int:
	var mover := Mover.new()
	mover.machine = machine
	mover.node = node
	mover.speed = speed
	mover.forward = forward
	mover.direction = (
			SCMachineAction.as_vector3(direction) if node is Node3D else SCMachineAction.as_vector2(direction))
	_last_number += 1
	_movers[_last_number] = mover
	var tree: SceneTree = Engine.get_main_loop()
	if not tree.physics_frame.is_connected(_move_all):
		tree.physics_frame.connect(_move_all)
	return _last_number


static func remove(number: int) -> void:
	_movers.erase(number)


static func step_machine(machine: Node, step: float) -> void:
	for mover: Mover in _movers.values():
		if not mover.is_gone() and mover.machine == machine:
			mover.move(step)


static func _move_all() -> void:
	var step := 1.0 / Engine.physics_ticks_per_second * Engine.time_scale
	for number: int in _movers.keys():
		var mover: Mover = _movers[number]
		if mover.is_gone():
			_movers.erase(number)
		elif not mover.is_resting():
			mover.move(step)
