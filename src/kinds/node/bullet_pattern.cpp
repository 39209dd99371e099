// The Bullet Pattern kind; see the header.
#include "kinds/node/bullet_pattern.h"

#include "kinds/node/every_so_often.h"

void SCBulletPatternAction::_bind_methods() {
	using K = SCBulletPatternAction;
	const auto has_several = [](const K &k) { return k.count >= 2 || !k.is_typed_in("count"); };
	about<K>("Fire a pattern of bullets, from one aimed shot to a shotgun fan, a ring, a spiral that turns with each "
			 "shot, or a wall with a gap to slip through. The bullets are plain scenes with no machine. They are moved "
			 "and looked after together, and hundreds can be in the air. A bullet that touches something in Hits Group "
			 "sends that thing's machine Hit Event carrying Damage. Anything else solid stops it. Works in 2D and in "
			 "3D. In a 3D game the pattern lies flat, as in a top-down shooter. It sits round From at its height, the "
			 "bullets fly level, and the angles and directions are as the camera looking down sees them.");
	setting<&K::scene>(resource("PackedScene"),
			"The bullet scene. It is an area with a collision shape and a picture or a model, an Area2D in a 2D game "
			"and an Area3D in a 3D one. Its collision layer says what it is, and its mask what it touches (the hurt "
			"boxes of what it hits, and the walls). Give bullets a layer of their own. On the one that all areas come "
			"with, they also notice each other, and hundreds slow the game down.");
	setting<&K::from_path>(
			"Where the bullets start from, and, for The Way It Faces, which way that is. Leave empty for Self, the "
			"node this Machine works on. They leave a body at half its height.");
	setting<&K::aim>(choices<K::Aim>({{"THE_WAY_IT_FACES", "The Way It Faces"}, {"AT_A_NODE", "At A Node"},
							 {"ALONG_A_DIRECTION", "Along A Direction"}, {"AN_ANGLE", "An Angle"}}),
			"Which way the middle of the pattern points.");
	setting<&K::target_path>("The node to fire at, for At A Node.").shown_for<&K::aim>({AT_A_NODE});
	setting<&K::direction>(
			"The direction, for Along A Direction. In a 3D game the two numbers are across and forward, as Get Input "
			"Vector gives them.")
			.shown_for<&K::aim>({ALONG_A_DIRECTION});
	setting<&K::angle>("The angle in degrees, for An Angle.").shown_for<&K::aim>({AN_ANGLE});
	setting<&K::count>(range("1,100,1,or_greater,hide_slider"), "How many bullets each shot fires.");
	setting<&K::spread>(range("0,360,0.1,suffix:°,hide_slider"),
			"How wide the pattern is, in degrees, from the first bullet to the last. 30 is a shotgun fan and 360 a "
			"whole ring.")
			.shown_if(has_several);
	setting<&K::wobble>(range("0,180,0.1,suffix:°,hide_slider"),
			"Each bullet's way wobbles by up to this many degrees either side, as a gun that is not quite steady.");
	setting<&K::turn_each_shot>(
			"Turn the whole pattern this many degrees more each time it fires. A ring that fires again and again, "
			"turned a little each time, is a spiral.");
	setting<&K::gap>(range("0,100,1,or_greater,hide_slider"),
			"Leave out this many bullets side by side, at a different place each shot, to make a wall with a gap to "
			"slip through.")
			.shown_if(has_several);
	setting<&K::speed>(distance(), "How fast the bullets fly, in pixels a second in 2D or metres a second in 3D.");
	setting<&K::start_out>(distance(),
			"Start the bullets this far out from From along their way, in pixels in 2D or metres in 3D, so a ring "
			"fired by a boss starts outside it.");
	setting<&K::every_seconds>(seconds(),
			"Keep firing another shot every this many seconds for as long as the state runs. Zero fires just the one.");
	setting<&K::lifetime>(seconds(), "Seconds a bullet flies before it is gone.");
	setting<&K::hits_group>("The group of what the bullets hit, such as player for an enemy's bullets, or enemies for "
							"the player's. A Hurt Box inside it counts. Empty hits nothing, so the bullets fly until "
							"something solid stops them." SC_JOIN_GROUP);
	setting<&K::hit_event>(
			"The event sent to what a bullet hits, carrying Damage. Something with a Hurt Box is hurt through it "
			"instead, and its machine is sent the Hurt Box's own HURT or DIED. Empty sends nothing.");
	setting<&K::damage>(range("0,1000,0.1,or_greater,hide_slider"),
			"What the hit event carries, or, for something with a Hurt Box, the health it takes before its defence.");
	setting<&K::pierce>(range("0,100,1,or_greater,hide_slider"),
			"How many more things a bullet can pass through after its first hit.");
	setting<&K::bounces>(range("0,100,1,or_greater,hide_slider"),
			"How many times a bullet bounces off walls before a wall stops it.");
	setting<&K::homing>(range("0,720,0.1,or_greater,suffix:°,hide_slider"),
			"Turn toward the nearest thing in Hits Group by up to this many degrees a second. Zero flies straight.");
	setting<&K::sound>(resource("AudioStream"),
			"A sound played each time it fires. However many fire it in the same frame, only a few copies play "
			"together, and a room of enemies firing never builds into a roar.");
	setting<&K::sound_bus>(
			"The mixer bus the sound plays through, such as Effects, so an Options menu's volume reaches it.")
			.shown_if([](const K &k) { return k.sound.is_valid(); });
	ClassDB::bind_method(D_METHOD("_warn_bullets", "m", "index", "which", "node", "flag", "gap_now"), &K::_warn_bullets,
			DEFVAL(Variant()), DEFVAL(false), DEFVAL(0));
}

