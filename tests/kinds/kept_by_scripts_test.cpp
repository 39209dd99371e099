// Scenes in which the project's own scripts take nodes out of the tree and keep them, and mark on a grid who stands where.
#include "saves_stage.h"
#include "script_stage.hpp"

#include <godot_cpp/classes/animatable_body2d.hpp>
#include <godot_cpp/classes/area2d.hpp>
#include <godot_cpp/classes/collision_shape2d.hpp>
#include <godot_cpp/classes/tile_map_layer.hpp>
#include <godot_cpp/classes/tile_set.hpp>

using namespace stage;

// Builds small levels out of nodes and GDScript given as strings, lets the scripts change them,
// and checks that a loaded game, and often a way to the cave and back, brings back what they had
// made of them. A test puts nodes below a top node, attaches the script, calls enter(), plays, and
// then checks with a lambda. These lambdas ask scene() and in_scene() anew each time, since the
// nodes of the earlier scene may be gone. A file made with file() has to exist before a script
// loads it, and each autoload that a test registers is deleted at its end.
class KeptByScriptsTest : public SavingScenesTest {
protected:
	// For those of whom it doesn't matter where they stand: a plain Node has no position. With a
	// parent, the parent owns the new node. Without one, the caller has to see to it, and the
	// tests here build such a node up and then hand it to file().
	static Node *put_plain(const char *p_name, Node *p_parent = nullptr) {
		Node *node = memnew(Node);
		node->set_name(p_name);
		if (p_parent) {
			p_parent->add_child(node);
		}
		return node;
	}
	/// As `expect_loaded` does, and behind a door.
	template <typename Do>
	void expect_loaded_and_visited(const Do &p_expect) {
		save();
		expect_loaded(p_expect);
		// Two rounds, because the second one starts from a level that was itself put together from
		// what was remembered. What is added once too often on each return, or is forgotten after
		// the first one, shows only there.
		for (const char *visit : {"second visit", "third visit"}) {
			change(CAVE);
			change(LEVEL);
			p_expect(visit);
		}
	}
};

