// A game with many variables that is saved and loaded.
#include "bench.h"

#include "core/testing.hpp"
#include "kinds/scene/save_game.h"
#include "sc_machine.h"

#include <filesystem>
#include <fstream>
#include <map>

namespace {

// Compares the save action with a plain text file of names and numbers, for the same 1,000
// variables. Each scenario builds its own game, which fills a machine and a map alike, turns the
// user folder to a temporary one and saves once through the action, so that there is a file to
// load. The folder goes away with the game.
constexpr int VARIABLES = 1000;

/// A machine with that many numbers, and a folder for its saves.
struct SavedGame {
	const std::string folder = (std::filesystem::temp_directory_path() / "tallowmere_saves_bench").string();
	const String path = SCSaveGameAction::folder() + "/bench.json";
	SCMachine *machine = memnew(SCMachine);
	Ref<SCSaveGameAction> save;
	std::map<std::string, int> plain;

	SavedGame() {
		std::filesystem::create_directories(folder);
		// Has to come before the first save, so that the files land in the temporary folder.
		engine::platform().user_folder = folder.c_str();
		save.instantiate();
		Dictionary values;
		for (int i = 0; i < VARIABLES; i++) {
			const std::string name = "variable_" + std::to_string(i);
			values[StringName(name.c_str())] = i;
			plain[name] = i;
		}
		machine->set_values(values);
		save->_save(machine, path);
	}
	~SavedGame() {
		// The machine never enters a tree, so nothing else would free it.
		memdelete(machine);
		std::filesystem::remove_all(folder);
	}
	std::string plain_file() const { return folder + "/plain.txt"; }
	void save_plainly() const {
		{
			// The inner block closes the file, and so writes out what is left in its buffer,
			// before it is renamed.
			std::ofstream file(plain_file() + ".new");
			for (const auto &[name, value] : plain) {
				file << name << ' ' << value << '\n';
			}
		}
		std::filesystem::rename(plain_file() + ".new", plain_file());
	}
	void load_plainly() {
		std::ifstream file(plain_file());
		std::string name;
		// Names and numbers are parted by white space, so a name must not contain any. The loop
		// ends at the first pair that can't be read, normally at the end of the file.
		for (int value; file >> name >> value;) {
			plain[name] = value;
		}
	}
};

} // namespace

BENCH("Saving one of 1,000 variables") {
	SavedGame game;
	bench::compare(
			5, [&] { bench::keep(game.save->_save(game.machine, game.path)); }, [&] { game.save_plainly(); },
			VARIABLES);
}

BENCH("Loading one of 1,000 variables") {
	SavedGame game;
	// The game's constructor writes only the action's file, so without this the plain loop would
	// have nothing to read.
	game.save_plainly();
	bench::compare(
			5, [&] { bench::keep(game.save->_load(game.machine, game.path)); }, [&] { game.load_plainly(); },
			VARIABLES);
}
