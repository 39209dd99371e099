// Classes that tests bring with them.
#pragma once

#include <godot_cpp/core/class_db.hpp>

#include <vector>

using namespace godot;

/// What makes each of them known to the engine, as the library is loaded: later ones would count as the editor's, and
/// couldn't be made in a game.
std::vector<void (*)()> &known_classes();

/// `const KnownClass<Door> door_is_known;` beside the class.
template <typename T>
struct KnownClass {
	KnownClass() {
		known_classes().push_back([] { ClassDB::register_class<T>(); });
	}
};
