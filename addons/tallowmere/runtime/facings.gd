# Which side of a character to show when its animations are drawn from several: "walk down-left", "walk up".
extends RefCounted

# An eighth of a turn lies between one word and the next.
static var _words: PackedStringArray = SCMachineBase.native_helper(&"facing_words", [])


# The animation whose side is nearest to the way that the character faces, and whether to mirror it: left and right stand
# in for each other.
static func pick(frames: SpriteFrames, animation: StringName, facing: Vector2) -> Array:
	# Halfway between two sides the character is seen from the side, and as it was drawn.
	const FROM_THE_SIDE := 0.02
	const MIRRORED := 0.01
	var best := [animation, false]
	var nearest := -INF
	for eighth in _words.size():
		var drawn := StringName("%s %s" % [animation, _words[eighth]])
		if not frames.has_animation(drawn):
			continue
		var side := Vector2.from_angle(eighth * TAU / _words.size())
		for mirrored in [false, true]:
			var way := Vector2(-side.x, side.y) if mirrored else side
			var near := facing.normalized().dot(way) + absf(way.x) * FROM_THE_SIDE - (MIRRORED if mirrored else 0.0)
			if near > nearest:
				nearest = near
				best = [drawn, mirrored]
	return best
