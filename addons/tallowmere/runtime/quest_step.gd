## One step of a quest. It is done when its event is sent, or when its dialogue has been had.
@tool
class_name SCQuestStep
extends Resource

## What the player reads in the quest list.
@export var words := ""
## Counts only while this step is the one to do. What may have happened before, ask with a Check, and send the event again.
@export var event := &""
## The step is done once the player has come to the end of this dialogue. With an Event as well, either will do.
@export var dialogue: Resource:
	set(value):
		var has_file := value and not value.is_built_in()
		dialogue_file = ResourceUID.path_to_uid(value.resource_path) if has_file else ""
		dialogue = null if has_file else value
	get:
		return load(dialogue_file) if dialogue_file else dialogue

# A dialogue with a file of its own goes by the name of that, so that it can start the quest which asks for it: the engine
# neither saves nor loads resources that hold each other.
@export_storage var dialogue_file := ""


## Whether the step asks for this talk. It needn't load its own dialogue for that.
func asks_for(talk: Resource) -> bool:
	return ResourceUID.ensure_path(dialogue_file) == talk.resource_path if dialogue_file else dialogue == talk


func _validate_property(property: Dictionary) -> void:
	if property.name != "dialogue":
		return
	if not dialogue_file:
		# A new dialogue gets its file when it is saved for the first time.
		dialogue = dialogue
	if dialogue_file:
		property.usage &= ~PROPERTY_USAGE_STORAGE
