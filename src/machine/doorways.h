// What a machine would do with a player who has just arrived from another scene; see doorways.cpp.
#pragma once

#include <godot_cpp/variant/string_name.hpp>

class SCMachineState;

/// How an event leads on from the state that sends it. Doors do so at once, or after a creak. What does so after a while is a ferry
/// if it names the spot where he arrives or leads back to where he came from, and else a swamp. What does so by chance is a fight in
/// the grass, unless it does both.
enum class SCLeadsOn { AT_ONCE, AFTER_A_WHILE, BY_CHANCE };
/// p_has_waited: some time has passed since he was touched. Dice that are rolled right then are rolled once, as at a door.
SCLeadsOn how_it_leads_on(const SCMachineState *p_state, const godot::StringName &p_event, bool p_has_waited);
