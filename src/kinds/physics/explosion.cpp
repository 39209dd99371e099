// The Explosion kind; see the header.
#include "kinds/physics/explosion.h"

#include <cmath>

void SCExplosionAction::_bind_methods() {
	using K = SCExplosionAction;
	about<K>(
			"Set off a blast. Everything of a group within the radius is hurt, most at the centre and less towards the "
			"edge, and loose physics bodies are thrown outward. A wall can shelter what stands behind it. Whatever has "
			"a Hurt Box loses health through it. Anything else is sent an event that carries the damage. A rocket, a "
			"grenade or a barrel going up needs one of these beside whatever shows the fireball.");
	setting<&K::center_path>("Where the blast is. Leave empty for Self, the node this Machine works on.");
	setting<&K::radius>(distance(), "How far it reaches, in metres in 3D or pixels in 2D.");
	setting<&K::group>("The group of whom it hurts, told through their own machines. Empty tells every machine within "
					   "the radius." SC_JOIN_GROUP);
	setting<&K::event_name>(
			"The event each one is sent. Its value is the damage, so the transition that hears it can keep it in a "
			"variable. Something with a Hurt Box is not sent it. Empty sends nothing, for a blast that only pushes.");
	setting<&K::damage>(range("0,1000,0.1,or_greater,hide_slider"), "The damage right at the centre.");
	setting<&K::damage_at_edge>(range("0,1000,0.1,or_greater,hide_slider"),
			"The damage at the very edge of the radius. In between it falls away evenly.");
	setting<&K::push>(range("0,100,0.1,or_greater,hide_slider"),
			"How hard rigid bodies inside the radius are thrown outward, right at the centre and less further out. "
			"Zero throws nothing.");
	setting<&K::walls_shelter>(
			"A wall between the blast and something keeps it from harm and from the push. Crates that "
			"the blast throws keep from harm alone.");
	setting<&K::walls>(layers_3d(), "Which layers count as walls for sheltering.");
	setting<&K::store_count_in>("Variable that receives how many were caught in the blast. Empty stores nothing.");
	ClassDB::bind_method(D_METHOD("_warn_explosion", "m", "index", "which", "center"), &K::_warn_explosion);
}

bool SCExplosionAction::is_harmless() const {
	constexpr double NONE = 0.00001;
	return std::abs(damage) < NONE && std::abs(damage_at_edge) < NONE;
}

TypedArray<StringName> SCExplosionAction::_optional_names() const {
	TypedArray<StringName> names = Array::make(SC_NAME("group"));
	if (is_harmless()) {
		names.push_back(SC_NAME("event_name"));
	}
	return names;
}

String SCExplosionAction::_summary() const {
	const String whom = group.is_empty() ? "everything" : String(group);
	if (is_harmless()) {
		return vformat("Explosion %s within %s: push %s, no damage", whom, number(radius), number(push));
	}
	return vformat("Explosion %s within %s: %s to %s damage%s", whom, number(radius), number(damage),
			number(damage_at_edge), event_name.is_empty() ? vformat(", sent as %s", not_picked()) : String());
}

void SCExplosionAction::_warn_explosion(SCMachineBase *m, int index, int which, Node *center) {
	String problem;
	switch (which) {
		case NO_CENTER:
			problem = "there is no node at Center for the blast to be at. Pick one, or leave it empty for Self";
			break;
		case NO_PLACE: problem = no_place_words(center, "Center"); break;
		case NO_RADIUS:
			problem = vformat("its Radius is %s, so it reaches nothing. Set Radius above 0", number(radius));
			break;
		default: return;
	}
	complain(m, index, "%s.", problem);
}
