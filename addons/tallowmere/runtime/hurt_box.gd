## What can be hurt: put it below a character, as an area that bullets and blows touch. The health itself is a variable
## of the character's machine, which is sent HURT with every hit, and DIED with the last. Where nothing leads on with DIED, as in
## a jump, the next state that has a way on with it hears of it. For a shield, switch it off with Enable Node: then nothing
## hurts the character. Call Method be_safe holds off hits for its Invincibility Time. A character without a body, such as
## a Sprite2D that steps on a grid, needs an Area2D with a shape below it, and the Hurt Box below that.
class_name SCHurtBox
extends Node

const CarryOver := preload("tallowmere_carry_over.gd")
const Moves := preload("tallowmere_move.gd")
const Senses := preload("senses.gd")
const Visit := preload("tallowmere_visit.gd")
const Warnings := preload("tallowmere_warnings.gd")

# The group of all that have one right below them, so that a Hit Box needn't look through a level for them.
const HURTABLE := &"_tallowmere_hurtable"
# A usual hit knocks its character back this fast, in metres a second. In a 2D game, a speed that nobody set is as many
# pixels as that.
const KNOCKBACK := 6.0
# How much of it still shows when it blinks, and how long a blink takes.
const DIMMED := 0.3
const BLINK_SECONDS := 0.15
# On a body that a machine lets fall, seen from the side.
const SIDE_ON := &"tallowmere_side_on"

## The variable that holds the health. When it is global, a player who was beaten has it back as a scene begins, and all others
## stay beaten.
@export var health_variable := &"health"
## Taken off the damage of every hit, which still takes 1 at least.
@export var defence := 0.0
## A number of its machine that is taken off, too, if there is one.
@export var defence_variable := &"defence"
## After a hit it blinks, and is safe from the next one for so many seconds.
@export var invincibility_time := 0.5
## How fast a usual hit knocks it back, in a second: metres in 3D, pixels in 2D. There, the usual 6 means 192 pixels, and any
## other number means itself.
@export var knockback := KNOCKBACK
## What beating it is worth. It is added to a variable of who did it.
@export var xp := 0.0
## The variable of who did it that this is added to.
@export var xp_variable := &"xp"

# Runs as long as it is safe.
var _safe: Tween
# Whether that began in a pause, as in a battle over a level that stands still. Then it runs on there.
var _is_of_pause := false
# Whether a hit has made it safe, and not a respawn or a roll.
var _is_safe_by_hit := false
# The most health that a hit has found.
var _healthiest := 0.0
# The physics frame in which it was hit last while the game ran.
var _hit_in := -1
# What dims its pictures now.
var _dimmed: Array[int] = []
# When it came into the game, in microseconds.
var came_at := 0


# A script can be put onto a node that is in the tree already.
func _init() -> void:
	if is_inside_tree():
		get_parent().add_to_group(HURTABLE)


# Not in _enter_tree: a game's own script that extends this one may have one, too.
func _notification(what: int) -> void:
	if what == NOTIFICATION_ENTER_TREE:
		came_at = Time.get_ticks_usec()
		get_parent().add_to_group(HURTABLE)
	elif what == NOTIFICATION_EXIT_TREE:
		_note_that_player_goes()


func _exit_tree() -> void:
	_show_again()


# Some games free a player who is beaten, and save before the game over.
func _note_that_player_goes() -> void:
	var keeper := machine()
	var character := keeper.get_parent() if keeper else null
	if character and (character.is_in_group(&"player") or CarryOver.travels(keeper)):
		Visit.now.note_gone(character, is_beaten())


# Whether it is switched off itself, as with a shield. Who is switched off above it only stands still, as in a battle.
func is_off() -> bool:
	return process_mode == PROCESS_MODE_DISABLED


# The one right below the character: of several, the first that is on. Null for who has none.
static func of(character: Node) -> SCHurtBox:
	var found: SCHurtBox
	for part in character.get_children():
		if part is SCHurtBox:
			found = part
			if not found.is_off():
				break
	return found


## The machine that keeps the health, or null.
func machine() -> SCMachineBase:
	return SCMachine.machine_with(self, health_variable)


# Whether its health has run out.
func is_beaten() -> bool:
	var keeper := machine()
	return (keeper != null and keeper.has_value(health_variable)
			and SCMachineAction.as_number(keeper.get_value(health_variable)) <= 0.0)


# Whether the whole game has one value for its health, which outlasts the scene.
func has_global_health() -> bool:
	var keeper := machine() as SCMachine
	return keeper != null and keeper.is_global_value(health_variable)


# Whether the health of a character has run out. Who has no Hurt Box can't fall.
static func has_fallen(character: Node) -> bool:
	return character.find_children("*", "SCHurtBox", true, false).any(func(box):
		return box.is_beaten() and box.machine().get_parent() == character)


