// What an action does with a player that is still to begin its autoplay.
//
// Who stands further down in the scene is readied after the machine has begun, and plays its autoplay only then. Stopped, held
// or moved before that, it would play all the same.
#pragma once

#include "kinds/shapes.h"

using SCPlayerWork = void (*)(SCMachineBase *machine, Object *action, int index, Node *player);

/// Does it at once, or as soon as the autoplay has begun.
void after_autoplay(SCMachineBase *machine, Object *action, int index, Node *player, SCPlayerWork work);
