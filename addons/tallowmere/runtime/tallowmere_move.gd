# What is known of the bodies that machines move, each by its instance id. The module writes here at every step.
extends RefCounted

# The physics frame of its last step.
static var _driven := {}
# Which way a flat body went last.
static var _heading := {}
# The physics frame in which it last stood on the floor.
static var _grounded := {}