// In each of these scripts, `play` is what happens before the game is saved, and `is_well` whether all is in order then.
TEST_F(KeptByScriptsTest, WhatAScriptHasTakenOutOfTheTreeIsntGone) {
	// Many cases are a trap for a _ready() that simply runs again on what was saved. The shelf
	// lays out Tower and Tower2, then loses the first one and has one thing left in `held`. A
	// _ready() that ran on that shorter list would lay out a single thing by the name of Tower,
	// while is_well() looks for Tower2 with exactly one connection.
	const struct {
		const char *what;
		// Comes after the line "extends Node2D", so it begins with members or funcs. Paths such as
		// $House start at the root of the level. A case without play() is about what _ready()
		// alone has done.
		std::string script;
	} cases[] = {
			{"a battle that is to come",
					"@onready var battle = $Battle\n"
					"func _ready(): remove_child(battle)\n"
					"func is_well(): return battle and not battle.get_parent()\n"},
			{"the map behind a battle",
					"var battle\n"
					"var map\n"
					"func _ready():\n\tbattle = $Battle\n\tremove_child(battle)\n"
					"\t$Map.editor_description = 'drawn'\n"
					"func play():\n\tmap = $Map\n\tremove_child(map)\n\tadd_child(battle)\n"
					"func is_well(): return battle and (map if map else $Map).editor_description == 'drawn'\n"},
			{"the rooms of a house",
					"var rooms: Dictionary[String, Node] = {}\n"
					"func go_to(name):\n\tfor each in $House.get_children(): $House.remove_child(each)\n"
					"\t$House.add_child(rooms[name])\n"
					"func _ready():\n\tfor each in $House.get_children(): rooms[str(each.name)] = each\n"
					"\tgo_to('Hall')\n"
					"func play(): go_to('Cellar')\n"
					"func is_well(): return (rooms.size() == 2 and rooms.Hall and rooms.Cellar\n"
					"\t\tand $House.get_child_count() == 1)\n"},
			{"what was put into a room that was out at first",
					"@onready var room = $Coin\n"
					"func _ready(): remove_child(room)\n"
					"func play():\n\tadd_child(room)\n\troom.add_child(load('res://tower.tscn').instantiate())\n"
					"func is_well(): return has_node('Coin/Tower') and $Coin.get_child_count() == 1\n"},
			{"what an autoload keeps",
					"func _ready():\n\t$/root/Game.battle = $Battle\n"
					"\tremove_child($Battle)\n"
					"func is_well(): return is_instance_valid($/root/Game.battle)\n"},
			{"what somebody has who was made",
					"func play(): add_child(load('res://guard.tscn').instantiate())\n"
					"func is_well(): return $Guard.sword and not $Guard.has_node('Sword')\n"},
			{"a coin that was picked up and is to be dropped again",
					"var pool: Array[Node] = []\n"
					"func play():\n\tpool.append($Coin)\n\tremove_child($Coin)\n"
					"func is_well(): return not has_node('Coin')\n"},
			{"a spare coin, as another one was picked up",
					"var spare = load('res://coin.tscn').instantiate()\n"
					"func play(): $Coin.free()\n"
					"func is_well(): return not has_node('Coin')\n"},
			{"the level that goes as the next one comes",
					"var level: Node\n"
					"func go_to(name):\n\tif level: level.free()\n"
					"\tlevel = load('res://%s.tscn' % name).instantiate()\n\tadd_child(level)\n"
					"func _ready(): go_to('guard')\n"
					"func play(): go_to('tower')\n"
					"func is_well(): return level and level == $Tower and not has_node('Guard')\n"},
			{"a level that is the second one by now",
					"func bring():\n\tfor each in ['Guard', 'Room']: if has_node(each): get_node(each).free()\n"
					"\tadd_child(load('res://room.tscn' if $/root/Game.has_key else "
					"'res://guard.tscn').instantiate())\n"
					"func _ready(): bring()\n"
					"func play():\n\t$/root/Game.has_key = true\n\tbring()\n\t$Room/Coin.free()\n"
					"func is_well(): return not $Room.has_node('Coin')\n"},
			{"levels that are kept while others are played",
					"var levels := {}\n"
					"func go_to(name):\n"
					"\tfor each in levels.values(): if each.get_parent(): remove_child(each)\n"
					"\tif not levels.has(name): levels[name] = load('res://%s.tscn' % name).instantiate()\n"
					"\tadd_child(levels[name])\n"
					"func _ready(): go_to('guard')\n"
					"func play(): go_to('tower')\n"
					"func is_well():\n\tif levels.tower != $Tower or has_node('Guard'): return false\n"
					"\tgo_to('guard')\n\tvar is_there = has_node('Guard') and not has_node('Tower')\n"
					"\tgo_to('tower')\n\treturn is_there\n"},
			{"a first room that comes a moment later, and only once",
					"func go_to(name):\n"
					"\tfor each in ['Guard', 'Tower']: if has_node(each): get_node(each).free()\n"
					"\tadd_child(load('res://%s.tscn' % name).instantiate())\n"
					"func _ready():\n\tif has_meta('begun'): return\n\tset_meta('begun', true)\n"
					"\tawait get_tree().process_frame\n\tgo_to('guard')\n"
					"func play(): go_to('tower')\n"
					"func is_well(): return has_node('Tower') and not has_node('Guard')\n"},
			{"whom a func without a name hears",
					"var heard := 0\n"
					"func _ready():\n\tfor i in 3:\n\t\tvar tower = load('res://tower.tscn').instantiate()\n"
					"\t\tadd_child(tower)\n\t\ttower.renamed.connect(func(): heard += 1)\n"
					"func is_well():\n"
					"\tvar towers = get_children().filter(func(each): return each.scene_file_path.contains('tower'))\n"
					"\theard = 0\n\tfor tower in towers: tower.renamed.emit()\n"
					"\treturn heard == 3 and towers.size() == 3\n"},
			{"an enemy that is woken, and told whom to chase",
					"func play():\n\tvar hunter = load('res://hunter.tscn').instantiate()\n"
					"\tadd_child(hunter)\n\thunter.chased = $Hero\n\thunter.set_process(true)\n"
					"func is_well(): return (not has_node('Hunter')\n"
					"\t\tor ($Hunter.chased == $Hero and $Hunter.is_processing()))\n"},
			{"an enemy that is told whom to chase before it comes",
					"func play():\n\tvar hunter = load('res://hunter.tscn').instantiate()\n"
					"\thunter.chased = $Hero\n\tadd_child(hunter)\n"
					"func is_well(): return $Hunter.has_found and $Hunter.chased == $Hero\n"},
			{"whom an autoload knows and hears",
					"func play():\n\t$/root/Game.battle = $House\n\t$House.renamed.connect($/root/Game.hear)\n"
					"func is_well(): return $/root/Game.battle == $House and "
					"$House.renamed.is_connected($/root/Game.hear)\n"},
			{"which of the scene's own was chosen",
					"var chosen: Node\nfunc _ready(): chosen = $House\nfunc play(): chosen = $Coin\n"
					"func is_well(): return chosen == $Coin\n"},
			{"whither a thing is put back that was looked at",
					"var home := Transform2D()\nfunc play(): home = Transform2D(0, Vector2(7, 0))\n"
					"func is_well(): return home.origin == Vector2(7, 0)\n"},
			{"where the pieces of a board stand",
					"var board := [[null, null], [null, null]]\nfunc _ready(): board[0][0] = $House\n"
					"func play():\n\tboard[1][1] = $House\n\tboard[0][0] = null\n"
					"func is_well(): return board == [[null, null], [null, $House]]\n"},
			{"the resource that a card stands for",
					"var card: Resource\nvar deck := []\nfunc play():\n\tcard = load('res://coin.tscn')\n\tdeck = "
					"[card]\n"
					"func is_well(): return card == load('res://coin.tscn') and deck == [card]\n"},
			{"how much is in the bag, on the screen",
					"var bag := []\nvar shown := 0\nfunc _ready(): shown = bag.size()\n"
					"func play():\n\tbag = [load('res://coin.tscn'), null]\n\tshown = 2\n"
					"func is_well(): return shown == 2 and bag == [load('res://coin.tscn'), null]\n"},
			{"the last potion, which was drunk",
					"var bag := [load('res://coin.tscn')]\nvar belt := [load('res://coin.tscn'), null]\n"
					"func play():\n\tbag.clear()\n\tbelt[0] = null\n"
					"func is_well(): return bag == [] and belt == [null, null]\n"},
			{"a shelf that has laid out what it holds",
					"var held := [load('res://tower.tscn'), load('res://tower.tscn')]\n"
					"func _ready():\n\tfor each in held:\n\t\tvar thing = each.instantiate()\n"
					"\t\tadd_child(thing, true)\n\t\tthing.renamed.connect(func(): held.erase(each))\n"
					"func play():\n\t$Tower.renamed.emit()\n\t$Tower.free()\n"
					"func is_well(): return held.size() == 1 and $Tower2.renamed.get_connections().size() == 1\n"},
			{"cards that were dealt",
					"var deck := [load('res://coin.tscn'), load('res://tower.tscn')]\nvar hand := []\nvar is_ready := "
					"false\n"
					"func _ready():\n\thand.append(deck.pop_back())\n\tis_ready = hand.size() == 1 and hand[0] != "
					"null\n"
					"func play(): hand.append(deck.pop_back())\n"
					"func is_well(): return is_ready and hand.size() == 2 and deck.is_empty()\n"},
			{"whom it hears since a lever was pulled",
					"func hear(): pass\nfunc play(): $House.renamed.connect(hear)\n"
					"func is_well(): return $House.renamed.is_connected(hear)\n"},
			{"an enemy with the name of one who was beaten",
					"func _ready(): add_child(load('res://gunner.tscn').instantiate())\n"
					"func play():\n\t$Gunner.free()\n\tadd_child(load('res://gunner.tscn').instantiate())\n"
					"func is_well(): return $Gunner.get_child_count() == 1\n"},
			{"a cracked brick, made in _ready",
					"func _ready(): add_child(load('res://gunner.tscn').instantiate())\n"
					"func play():\n\t$Gunner.set_meta('hits', 1)\n\t$Gunner.hits = 1\n"
					"func is_well(): return $Gunner.hits == 1\n"},
			{"a gem that vanishes after a while",
					"func play():\n\tvar gem = load('res://tower.tscn').instantiate()\n\tadd_child(gem)\n"
					"\t$Clock.timeout.connect(gem.queue_free)\n"
					"func is_well(): return $Clock.timeout.is_connected($Tower.queue_free)\n"},
			{"what a machine knows",
					"var first\nfunc _ready(): first = $Hero/Machine.get_value('health')\n"
					"func play():\n\t$Hero/Machine.set_value('health', 1)\n\tfirst = 1\n"
					"func is_well(): return first == 1\n"},
			{"the weapon in a hand",
					"var weapon: Node\nvar is_armed := false\n"
					"func _ready():\n\tweapon = $House.get_child(0)\n\tis_armed = weapon != null\n"
					"func play():\n\tfor each in $House.get_children(): each.free()\n"
					"\tweapon = load('res://tower.tscn').instantiate()\n\t$House.add_child(weapon)\n"
					"func is_well(): return is_armed and weapon == $House/Tower\n"},
			{"a hotbar that is filled anew with each change",
					"func fill():\n\tfor each in $Bar.get_children(): each.queue_free()\n"
					"\tfor i in $/root/Game.items: $Bar.add_child(Label.new())\n"
					"func _ready(): fill()\n"
					"func play():\n\t$/root/Game.items = 4\n\tfill()\n"
					"func is_well(): return 4 == $Bar.get_children().filter(func(each):\n"
					"\treturn not each.is_queued_for_deletion()).size()\n"},
			{"those whom it has put below a node of its own",
					"func _ready():\n\tvar sorted = Node2D.new()\n\tadd_child(sorted)\n\tsorted.name = 'Sorted'\n"
					"\t$Coin.reparent(sorted)\n\tvar map = $Map\n\tremove_child(map)\n\tsorted.add_child(map)\n"
					"func is_well():\n\treturn $Sorted.get_child_count() == 2\n"},
			{"a customer who has gone",
					"var customer: Node\n"
					"func _ready():\n\tcustomer = load('res://tower.tscn').instantiate()\n\tadd_child(customer)\n"
					"func play():\n\tcustomer.free()\n\tcustomer = null\n"
					"func is_well(): return typeof(customer) == TYPE_NIL or is_instance_valid(customer)\n"},
			{"whom it has put on a horse",
					"func play():\n\t$Rider.reparent($House)\n\t$House/Rider.set_physics_process(false)\n"
					"func is_well(): return has_node('Rider') or not $House/Rider.is_physics_processing()\n"},
			{"the cell of a box that was pushed",
					"func play():\n\t$Rider.cell = Vector2i(3, 0)\n\t$Rider.position.x = 48\n"
					"func is_well(): return $Rider.cell == Vector2i($Rider.position / 16)\n"},
			{"a key that is told what it is before it comes, and is worn out since",
					"func play():\n\tvar loot = load('res://loot.tscn').instantiate()\n\tloot.kind = 'key'\n"
					"\tloot.cell = Vector2i(2, 1)\n\tadd_child(loot)\n\tloot.wear = 1\n\tloot.opens.append(7)\n"
					"func is_well(): return ($Loot.at_first == ['key', Vector2i(2, 1)] and $Loot.kind == 'key'\n"
					"\t\tand [$Loot.wear, $Loot.price, $Loot.opens] == [1, 20, [7]])\n"},
			{"a snake that has grown",
					"func play():\n\tvar snake = load('res://snake.tscn').instantiate()\n\tsnake.size = 2\n"
					"\tadd_child(snake)\n\tsnake.size = 4\n"
					"func is_well(): return $Snake.get_children().filter(func(each):\n"
					"\treturn not each.is_queued_for_deletion()).size() == 4\n"},
			{"a weapon with the name of the first one",
					"func play():\n\t$Coin.free()\n\tvar tower = load('res://tower.tscn').instantiate()\n"
					"\ttower.name = 'Coin'\n\tadd_child(tower)\n"
					"func is_well(): return 'tower' in $Coin.scene_file_path\n"},
			{"a key out of a room that is gone",
					"func play():\n\tvar room = load('res://room.tscn').instantiate()\n\tadd_child(room)\n"
					"\troom.get_node('Key').reparent($House)\n\troom.free()\n"
					"func is_well(): return $House.has_node('Key')\n"},
			{"a wave that is still to come",
					"var wave := []\n"
					"func _ready():\n\tfor each in $House.get_children():\n\t\twave.append(str(each.name))\n"
					"\t\teach.queue_free()\n"
					"func is_well(): return wave == ['Hall', 'Cellar'] and not $House.get_child_count()\n"},
			{"the same in a level that came later",
					"func play(): add_child(load('res://trap.tscn').instantiate())\n"
					"func is_well(): return $Trap.wave == ['Foe']\n"},
			{"the last wave in a level that came later",
					"func play():\n\tadd_child(load('res://nest.tscn').instantiate())\n\t$Nest.waves.clear()\n"
					"func is_well(): return $Nest.has_begun and $Nest.waves.is_empty()\n"},
			{"a turret with the gun that it was given, and what it makes for itself",
					"func play():\n\tvar turret = load('res://turret.tscn').instantiate()\n"
					"\tturret.add_child(load('res://tower.tscn').instantiate())\n\tadd_child(turret)\n"
					"func is_well(): return ($Turret.has_gun and $Turret.get_child_count() == 2\n"
					"\t\tand $House.get_child_count() == 3)\n"},
			{"a turret with a broken shield",
					"func play():\n\tadd_child(load('res://turret.tscn').instantiate())\n\t$Turret/Coin.free()\n"
					"func is_well(): return $Turret.get_child_count() == 0\n"},
			{"the rest of a wave",
					"var wave: Array[Node] = []\n"
					"func play():\n\tfor i in 3:\n\t\twave.append(load('res://tower.tscn').instantiate())\n"
					"\t\tadd_child(wave[i])\n\twave.pop_front().free()\n"
					"func is_well(): return (wave.size() == 2\n"
					"\t\tand wave.all(func(each): return each and each.get_parent() == self))\n"},
			{"a wave with a dead one still in its list",
					"var wave := []\n"
					"func play():\n\tfor i in 3:\n\t\twave.append(load('res://tower.tscn').instantiate())\n"
					"\t\tadd_child(wave[i])\n\twave[0].free()\n"
					"func is_well(): return (wave.size() == 3\n\t\tand wave.filter(func(each): return "
					"is_instance_valid(each) and each.get_parent() == self).size() == 2)\n"},
			{"a wave that was beaten, in an autoload",
					"var score := 0\n"
					"func _ready():\n\t$/root/Game.wave.clear()\n\tfor i in 3:\n"
					"\t\tvar tower = load('res://tower.tscn').instantiate()\n"
					"\t\tadd_child(tower)\n\t\t$/root/Game.wave.append(tower)\n"
					"func play():\n\tfor each in $/root/Game.wave: each.free()\n\t$/root/Game.wave.clear()\n"
					"func is_well(): return $/root/Game.wave.is_empty() == not has_node('Tower')\n"},
			{"the last of a wave, whom each was given a number",
					"var wave := []\nvar numbers := {}\n"
					"func _ready():\n\tfor i in 3:\n\t\tvar tower = load('res://tower.tscn').instantiate()\n"
					"\t\tadd_child(tower)\n\t\twave.append(tower)\n\t\tnumbers[tower] = i\n"
					"func play():\n\twave.pop_front().free()\n"
					"func is_well(): return numbers.get(wave.back()) == 2 and wave.size() == (3 if has_node('Tower') "
					"else 2)\n"},
			{"crates that were pushed and broken",
					"func _ready():\n\tfor i in 3:\n\t\tvar crate = Node2D.new()\n\t\tcrate.position.x = i\n"
					"\t\tcrate.set_meta('crate', i)\n\t\tadd_child(crate)\n"
					"func crates(): return get_children().filter(func(each): return each.has_meta('crate'))\n"
					"func play():\n\tcrates()[2].position.x = 9\n\tcrates()[1].free()\n"
					"func is_well(): return crates().map(func(each): return each.position.x) == [0.0, 9.0]\n"},
			{"a bullet on its way that is used again",
					"func _ready():\n\t$House.process_mode = PROCESS_MODE_DISABLED\n"
					"\t$Map.set_deferred('process_mode', PROCESS_MODE_DISABLED)\n"
					"func play():\n\tfor each in [$House, $Map]: each.process_mode = PROCESS_MODE_INHERIT\n"
					"func is_well(): return $House.can_process() and $Map.can_process()\n"},
			{"bullets that are used again",
					"var bullets := []\n"
					"func _ready():\n\tfor i in 3:\n\t\tbullets.append(load('res://tower.tscn').instantiate())\n"
					"\t\tadd_child(bullets[i])\n"
					"func is_well(): return (bullets.all(func(each): return each and each.get_parent() == self)\n"
					"\t\tand bullets.size() == 3 and get_children().filter(func(each): return "
					"each.scene_file_path).size() == 4)\n"},
			{"a pool whose enemies are all out",
					"var pool := []\n"
					"func _ready():\n\tfor i in 2:\n\t\tpool.append(load('res://tower.tscn').instantiate())\n"
					"\t\tadd_child(pool[i])\n"
					"func play(): pool.clear()\n"
					"func is_well(): return has_node('Tower') and pool.is_empty()\n"},
			{"what grows in each bed, and whether it was watered",
					"var beds: Dictionary[Vector2i, Dictionary] = {}\nvar pots: Array[Dictionary] = []\n"
					"func play():\n\tadd_child(load('res://tower.tscn').instantiate())\n"
					"\tbeds[Vector2i(2, 3)] = {plant = $Tower, pot = $House}\n"
					"\tpots.append({pot = $House, is_watered = true, cells = {7: [0.5]}})\n"
					"func is_well(): return (beds == {Vector2i(2, 3): {plant = $Tower, pot = $House}}\n"
					"\t\tand pots == [{pot = $House, is_watered = true, cells = {7: [0.5]}}])\n"},
			{"how many there are of each thing in the bag, on the screen",
					"var bag: Dictionary[Resource, int] = {}\nvar slots := []\nvar shown := 0\n"
					"func _ready(): shown = bag.get(load('res://coin.tscn'), 0)\n"
					"func play():\n\tbag[load('res://coin.tscn')] = 3\n\tshown = 3\n"
					"\tslots = [{thing = load('res://coin.tscn'), count = 3}, {thing = null, count = 0}]\n"
					"func is_well(): return (shown == 3 and bag == {load('res://coin.tscn'): 3}\n"
					"\t\tand slots == [{thing = load('res://coin.tscn'), count = 3}, {thing = null, count = 0}])\n"},
			{"what a chest has in its metadata",
					"var counts: Dictionary[Resource, int] = {}\nvar best: Resource\n"
					"func _ready():\n\tif $House.has_meta('counts'): counts = $House.get_meta('counts')\n"
					"\tif $House.has_meta('best'): best = $House.get_meta('best')\n"
					"func play():\n\tbest = load('res://coin.tscn')\n\tcounts[best] = 3\n"
					"\t$House.set_meta('counts', counts)\n\t$House.set_meta('best', best)\n"
					"\t$House.set_meta('rows', [{thing = best}])\n"
					"func is_well(): return (is_same($House.get_meta('counts'), counts) and counts.values() == [3]\n"
					"\t\tand best == load('res://coin.tscn') and $House.get_meta('rows') == [{thing = best}])\n"},
			{"a bag whose places were all the same at first",
					"const NOTHING := {thing = null, count = 0}\nvar bag := [{}, {}]\nvar belt := [NOTHING, NOTHING]\n"
					"func _ready(): bag.fill({thing = null, count = 0})\n"
					"func play(): for all in [bag, belt]: for i in 2: all[i] = {thing = load('res://coin.tscn'), count "
					"= i}\n"
					"func is_well(): return [bag, belt].all(func(all): return (all[0].count == 0 and all[1].count == "
					"1\n"
					"\t\tand all[0].thing == load('res://coin.tscn')))\n"},
			{"how much each enemy bears",
					"var foes := []\n"
					"func _ready():\n\tfor each in $House.get_children(): foes.append({foe = each, bears = 3})\n"
					"func play(): foes[1].bears = 1\n"
					"func is_well(): return foes == [{foe = $House/Hall, bears = 3}, {foe = $House/Cellar, bears = "
					"1}]\n"},
			{"a chest that was filled only once",
					"var chest := []\nfunc _ready():\n\tif has_meta('is_full'): return\n\tset_meta('is_full', true)\n"
					"\tchest = [load('res://coin.tscn'), load('res://tower.tscn')]\n"
					"func play(): chest.pop_back()\n"
					"func is_well(): return chest == [load('res://coin.tscn')]\n"},
			{"the last of several potions",
					"var bag := {load('res://coin.tscn'): 2}\nvar slots := [{thing = load('res://coin.tscn'), count = "
					"2}]\n"
					"func play():\n\tbag.clear()\n\tslots[0] = {thing = null, count = 0}\n"
					"func is_well(): return bag == {} and slots == [{thing = null, count = 0}]\n"},
			{"what an autoload and a hero both have",
					"func _ready():\n\tvar tower = load('res://tower.tscn').instantiate()\n"
					"\ttower.set_meta('about', $/root/Game.hero)\n\tadd_child(tower)\n"
					"func is_well(): return is_same($Tower.get_meta('about'), $/root/Game.hero)\n"},
			{"a key that is in the bag, or gone",
					"func play():\n\t$/root/Game.has_key = true\n\t$Key.reparent($Bar)\n"
					"func is_well(): return $Bar.has_node('Key') and not has_node('Key')\n"},
	};
	// One autoload serves all cases, and the loop sets back nothing but `has_key`. A case that
	// relies on another member has to set it itself, as the beaten wave does when it clears `wave`
	// in its _ready(). Reading `last` runs a getter that takes the first entry of an empty array,
	// which is a script error: whoever goes through all properties of an autoload comes upon it,
	// though no case asks for it.
	Node *game = autoload("Game",
			compiled("extends Node\nvar has_key := false\nvar battle\nvar wave := []\nvar items := 3\n"
					 "var hero := {level = 1}\nfunc hear(): "
					 "pass\n"
					 "var last: Dictionary:\n\tget: return [][0]\n"));
	// The sword is looked up by @onready before the body of _ready() takes it out, so `sword`
	// holds a node that has no parent. The guard thus hides something in the same way as the level
	// does in other cases, but one scene further down, and in a scene that is made while the game
	// runs.
	Node *guard = put_plain("Guard");
	put_plain("Sword", guard);
	guard->set_script(compiled("extends Node\n@onready var sword = $Sword\nfunc _ready(): remove_child(sword)\n"));
	file("res://guard.tscn", guard);
	// Serves two cases. In one, the level brings it instead of the guard once Game.has_key is set,
	// and it loses its Coin. In the other, its Key is moved to $House before the room is freed, so
	// the key outlives the scene out of which it came.
	Node *room = put_plain("Room");
	put_plain("Key", room)->set_script(compiled("extends Node\n"));
	put_plain("Coin", room);
	file("res://room.tscn", room);
	file("res://tower.tscn", put_plain("Tower"));
	// Its _ready() writes down the names of its children and frees them. The list has to be
	// ['Foe'] afterwards: empty, if the foe was already gone as _ready() ran, and with two
	// entries, if the list had been filled before that.
	Node *trap = put_plain("Trap");
	put_plain("Foe", trap);
	trap->set_script(compiled("extends Node\nvar wave := []\nfunc _ready():\n\tfor each in get_children():\n"
							  "\t\twave.append(str(each.name))\n\t\teach.queue_free()\n"));
	file("res://trap.tscn", trap);
	// Of two waves, _ready() takes the first, and play() clears the rest. In the loaded game
	// `has_begun` tells with which list _ready() ran: pop_front() on an empty array gives null, so
	// had the empty list been there too early, `has_begun` would be false. The initialiser of
	// `waves` runs as the script is attached, so tower.tscn must be filed before this.
	Node *nest = put_plain("Nest");
	nest->set_script(compiled("extends Node\nvar waves := [load('res://tower.tscn'), load('res://tower.tscn')]\n"
							  "var has_begun := false\nfunc _ready(): has_begun = waves.pop_front() != null\n"));
	file("res://nest.tscn", nest);
	// `has_gun` is true only if the Tower was below the turret before its _ready(). That also
	// makes a Coin for itself and a Tower for its neighbour $House, hence the counts in the case
	// with the gun: Tower and Coin are 2, and Hall, Cellar and Tower are 3. Running _ready() on
	// top of what was kept would give more. The coin is loaded in _ready(), so its file may come
	// further down.
	Node *turret = put_plain("Turret");
	turret->set_script(compiled("extends Node\nvar has_gun := false\nfunc _ready():\n\thas_gun = has_node('Tower')\n"
								"\tadd_child(load('res://coin.tscn').instantiate())\n"
								"\t$'../House'.add_child(load('res://tower.tscn').instantiate())\n"));
	file("res://turret.tscn", turret);
	// Adds a Timer without a name, so a second one would go unnoticed but for get_child_count().
	// `hits` is read from the metadata in _ready() with 2 as the default, so the cracked brick is
	// right if the metadata is there before _ready(), or if the variable is put back after it.
	Node *gunner = put_plain("Gunner");
	gunner->set_script(compiled("extends Node\nvar hits := 2\nfunc _ready():\n\thits = get_meta('hits', 2)\n"
								"\tadd_child(Timer.new())\n"));
	file("res://gunner.tscn", gunner);
	// `has_found` remembers whether `chased` was known before _ready(), which is how the two cases
	// with a hunter differ. Since the script has a _process(), Godot would switch processing on by
	// itself. _ready() turns it off, so that a hunter who is processing must have been woken
	// later.
	Node *hunter = put_plain("Hunter");
	hunter->set_script(compiled(
			"extends Node\nvar chased: Node\nvar has_found := false\n"
			"func _ready():\n\thas_found = chased != null\n\tset_process(false)\nfunc _process(_delta): pass\n"));
	file("res://hunter.tscn", hunter);
	// Shows which values come before _ready() and which after. `at_first` must hold the kind and
	// the cell that were set before add_child(). The price is doubled in _ready(), from 10 to 20,
	// so it would be 40 if the saved 20 were put in first and _ready() ran on it. `wear` and
	// `opens` were changed after _ready().
	Node *loot = put_plain("Loot");
	loot->set_script(
			compiled("extends Node\n@export var kind := 'coin'\n@export var wear := 3\n@export var price := 10\n"
					 "@export var opens: Array[int] = []\nvar cell: Vector2i\nvar at_first := []\n"
					 "func _ready():\n\tat_first = [kind, cell]\n\tprice *= 2\n"));
	file("res://loot.tscn", loot);
	// The setter builds the snake anew, but only once the node is ready. In its case, size = 2 is
	// merely stored, add_child() makes two towers, and size = 4 queues these for deletion and
	// makes four new ones. So is_well() leaves out those that are queued, and has to find 4, not 6
	// or 8.
	Node *snake = put_plain("Snake");
	snake->set_script(compiled(
			"extends Node\n@export var size := 1:\n\tset(to):\n\t\tsize = to\n"
			"\t\tif is_node_ready(): _ready()\nfunc _ready():\n\tfor each in get_children(): each.queue_free()\n"
			"\tfor i in size: add_child(load('res://tower.tscn').instantiate())\n"));
	file("res://snake.tscn", snake);
	// Kept in a variable because each level below gets its own Coin from it. As an instance of a
	// file, that Coin has a scene_file_path, which is why the case of the bullets counts 4
	// children with such a path: three towers and this one.
	const Ref<PackedScene> coin = file("res://coin.tscn", put_plain("Coin"));
	for (const auto &each : cases) {
		Node *top = put("Level");
		put("Hero", top, Vector2(), hero_design);
		put_plain("Foe", put_plain("Battle", top));
		put_plain("Hill", put_plain("Map", top));
		Node *house = put_plain("House", top);
		put_plain("Hall", house);
		put_plain("Cellar", house);
		top->add_child(coin->instantiate());
		below(top, "Timer", "Clock");
		// The level's own Key goes away in _ready() if the player has one already, unless it lies
		// in the Bar. So in the case of the bag, the key that comes with the scene frees itself on
		// the way back, and the one that was moved to the Bar has to be there nevertheless.
		put_plain("Key", top)
				->set_script(compiled("extends Node\nfunc _ready():\n"
									  "\tif $/root/Game.has_key and get_parent().name != 'Bar': queue_free()\n"));
		// The cell is worked out from the position in _ready(). The case of the pushed box sets
		// the cell to (3, 0) and x to 48, and 48 / 16 is 3 again, so the two agree or the test
		// fails. The empty _physics_process() is there so that physics processing is on by default
		// and a case can tell that it was switched off.
		put("Rider", top)
				->set_script(compiled("extends Node2D\n@onready var cell := Vector2i(position / 16)\n"
									  "func _physics_process(_delta): pass\n"));
		below(top, "HBoxContainer", "Bar");
		// Two of the cases set it and the autoload stays. Without this, the Key of every later
		// level would free itself in _ready().
		game->set("has_key", false);
		// To call a func that the script doesn't have would be an error.
		const bool plays = each.script.find("func play") != std::string::npos;
		// Initialisers such as `var spare = load(...)` run here already, before the level is in
		// the tree, so the files that they name must exist by now. What begins with $ waits for
		// _ready().
		top->set_script(compiled("extends Node2D\n" + each.script));
		enter(top);
		if (plays) {
			scene()->call("play");
		}
		// If is_well() ends with a script error, the call gives null, which counts as false, so a
		// missing node in one of its paths is a failure too. The hero is asked for in each case,
		// because what is done about the script's nodes must not cost the level its other ones.
		const auto expect = [&](const char *how) {
			EXPECT_TRUE(scene()->call("is_well").booleanize()) << each.what << " " << how;
			EXPECT_TRUE(in_scene("Hero")) << each.what << " " << how;
		};
		expect("at first");
		// Before the visit, so that what is saved is the level as play() left it, and not what the
		// way to the cave and back has made of it.
		save();
		change(CAVE);
		change(LEVEL);
		expect("after a visit");
		expect_loaded(expect);
	}
	memdelete(game);
}

