# The mixer's buses by their names.
extends RefCounted


# The bus's number, below 0 when there is none. A running game always has Music, Effects and Voice: a missing one is made.
static func index_of(bus: StringName) -> int:
	return SCMachineBase.native_helper(&"ensure_bus", [bus])


# Bus -> which of its effects are on.
static func effects_on() -> Dictionary:
	var on := {}
	for bus in AudioServer.bus_count:
		if AudioServer.get_bus_effect_count(bus):
			on[AudioServer.get_bus_name(bus)] = range(AudioServer.get_bus_effect_count(bus)).map(func(effect):
				return AudioServer.is_bus_effect_enabled(bus, effect))
	return on


# Players may have changed what comes out of a file, and the game may have other buses by now.
static func put_effects_back(on: Dictionary) -> void:
	for bus in AudioServer.bus_count:
		var effects = on.get(AudioServer.get_bus_name(bus))
		for effect in mini(effects.size(), AudioServer.get_bus_effect_count(bus)) if effects is Array else 0:
			AudioServer.set_bus_effect_enabled(bus, effect, effects[effect] == true)


# As the project's own layout of buses has them. What scripts have added since stays as it is.
static func put_effects_as_in_project() -> void:
	var path: String = ProjectSettings.get_setting("audio/buses/default_bus_layout", "")
	var layout := load(path) as AudioBusLayout if ResourceLoader.exists(path) else null
	for bus in AudioServer.bus_count if layout else 0:
		for effect in AudioServer.get_bus_effect_count(bus):
			var is_on = layout.get("bus/%d/effect/%d/enabled" % [bus, effect])
			if is_on != null and layout.get("bus/%d/name" % bus) == AudioServer.get_bus_name(bus):
				AudioServer.set_bus_effect_enabled(bus, effect, is_on)
