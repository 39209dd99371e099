## The computer's voice for one speaker of a dialogue.
@tool
class_name SCDialogueVoice
extends Resource

## Whose voice it is, written just as under Speaker in the lines.
@export var speaker := ""
## A voice of the computer by its id, as DisplayServer.tts_get_voices names it. Empty doesn't speak.
@export var voice := ""
## How loud, from 0 for silent to 100 for as loud as the voice goes.
@export_range(0, 100) var volume := 50
## How high the voice is. 1 is its own, less is deeper, and more is higher.
@export_range(0, 2) var pitch := 1.0
## How fast the words come. 1 is normal, 1.5 is brisk, and 0.7 is slow and clear.
@export_range(0.1, 10) var rate := 1.0


func _init() -> void:
	# The engine begins to look for voices as it is first asked for speech, and can't speak until it has found them.
	if not Engine.is_editor_hint() and DisplayServer.has_feature(DisplayServer.FEATURE_TEXT_TO_SPEECH):
		DisplayServer.tts_is_speaking()


func speak(text: String) -> void:
	DisplayServer.tts_speak(text, voice, volume, pitch, rate, 0, true)