## Takes health off: the damage without what its defence holds off, and 1 at least. The machine is sent HURT with that, or
## DIED when its health runs out. Answers whether it was hurt at all.
func take_hit(damage: float, attacker: Node = null, push := 1.0) -> bool:
	if damage <= 0.0 or is_off() or not is_inside_tree():
		return false
	var is_paused := get_tree().paused
	# The hit before may have led to a state that pauses the game for a moment.
	var is_hit_again := _hit_in == Engine.get_physics_frames()
	# What kept it safe before any other pause stands still, so it is nothing to who strikes in that.
	var holds_off := is_safe() and (_is_of_pause or is_hit_again or not is_paused)
	# Who was hit a moment ago dies in a pit all the same.
	if holds_off and not (_is_safe_by_hit and not attacker and damage >= _full_health()):
		return false
	var keeper := machine()
	if not keeper or not keeper.has_value(health_variable):
		# One that is switched off has no variables yet.
		if not keeper or keeper.is_running():
			Warnings.once_for(self, "no health", ("%s is hit, but no machine below it has a variable called %s, so it isn't "
					+ "hurt. Add one under Variables in its template.") % [get_parent().name, health_variable])
		return false
	var health := SCMachineAction.as_number(keeper.get_value(health_variable))
	if health <= 0.0:
		return false
	_healthiest = maxf(_healthiest, health)
	var armour := defence + SCMachineAction.as_number(keeper.get_value(defence_variable, 0.0))
	var taken := maxf(damage - armour, 1.0)
	if attacker:
		_knock_back(attacker, push)
	if not is_paused:
		_hit_in = Engine.get_physics_frames()
	if taken < health:
		be_safe()
		_is_safe_by_hit = true
	_lose_health(keeper, health_variable, maxf(health - taken, 0.0), taken, is_hit_again, attacker, xp, xp_variable)
	return true


# Without a limit, as much as it began with, or had by then.
func _full_health() -> float:
	var keeper := machine() as SCMachine
	if not keeper:
		return INF
	var most = keeper.limits_of(health_variable)[1]
	if most != null:
		return most
	var full := _healthiest
	for variable in keeper.variables:
		if variable.name == health_variable:
			full = maxf(full, SCMachineAction.as_number(variable.default_value))
	return full


# Whoever hears of it may free everybody, this Hurt Box too, so this goes on without it. In a game that is loaded meanwhile, it
# hasn't happened.
static func _lose_health(keeper: SCMachineBase, variable: StringName, left: float, taken: float, is_hit_again: bool,
		attacker: Node, worth: float, worth_in: StringName) -> void:
	var loads := SCMachineBase._core_loads()
	var health = SCMachineAction.keep_whole(keeper, variable, left)
	# His machine may lead on as soon as it knows.
	if SCMachineAction.as_number(health) <= 0.0 and (keeper.get_parent().is_in_group(&"player") or CarryOver.travels(keeper)):
		Visit.now.note_fall(keeper.get_tree())
	keeper.set_value(variable, health)
	if not is_instance_valid(keeper) or loads != SCMachineBase._core_loads():
		return
	var is_beaten := SCMachineAction.as_number(keeper.get_value(variable)) <= 0.0
	if is_beaten and is_hit_again:
		# He leaves the state in which the hit before has paused the game, and with it whatever would let that go on.
		SCPauseGameAction._end_pause_of(keeper.get_parent())
		if not is_instance_valid(keeper) or loads != SCMachineBase._core_loads():
			return
	var event := &"DIED" if is_beaten else &"HURT"
	SCMachineBase.note_sender(event, attacker if is_instance_valid(attacker) else null)
	SCMachine.tell(keeper.get_parent(), event, taken)
	if not is_beaten or worth == 0.0 or loads != SCMachineBase._core_loads():
		return
	var winner := _who_learns(attacker, worth_in)
	if winner and not (is_instance_valid(keeper) and winner.get_parent() == keeper.get_parent()):
		var now := SCMachineAction.as_number(winner.get_value(worth_in))
		winner.set_value(worth_in, SCMachineAction.keep_whole(winner, worth_in, now + worth))


# The machine of the attacker, or of whoever has fired that, which has such a variable.
static func _who_learns(attacker: Variant, worth_in: StringName) -> SCMachine:
	while is_instance_valid(attacker):
		# Whoever holds a weapon learns, also when that has a machine of its own. A trap is in nobody's hands.
		var holder := _body_at(attacker)
		for fighter in [attacker, holder] if SCMachine.machine_of(holder) else [attacker]:
			var machine := SCMachine.machine_with(fighter, worth_in)
			if machine and machine.has_value(worth_in):
				return machine
		attacker = SCMachineBase.native_helper(&"who_fired", [attacker])
	return null


# Who has fired the shot, while he is there; null for anything else.
static func maker_of(shot: Node) -> Node:
	if not SCMachineBase.native_helper(&"is_shot", [shot]):
		return null
	var maker = shot.get_meta(&"tallowmere_made_by", false)
	return maker if is_instance_valid(maker) else null


# ---- Knocked back ----

