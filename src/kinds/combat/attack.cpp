// The Attack kind; see the header.
#include "kinds/combat/attack.h"

void SCAttackAction::_bind_methods() {
	using K = SCAttackAction;
	about<K>("Swing whatever weapon is worn, across its reach in front of the character, the way they are heading, for "
			 "its swing time. Whatever it touches in the group it hurts, and that has a Hurt Box, takes the weapon's "
			 "damage plus the character's strength. Each thing is hit once a swing. With nothing worn, it is a punch. "
			 "Whoever has stepped back from an enemy may strike the other way: turn them round with Look At, or pick "
			 "the enemy under Aim At Variable. The state waits until the swing is over. A weapon is an item with "
			 "Damage set, worn in the Weapon slot with Equip Item. In 2D its picture is swung out in front, where the "
			 "player can see it. It reaches through walls that are thinner than that. A lift leaves behind who only "
			 "strikes: keep Move Character beside this, or in a state around it.");
	setting<&K::slot>("The equipment slot the weapon is worn in.");
	setting<&K::strength_variable>(
			"A number variable of this machine added to the weapon's damage, as a strength that grows with levels and "
			"gear. Empty adds nothing.");
	setting<&K::hurts_group>("The group of what it hurts, such as the enemies. Empty hurts anything with a Hurt Box "
							 "but the character itself." SC_JOIN_GROUP);
	setting<&K::unarmed_damage>(range("0,1000,0.1,or_greater,hide_slider"),
			"The damage of a punch, with no weapon worn. The strength is added to it too.");
	setting<&K::unarmed_reach>(distance(), "How far a punch reaches in front, in metres in 3D and pixels in 2D.");
	setting<&K::hit_event>(
			"An event this machine is sent when the swing lands on something, carrying what it hit. Empty sends "
			"nothing.");
	setting<&K::show_weapon>("In 2D, show the weapon's picture swung out in front for the swing.");
	setting<&K::aim_at_variable>(
			"Swing at whoever this variable names, the one being fought, when they are within reach, and turn to face "
			"them. Otherwise, and when this is empty, it swings the way it last moved, or where Look At or its own "
			"script has turned it. In 3D, it swings where the body looks, so tick Turn To Face in Move Character. Seen "
			"from the side, give who never walks a Move Character, too, or he may be turned upside down. Seen from "
			"above, the whole body turns, unless Flip Sprite turns the picture, or it is drawn from several sides.");
	ClassDB::bind_method(D_METHOD("_warn_attack", "m", "index", "which", "body"), &K::_warn_attack);
}

String SCAttackAction::_summary() const { return vformat("Attack with the %s", String(slot).to_lower()); }

void SCAttackAction::_warn_attack(SCMachineBase *m, int index, int which, Node *body) {
	if (which == NO_BODY) {
		complain(m, index, " needs a 2D or 3D character to swing from, and %s.",
				body ? vformat("%s is a %s", name_of(body), body->get_class()) : String("there is none"));
	} else if (which == NO_STRENGTH) {
		warn_once_for(m, vformat("attack strength:%d", index),
				vformat("Attack on %s adds a variable called %s to its damage, but this machine has no variable of "
						"that name, so nothing is added. Is it spelt as under Variables in its template?",
						name_of(m), strength_variable));
	} else if (which == NO_AIM) {
		warn_once_for(m, vformat("attack aim:%d", index),
				vformat("Attack on %s swings at whoever %s names, but this machine has no variable of that name, so it "
						"swings the way it last moved. Is it spelt as under Variables in its template?",
						name_of(m), aim_at_variable));
	}
}
