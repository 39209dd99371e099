## What hurts by touching: put it below a character that strikes, or below whatever hurts by itself, as spikes do. While it
## is on, it hurts every Hurt Box that it reaches, also through a thin wall, and when its character is beaten. Where an enemy
## dies with an animation, let the state that DIED leads to begin with Enable Node, which switches it off.
class_name SCHitBox
extends Node

const HurtBox := preload("hurt_box.gd")
const Senses := preload("senses.gd")
const SCENE_RETURN := "res://addons/tallowmere/runtime/tallowmere_scene_return.gd"

enum Shape { BOX, BALL }
enum HitAgain { WHENEVER_IT_CAN, ONCE_A_SWING }

# From its middle to its edge, in metres: a little further than a body of 1 m, since bodies that press against each other
# don't overlap.
const SIZE := 0.6
const EVERY_LAYER := 0xFFFFFFFF

## A box, or a ball.
@export var shape := Shape.BOX:
	set(value):
		shape = value
		_form = null
## From its middle to its edge: metres in 3D, pixels in 2D. There, what is less than a pixel means metres, too: the usual 0.6
## is 19 pixels.
@export var size := SIZE:
	set(value):
		size = value
		_form = null
## Where its middle is, as the character sees it: in 2D, X above 0 is ahead, also where Flip Sprite or the character's own
## script turns the picture to the left. With two, one for each side, each stays on its own. Who is beaten by a jump on the
## head needs it lower, with its top below the head, or that jump hurts.
@export var offset := Vector3.ZERO
# A ball can be drawn out, or cut off above and below, to be this tall, in the character's own size. 0 leaves it round.
var height := 0.0:
	set(value):
		height = value
		_form = null
## How much health a hit takes away.
@export var damage := 1.0
## A number of its machine that takes the place of the damage.
@export var damage_variable := &""
## Only what is in this group is hurt. Empty hurts anything but the character itself, and who has fired it.
@export var hurts_group := &""
## How hard a hit pushes. 1 is as hard as the Hurt Box says, 0 not at all.
@export var knockback := 1.0
## Whether it hits the same thing again while it stays on.
@export var hit_again := HitAgain.WHENEVER_IT_CAN
## Sent to its machine with what it has hit.
@export var hit_event := &""
# Each time that it is switched on, it strikes at once: what is on for a moment only must not wait for the next step. One that
# is on again in a loaded game waits, since the hero still stands where he died.
## Whether it hurts just now. A sword that is on for a blow stays on when a hit ends that state early, so let the states that
## follow switch it off first.
@export var on := true:
	set(value):
		on = value
		_struck = {}
		# Later, since the fighter may be leaving the tree right now: one who is told to tick then ticks for ever.
		set_physics_process.call_deferred(on)
		if on and is_inside_tree() and not _is_scene_put_back():
			# Somebody may have appeared in this very frame.
			_known_in = -1
			_strike()

# Who hears of its hits; null means the character's machine.
var machine: SCMachineBase = null
# The number of the attack that switched it on last.
var swing := 0

# Whom it has hit since it was switched on, by id.
var _struck := {}
# When it hit the first of them, in microseconds.
var _struck_first_at := 0
# Those who have just held it, by id, each with the physics frame until which it spares them.
var _spared := {}
# The shape that it asks about in each step, made anew when its size or its kind changes.
var _form: Resource

# What all of them know of each group, and in which physics frame that was so: on which layers its members are, and how to ask
# the space about them. That leaves out whoever was touched in this frame and can't be hurt: in a crowd that stands on one hero,
# nobody looks at the others again.
static var _layers := {}
static var _queries := {}
static var _known_in := -1


func _ready() -> void:
	set_physics_process(on)


# A sword that is switched off and on as a node swings anew, too.
func _notification(what: int) -> void:
	if what == NOTIFICATION_DISABLED:
		_struck = {}
	elif what == NOTIFICATION_EXIT_TREE:
		_note_holders()


func _physics_process(_delta: float) -> void:
	if on and not _stands_still():
		_strike()


# An attack does, together with its machine.
func _stands_still() -> bool:
	return swing > 0 and is_instance_valid(machine) and (machine.is_paused() or not machine.can_process())


## Makes it this large, with its middle there.
func aim(new_size: float, new_offset: Vector3, new_height := 0.0) -> void:
	size = new_size
	offset = new_offset
	height = new_height


# To load who knows it would hold up the first blow.
static func _is_scene_put_back() -> bool:
	return ResourceLoader.has_cached(SCENE_RETURN) and load(SCENE_RETURN).is_under_way


