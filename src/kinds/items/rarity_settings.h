// The settings that say how often items of each rarity are chosen, which Drop Loot, Pick Item and Offer Item share.
#pragma once

#include "kinds/kind.h"

template <typename K>
void rarity_settings() {
	const SCHint chance = range("0,100,0.1,or_greater,hide_slider");
	setting<&K::common_chance>(chance, "How likely a Common item is, against the others.");
	setting<&K::uncommon_chance>(chance, "How likely an Uncommon item is.");
	setting<&K::rare_chance>(chance, "How likely a Rare item is.");
	setting<&K::legendary_chance>(chance, "How likely a Legendary item is.");
}
