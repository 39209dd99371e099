# What lies on the floor of a scene, for the record of the scene.
extends RefCounted

const Loot2D := preload("ground_loot.gd")
const Loot3D := preload("ground_loot_3d.gd")
const ProjectFiles := preload("tallowmere_project_files.gd")

# What goes as the next floor of a dungeon is built.
const OF_FLOOR := &"tallowmere_rooms"


static func noted(scene: Node) -> Array:
	return _lying_in(scene).map(func(loot): return {
		"below": str(scene.get_path_to(loot.get_parent())),
		"place": loot.global_position,
		"held": [SCItemStack.of(loot.item, loot.how_many)] if loot.item else [],
		"gold": loot.gold,
		"gold_variable": loot.gold_variable,
		"sound": loot.picked_up_sound.resource_path if loot.picked_up_sound else "",
		"is_of_floor": loot.is_in_group(OF_FLOOR),
	})


# Nothing else lies there then, such as what a machine has dropped once more.
static func put_back(scene: Node, noted_then: Array) -> void:
	for loot in _lying_in(scene):
		loot.queue_free()
	for about in noted_then:
		if not about.held and about.gold < 1:
			continue
		var is_3d: bool = about.place is Vector3
		var home := scene.get_node_or_null(about.below)
		var loot: Node = (Loot3D if is_3d else Loot2D).lay(home if home else scene, about.place, about.held[0].item if about.held else null,
				about.gold, Vector3.ZERO if is_3d else Vector2.ZERO)
		loot.how_many = about.held[0].how_many if about.held else 1
		loot.gold_variable = about.gold_variable
		if about.is_of_floor:
			loot.add_to_group(OF_FLOOR, true)
		loot.picked_up_sound = ProjectFiles.find([about.sound, {}]) as AudioStream
		loot._show_words()


static func _lying_in(scene: Node) -> Array:
	var areas := scene.find_children("*", "Area2D", true, false) + scene.find_children("*", "Area3D", true, false)
	return areas.filter(func(area): return (area is Loot2D or area is Loot3D) and not area.is_queued_for_deletion())
