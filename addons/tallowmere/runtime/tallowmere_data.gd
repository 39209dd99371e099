# Finds the Data record that an action works on, and tells the game maker what is missing.
#
# A record is an SCData, or the Data node that holds one. `who` is the action's title.
class_name SCDataReach
extends RefCounted

enum From { A_DATA_FILE, A_VARIABLE, DATA_ON_A_NODE }
# What can be missing. The Data check knows these numbers too.
enum Problem { NO_DATA, NO_VARIABLE, NOT_A_RECORD, NO_DATA_NODE, NO_FIELD, NO_SUCH_FIELD }

const Warnings := preload("tallowmere_warnings.gd")


static func record(machine: Node, index: int, who: String, from: int, data: Resource, data_variable: StringName,
		node_path: NodePath) -> Object:
	match from:
		From.A_DATA_FILE:
			if not data:
				_warn(machine, index, who, Problem.NO_DATA)
			return data
		From.A_VARIABLE:
			return _record_in(machine, index, who, data_variable)
	var node := SCMachineAction.node_of(machine, node_path)
	var found := _data_node_of(node)
	if not found:
		_warn(machine, index, who, Problem.NO_DATA_NODE, node)
	return found


# What the field holds now; nothing when the record, which may be missing, has no such field.
static func read(machine: Node, index: int, who: String, source: Object, field: String) -> Variant:
	if not source:
		return null
	if field.is_empty():
		_warn(machine, index, who, Problem.NO_FIELD)
		return null
	if not source.has_field(field):
		_warn(machine, index, who, Problem.NO_SUCH_FIELD, source, field)
		return null
	return source.get_field(field)


static func definition_of(source: Object) -> SCDataDefinition:
	var data: Object = source.data if source is SCDataNode else source
	return data.definition if data is SCData else null


# How the sentence goes on that begins with "Get Data on Player". `about` is what the variable holds, the node that was
# asked or the record; `named` is the variable or the field.
static func words_for(problem: int, about: Variant, named: String) -> String:
	var is_gone := typeof(about) in [TYPE_NIL, TYPE_OBJECT] and not is_instance_valid(about)
	match problem:
		Problem.NO_DATA:
			return (" has no Data picked, so there is nothing to read or change. Pick a Data file beside Data, or make "
					+ "one with Create New > Resource > SCData.")
		Problem.NO_VARIABLE:
			return (" reads its Data from a variable, and none is picked. Pick the variable, such as the one Find Row "
					+ "keeps its row in.")
		Problem.NOT_A_RECORD:
			return (": the variable %s holds %s, not a Data record, so there is nothing to read or change. Find Row "
					+ "keeps a row in a variable, and so can a Data variable under Variables in the template.") % [named,
					"nothing yet" if is_gone else str(about)]
		Problem.NO_DATA_NODE:
			return (": %s has no Data node under it, so there is nothing to read or change. Add a child "
					+ "node SCDataNode to it.") % (&"the node picked" if is_gone else about.name)
		Problem.NO_FIELD:
			return " has no field picked. Pick one beside Field, where the list shows the fields its Data has."
	var definition := definition_of(null if is_gone else about)
	var fields := ", ".join(definition.field_names()) if definition else ""
	return ": %s has no field called %s, but it has %s." % [null if is_gone else about, named,
			fields if fields else "none (pick its Data Definition, and give it fields)"]


static func _record_in(machine: Node, index: int, who: String, variable: StringName) -> SCData:
	if variable.is_empty():
		_warn(machine, index, who, Problem.NO_VARIABLE)
		return null
	var held: Variant = machine.get_value(variable)
	if is_instance_valid(held) and held is SCData:
		return held
	_warn(machine, index, who, Problem.NOT_A_RECORD, held, variable)
	return null


static func _data_node_of(node: Node) -> SCDataNode:
	if not node or node is SCDataNode:
		return node
	for child in node.get_children():
		if child is SCDataNode:
			return child
	return null


static func _warn(machine: Node, index: int, who: String, problem: Problem, about: Variant = null, named := "") -> void:
	Warnings.once(machine, index, "%s on %s%s" % [who, machine.name, words_for(problem, about, named)])
