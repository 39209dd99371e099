# Makes the record of a scene that an earlier version has saved such as today's ones are, before anybody else looks at it.
#
# A file says which version it is of, and each of the steps below leads from one to the next. Whoever gives a part of a record
# another form adds one to their end. What only comes to it needs none: it is empty in older files. Players may have changed a
# file, so nothing in it is sure to be what it should be.
extends RefCounted


# The first is to lead from 1 to 2, and none was needed so far. A record has others in it, under `left_behind`.
static func _steps() -> Array[Callable]:
	return []


# That of today's files.
static func version() -> int:
	return 1 + _steps().size()


static func renew(record: Variant) -> void:
	if not record is Dictionary:
		return
	var of = record.get("version")
	record.erase("version")
	for step in _steps().slice(maxi(of - 1, 0) if of is int else 0):
		step.call(record)
	_fill_in(record)


static func _fill_in(record: Dictionary) -> void:
	record.merge({"age": 0.0, "age_before": 0.0, "chance": 0, "language": TranslationServer.get_locale(), "sent_away": [],
			"first_made": {"": 1}, "aside": {}, "kept": {}, "open_menus": [], "loot": [], "travellers": [], "camera_limits": {},
			"left_behind": [], "beginning": {}, "outside": {}, "focus": "", "came_from": "", "way_out": {},
			"others": {}, "put_away": [], "shared": {}, "is_played": false, "numbers": {}, "players": {}})
	# As if the player had only just been led there: see MOST_TURNS in tallowmere_way_out.gd.
	for way_out in _tables_in([record.way_out]).filter(func(about): return about):
		way_out.merge({"turns": 4, "has_quit": false, "had_players": false, "put_away": []})
	_tables_in(record.left_behind).map(_fill_in)


static func _tables_in(all: Variant) -> Array:
	return all.filter(func(value): return value is Dictionary) if all is Array else []
