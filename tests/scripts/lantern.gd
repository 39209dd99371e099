# A class of a game whose name begins as those of the module do.
class_name SCLantern
extends Lamp

var lit = true
