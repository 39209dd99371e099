# Items and other resources as a file can hold them: by the project's file that they come out of.
#
# Players may have changed a saved game, so nothing is loaded from anywhere else.
extends RefCounted


static func is_own_script(script: Script) -> bool:
	return SCMachineBase.native_helper(&"is_own_script", [script])


# The file, and the numbers that an item has for itself. A stack is its item, and how many. Null for what the game has made up,
# which can't be found again.
static func noted(thing: Resource) -> Variant:
	if thing is SCItemStack:
		var item = noted(thing.item) if thing.item else null
		return item + [thing.how_many] if item else null
	var file: String = thing.made_from() if thing is SCItem else thing.resource_path
	return [file, SCDropLootAction.numbers_of(thing) if thing is SCItem and thing.is_varied() else {}] if file else null


static func find(note: Variant) -> Resource:
	if note is Array and note.size() == 3:
		var item := find(note.slice(0, 2)) as SCItem
		return SCItemStack.of(item, note[2]) if item and note[2] is int and note[2] > 0 else null
	if not note is Array or note.size() != 2 or not note[0] is String or not note[1] is Dictionary:
		return null
	var thing: Resource = SCMachineBase.native_helper(&"load_from_project", [note[0]])
	return SCDropLootAction.with_numbers(thing, note[1]) if thing is SCItem and note[1] else thing
