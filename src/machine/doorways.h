// What a machine would do with a player who has just arrived from another scene; see doorways.cpp.
#pragma once

#include <godot_cpp/variant/string_name.hpp>

class SCMachineState;

/// How an event leads on from the state that sends it. Doors do so at once, or after a creak. What does so after a while or by
/// chance may as well be a swamp, or a town where robbers wait at the gate: only doors name the spot where he arrives. And what
/// comes sometime is a fight in the grass.
enum class SCLeadsOn { AT_ONCE, AFTER_A_WHILE, BY_CHANCE, SOMETIME };
SCLeadsOn how_it_leads_on(const SCMachineState *p_state, const godot::StringName &p_event);
/// Whether the dice of that state may lead back to where the player is awaited: he has to step out to roll them again.
bool is_rolled_once(const SCMachineState *p_state, const SCMachineState *p_from);