// Scripts begin with the first of two places, or of those in a list.
TEST_F(KeptByScriptsTest, AGameIsLoadedInThePlaceInWhichItWasSaved) {
	for (const char *script : {"@onready var house = $House\n@onready var garden = $Garden\n"
							   "func _ready(): remove_child(garden)\n"
							   "func play():\n\tremove_child(house)\n\tadd_child(garden)\n",
				 "var places := {}\n"
				 "func go_to(place):\n\tfor each in places.values(): if each.get_parent(): remove_child(each)\n"
				 "\tadd_child(places[place])\n"
				 "func _ready():\n\tfor each in ['House', 'Garden']: places[each] = get_node(each)\n\tgo_to('House')\n"
				 "func play(): go_to('Garden')\n"}) {
		Node *top = put("Level");
		put_plain("Gnome", put_plain("House", top));
		put_plain("Gnome", put_plain("Garden", top));
		top->set_script(compiled("extends Node2D\n" + std::string(script)));
		enter(top);
		scene()->call("play");
		// There is a Gnome in either place, and a new one in the file of the scene. The metadata
		// tells that the one found after loading is the one who was here, and not just one of the
		// same name.
		in_scene("Garden/Gnome")->set_meta("hat", "red");
		save();
		expect_loaded([&](const char *how) {
			EXPECT_FALSE(in_scene("House")) << how << script;
			// Leaves only the lambda if the gnome isn't there, and so keeps the next line from
			// calling a null pointer.
			ASSERT_TRUE(in_scene("Garden/Gnome")) << how << script;
			EXPECT_EQ(in_scene("Garden/Gnome")->get_meta("hat", ""), Variant("red")) << how << script;
		});
	}
}

