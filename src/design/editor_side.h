// What the module does in the engine's editor, beside what the inspector asks of each object.
#pragma once

#include <string>

/// To be called when the engine comes to its editor's level.
void join_the_editor();

/// All texts about classes and settings, written as in the engine's class reference.
std::string docs_as_xml();
