# A class of a game that is called nearly as one of the engine.
class_name collisionshape3D
extends Node

var own = true