// It would cover the map for ever, since no script waits for its end in the loaded game. But somebody may as well wait for a walker.
TEST_F(KeptByScriptsTest, AnAwaitedBattleIsOverInALoadedGame) {
	const Ref<GDScript> ends = compiled("extends Node\nsignal ended");
	Node *top = put("Level");
	for (const char *type : {"CanvasLayer", "Node2D"}) {
		Node *fight = below(top, type, type);
		fight->set_script(ends);
		// It was put below the top only to be made. Taken out again, it becomes the root of a file
		// of its own, and the level has none of the two until begin() brings them.
		top->remove_child(fight);
		file(("res://" + std::string(type) + ".tscn").c_str(), fight);
	}
	put("Hero", top, Vector2(), hero_design);
	top->set_script(compiled(
			"extends Node2D\nfunc begin(type, name):\n\tvar made = load('res://%s.tscn' % type).instantiate()\n"
			"\tmade.name = name\n\tadd_child(made)\n\tawait made.ended\n\tmade.queue_free()\n"
			"func _ready(): begin('CanvasLayer', 'Intro')\n"));
	enter(top);
	scene()->call("begin", "CanvasLayer", "Battle");
	scene()->call("begin", "Node2D", "Walker");
	save();
	expect_loaded([&](const char *how) {
		EXPECT_FALSE(in_scene("Battle")) << how;
		EXPECT_TRUE(in_scene("Walker")) << how;
		ASSERT_TRUE(in_scene("Intro")) << how;
		// Proves that the script in the loaded game really waits for this Intro: queue_free()
		// comes after its await. The short run lets the deletion happen.
		in_scene("Intro")->emit_signal("ended");
		run(0.1);
		EXPECT_FALSE(in_scene("Intro")) << how;
	});
}

// Scripts make a mark for each of them in _ready, and it goes with him.
TEST_F(KeptByScriptsTest, EachOneWhoIsLeftHasHisMark) {
	Node *top = put("Level");
	put("Hero", top, Vector2(), hero_design);
	for (const char *name : {"Anne", "Bob", "Cora", "Drake"}) {
		// The group is persistent, so that it is part of the scene when that is packed. _ready()
		// finds the pirates by it.
		put(name, top)->add_to_group("pirates", true);
	}
	below(top, "VBoxContainer", "Marks");
	top->set_script(
			compiled("extends Node2D\nfunc _ready():\n\tfor each in ['First', 'Second']:\n"
					 "\t\tvar named = Button.new()\n\t\tnamed.name = each\n\t\t$Marks.add_child(named)\n"
					 "\tfor each in get_tree().get_nodes_in_group('pirates'):\n\t\tvar mark = Button.new()\n"
					 "\t\tmark.text = each.name\n\t\teach.tree_exited.connect(mark.queue_free)\n"
					 "\t\t$Marks.add_child(mark)\n"
					 "func marks(): return ','.join($Marks.get_children().map(func(mark): return mark.text))\n"));
	enter(top);
	in_scene("Bob")->call("queue_free");
	// Bob is freed at the end of a frame, and only as he leaves the tree is his mark queued in
	// turn.
	run(0.1);
	const auto expect = [&](const char *how) {
		// First and Second have no text, so the joined row begins with two empty entries, which
		// gives the two commas before Anne. A mark that came back for Bob, or one that is there
		// twice, would show in the same string.
		EXPECT_EQ(scene()->call("marks"), Variant(",,Anne,Cora,Drake")) << how;
	};
	expect("at first");
	expect_loaded_and_visited(expect);
}

