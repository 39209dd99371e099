# What a lantern is built on.
class_name Lamp
extends Node