bool SCBulletPatternAction::_needs_every_tick() const { return acts_every_so_often(*this); }

// ---- Summary ----

String SCBulletPatternAction::bullets_in_words() const {
	String bullet = not_picked();
	if (scene.is_valid()) {
		bullet = scene->get_path().is_empty() ? String("bullets") : scene->get_path().get_file().get_basename();
	}
	if (count < 2) {
		return vformat(String("aeiou").contains(bullet.substr(0, 1).to_lower()) ? "an %s" : "a %s", bullet);
	}
	if (std::abs(spread) >= 360) {
		return vformat("a ring of %d %s", count, bullet);
	}
	return spread > 0 ? vformat(String::utf8("%d %s across %s°"), count, bullet, number(spread))
					  : vformat("%d %s", count, bullet);
}

String SCBulletPatternAction::_summary() const {
	String line = "Fire " + bullets_in_words();
	switch (aim) {
		case AT_A_NODE: line += " at " + name_in_line(target_path, "nothing yet"); break;
		case ALONG_A_DIRECTION: line += " along " + said(direction); break;
		case AN_ANGLE: line += " at " + number(angle) + String::utf8("°"); break;
		default: break;
	}
	if (gap > 0 && count > 1) {
		line += vformat(" with a gap of %d", gap);
	}
	if (turn_each_shot != 0) {
		line += vformat(String::utf8(", turning %s° a shot"), number(turn_each_shot));
	}
	return every_seconds > 0 ? line + vformat(" every %s s", number(every_seconds)) : line;
}

// ---- Warnings ----

void SCBulletPatternAction::_warn_bullets(SCMachineBase *m, int index, int which, Node *node, bool flag, int gap_now) {
	const String name = name_of(m);
	switch (which) {
		case NO_SCENE:
			return complain(m, index, " has no bullet scene picked, so nothing was fired. Pick one beside Scene.");
		case NO_BULLETS:
			return complain(m, index, " has a Count of %d, so nothing was fired. Give Count 1 or more.", count);
		case TOO_MANY_BULLETS:
			return complain(m, index,
					" has a Count of %d, and no game bears that. It fires %d at once. Give Count a smaller number.",
					count, MOST_AT_ONCE);
		case NO_FROM: {
			const String reason = node ? vformat("From, %s, is a %s, which has no place in the game to fire from",
												 node->get_name(), node->get_class())
									   : String("there is no node at From");
			return complain(m, index, "%s, so nothing was fired. Pick a 2D or 3D node beside From.", reason);
		}
		case NOTHING_TO_HIT:
			return warn_once_for(m, vformat("bullet pattern hits nothing:%d", index),
					vformat("Bullet Pattern on %s has nothing picked beside Hits Group, so its bullets hurt nothing "
							"and only something solid stops them. Pick what they hit, such as the player.",
							name));
		case NO_TARGET:
			return warn_once_for(m, vformat("bullet pattern no target:%d", index),
					vformat("Bullet Pattern on %s aims At A Node, but %s, so it fires the way From faces instead. Pick "
							"who to fire at beside Target.",
							name, target_path.is_empty() ? "no Target is picked" : "there is nothing at Target"));
		case ALL_GAP:
			return complain(m, index,
					" has a Gap of %d in a pattern of %d, which would leave nothing to fire, so %d is left out "
					"instead.",
					gap, count, gap_now);
		case NO_PLACE_FOR_BULLET:
			if (scene.is_valid()) {
				complain(m, index,
						"the bullet scene %s is not a 2D or 3D node at its top, so nothing was fired. Build the bullet "
						"on an Area2D in a 2D game or an Area3D in a 3D one.",
						scene->get_path().get_file());
			}
			return;
		default:
			if (node) {
				complain(m, index,
						" fires %s bullets from %s, a %s node, so they cannot fly where it is. Use an Area2D bullet in "
						"a 2D game and an Area3D one in a 3D game.",
						flag ? "2D" : "3D", node->get_name(), is_2d_node(node) ? "2D" : "3D");
			}
	}
}

void SCBulletPatternAction::warn_no_script(SCMachineBase *m, int index) {
	warn_once(m, index,
			vformat("Bullet Pattern on %s can't find addons/tallowmere/runtime/tallowmere_bullets.gd, so nothing was "
					"fired. Put the add-on's folder back as it was.",
					name_of(m)));
}