// An autoload knows where something grows, and the scene's script makes the plants of it in _ready, which have no names.
TEST_F(KeptByScriptsTest, AFieldKnowsWhichPlantGrowsWhere) {
	Node *game = autoload("Game", compiled("extends Node\nvar plots := []"));
	file("res://plant.tscn", put("Plant"));
	// First all of `harvested` are taken away, then all of `planted` are added. From the plots 1,
	// 2, 3, 4, the second case makes 2, 3, 4, 5. The last one makes 2, 3, 4, 1: the same plots as
	// at first, but with a new plant and in another order.
	const struct {
		const char *what;
		Array harvested;
		Array planted;
	} cases[] = {
			{"the first one harvested", Array::make(1), Array()},
			{"the first one harvested, and one planted", Array::make(1), Array::make(5)},
			{"two harvested, and two planted", Array::make(1, 3), Array::make(5, 6)},
			{"harvested and planted again", Array::make(1), Array::make(1)},
	};
	for (const auto &[what, harvested, planted] : cases) {
		// Harvesting and planting change this list, so each case starts from a fresh one, and
		// before its level is entered, since _ready() reads it.
		game->set("plots", Array::make(1, 2, 3, 4));
		Node *top = put("Level");
		put("Hero", top, Vector2(), hero_design);
		top->set_script(compiled(R"(extends Node2D
var plants := {}
func _ready():
	for plot in $/root/Game.plots: show_plant(plot)
func show_plant(plot):
	plants[plot] = load("res://plant.tscn").instantiate()
	plants[plot].position.x = plot - 1
	add_child(plants[plot])
func plant(plot):
	$/root/Game.plots.append(plot)
	show_plant(plot)
func harvest(plot):
	$/root/Game.plots.erase(plot)
	plants[plot].queue_free()
	plants.erase(plot)
func known(): return plants.keys().map(func(plot): return int(plants[plot].position.x) + 1)
func seen(): return get_children().filter(func(each): return "plant" in each.scene_file_path).size()
)"));
		enter(top);
		for (int i = 0; i < harvested.size(); i++) {
			scene()->call("harvest", harvested[i]);
		}
		// A harvested plant is only queued for deletion, and seen() counts every child that comes
		// from the file of the plant. It has to be gone before the game is saved and the rest are
		// counted.
		run(0.1);
		for (int i = 0; i < planted.size(); i++) {
			scene()->call("plant", planted[i]);
		}
		const auto expect = [&, what = what](const char *how) {
			// known() works the plot out from where the plant stands: plot 3 stands at x = 2, and
			// 2 + 1 is 3 again. If a key led to another plot's plant, its number would differ
			// here. The order counts too, as both sides are arrays.
			EXPECT_EQ(scene()->call("known"), game->get("plots")) << what << ", " << how;
			EXPECT_EQ(scene()->call("seen"), Variant(Array(game->get("plots")).size())) << what << ", " << how;
		};
		expect_loaded_and_visited(expect);
	}
	memdelete(game);
}

// But a list that the player has changed is as it was.
TEST_F(KeptByScriptsTest, AShopHasThePricesOfTheNewestVersion) {
	file("res://rod.tscn", put_plain("Rod"));
	for (const bool is_sold : {false, true}) {
		// Has to be set before the script is attached, because the initialiser of `wares` reads it
		// there and then. It does so by way of Engine, as a node that isn't in the tree yet has no
		// get_tree(). The second pass also needs it set back from 8.
		tree->set_meta("price", 5);
		Node *top = put("Level");
		put("Hero", top, Vector2(), hero_design);
		top->set_script(compiled("extends Node2D\nvar wares := [{thing = load('res://rod.tscn'), count = 3,\n"
								 "\tprice = Engine.get_main_loop().get_meta('price', 5)}]\n"
								 "func sell(): wares[0].count -= 1\n"
								 "func told(): return [wares[0].count, wares[0].price]\n"));
		enter(top);
		if (is_sold) {
			scene()->call("sell");
		}
		// Also where that has been loaded already.
		for (int round = 0; round < 2; round++) {
			save();
			tree->set_meta("price", 8);
			expect_loaded([&](const char *how) {
				EXPECT_EQ(scene()->call("told"), Variant(is_sold ? Array::make(2, 5) : Array::make(3, 8)))
						<< how << round;
			});
		}
	}
	// It lies on the tree and not on the level, so it wouldn't go away with the scene.
	tree->remove_meta("price");
}

// Scripts list them in _ready with those who were there before.
TEST_F(KeptByScriptsTest, AnAnimalThatWasBoughtElsewhereIsInItsPen) {
	Node *game = autoload("Game", compiled("extends Node\nvar animals := []"));
	for (const char *name : {"Hen", "Cow", "Calf"}) {
		file(("res://" + std::string(name) + ".tscn").c_str(), put(name));
	}
	// `left` is what the player has made of the pen, with the Cow added at the end, as she was
	// bought while he was away. A Hen whom play() struck off the list must not come back, although
	// Game.animals still names her and _ready() adds her anew. The second case goes from Hen to
	// Calf, and then to Calf, Cow.
	const struct {
		const char *script;
		Array left;
	} cases[] = {
			{"pen.clear()", Array::make("Cow")},
			{"pen.pop_front(); add('Calf')", Array::make("Calf", "Cow")},
			{"add('Calf')", Array::make("Hen", "Calf", "Cow")},
	};
	for (const auto &[script, left] : cases) {
		game->set("animals", Array::make("Hen"));
		Node *top = put("Level");
		put("Hero", top, Vector2(), hero_design);
		top->set_script(compiled("extends Node2D\nvar pen: Array[Node] = []\n"
								 "func _ready(): for each in $/root/Game.animals: add(each)\n"
								 "func add(name):\n\tpen.append(load('res://%s.tscn' % name).instantiate())\n"
								 "\tadd_child(pen.back())\n"
								 "func play(): " +
				std::string(script) + "\nfunc listed(): return pen.map(func(each): return str(each.name))\n"));
		enter(top);
		scene()->call("play");
		change(CAVE);
		game->set("animals", Array::make("Hen", "Cow"));
		// On the first return the Cow is new. On the second one she belongs to those who were
		// there before, and must not be added again.
		for (int visit = 0; visit < 2; visit++) {
			change(LEVEL);
			EXPECT_EQ(scene()->call("listed"), Variant(left)) << script << visit;
			change(CAVE);
		}
	}
	memdelete(game);
}

// Nobody else would let it down again.
TEST_F(KeptByScriptsTest, ACrateThatAScriptHoldsUpIsInTheHandOfWhoComesBack) {
	// It would push him out of the world, unless one of them passes through the other. The script ends only what it had begun.
	for (const bool hero_passes : {false, true}) {
		Node *top = put("Level");
		Node *hero = below(top, "CharacterBody2D", "Hero");
		hero->add_child(machine_for(hero_design));
		// An exception stands only in the list of the body on which it was added. passing() tells
		// whether the crate has one for the hero and whether the hero has one for the crate, in
		// this order, and gives an empty list if nothing is held. With hero_passes false, that is
		// [true, false].
		hero->set_script(compiled("extends CharacterBody2D\nvar held: Node\nfunc take(crate, passes):\n\theld = crate\n"
								  "\tcrate.freeze = true\n\tif passes: add_collision_exception_with(crate)\n"
								  "\telse: crate.add_collision_exception_with(self)\n"
								  "func passing(): return [self in held.get_collision_exceptions(), "
								  "held in get_collision_exceptions()] if held else []\n"));
		below(top, "RigidBody2D", "Crate");
		enter(top);
		in_scene("Hero")->call("take", in_scene("Crate"), hero_passes);
		save();
		const auto expect = [&](const char *how) {
			// It has to be on the same side as before, and not on both: the script would take away
			// only its own.
			EXPECT_EQ(in_scene("Hero")->call("passing"), Variant(Array::make(!hero_passes, hero_passes))) << how;
		};
		expect_loaded(expect);
		change(CAVE);
		change(LEVEL);
		expect("behind a door");
	}
}

// It was bought elsewhere. But what the script has chosen since its _ready is as it was left.
TEST_F(KeptByScriptsTest, ABoatHasTheRodThatThePlayerHasByNow) {
	Node *game = autoload("Game", compiled("extends Node\nvar rod: Resource\n"));
	Ref<PackedScene> rods[3];
	for (int i = 0; i < 3; i++) {
		rods[i] = file(("res://rod" + std::to_string(i) + ".tscn").c_str(), put_plain("Rod"));
	}
	game->set("rod", rods[0]);
	Node *top = put("Level");
	put("Hero", top, Vector2(), hero_design);
	// `speed` is no value of its own, but reaches through `bar`, which @onready sets. Before that,
	// `bar` is null, and to read or write `speed` is a script error. So whoever puts this script's
	// variables back has to mind the order.
	put("Boat", top)
			->set_script(compiled("extends Node2D\n@onready var rod: Resource = $/root/Game.rod\n"
								  "var bait: Resource = load('res://rod0.tscn')\n"
								  "@onready var bar = self\nvar speed:\n\tget: return bar.rotation\n\tset(value): "
								  "bar.rotation = value\n"));
	enter(top);
	in_scene("Boat")->set("bait", rods[2]);
	// The second round hands back the rod with which the level was first entered, so the boat has
	// to follow the autoload there and back again.
	for (const Ref<PackedScene> &rod : {rods[1], rods[0]}) {
		change(CAVE);
		game->set("rod", rod);
		change(LEVEL);
		EXPECT_EQ(in_scene("Boat")->get("rod"), Variant(rod));
		EXPECT_EQ(in_scene("Boat")->get("bait"), Variant(rods[2]));
	}
	memdelete(game);
}

// What the script has put there since its _ready is as it was left, unless it knows of other wares by now.
TEST_F(KeptByScriptsTest, AShopHasTheWaresThatTheGameKnowsByNow) {
	Node *game = autoload("Game", compiled("extends Node\nvar wares := []\n"));
	const Ref<Resource> rod = file("res://rod.tscn", put_plain("Rod")), net = file("res://net.tscn", put_plain("Net"));
	for (const char *ware : {"each", "{item = each, count = 3}"}) {
		for (const bool in_shop : {false, true}) {
			game->set("wares", Array::make(rod));
			Node *top = put("Level");
			put("Hero", top, Vector2(), hero_design);
			Node *shop = in_shop ? put("Shop", top) : top;
			shop->set_script(compiled("extends Node2D\nvar wares := []\nfunc _ready():\n"
									  "\tfor each in $/root/Game.wares: wares.append(" +
					std::string(ware) + ")\n"));
			enter(top);
			// Arrays are shared and not copied, so clear() on what this returns empties the
			// script's own list. It is looked up at each call, since the shop is another node
			// after each visit.
			const auto wares = [&] { return Array((in_shop ? in_scene("Shop") : scene())->get("wares")); };
			for (int visit = 0; visit < 2; visit++) {
				wares().clear();
				change(CAVE);
				change(LEVEL);
				EXPECT_EQ(wares().size(), 0) << ware << in_shop << visit;
			}
			change(CAVE);
			// Until now the game knew the rod alone, and the shop had sold it. With the net there
			// is something new, so both wares are expected, the rod among them.
			game->set("wares", Array::make(rod, net));
			change(LEVEL);
			EXPECT_EQ(wares().size(), 2) << ware << in_shop;
		}
	}
	memdelete(game);
}

// It was filled with as much as the last time, but some of that was used up meanwhile.
TEST_F(KeptByScriptsTest, TheBarShowsWhatIsInTheBagBehindADoor) {
	Node *bag = autoload("Bag",
			compiled("extends Node\nsignal changed\nvar things := []\n"
					 "func have(all):\n\tthings = all\n\tchanged.emit()\n"));
	Node *top = put("Level");
	put("Hero", top, Vector2(), hero_design);
	below(below(top, "CanvasLayer", "Screen"), "HBoxContainer", "Bar")
			->set_script(compiled(
					"extends HBoxContainer\nvar slots := []\n"
					"func _ready():\n\t$/root/Bag.changed.connect(fill)\n\tfill()\n"
					"func fill():\n\tfor each in get_children(): each.queue_free()\n\tslots.clear()\n"
					"\tfor each in $/root/Bag.things:\n\t\tvar slot = Button.new()\n"
					"\t\tslot.text = each\n\t\tadd_child(slot)\n\t\tslots.append({thing = each, slot = slot})\n"
					"func known(): return slots.map(func(each): return each.thing if each.slot.text == each.thing else "
					"'')\n"
					"func shown(): return get_children().map(func(slot): return slot.text)\n"));
	bag->call("have", Array::make("key"));
	enter(top);
	for (const Array &found : {Array::make("crown"), Array(), Array::make("lamp", "rope")}) {
		bag->call("have", Array());
		// fill() only queues the old buttons for deletion, and shown() lists every child. They
		// have to be gone before the level is left.
		run(0.1);
		change(CAVE);
		bag->call("have", found);
		change(LEVEL);
		EXPECT_EQ(in_scene("Screen/Bar")->call("shown"), Variant(found));
	}
	// Here the bag is changed without emptying the Bar beforehand: it goes from lamp and rope to
	// the rope alone. known() gives a thing only if the button beside it in `slots` has its text,
	// and an empty string otherwise, so a slot that was joined with the wrong button is noticed.
	for (const Array &left : {Array::make("rope"), Array()}) {
		change(CAVE);
		bag->call("have", left);
		change(LEVEL);
		EXPECT_EQ(in_scene("Screen/Bar")->call("known"), Variant(left));
	}
	memdelete(bag);
}

// In a loaded game, the button is the one that was saved.
TEST_F(KeptByScriptsTest, BehindADoorAButtonSellsWhatThereIsByNow) {
	Node *shop = autoload("Shop",
			compiled("extends Node\nsignal sold(thing)\nvar things := ['rope', 'lamp']\nvar all := []\n"
					 "func _init(): sold.connect(func(thing): all.append(thing))\nfunc sell(thing): "
					 "all.append(thing)\n"));
	Node *top = put("Level");
	put("Hero", top, Vector2(), hero_design);
	below(top, "Button", "First");
	below(top, "VBoxContainer", "Others");
	top->set_script(compiled("extends Node2D\nfunc _ready():\n\toffer($First, $/root/Shop.things[0])\n"
							 "\tfor i in 2:\n\t\tvar button = Button.new()\n\t\t$Others.add_child(button)\n"
							 "\t\toffer(button, $/root/Shop.things[i])\n"
							 "func offer(button, thing):\n\tbutton.pressed.connect($/root/Shop.sell.bind(thing))\n"
							 "\tbutton.pressed.connect($/root/Shop.sold.emit.bind(thing))\n"
							 "func buy():\n\t$/root/Shop.all.clear()\n"
							 "\tfor button in [$First] + $Others.get_children(): button.pressed.emit()\n"
							 "\treturn ' '.join($/root/Shop.all)\n"));
	enter(top);
	save();
	change(CAVE);
	shop->set("things", Array::make("boat", "oar"));
	change(LEVEL);
	// Each press writes its thing twice, once by sell() and once by the signal `sold`, which the
	// autoload hears from its _init() on. There are three buttons: First and the first of the
	// others sell the boat, the last one the oar, which makes four boats and two oars. A
	// connection that was made twice, or kept beside the new one, would add words.
	EXPECT_EQ(scene()->call("buy"), Variant("boat boat boat boat oar oar"));
	expect_loaded(
			[&](const char *how) { EXPECT_EQ(scene()->call("buy"), Variant("rope rope rope rope lamp lamp")) << how; });
	memdelete(shop);
}

// Scripts count them in _ready, and a gate may wait until none is left.
TEST_F(KeptByScriptsTest, ACoinThatIsPickedUpJustThenIsGone) {
	for (const char *way : {"by_sound", "by_clip"}) {
		Node *top = put("Level");
		put("Hero", top, Vector2(), hero_design);
		Node *coins = put("Coins", top);
		for (const char *name : {"First", "Last"}) {
			Node *coin = below(coins, "Area2D", name);
			below(coin, "AudioStreamPlayer", "Sound");
			below(coin, "AnimationPlayer", "Player");
			coin->set_script(compiled(R"(extends Area2D
func by_sound():
	hide()
	await $Sound.finished
	queue_free()
func by_clip():
	var clip = Animation.new()
	clip.track_set_path(clip.add_track(Animation.TYPE_METHOD), ".")
	clip.track_insert_key(0, 0.9, {method = "queue_free", args = []})
	$Player.add_animation_library("", AnimationLibrary.new())
	$Player.get_animation_library("").add_animation("taken", clip)
	$Player.play("taken")
)"));
		}
		// Counted once, as _ready() comes, and not changed after that. So it is 1 in the loaded
		// game only if the first coin is out by then, and not if it is freed a frame later.
		top->set_script(compiled("extends Node2D\n@onready var left := $Coins.get_child_count()"));
		enter(top);
		in_scene("Coins/First")->call(way);
		const auto expect = [&](const char *how) { EXPECT_EQ(scene()->get("left"), Variant(1)) << way << how; };
		save();
		expect_loaded(expect);
		// The other coin is taken just before the door instead of before saving, in the game that
		// was loaded. With both gone, the count is 0.
		in_scene("Coins/Last")->call(way);
		change(CAVE);
		change(LEVEL);
		EXPECT_EQ(scene()->get("left"), Variant(0)) << way;
	}
}

// It, too, frees itself at the end of its clip.
TEST_F(KeptByScriptsTest, ABombThatWasLaidIsStillToExplode) {
	Node *bomb = Object::cast_to<Node>(ClassDB::instantiate("StaticBody2D"));
	bomb->set_name("Bomb");
	below(bomb, "AnimationPlayer", "Player");
	bomb->set_script(compiled(R"(extends StaticBody2D
func _ready():
	var clip = Animation.new()
	clip.track_set_path(clip.add_track(Animation.TYPE_METHOD), ".")
	clip.track_insert_key(0, 0.7, {method = "explode", args = []})
	clip.track_insert_key(0, 0.9, {method = "queue_free", args = []})
	$Player.add_animation_library("", AnimationLibrary.new())
	$Player.get_animation_library("").add_animation("fuse", clip)
	$Player.play("fuse")
func explode(): get_parent().set_meta("has_exploded", true)
)"));
	file("res://bomb.tscn", bomb);
	Node *top = put("Level");
	put("Hero", top, Vector2(), hero_design);
	top->set_script(compiled("extends Node2D\nfunc lay(): add_child(load('res://bomb.tscn').instantiate())\n"));
	enter(top);
	scene()->call("lay");
	// Well before the keys at 0.7 and 0.9 seconds, so the bomb is saved while the fuse burns.
	run(0.2);
	const auto expect = [&](const char *how) {
		EXPECT_TRUE(in_scene("Bomb")) << how;
		// Long enough for the key at 0.7 seconds even if the fuse starts from its beginning.
		run(1);
		EXPECT_TRUE(scene()->has_meta("has_exploded")) << how;
	};
	save();
	expect_loaded(expect);
}

// Each sign puts itself into the hero's list as he comes to it.
TEST_F(KeptByScriptsTest, WhatAHeroCanUseIsInHisListOnce) {
	const auto area = [](Node *p_above, const char *p_name, const char *p_script) {
		Node *made = below(p_above, "Area2D", p_name);
		below(made, "CollisionShape2D", "Shape", {{"shape", rectangle(10, 10)}});
		made->set_script(compiled(p_script));
	};
	Node *top = put("Level");
	area(top, "Walker", "extends Area2D\nvar near := []\n");
	area(top, "Sign",
			"extends Area2D\nfunc _ready():\n\tarea_entered.connect(func(who): who.near.append(self))\n"
			"\tarea_exited.connect(func(who): who.near.erase(self))\n");
	enter(top);
	run(0.1);
	save();
	expect_loaded([&](const char *how) {
		// The report comes with the physics, not with _ready(), so the list is looked at only
		// after some steps.
		run(0.2);
		EXPECT_EQ(Array(in_scene("Walker")->get("near")).size(), 1) << how;
	});
}

// Scripts put him into each level that they bring.
TEST_F(KeptByScriptsTest, APlayerWhoWentFromLevelToLevelIsOneEachTime) {
	Node *walker = put("Walker");
	walker->add_to_group("player", true);
	file("res://walker.tscn", walker);
	file("res://first.tscn", put("First"));
	file("res://second.tscn", put("Second"));
	Node *top = put("Main");
	put("Levels", top);
	// The player is taken out before the old level is freed, or he would go with it. free() and
	// not queue_free() is used for that, so that get_child(0) is the level that has just been
	// added, and not the one that is about to go.
	top->set_script(compiled(R"(extends Node2D
var player: Node
func _ready():
	player = load("res://walker.tscn").instantiate()
	go_to("first")
func go_to(level):
	if player.get_parent(): player.get_parent().remove_child(player)
	for old in $Levels.get_children(): old.free()
	$Levels.add_child(load("res://%s.tscn" % level).instantiate())
	$Levels.get_child(0).add_child(player)
)"));
	enter(top);
	scene()->call("go_to", "second");
	// The second game is saved from the loaded one, where a player too many would be carried on.
	for (int time = 0; time < 2; time++) {
		save();
		expect_loaded([&](const char *how) {
			EXPECT_EQ(tree->get_nodes_in_group("player").size(), 1) << time << how;
			EXPECT_TRUE(in_scene("Levels/Second/Walker")) << time << how;
		});
	}
}

// Its scripts begin anew only as it is brought back, and what they add with call_deferred comes after that. The player has been in the
// first room twice.
TEST_F(KeptByScriptsTest, ARoomThatWasEnteredLaterIsAsItWas) {
	Node *game = autoload("Game", compiled("extends Node\nvar taken := []\nvar guests := 0\n"));
	file("res://shadow.tscn", put("Shadow"));
	Node *guest = put("Guest");
	// While a child is being added, its parent takes no further ones, so the shadow has to be
	// deferred. The guest is tied to the shadow by tree_exited, and to the count in the autoload
	// by _exit_tree(), so a guest who is made and thrown away again must not upset either.
	guest->set_script(compiled(R"(extends Node2D
func _ready():
	$/root/Game.guests += 1
	var shadow = load("res://shadow.tscn").instantiate()
	tree_exited.connect(shadow.queue_free)
	get_parent().add_child.call_deferred(shadow, true)
func _exit_tree(): $/root/Game.guests -= 1
)"));
	file("res://guest.tscn", guest);
	Node *room = put("Room");
	put("Coin", room)
			->set_script(compiled("extends Node2D\nfunc _ready():\n"
								  "\tif get_parent().name in $/root/Game.taken: queue_free()\n"));
	Node *lift = memnew(AnimatableBody2D);
	lift->set_name("Lift");
	below(lift, "CollisionShape2D", "Shape", {{"shape", rectangle(60, 10)}});
	// Each way is relative to where the lift stands as the step begins. If the endless tween were
	// started at a saved height of 54, it would go down to 144 instead of 90, and further off with
	// each load.
	lift->set_script(
			compiled("extends AnimatableBody2D\nfunc _ready():\n\tvar ways = create_tween().set_loops()\n"
					 "\tfor way in [90, -90]: ways.tween_property(self, 'position:y', way, 1.0).as_relative()\n"));
	const Ref<PackedScene> lifts = file("res://lift.tscn", lift);
	room->add_child(lifts->instantiate());
	room->set_script(compiled("extends Node2D\nfunc _ready():\n"
							  "\tfor i in 3: add_child.call_deferred(load('res://guest.tscn').instantiate(), true)\n"));
	file("res://room.tscn", room);
	Node *top = put("Level");
	put("Hero", top, Vector2(), hero_design);
	top->set_script(compiled(R"(extends Node2D
var room: Node
func _ready(): enter("Hall")
func enter(place):
	if room: room.free()
	room = load("res://room.tscn").instantiate()
	room.name = place
	add_child(room)
func seen(): return " ".join(room.get_children().map(func(each): return str(each.name).rstrip("123")))
)"));
	enter(top);
	// The array is shared with the script, so this reaches the autoload's own list. In the next
	// room by the name of Hall, the Coin frees itself, and thus seen() has no coin in it.
	Array(game->get("taken")).push_back("Hall");
	scene()->call("enter", "Cellar");
	run(0.1);
	scene()->call("enter", "Hall");
	// A second lift, directly in the level, starts at the same time as the one in the room. That
	// is why one height will do for both below.
	scene()->add_child(lifts->instantiate());
	run(0.1);
	in_scene("Hall/Guest2")->call("free");
	double height = 0;
	const auto play_on = [&] {
		run(0.6);
		height = place_of("Lift").y;
		// The lift moves between 0 and 90, so more than that means that its way was started from
		// the wrong place.
		EXPECT_LT(height, 91);
	};
	const auto expect = [&](const char *how) {
		// Of three guests, the second was freed, and his shadow went with him. The guests come
		// before the shadows, since all three were deferred before the first of them could defer
		// his own. The numbers that make the names unique are cut off, because only the kinds and
		// their order matter.
		EXPECT_EQ(scene()->call("seen"), Variant("Lift Guest Guest Shadow Shadow")) << how;
		EXPECT_EQ(game->get("guests"), Variant(2)) << how;
		for (const char *name : {"Lift", "Hall/Lift"}) {
			EXPECT_LT(std::abs(place_of(name).y - height), 20) << name << how;
		}
	};
	for (int time = 0; time < 2; time++) {
		play_on();
		save();
		expect_loaded(expect);
		play_on();
		change(CAVE);
		change(LEVEL);
		expect("after a visit");
	}
	// The guests reach for $/root/Game as they leave the tree, so the level has to go before the
	// autoload is deleted.
	change(TITLE);
	memdelete(game);
}

// It counts them as they leave.
TEST_F(KeptByScriptsTest, ARoomThatIsBroughtEachTimeCountsWhoIsLeft) {
	Node *room = put("Room"), *foes = put("Foes", room);
	for (const char *name : {"Rat", "Bat", "Owl"}) {
		put(name, foes);
	}
	room->set_script(compiled("extends Node2D\nvar left := 0\nfunc _ready(): left = $Foes.get_child_count()\n"));
	file("res://room.tscn", room);
	Node *top = put("Level");
	put("Hero", top, Vector2(), hero_design);
	top->set_script(compiled("extends Node2D\nfunc _ready(): add_child(load('res://room.tscn').instantiate())\n"));
	enter(top);
	in_scene("Room/Foes/Bat")->call("free");
	const auto expect = [&](const char *how) {
		run(0.1);
		EXPECT_EQ(in_scene("Room")->get("left"), Variant(2)) << how;
		EXPECT_EQ(in_scene("Room/Foes")->get_child_count(), 2) << how;
	};
	save();
	expect_loaded(expect);
	change(CAVE);
	change(LEVEL);
	expect("behind a door");
}

// A main scene brings the next level, and that puts its wolves below one of its parts, while the hero stays.
TEST_F(KeptByScriptsTest, ALevelThatWasBroughtLaterHasAsManyWolves) {
	file("res://grey_wolf.tscn", put("Wolf"));
	Node *hero = put("Gerda", nullptr, Vector2(),
			design(Array::make(state("Playing", Array())), Array::make(variable("gold", 0))));
	hero->set_script(compiled("extends Node2D\nvar gold := 0\nfunc _ready(): gold = $Machine.get_value('gold')\n"));
	file("res://gerda.tscn", hero);
	Node *forest = put("Forest");
	put("Wolves", forest);
	forest->set_script(compiled("extends Node2D\nfunc _ready():\n"
								"\tfor i in 3: $Wolves.add_child(load('res://grey_wolf.tscn').instantiate())\n"));
	file("res://forest.tscn", forest);
	Node *top = put("Level");
	top->set_script(compiled("extends Node2D\nvar cells: Array[Vector2i] = []\n"
							 "func _ready(): add_child(load('res://gerda.tscn').instantiate())\n"
							 "func go(): add_child(load('res://forest.tscn').instantiate())\n"));
	enter(top);
	scene()->call("go");
	in_scene("Forest/Wolves")->get_child(0)->queue_free();
	// The script's own `gold` was read in _ready() and is still 0 here. That it is 50 after
	// loading shows that the machine had its value back before the script's _ready() asked for it.
	machine_in(in_scene("Gerda"))->call("set_value", "gold", 50);
	const Variant snake = Array::make(Vector2i(1, 0), Vector2i(2, 0));
	// assign() fills the array that the script has, and it stays an Array[Vector2i]. The change is
	// made inside the list, without setting the variable.
	Array(scene()->get("cells")).assign(snake);
	run(0.1);
	for (int i = 0; i < 2; i++) {
		save();
		expect_loaded([&](const char *how) {
			ASSERT_TRUE(in_scene("Forest/Wolves")) << how;
			EXPECT_EQ(in_scene("Forest/Wolves")->get_child_count(), 2) << how;
			EXPECT_EQ(in_scene("Gerda")->get("gold"), Variant(50)) << how;
			EXPECT_EQ(scene()->get("cells"), snake) << how;
		});
	}
}

// Here the script both counts in _ready() and subtracts as somebody leaves. After loading, the
// count has to be 2: it would be 3 if the first foe were still there in _ready(), and 1 if the
// saved 2 were put back before he was taken out. As the level itself leaves the tree, the signal
// comes for each foe who is left, so the number has to be read before that.
TEST_F(KeptByScriptsTest, AGateStaysShutUntilTheLastOneIsBeaten) {
	Node *top = put("Level");
	put("Hero", top, Vector2(), hero_design);
	Node *foes = put_plain("Foes", top);
	for (const char *name : {"First", "Second", "Last"}) {
		put_plain(name, foes);
	}
	top->set_script(compiled("extends Node2D\n@onready var left := $Foes.get_child_count()\n"
							 "func _ready(): $Foes.child_exiting_tree.connect(func(_foe): left -= 1)\n"));
	enter(top);
	in_scene("Foes/First")->call("free");
	save();
	expect_loaded([&](const char *how) { EXPECT_EQ(scene()->get("left"), Variant(2)) << how; });
	change(CAVE);
	change(LEVEL);
	EXPECT_EQ(scene()->get("left"), Variant(2));
}

// The locked door is here, too.
TEST_F(KeptByScriptsTest, AKeyThatWasTakenIntoTheHandIsThereAgain) {
	Node *top = put("Level");
	put("Hero", top, Vector2(), hero_design);
	put("Key", top);
	top->set_script(compiled("extends Node2D\nfunc play(): $Key.reparent($Hero)\n"));
	enter(top);
	scene()->call("play");
	change(CAVE);
	EXPECT_FALSE(in_scene("Hero/Key"));
	change(LEVEL);
	EXPECT_TRUE(in_scene("Hero/Key"));
}

// The file of the scene has it neither here nor there.
TEST_F(KeptByScriptsTest, WhatAMachineMovesAfterAScriptIsStillThere) {
	Node *top = put("Level");
	put("Hero", top, Vector2(), hero_design);
	for (const char *name : {"Shelf", "Cart", "Crate"}) {
		put(name, top);
	}
	top->set_script(compiled("extends Node2D\nfunc play(): $Crate.reparent($Shelf)\n"));
	enter(top);
	scene()->call("play");
	const NodePath crate("../Shelf/Crate"), cart("../Cart");
	// act() hands over the action that it has made, and the caller has to delete it.
	memdelete(act("SCReparentAction", {{"node_path", crate}, {"new_parent_path", cart}}));
	run(0.1);
	save();
	const auto expect = [&](const char *how) {
		EXPECT_TRUE(in_scene("Cart/Crate")) << how;
		EXPECT_FALSE(in_scene("Crate")) << how;
	};
	expect("at first");
	expect_loaded(expect);
	change(CAVE);
	change(LEVEL);
	expect("behind a door");
}

// Else it pushes him about. But a dash is soon over, and so is what Carry does as he lets go of something.
TEST_F(KeptByScriptsTest, AHeroPassesThroughWhatHeWasGiven) {
	const struct {
		const char *what, *script;
		bool is_barred;
	} cases[] = {
			{"it passes through him", "$Crate.add_collision_exception_with($Hero); $Crate.reparent($Hero)", false},
			{"he passes through it", "$Hero.add_collision_exception_with($Crate); $Crate.reparent($Hero)", false},
			{"he dashes through it", "$Hero.add_collision_exception_with($Crate)", true},
			{"he has put it back on his belt", "", true},
	};
	for (const auto &[what, script, is_barred] : cases) {
		// An empty script marks the case that uses the action instead of a func. Then the crate is
		// below the hero from the start, and play() needs a `pass`, since a func without a body
		// doesn't compile.
		const bool is_carried = !*script;
		Node *top = put("Level");
		const auto body = [](Node *p_above, const char *p_name) {
			Node *made = below(p_above, "AnimatableBody2D", p_name, {{"sync_to_physics", false}});
			below(made, "CollisionShape2D", "Shape", {{"shape", rectangle(10, 10)}});
			return made;
		};
		Node *hero = body(top, "Hero");
		hero->add_child(machine_for(hero_design));
		body(is_carried ? hero : top, "Crate");
		// Both shapes lie on the same spot, so the least step is a collision, unless one of the
		// two bodies has an exception for the other.
		top->set_script(compiled("extends Node2D\nfunc play(): " + std::string(is_carried ? "pass" : script) +
				"\nfunc is_barred(): return $Hero.test_move($Hero.global_transform, Vector2(1, 0))\n"));
		enter(top);
		scene()->call("play");
		// Within this loop, `change` is the number that goes into the action, and not the func
		// that changes the scene.
		for (int change = 0; is_carried && change < 2; change++) {
			const NodePath crate("../Hero/Crate"), hand("../Hero/Shape");
			memdelete(act("SCCarryAction", {{"change", change}, {"node_path", crate}, {"carried_by_path", hand}}));
		}
		EXPECT_FALSE(scene()->call("is_barred").booleanize()) << what;
		save();
		const auto expect = [&](const char *how) {
			EXPECT_EQ(scene()->call("is_barred"), Variant(is_barred)) << what << ", " << how;
		};
		expect_loaded(expect);
		change(CAVE);
		change(LEVEL);
		expect("behind a door");
	}
}

// He doesn't sit in the car that he had left there, and the keys don't lead both.
TEST_F(KeptByScriptsTest, WhoeverComesThroughADoorIsOnFoot) {
	for (const char *with_driver : {"driver = hero; hero.car = self", "driver = hero; hero.hide()",
				 "driver = hero; hero.followers.append(self)"}) {
		Node *top = put("Level");
		below(put("Hero", top, Vector2(), hero_design), "Node2D", "Body")
				->set_script(compiled("extends Node2D\nvar car: Node\nvar followers := []\n"));
		put("Car", top)
				->set_script(compiled(
						"extends Node2D\nvar driver: Node\nfunc take(hero): " + std::string(with_driver) + "\n"));
		enter(top);
		in_scene("Car")->call("take", in_scene("Hero/Body"));
		change(CAVE);
		change(LEVEL);
		EXPECT_FALSE(bool(in_scene("Car")->get("driver"))) << with_driver;
		EXPECT_FALSE(bool(in_scene("Hero/Body")->get("car"))) << with_driver;
	}
}

// Else they would hold each other fast. But it is soon over that he drops through a platform.
TEST_F(KeptByScriptsTest, ARiderStaysOnHisHorseUntilHeGoesThroughADoor) {
	Node *top = put("Level");
	for (const char *name : {"Hero", "Horse", "Platform"}) {
		below(below(top, "AnimatableBody2D", name, {{"sync_to_physics", false}}), "CollisionShape2D", "Shape",
				{{"shape", rectangle(10, 10)}});
	}
	Node *hero = top->get_node<Node>("Hero"), *horse = top->get_node<Node>("Horse");
	hero->add_child(machine_for(hero_design));
	hero->set_script(compiled("extends AnimatableBody2D\nvar horse: Node\nvar platform: Node\n"
							  "func drop():\n\tplatform = $'../Platform'\n\tadd_collision_exception_with(platform)\n"));
	below(horse, "RemoteTransform2D", "Saddle");
	horse->set_script(
			compiled("extends AnimatableBody2D\nvar rider: Node\n"
					 "func mount(hero):\n\trider = hero\n\thero.horse = self\n"
					 "\tadd_collision_exception_with(hero)\n\t$Saddle.remote_path = $Saddle.get_path_to(hero)\n"
					 "func leads(): return not $Saddle.remote_path.is_empty()\n"
					 "func passes(): return not get_collision_exceptions().is_empty()\n"));
	enter(top);
	in_scene("Horse")->call("mount", in_scene("Hero"));
	// The exception for the platform stands on the hero, and the one for him on the horse. So each
	// list can be looked at by itself: his is empty after loading, while the horse's is not.
	in_scene("Hero")->call("drop");
	save();
	const auto expect = [&](const char *how, bool is_ridden) {
		EXPECT_EQ(in_scene("Horse")->call("leads"), Variant(is_ridden)) << how;
		EXPECT_EQ(in_scene("Horse")->call("passes"), Variant(is_ridden)) << how;
		EXPECT_TRUE(Array(in_scene("Hero")->call("get_collision_exceptions")).is_empty()) << how;
	};
	expect_loaded([&](const char *how) { expect(how, true); });
	change(CAVE);
	change(LEVEL);
	expect("behind a door", false);
}

// It would be on the paddle again, where _ready puts it.
TEST_F(KeptByScriptsTest, ABallThatFliesIsHeldByNobody) {
	Node *top = put("Level");
	put("Ball", top);
	top->set_script(compiled("extends Node2D\nvar held: Node\nfunc _ready(): held = $Ball\n"));
	enter(top);
	scene()->set("held", Variant());
	save();
	expect_loaded([&](const char *how) { EXPECT_FALSE(bool(scene()->get("held"))) << how; });
}

// Its script tells a door only of what is new to it, and the door counts anew.
TEST_F(KeptByScriptsTest, AButtonFindsTheCrateOnItAgain) {
	Node *top = put("Level");
	for (const char *name : {"Button", "Crate"}) {
		below(below(top, "Area2D", name), "CollisionShape2D", "Shape", {{"shape", rectangle(10, 10)}});
	}
	Object::cast_to<Node>(top->get_child(0))
			->set_script(compiled(
					"extends Area2D\nvar crate: Node\nvar power := 0\nfunc _ready(): area_entered.connect(press)\n"
					"func press(area):\n\tif crate: return\n\tcrate = area\n\tpower += 1\n"));
	enter(top);
	run(0.2);
	ASSERT_EQ(in_scene("Button")->get("power"), Variant(1));
	save();
	expect_loaded([&](const char *how) {
		run(0.2);
		EXPECT_EQ(in_scene("Button")->get("power"), Variant(1)) << how;
		EXPECT_TRUE(bool(in_scene("Button")->get("crate"))) << how;
	});
}

// What would have ended the blow is lost. But he still has the spell that he has learnt.
TEST_F(KeptByScriptsTest, AnEnemyBeginsInHisFirstStateAgain) {
	Node *top = put("Level");
	Node *enemy = put("Enemy", top);
	for (const char *state : {"Walk", "Strike"}) {
		put_plain(state, enemy)->set_script(compiled("extends Node\nfunc enter(): pass\n"));
	}
	for (const char *spell : {"Spark", "Storm"}) {
		put_plain(spell, enemy)->set_script(compiled("extends Node\nfunc _on_body_entered(_body): pass\n"));
	}
	enemy->set_script(
			compiled("extends Node2D\n@onready var state: Node = $Walk\n@onready var spell: Node = $Spark\n"));
	enter(top);
	in_scene("Enemy")->set("state", in_scene("Enemy/Strike"));
	in_scene("Enemy")->set("spell", in_scene("Enemy/Storm"));
	save();
	expect_loaded([&](const char *how) {
		EXPECT_EQ(in_scene("Enemy")->get("state"), Variant(in_scene("Enemy/Walk"))) << how;
		EXPECT_EQ(in_scene("Enemy")->get("spell"), Variant(in_scene("Enemy/Storm"))) << how;
	});
}

// Else what it gathers since is in no saved game.
TEST_F(KeptByScriptsTest, AScriptGoesOnWritingIntoTheTableOfAMachine) {
	Node *top = put("Level");
	put("Player", top, Vector2(),
			design(Array::make(state("Standing", Array())), Array::make(variable("bag", Dictionary()))))
			->set_script(compiled("extends Node2D\n@onready var bag: Dictionary = $Machine.get_value('bag')\n"
								  "func is_well():\n\tbag.wood = bag.get('wood', 0) + 1\n"
								  "\treturn is_same($Machine.get_value('bag'), bag)\n"));
	enter(top);
	const auto expect = [&](const char *how) { EXPECT_TRUE(in_scene("Player")->call("is_well").booleanize()) << how; };
	expect("at first");
	save();
	expect_loaded(expect);
}

// Else no variable of that type takes it back.
TEST_F(KeptByScriptsTest, AMachineKnowsOfWhichTypeAListWas) {
	file("res://coin.tscn", put_plain("Coin"));
	Node *top = put("Level");
	put("Player", top, Vector2(),
			design(Array::make(state("Standing", Array())), Array::make(variable("bag", Array()))))
			->set_script(compiled("extends Node2D\nvar bag: Array[PackedScene] = []\n"
								  "func _ready(): if $Machine.get_value('bag'): bag = $Machine.get_value('bag')\n"
								  "func find():\n\tbag.append(load('res://coin.tscn'))\n"
								  "\t$Machine.set_value('bag', bag)\n\treturn bag.size()\n"));
	enter(top);
	EXPECT_EQ(in_scene("Player")->call("find"), Variant(1));
	save();
	expect_loaded([&](const char *how) { EXPECT_EQ(in_scene("Player")->call("find"), Variant(2)) << how; });
}

// Scripts ask there which way is free, or how many blocks are left.
TEST_F(KeptByScriptsTest, WhatWasDugAwayIsGoneBeforeTheReadyOfAScript) {
	Node *top = put("Level");
	put("Hero", top, Vector2(), hero_design);
	TileMapLayer *grid = memnew(TileMapLayer);
	grid->set_name("Grid");
	grid->set_tile_set(memnew(TileSet));
	for (int x = 0; x < 4; x++) {
		grid->set_cell(Vector2i(x, 0), 1, Vector2i());
	}
	// In the place of the first tile stands somebody from then on.
	grid->set_script(compiled("extends TileMapLayer\nvar walls := 0\nvar enemies := 0\nfunc _ready():\n"
							  "\tenemies = int(get_cell_source_id(Vector2i()) == 1)\n\terase_cell(Vector2i())\n"
							  "\twalls = get_used_cells().size()\n"));
	top->add_child(grid);
	enter(top);
	const auto expect = [&](const char *how, int walls) {
		EXPECT_EQ(in_scene("Grid")->get("walls"), Variant(walls)) << how;
		EXPECT_EQ(in_scene("Grid")->get("enemies"), Variant(1)) << how;
	};
	expect("at first", 3);
	for (int left = 2; left > 0; left--) {
		in_scene("Grid")->call("erase_cell", Vector2i(left, 0));
		change(CAVE);
		change(LEVEL);
		expect("after a visit", left);
		save();
		expect_loaded([&](const char *how) { expect(how, left); });
	}
}

// So a list of whom it touches fills itself. A tower would aim for ever at an enemy who is in there twice.
TEST_F(KeptByScriptsTest, AnAreaTellsItsScriptAnewOfWhomItTouches) {
	const auto area = [](const char *p_name) {
		Node *made = memnew(Area2D);
		made->set_name(p_name);
		CollisionShape2D *shape = memnew(CollisionShape2D);
		shape->set_shape(rectangle(10, 10));
		made->add_child(shape);
		return made;
	};
	file("res://foe.tscn", area("Foe"));
	Node *top = put("Level");
	top->add_child(area("Range"));
	// The third foe is moved to x = 99 before the next step of the physics, so the range doesn't
	// meet him. That makes 2 in `near`, but 3 in `all`. The emptied `bag` shows that what is no
	// list of the touched stays as it was left.
	top->set_script(compiled(
			"extends Node2D\nvar near := []\nvar all := []\nvar bag := [load('res://foe.tscn')]\n"
			"func _ready(): $Range.area_entered.connect(func(foe): near.append(foe))\n"
			"func play():\n\tbag.clear()\n\tfor i in 3:\n\t\tall.append(load('res://foe.tscn').instantiate())\n"
			"\t\tadd_child(all[i])\n\tall[2].position.x = 99\n"));
	enter(top);
	scene()->call("play");
	const auto expect = [&](const char *how) {
		run(0.1);
		EXPECT_EQ(Array(scene()->get("near")).size(), 2) << how;
		EXPECT_EQ(Array(scene()->get("all")).size(), 3) << how;
		EXPECT_TRUE(Array(scene()->get("bag")).is_empty()) << how;
	};
	run(0.1);
	expect("at first");
	save();
	expect_loaded(expect);
}

// But those whom a spawner has told of him go on after him, also the one who bites him just then.
TEST_F(KeptByScriptsTest, AGuardHasLostWhoeverFledThroughADoor) {
	const auto area = [](Node *p_above) {
		below(below(p_above, "Area2D", "Near"), "CollisionShape2D", "Shape", {{"shape", rectangle(50, 50)}});
	};
	Node *top = put("Level");
	Node *guard = put("Guard", top), *stairs = put("Stairs", top);
	area(guard);
	area(stairs);
	// The other areas by the name of Near lie here as well, so the guard has to ask for the Body
	// by its name.
	guard->set_script(compiled("extends Node2D\nvar seen\nfunc _ready():\n"
							   "\t$Near.area_entered.connect(func(area): if area.name == 'Body': seen = area)\n"
							   "\t$Near.area_exited.connect(func(_area): seen = null)\n"));
	stairs->set_script(compiled("extends Node2D\nfunc _ready():\n"
								"\t$Near.area_entered.connect(func(area): if 'near' in area: area.near = self)\n"));
	const Ref<GDScript> hunts = compiled("extends Node2D\nvar hunted\nfunc _ready(): $Near.area_entered.connect(bite)\n"
										 "func bite(_area): pass\n");
	for (const char *name : {"Wolf", "Far"}) {
		// Far stands at x = 900, out of reach of everybody, and Wolf on the same spot as the
		// Guard.
		Node *wolf = put(name, top, Vector2(name[0] == 'F' ? 900 : 0, 0));
		area(wolf);
		wolf->set_script(hunts);
	}
	Node *hero = put("Hero", top, Vector2(500, 0), hero_design);
	Node *body = below(hero, "Area2D", "Body");
	body->set_script(compiled("extends Area2D\nvar near\n"));
	below(body, "CollisionShape2D", "Shape", {{"shape", rectangle(10, 10)}});
	enter(top);
	// He was put at x = 500, beyond all the areas, so that he walks into them only now, with all
	// the connections made.
	in_scene("Hero")->set("position", Vector2());
	for (const char *name : {"Wolf", "Far"}) {
		in_scene(name)->set("hunted", in_scene("Hero/Body"));
	}
	run(0.1);
	ASSERT_TRUE(bool(in_scene("Guard")->get("seen")));
	ASSERT_TRUE(bool(in_scene("Hero/Body")->get("near")));
	change(CAVE);
	change(LEVEL);
	EXPECT_FALSE(bool(in_scene("Guard")->get("seen")));
	EXPECT_FALSE(bool(in_scene("Hero/Body")->get("near")));
	EXPECT_TRUE(bool(in_scene("Wolf")->get("hunted")));
}

// Else nobody could walk there any more. What lies on the ground in its file is no mark, nor what machines put there.
TEST_F(KeptByScriptsTest, WhoeverLeavesAGridTakesHisMarkAlong) {
	const Vector2i marked(2, 0), ploughed(5, 0);
	for (const bool has_script : {true, false}) {
		Node *top = put("Level");
		TileMapLayer *grid = memnew(TileMapLayer);
		grid->set_name("Grid");
		grid->set_tile_set(memnew(TileSet));
		grid->set_cell(ploughed, 1, Vector2i());
		// Without a script on the grid, the same cell counts as put there on purpose, and the 0 is
		// expected to stay.
		if (has_script) {
			grid->set_script(compiled("extends TileMapLayer\n"));
		}
		top->add_child(grid);
		// Each stands in the middle of his cell, so that his place leads back to it.
		put("Hero", grid, grid->map_to_local(marked), hero_design);
		put("Farmer", grid, grid->map_to_local(ploughed), hero_design);
		enter(top);
		for (const Vector2i &cell : {marked, ploughed}) {
			in_scene("Grid")->call("set_cell", cell, 0, Vector2i());
		}
		change(CAVE);
		change(LEVEL);
		EXPECT_EQ(in_scene("Grid")->call("get_cell_source_id", marked), Variant(has_script ? -1 : 0));
		EXPECT_EQ(in_scene("Grid")->call("get_cell_source_id", ploughed), Variant(0)) << has_script;
	}
}
