## The computer's voice for one speaker of a dialogue.
@tool
class_name SCDialogueVoice
extends Resource

@export var speaker := ""
## A voice of the computer by its id, as DisplayServer.tts_get_voices names it. Empty doesn't speak.
@export var voice := ""
@export_range(0, 100) var volume := 50
@export_range(0, 2) var pitch := 1.0
@export_range(0.1, 10) var rate := 1.0


func _init() -> void:
	# The engine begins to look for voices as it is first asked for speech, and can't speak until it has found them.
	if not Engine.is_editor_hint() and DisplayServer.has_feature(DisplayServer.FEATURE_TEXT_TO_SPEECH):
		DisplayServer.tts_is_speaking()


func speak(text: String) -> void:
	DisplayServer.tts_speak(text, voice, volume, pitch, rate, 0, true)
