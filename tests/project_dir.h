// Where the project lies. Only the programs' main files are compiled anew when it moves.
#pragma once

extern const char *const project_dir;
