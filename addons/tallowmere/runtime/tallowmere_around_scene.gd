# What scripts keep and show outside of a scene, such as the coins in an autoload, and its music. As a scene comes again, its scripts hear of
# much that they have heard before, and pay for it once more. Then all of this is put back as it was.
extends RefCounted

const KeptByScripts := preload("tallowmere_kept_by_scripts.gd")
const SceneNodes := preload("tallowmere_scene_nodes.gd")


# An autoload's talk that was over long ago would be opened again, and his music played.
static func noted(scene: Node) -> Dictionary:
	var tree: SceneTree = Engine.get_main_loop()
	var noted := {"paused": tree.paused, "plain": KeptByScripts.plain_values_outside(scene),
			"global": SCMachine._core_global_values().duplicate(true), "looks": {}, "sounds": {}}
	for top in tree.root.get_children():
		for node in ([top] + top.find_children("*", "", true, false)) if top != scene and SceneNodes.are_scripts_in(top) else []:
			if &"visible" in node:
				noted.looks[node] = node.visible
			if node is AudioStreamPlayer:
				noted.sounds[node] = [node.stream, node.playing, node.get_playback_position()]
	return noted


# `noted`: of the same function.
static func put_back(noted: Dictionary) -> void:
	KeptByScripts.put_plain_values_back(noted.plain)
	for name in noted.global:
		if [SCMachine.global_value(name)] != [noted.global[name]]:
			SCMachine.set_global_value(name, noted.global[name])
	for node in noted.looks:
		if is_instance_valid(node):
			node.visible = noted.looks[node]
	for player in noted.sounds.keys().filter(is_instance_valid):
		var sound: Array = noted.sounds[player]
		if [player.stream, player.playing] != [sound[0], sound[1]]:
			player.stream = sound[0]
			if sound[1]:
				player.play(sound[2])
			else:
				player.stop()
	if not noted.paused:
		SCMachineBase.native_helper(&"end_pause_by_script", [Engine.get_main_loop()])