# ---- Hitting ----

func _strike() -> void:
	var striker := get_parent()
	# Each thing, by id, with its Hurt Box.
	var reached := {}
	var touched := _touched_by(striker)
	for part: Node in touched:
		var box: Node = touched[part]
		if (_is_part_of(striker, box) or _spares(box.get_parent())
				or (hurts_group.is_empty() and _has_made(box.get_parent(), striker))):
			continue
		# The halves of a slime outlive the blow that has split it.
		if swing > 0 and _struck and box.came_at > _struck_first_at:
			continue
		var thing := _thing_to_hurt(part, box)
		if (not _struck.has(thing.get_instance_id()) and not reached.has(thing.get_instance_id())
				and not SCMachineBase.native_helper(&"has_been_put_elsewhere", [part])):
			reached[thing.get_instance_id()] = box
	if reached.is_empty():
		return
	if _struck.is_empty():
		_struck_first_at = Time.get_ticks_usec()
	var told: SCMachineBase = machine if is_instance_valid(machine) else SCMachine.machine_of_or_above(self)
	var harm := damage
	if damage_variable and told:
		harm = SCMachineAction.as_number(told.get_value(damage_variable, damage))
	var marks := _struck if hit_again == HitAgain.ONCE_A_SWING else {}
	_hurt(reached, harm, striker, knockback, marks, told, hit_event)


# Whoever hears of a hit may free everybody, this Hit Box too, so this goes on without it. All are hit before its machine
# hears of the first. When one of them loads the game, nobody was hit there.
static func _hurt(reached: Dictionary, harm: float, striker: Node, push: float, marks: Dictionary,
		told: SCMachineBase, event: StringName) -> void:
	var hit := []
	var loads := SCMachineBase._core_loads()
	for thing: int in reached:
		var box = reached[thing]
		var is_hit: bool = (is_instance_valid(box)
				and box.take_hit(harm, striker if is_instance_valid(striker) else null, push))
		if loads != SCMachineBase._core_loads():
			return
		if is_hit:
			marks[thing] = true
			hit.append(thing)
	for thing: int in hit:
		if loads == SCMachineBase._core_loads() and event and is_instance_valid(told):
			told.send_event(event, instance_from_id(thing) if is_instance_id_valid(thing) else null)


# ---- Who is there ----

# The bodies and areas that it reaches and can hurt, each with its Hurt Box.
func _touched_by(striker: Node) -> Dictionary:
	if not is_inside_tree() or not (striker is Node2D or striker is Node3D):
		return {}
	var layers := _layers_to_hurt()
	if layers == 0:
		return {}
	var is_3d := striker is Node3D
	if not _form:
		_form = _new_form(is_3d)
	var group := [hurts_group, is_3d]
	if not _queries.has(group):
		_queries[group] = PhysicsShapeQueryParameters3D.new() if is_3d else PhysicsShapeQueryParameters2D.new()
		_queries[group].collide_with_areas = true
	var query: RefCounted = _queries[group]
	query.shape = _form
	query.collision_mask = layers
	var space
	if is_3d:
		query.transform = striker.global_transform.translated_local(offset)
		space = striker.get_world_3d().direct_space_state
	else:
		query.transform = _place_2d(striker)
		space = striker.get_world_2d().direct_space_state
	# Where a level is built of tiles, a large blow touches a great many of them, too.
	const MOST_TOUCHED := 256
	var touched := {}
	var others: Array[RID] = []
	for touch: Dictionary in space.intersect_shape(query, MOST_TOUCHED):
		var box := _hurt_box_at(touch.collider)
		if box and _thing_to_hurt(touch.collider, box):
			touched[touch.collider] = box
		else:
			others.append(touch.rid)
	# Where they are spread out, the list would cost more than it saves.
	const FEW := 8
	if others.size() > FEW:
		query.exclude = query.exclude + others
	return touched


# Somebody whose picture alone turns round strikes to the side that it looks to. An attack has aimed already, and what isn't
# put ahead stays on its side.
func _place_2d(striker: Node2D) -> Transform2D:
	var place := striker.global_transform
	var away := Vector2(offset.x, offset.y)
	if swing > 0 or away.x <= 0.0 or _is_one_for_each_side(striker):
		return place.translated_local(away)
	place.origin += SCMachineBase.native_helper(&"way_as_it_looks", [striker, away * place.get_scale().abs()])
	return place


