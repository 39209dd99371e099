// See the header.
#include "kinds/tiles/terrain_work.h"

void SCTerrainWork::_bind_methods() {}
