# A class of a game that others are found by.
class_name Loot
extends Node
