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
