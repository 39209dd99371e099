// Numbers that several sources decide by, each with its unit and what it is for. One that a single source needs stands there.
#pragma once

#include <cstdint>

// ---- Lengths and times ----

/// In 2D, lengths and speeds count as if a metre were so many pixels. SCPerception says the same to scripts.
inline constexpr float PIXELS_PER_METRE = 32;

/// In metres. In one physics step, nobody goes as far: he was put there.
inline constexpr float LONGER_THAN_A_STEP = 2;

/// In seconds. A level's mesh may still be on its way, so nobody says before that there is no way.
inline constexpr double MESH_COMES_WITHIN = 0.25;

/// In seconds. For so long, whoever has come from another scene has only just arrived: what leads him back within that is a door in
/// which he stands, and later it is a ferry, or a fight.
inline constexpr double FIRST_MOMENTS = 2.5;

// ---- Physics steps: after how many something is known ----

/// Whatever was put somewhere else is felt there, and its node shows that place.
inline constexpr uint64_t STEPS_TO_BE_THERE = 2;
/// An area lists who is in it, and a rigid body what it touches, as they were told to.
inline constexpr uint64_t STEPS_TO_LIST = 2;
/// The actions of a new state have moved its body, in whatever order they stand there. What it touches, how far it got and what it
/// plays is about this state then.
inline constexpr uint64_t STEPS_TO_MOVE = 2;
/// The signals of areas have told who has come or gone.
inline constexpr uint64_t STEPS_TO_TELL = 3;
/// The machines that were told have acted.
inline constexpr uint64_t STEPS_TO_ACT = 4;
