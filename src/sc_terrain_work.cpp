// See the header.
#include "sc_terrain_work.h"

void SCTerrainWork::_bind_methods() {}
