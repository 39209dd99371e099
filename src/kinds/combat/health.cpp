// The kinds that change somebody's health; see the header.
#include "kinds/combat/health.h"

// ---- Heal ----

void SCHealAction::_bind_methods() {
	using K = SCHealAction;
	about<K>("Give health back, for a potion drunk, a first-aid kit picked up, a healer's spell, a campfire that mends "
			 "a little every second, or a checkpoint that puts the player back on their feet. It is given through the "
			 "Hurt Box, into the same health a hit takes it from, and never above that health's Never Above, under "
			 "Variables in its template. Its machine is sent HEALED carrying how much it was given. Something whose "
			 "health has already run out stays beaten unless Revives is on. With it on, it gets up again as a respawn "
			 "does, safe for a moment first. For healing over time, repeat this on Every Frame with an Update "
			 "Interval, such as 1 second.");
	setting<&K::target_path>("What to heal. It needs a Hurt Box under it. Leave empty for Self.");
	setting<&K::amount>(range("0,1000,0.1,or_greater,hide_slider"),
			"How much health to give back. Never more than its Never Above, so whatever would go over it is not "
			"given.");
	setting<&K::healed_event>(
			"The event its machine is sent when it is given health. It carries how much it was actually given. Empty "
			"sends nothing.");
	setting<&K::revives>(
			"Give health back even when it has run out, so it gets up again as a respawn does. Off, whatever has been "
			"beaten stays beaten.");
	ClassDB::bind_method(D_METHOD("_warn_heal", "m", "index", "which", "target", "health"), &K::_warn_heal);
}

TypedArray<StringName> SCHealAction::_optional_names() const { return Array::make(SC_NAME("healed_event")); }

String SCHealAction::_summary() const {
	return vformat("Heal %s by %s%s", name_in_line(target_path), format_number(amount),
			revives ? ", reviving it if beaten" : "");
}

void SCHealAction::_warn_heal(SCMachineBase *m, int index, int which, Node *target, const StringName &health) {
	const String on = name_of(m), what = name_of(target);
	if (which == NO_TARGET) {
		complain(m, index, "there is nothing here to heal. Pick something with a Hurt Box under Target.");
	} else if (which == NO_AMOUNT) {
		complain(m, index,
				"Amount is %s, so no health was given. Give Amount a number above 0. Hurt takes health away.",
				format_number(amount));
	} else if (!target) {
		return;
	} else if (which == NO_HURT_BOX) {
		complain(m, index, "%s has no Hurt Box, so it has no health to give back. Add a child node SCHurtBox to it.",
				what);
	} else if (which == NO_HEALTH) {
		complain(m, index,
				"%s has no machine with a %s variable to give health to. Set the Hurt Box's Health Variable to the "
				"right name.",
				what, health);
	} else if (which == BEATEN) {
		complain(m, index, "%s's health has run out, so it stays beaten. Turn on Revives to bring it back.", what);
	} else if (which == NO_MAX) {
		warn_once_for(m, vformat("heal without a max:%s", health),
				vformat("Heal on %s: %s's %s has no Never Above, so nothing stops it going up and up. Give it a Never "
						"Above under Variables in its template, such as max_health.",
						on, what, health));
	}
}

// ---- Hurt ----

void SCHurtAction::_bind_methods() {
	using K = SCHurtAction;
	about<K>("Take health off something without anything touching it. It could be poison that eats away a little every "
			 "second, a fall from too high, lava underfoot, a trap that goes off, a curse, or a scripted hit in a cut "
			 "scene. It is hurt through its Hurt Box just as a Hit Box would hurt it. Its defence is taken off first, "
			 "it blinks and is safe from another hit for a moment, and its machine is sent HURT, or DIED when its "
			 "health runs out. As with any hit, one that comes while it is still safe from the last does nothing, "
			 "unless it takes all health at once, as a pit does. For poison, repeat this on Every Frame with an Update "
			 "Interval longer than the Hurt Box's Invincibility Time, such as 1 second.");
	setting<&K::target_path>("What to hurt. It needs a Hurt Box under it. Leave empty for Self.");
	setting<&K::damage>(range("0,1000,0.1,or_greater,hide_slider"),
			"How much health to take off, before its defence. A hit always takes at least 1.");
	setting<&K::attacker_path>(
			"Who did it, when anyone did. It is knocked back away from them, and given the XP it is worth if this "
			"beats it. Leave empty for nobody, so it is not knocked anywhere.");
	setting<&K::knockback>(range("0,10,0.01,or_greater,hide_slider"),
			"How hard it is knocked back away from the attacker, times the Hurt Box's own Knockback. 1 is a usual hit, "
			"0 not at all and 2 twice as hard. Nothing is knocked back without an attacker.");
	ClassDB::bind_method(D_METHOD("_warn_hurt", "m", "index", "which", "target"), &K::_warn_hurt);
}

String SCHurtAction::_summary() const {
	return vformat("Hurt %s by %s%s", name_in_line(target_path), format_number(damage),
			attacker_path.is_empty() ? String() : vformat(", from %s", name_in_line(attacker_path)));
}

void SCHurtAction::_warn_hurt(SCMachineBase *m, int index, int which, Node *target) {
	if (which == NO_TARGET) {
		complain(m, index, "there is nothing here to hurt. Pick something with a Hurt Box under Target.");
	} else if (which == NO_HURT_BOX && target) {
		complain(m, index, "%s has no Hurt Box, so no health was taken. Add a child node SCHurtBox to it.",
				name_of(target));
	} else if (which == NO_DAMAGE) {
		complain(m, index,
				"Damage is %s, and a hit that does no harm is no hit, so nothing happened. Give Damage a number above "
				"0.",
				format_number(damage));
	}
}
