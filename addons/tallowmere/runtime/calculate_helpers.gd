# What formulas can call besides the engine's own functions: angles in degrees, and a choice between two values.
extends RefCounted


func sine(degrees: float) -> float:
	return sin(deg_to_rad(degrees))


func cosine(degrees: float) -> float:
	return cos(deg_to_rad(degrees))


func tangent(degrees: float) -> float:
	return tan(deg_to_rad(degrees))


# The angle of a direction in degrees: 0 along x, 90 along y.
func angle_of(x: float, y: float) -> float:
	return rad_to_deg(atan2(y, x))


# Gives one of two values, both of which are worked out. Zero, an empty text and no node at all count as false.
func choose(condition: Variant, when_true: Variant, when_false: Variant) -> Variant:
	return when_true if condition else when_false
