# What is known of the running scene since it came. The next one begins a new visit.
extends RefCounted

# So long may somebody lie there, and the screen grow dark, until the game is loaded.
const FALL_SECONDS := 10.0

static var now := new()

# The scene, by its id, and its file.
var scene := 0
var file := ""
# The frame in which it came.
var came_in := 0
# Whether the program began with it.
var is_first := false
# Whether it is the one that was left just now: after a game over, what was saved counts.
var begins_again := false
# How long the game had been played when its scripts began, or would have been. INF without any.
var began_at := INF
# For how long the scene had been played on earlier visits.
var age_before := 0.0
# By which the dice of its scripts fell as they began, and in which language they spoke.
var chance := 0
var language := TranslationServer.get_locale()
# The scene itself, until every machine in it has begun or goes on.
var coming: Node
# What saves it once all is in it.
var saved_early: Array[Callable] = []

# Whether there has been a player at any time.
var had_players := false
# Whether one has walked here on an earlier visit, or before the game was saved.
var was_played := false
# Where each player stood as it came, by their ids.
var first_places := {}
# What each player's script kept in mind before _ready, and right after it, by his path.
var before_ready := {}
var after_ready := {}
# Where the scene has what a player pulled as he came, and the joints between, by their ids.
var pulled_from := {}
# Path of what the project's scripts had made as it began -> its id.
var made_by_scripts := {}
# How many of a kind they had made in each place.
var numbers := {}
# Travellers and what they had with them then, by their ids, where scripts are in the scene.
var parts := {}
# The files of it -> how many of each, or REMEMBERED: see tallowmere_scene_beginning.gd.
var first_made := {}
# The paths of its own nodes that they had freed by then, and what the others looked like, by their ids.
var sent_away := []
var first_looks := {}
# Which steps of those with scripts ran then, by their ids.
var first_steps := {}
# In whose _ready nodes were shown or hidden, by their ids -> that one's path.
var shown_by := {}
# Whether scripts have chosen anything by chance in _ready.
var are_dice_thrown := true
# The ids of those whose scripts had changed the lists that they hold.
var dealt := []
# Variable -> the resource or the node that a script knew by it then, or what tells of its list, by the ids of those that have it.
var first_known := {}
# [id of who has it, variable, what tells of that list] -> what told of it when scripts had filled it by themselves.
var lists_given_back := {}
# One-shot Timers that ran then, by their ids -> how often they have run out since.
var countdowns := {}
# What scripts had kept in mind until the first time, where that has changed it.
var before_ends := {}
# The ids of Timers that have sent somebody into the scene. As keys.
var spawners := {}
# And of those that stood after they had rung, such as at the end of "3, 2, 1, go!". As keys.
var rung := {}
# Which looks they were given back before _ready, by their ids.
var handed_looks := {}
# What of that has changed a moment later.
var late_looks := {}
# Tile map's id -> the cells that had a tile as it began, and those that had been opened before.
var cells_at_first := {}
# Tile map's id -> its tiles then, the cells that the game has changed on earlier visits, and those of them that scripts know by themselves.
var painted := {}
var cells_changed := {}
var cells_known := {}
# Tile map's id -> see `hand` in tallowmere_scene_tiles.gd.
var handed := {}
# Whether the last one who has gone was beaten: of the group "player" (true), and of the other travellers (false).
var went_beaten := {}
# The moments after a player was beaten, in which the game may be about to be loaded for that.
var fall: SceneTreeTimer
# What machines were doing until then, by their ids: those who go on with it don't lead out because of the fall. And what they have begun
# in these moments: somebody may have longer to help him up.
var doing_at_fall := {}
var begun_at_fall := {}
# The first moments after a player has arrived.
var arrival: SceneTreeTimer
# The machine that has loaded a game into the scene in this frame, until it is back where it was saved.
var stays: Node
# Machines that have loaded the scene, and do the rest in their states -> what they go on with then.
var coming_back := {}
# What came after the game was saved, and holds such a machine.
var left_over: Node

# ---- Saved games ----

# File of a game that was saved here -> what is different in it when the game ends behind that; see tallowmere_scene_record.gd.
var ends := {}
# The files of the saved games in which the level has found itself as it began. As keys.
var looked_for := {}
# The files of the saved games behind which the player was led here, and on from here; see tallowmere_way_out.gd.
var led_here := []
var leads_on := []
# File of a saved game -> how often in a row he has loaded it where he was led, since the program began.
var tries := {}
# The save numbers by which whoever led him knew his game.
var led_here_by := 0
var leads_on_by := 0

# ---- The way on ----

# Machines that lead out -> what they had changed outside of the scene as they asked. They may have gone on since, or may be freed.
var leading_out := {}
# The pauses that Change Scene has ended on the way.
var ended_pauses := []


func note_gone(player: Node, is_beaten: bool) -> void:
	var running := instance_from_id(scene) as Node
	if running and running.is_ancestor_of(player):
		went_beaten[player.is_in_group(&"player")] = is_beaten


# Another one may fall in these moments, and the game is still about to be loaded for the first. What a machine has only just begun may be
# the pit that hurts him, and waits for that.
func note_fall(tree: SceneTree) -> void:
	if not has_just_fallen():
		doing_at_fall.clear()
		begun_at_fall.clear()
		for machine in SCMachine.machines_in_the_scene():
			if not is_zero_approx(machine.state_time()):
				doing_at_fall[machine.get_instance_id()] = machine.active_states()
	fall = tree.create_timer(FALL_SECONDS, false)
	fall.timeout.connect(_note_begun)


func _note_begun() -> void:
	for machine in SCMachine.machines_in_the_scene() if not has_just_fallen() else []:
		if doing_at_fall.get(machine.get_instance_id()) != machine.active_states():
			begun_at_fall[machine.get_instance_id()] = machine.active_states()


func has_just_fallen() -> bool:
	return fall and fall.time_left > 0.0


# `players`: those who decide. A dog walks by itself.
func note_places(players: Array) -> void:
	for player in players:
		first_places[player.get_instance_id()] = player.global_position


# Whether a player has walked, or is gone.
func has_been_played() -> bool:
	return first_places.keys().any(_has_left)


# Whoever only drops to the floor may do so behind a title.
func _has_left(id: int) -> bool:
	var player := instance_from_id(id) as Node
	if not player or not player.is_inside_tree():
		return true
	var way = player.get(&"global_position") - first_places[id]
	return absf(way.x) > 8.0 or way.y < -8.0 if way is Vector2 else Vector2(way.x, way.z).length() > 0.25


static func begin(in_scene: Node) -> void:
	var last := now
	now = new()
	now.scene = in_scene.get_instance_id()
	now.file = in_scene.scene_file_path
	now.came_in = Engine.get_process_frames()
	now.is_first = last.scene == 0
	now.led_here = last.leads_on
	now.led_here_by = last.leads_on_by
	now.tries = last.tries
	now.begins_again = now.file and now.file == last.file