func _knock_back(attacker: Node, push: float) -> void:
	var body := _body_at(get_parent())
	if not body or not attacker.is_inside_tree() or not (attacker is Node3D if body is Node3D else attacker is Node2D):
		return
	var away = body.global_position - attacker.global_position
	# Along its floor.
	if body is Node3D or body.has_meta(SIDE_ON) or _stands_beside(body, attacker):
		away.y = 0.0
	var pixels := Senses.PIXELS_PER_METRE if body is Node2D and knockback == KNOCKBACK else 1.0
	var speed = away.normalized() * (knockback * push * pixels)
	if speed.is_zero_approx():
		return
	if body is RigidBody2D or body is RigidBody3D:
		body.apply_central_impulse(speed * body.mass)
	elif Moves.is_moved(body) or not body.get_script():
		Moves.add_push(body, speed)
	else:
		# Its own script moves it.
		body.velocity += speed


# Whom nobody moves, as a boss who only shoots, nobody pulls down again: he stands on the floor of who strikes him.
static func _stands_beside(body: Node, attacker: Node) -> bool:
	if not body is CharacterBody2D or body.get_script() or Moves.is_moved(body):
		return false
	return [_body_at(attacker), _body_at(maker_of(attacker))].any(_falls)


static func _falls(body: Node) -> bool:
	if body is RigidBody2D:
		return not (body.get_gravity() * body.gravity_scale).is_zero_approx()
	return body != null and body.has_meta(SIDE_ON)


# The nearest body that the node is or belongs to.
static func _body_at(node: Node) -> Node:
	while node and not (node is CharacterBody2D or node is CharacterBody3D
			or node is RigidBody2D or node is RigidBody3D):
		node = node.get_parent()
	return node


# ---- Safe for a moment ----

## Whether nothing hurts it just now, since it was hit a moment ago.
func is_safe() -> bool:
	return _safe != null and _safe.is_valid()


## For how many seconds it has been so.
func safe_since() -> float:
	return _safe.get_total_elapsed_time() if is_safe() else 0.0


## Makes it safe for its Invincibility Time, as after a hit so many seconds ago.
func be_safe(since := 0.0, is_loaded := false) -> void:
	_is_safe_by_hit = false
	if invincibility_time <= 0.0:
		return
	_show_again()
	if _safe:
		_safe.kill()
	var blinks := maxi(roundi(invincibility_time / BLINK_SECONDS), 1)
	var half := invincibility_time / blinks / 2.0
	# A game may be loaded in a pause, which holds what had begun before.
	_is_of_pause = get_tree().paused and not is_loaded
	_safe = create_tween().set_process_mode(Tween.TWEEN_PROCESS_PHYSICS).set_loops(blinks)
	# Runs on for who is switched off, since blows strike him all the same.
	_safe.set_pause_mode(Tween.TWEEN_PAUSE_PROCESS if _is_of_pause else Tween.TWEEN_PAUSE_STOP)
	_safe.tween_callback(_dim)
	_safe.tween_interval(half)
	_safe.tween_callback(_show_again)
	_safe.tween_interval(half)
	if since > 0.0:
		_safe.custom_step(since)


func _dim() -> void:
	var character := get_parent()
	var pictures := [character] if character is CanvasItem else []
	if character is Node3D:
		pictures = character.find_children("*", "GeometryInstance3D", true, false)
	for picture in pictures:
		_dimmed.append(SCMachineBase.native_helper(&"dim", [picture, DIMMED]))


func _show_again() -> void:
	for change in _dimmed:
		SCMachineBase.native_helper(&"take_off", [change])
	_dimmed.clear()


# ---- Its size ----

# How far a 2D thing reaches above its position, in pixels: its pictures and its body, but not the areas in which it
# notices others.
static func _height_2d(node: Node2D) -> float:
	var parts := node.find_children("*", "Node2D", true, false)
	parts.append(node)
	var top := node.global_position.y
	for part in parts:
		var room := Rect2()
		if part is Sprite2D:
			room = part.get_rect()
		elif part is AnimatedSprite2D:
			room = _frame_of(part)
		elif part is Polygon2D:
			room = _room_around(part.polygon)
			room.position += part.offset
		elif part is CollisionShape2D and part.shape and not part.get_parent() is Area2D:
			room = part.shape.get_rect()
		if room.has_area():
			top = minf(top, (part.global_transform * room).position.y)
	return node.global_position.y - top


static func _frame_of(sprite: AnimatedSprite2D) -> Rect2:
	var frames := sprite.sprite_frames
	if not frames or not frames.has_animation(sprite.animation):
		return Rect2()
	var picture := frames.get_frame_texture(sprite.animation, sprite.frame)
	var size := picture.get_size() if picture else Vector2.ZERO
	return Rect2(sprite.offset - (size / 2.0 if sprite.centered else Vector2.ZERO), size)


static func _room_around(corners: PackedVector2Array) -> Rect2:
	var room := Rect2(corners[0] if corners else Vector2.ZERO, Vector2.ZERO)
	for corner in corners:
		room = room.expand(corner)
	return room