# Who has one on the left, too, has them switched on by the way he looks.
func _is_one_for_each_side(striker: Node) -> bool:
	for i in striker.get_child_count():
		var box := striker.get_child(i)
		if is_instance_of(box, get_script()) and box.offset.x < 0.0:
			return true
	return false


func _new_form(is_3d: bool) -> Resource:
	# Sizes may come out of variables.
	var reach := maxf(size, 0.0) * (Senses.PIXELS_PER_METRE if size < 1.0 and not is_3d else 1.0)
	var form: Resource
	if shape == Shape.BALL and height > reach * 2.0:
		form = CapsuleShape3D.new() if is_3d else CapsuleShape2D.new()
		form.height = height
		form.radius = reach
	elif shape == Shape.BALL and height > 0.0 and height < reach * 2.0:
		form = CylinderShape3D.new() if is_3d else RectangleShape2D.new()
		if is_3d:
			form.height = height
			form.radius = reach
		else:
			form.size = Vector2(reach * 2.0, height)
	elif shape == Shape.BALL:
		form = SphereShape3D.new() if is_3d else CircleShape2D.new()
		form.radius = reach
	else:
		form = BoxShape3D.new() if is_3d else RectangleShape2D.new()
		form.size = (Vector3.ONE if is_3d else Vector2.ONE) * (reach * 2.0)
	return form


# The layers of all that it can hurt. In a crowd that is after one hero, nobody then touches the others of it.
func _layers_to_hurt() -> int:
	if _known_in != Engine.get_physics_frames():
		_known_in = Engine.get_physics_frames()
		_layers.clear()
		_queries.clear()
	var group := hurts_group if hurts_group else HurtBox.HURTABLE
	if not _layers.has(group):
		_layers[group] = _layers_of(group)
	return _layers[group]


# Of many, it would take longer to find out than it saves.
func _layers_of(group: StringName) -> int:
	const MOST_MEMBERS := 4
	if get_tree().get_node_count_in_group(group) > MOST_MEMBERS:
		return EVERY_LAYER
	var layers := 0
	for member in get_tree().get_nodes_in_group(group):
		layers |= _layers_below(member.get_parent() if member is HurtBox else member)
	return layers


static func _layers_below(node: Node) -> int:
	var layers := 0
	for part in [node] + node.find_children("*", "", true, false):
		if part is TileMapLayer or part is TileMap:
			# Its layers are in its tiles.
			return EVERY_LAYER
		var own = part.get(&"collision_layer")
		layers |= own if own is int else 0
	return layers if layers else EVERY_LAYER


# The Hurt Box that is touched with a body or an area. An area in which somebody only notices others isn't part of them.
static func _hurt_box_at(touched: Node) -> Node:
	var node := touched
	while node:
		if node is HurtBox:
			return node
		var below := HurtBox.of(node) if node.is_in_group(HurtBox.HURTABLE) else null
		if below:
			return below
		if node is Area2D or node is Area3D:
			return null
		node = node.get_parent()
	return null


# The member of the group, or without one the character that has the Hurt Box.
func _thing_to_hurt(touched: Node, box: Node) -> Node:
	if hurts_group.is_empty():
		return box.get_parent()
	if box.is_in_group(hurts_group):
		return box
	while touched and not touched.is_in_group(hurts_group):
		touched = touched.get_parent()
	return touched


# A shot often begins inside of whoever fires it, with a gun in his hand.
static func _has_made(holder: Node, shot: Node) -> bool:
	var maker := HurtBox.maker_of(shot)
	return maker != null and (holder == maker or holder.is_ancestor_of(maker))


# It is leaving its place, perhaps out of somebody's hand.
func _note_holders() -> void:
	_spared = {}
	var holder := get_parent().get_parent()
	while holder:
		if holder.is_in_group(HurtBox.HURTABLE):
			_spare_for_a_moment(holder)
		holder = holder.get_parent()


# What is thrown spares whoever has thrown it, until it is clear of him. A bomb that goes off later doesn't.
func _spares(holder: Node) -> bool:
	var is_spared: bool = Engine.get_physics_frames() <= _spared.get(holder.get_instance_id(), -1)
	if is_spared:
		_spare_for_a_moment(holder)
	return is_spared


func _spare_for_a_moment(holder: Node) -> void:
	const SECONDS := 0.2
	_spared[holder.get_instance_id()] = Engine.get_physics_frames() + ceili(SECONDS * Engine.physics_ticks_per_second)


static func _is_part_of(character: Node, box: Node) -> bool:
	var holder := box.get_parent()
	return holder == character or holder.is_ancestor_of(character) or character.is_ancestor_of(box)
