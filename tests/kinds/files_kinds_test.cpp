// Text files, folders and programs of the player: what a full disk, a bad name or a link can't spoil.
#include "full_disk.h"
#include "kind_stage.h"

#include <godot_cpp/classes/file_access.hpp>
#include <godot_cpp/classes/os.hpp>
#include <godot_cpp/classes/project_settings.hpp>
#include <godot_cpp/classes/resource_uid.hpp>

#include <unistd.h>

#include <filesystem>
#include <fstream>

using namespace stage;
namespace fs = std::filesystem;

class FileKindsTest : public KindStage {
protected:
	static constexpr const char *READ = "SCReadFileAction", *WRITE = "SCWriteFileAction",
								*CHANGE = "SCChangeTextInFileAction", *COPY = "SCCopyFolderAction",
								*BIN = "SCMoveToBinAction", *CHOOSE = "SCChooseFolderAction",
								*RUN = "SCRunProgramAction";
	// Read when the fixture is built, before SetUp changes HOME. Both have to be set in the
	// environment, as a std::string can't be made from a null pointer. They stand above home
	// because members are initialized in the order they are declared, and home is made from the
	// first.
	const std::string home_before = getenv("HOME"), path_before = getenv("PATH");
	const fs::path home = fs::path(home_before) / "player";

	void SetUp() override {
		// The stage is set up while HOME is still the old one, and TearDown gives HOME back before
		// the stage is torn down, so the base class meets the same value at both ends.
		KindStage::SetUp();
		fs::create_directories(home);
		setenv("HOME", home.c_str(), 1);
	}
	void TearDown() override {
		// The test of the Bin puts a folder of its own at the front of PATH.
		setenv("PATH", path_before.c_str(), 1);
		setenv("HOME", home_before.c_str(), 1);
		fs::remove_all(home);
		KindStage::TearDown();
	}

	/// In the player's home, or behind user:// for what begins with "save".
	fs::path place(const std::string &p_name) {
		// For "save/a.txt" what is left after four letters is "/a.txt". The / of fs::path would
		// take that for an absolute path and drop the folder before it, so the two are joined as
		// strings.
		return p_name.rfind("save", 0) == 0 ? fs::path(user_folder.string() + p_name.substr(4)) : home / p_name;
	}
	// Makes the folders on the way and replaces what was there. Binary mode keeps "\r\n" and stray
	// bytes as they are given, and the stream is closed at the end of its line, so the text is on
	// the disk before an action is played.
	void put(const char *p_name, const std::string &p_text) {
		fs::create_directories(place(p_name).parent_path());
		std::ofstream(place(p_name), std::ios::binary) << p_text;
	}
	// A file that can't be opened reads as an empty string, so a comparison with some text also
	// shows that the file is there.
	std::string text_of(const char *p_name) {
		std::ifstream file(place(p_name), std::ios::binary);
		return {std::istreambuf_iterator<char>(file), {}};
	}
	/// For the threads that copy. The clock of the stage lets `sleep_for` return at once.
	static void wait_a_moment() { usleep(1000); }
	/// Plays the action, which tells "failed" of a failure, until it is over.
	Words after_playing(const char *p_kind, Settings p_settings, const Settings &p_variables = {}) {
		// The settings are taken by value, so the caller's own list doesn't grow by this entry.
		p_settings.push_back({"failed_event", "failed"});
		play(Array::make(make(p_kind, p_settings)), p_variables);
		// At most 1000 rounds of at least a millisecond. An action that doesn't end leaves the
		// loop all the same, and the test then fails on the missing events instead of hanging.
		for (int i = 0; i < 1000 && !machine->call("is_finished", 0); i++) {
			idle();
			wait_a_moment();
		}
		return heard();
	}
	String real(const char *p_name) { return place(p_name).c_str(); }
	static inline const Words FAILED{"failed"};
};

TEST_F(FileKindsTest, TheirLines) {
	// A text of 24 letters is shown whole, while one of 25 is cut to its first 22 and an ellipsis.
	// With no text, the line depends on the mode: writing nothing empties the file, and adding
	// nothing still adds a new line unless new_line is off.
	expect_summaries({
			{READ, {{"file", "notes/letters.txt"}}, "text = the words in letters.txt"},
			{READ, {{"store_in", ""}}, "(pick one) = the words in (pick one)"},
			{WRITE, {{"text", "123456789012345678901234"}}, "Write \"123456789012345678901234\" into notes.txt"},
			{WRITE, {{"text", "1234567890123456789012345"}, {"mode", 1}},
					"Add \"1234567890123456789012…\" to the end of notes.txt"},
			{WRITE, {{"mode", 1}}, "Add a new line to the end of notes.txt"},
			{WRITE, {{"mode", 1}, {"new_line", false}}, "Add nothing to notes.txt"},
			{WRITE, {}, "Empty notes.txt"},
			{CHANGE, {{"find", "cat"}, {"replace_with", "dog"}}, "In (pick one), change \"cat\" to \"dog\""},
			{COPY, {{"from", "res://a/b"}}, "Copy res://a/b to (pick one)"},
			{BIN, {{"path", "user://a.txt"}}, "Move user://a.txt to the Bin"},
			{CHOOSE, {{"store_in", "where"}}, "where = a folder the player chooses"},
			{RUN, {{"program", "/usr/bin/tool"}}, "Run tool"},
	});
	expect_shown({{WRITE, {}, "file text mode failed_event"},
			{WRITE, {{"mode", 1}}, "file text mode new_line failed_event"}});
}

TEST_F(FileKindsTest, WhatTheyComplainAbout) {
	// With this file in place, Change Text gets as far as looking for "b" in it, and Read File as
	// far as the variable that holds an int.
	put("save/a.txt", "a");
	// The cases with a failed_event show complaints that are made even though an event could tell
	// of the failure. "saves/" ends in a slash, so it names a folder and no file.
	expect_complaints({
			{READ, {{"store_in", ""}}, "Read File on Machine: Store In is empty,"},
			{READ, {{"file", "a.txt"}}, "Read File on Machine: text holds an int, and a file holds text,",
					{{"text", 5}}},
			{READ, {{"failed_event", "x"}}, "Read File on Machine: there is no file picked to read."},
			{READ, {{"file", "b.txt"}}, "Read File on Machine: there is no file at user://b.txt."},
			{WRITE, {{"file", "saves/"}, {"failed_event", "x"}},
					"Write File on Machine: there is no file named to write."},
			{WRITE, {{"file", "res://notes.txt"}, {"failed_event", "x"}},
					"Write File on Machine: res://notes.txt is one of the game's own files,"},
			{WRITE, {{"file", "../out.txt"}}, "Write File on Machine: user://../out.txt could not be written ("},
			{CHANGE, {{"file", "a.txt"}}, "Change Text In File: it needs a file and the words to look for."},
			{CHANGE, {{"file", "a.txt"}, {"find", "b"}}, "Change Text In File: \"b\" is not in a.txt."},
			{BIN, {}, "Move To Bin: it needs a file or folder to move."},
			{BIN, {{"path", "user://b.txt"}}, "Move To Bin: there is nothing at "},
			{RUN, {}, "Run Program: could not start a program with no path."},
			{RUN, {{"program", "/no/such"}}, "Run Program: could not start /no/such."},
	});
}

TEST_F(FileKindsTest, WordsAreWrittenAddedReadAndChanged) {
	// Read File has to take a variable that holds a StringName as one that holds text, where it
	// refuses an int.
	const Settings day = {{"day", 3}, {"text", StringName()}};
	// First written, then added to.
	const char *const files[] = {"diary\\{day}.txt", " diary/{day}.txt "};
	// Both spellings lead to diary/3.txt: a backslash counts as a slash, and spaces round the name
	// are dropped. The first round writes "Day 3" with nothing after it, the second adds "Day 3"
	// and a new line, which gives "Day 3Day 3\n".
	for (int mode = 0; mode < 2; mode++) {
		EXPECT_EQ(after_playing(WRITE, {{"file", files[mode]}, {"text", "Day {day}"}, {"mode", mode}}, day), Words());
	}
	EXPECT_EQ(text_of("save/diary/3.txt"), "Day 3Day 3\n");
	// Both places where "Day" stands are changed, and {day} is filled in within the new words too,
	// so "Day 3" becomes "Night 3: 3".
	after_playing(CHANGE, {{"file", "diary/3.txt"}, {"find", "Day"}, {"replace_with", "Night {day}:"}}, day);
	after_playing(READ, {{"file", "diary/{day}.txt"}}, day);
	EXPECT_EQ(value("text"), Variant("Night 3: 3Night 3: 3\n"));
	EXPECT_EQ(make(WRITE)->call("where", " notes.txt"), Variant("user://notes.txt"));
	EXPECT_EQ(make(WRITE)->call("where", "D:/notes.txt"), Variant("D:/notes.txt"));
	put("save/names.txt", "Ann\r\nBob\r\n");
	after_playing(READ, {{"file", "names.txt"}}, day);
	EXPECT_EQ(value("text"), Variant("Ann\nBob\n")) << "from Windows";
	// Letters of another alphabet's encoding stay as they are.
	put("save/old.txt", "M\xFCller and cat");
	// The byte 0xFC before "ller" is no valid UTF-8, so it would be lost if the file went through
	// decoded text on its way back. An empty answer means that there was no problem.
	EXPECT_EQ(make(CHANGE)->call("change", "user://old.txt", "cat", "dog"), Variant(""));
	EXPECT_EQ(text_of("save/old.txt"), "M\xFCller and dog");
}

// As the inspector stores a file that is picked.
TEST_F(FileKindsTest, AFileIsFoundByItsId) {
	put("save/names.csv", "Ann,Bob");
	const String named = ResourceUID::get_singleton()->id_to_text(7);
	ResourceUID::get_singleton()->add_id(7, "user://names.csv");
	expect_summaries({{READ, {{"file", named}}, "text = the words in names.csv"}});
	after_playing(READ, {{"file", named}}, {{"text", ""}});
	EXPECT_EQ(value("text"), Variant("Ann,Bob"));
	// The singleton outlives the test, and id 7 would go on pointing at a file that is gone.
	ResourceUID::get_singleton()->remove_id(7);
}

TEST_F(FileKindsTest, AFullDiskCostsNoFile) {
	const std::string old(500, 'x');
	put("save/a.txt", old);
	put("from/big.txt", std::string(5000, 'y'));
	put("to/big.txt", old);
	// What the cases want to write is well over the 1000 given to FullDisk: 2000 letters, 500 and
	// 2000 more, 500 times "12345" which is 2500, and a file of 5000. The old texts have 500.
	const struct {
		const char *kind;
		Settings settings;
	} cases[] = {
			{WRITE, {{"file", "a.txt"}, {"text", String("z").repeat(2000)}}},
			{WRITE, {{"file", "a.txt"}, {"text", String("z").repeat(2000)}, {"mode", 1}}},
			{CHANGE, {{"file", "a.txt"}, {"find", "x"}, {"replace_with", "12345"}}},
			{COPY, {{"from", real("from")}, {"to", real("to")}, {"only_if_new", false}}},
	};
	std::vector<Words> told;
	{
		// It lives just for this block. The events are gathered meanwhile and compared afterwards,
		// when the disk can be used as before.
		FullDisk full(1000);
		for (const auto &each : cases) {
			told.push_back(after_playing(each.kind, each.settings));
		}
	}
	EXPECT_EQ(told, std::vector<Words>(4, FAILED));
	// The old text has to be there whole, neither emptied nor cut short nor half replaced.
	EXPECT_EQ(text_of("save/a.txt"), old);
	EXPECT_EQ(text_of("to/big.txt"), old);
}

TEST_F(FileKindsTest, ANameThatAPlayerTypedStaysInTheSaveFolder) {
	put("save/../x.txt", "mine");
	const Settings player = {{"player", "../x"}, {"text", ""}};
	// With the variable filled in, the name is "../x.txt", the very file that was put beside the
	// save folder. So a failure here can't come from a file that is missing.
	for (const char *kind : {READ, WRITE, CHANGE}) {
		EXPECT_EQ(after_playing(kind, {{"file", "{player}.txt"}, {"find", "mine"}, {"replace_with", "yours"}}, player),
				FAILED);
	}
	EXPECT_EQ(after_playing(BIN, {{"path", "user://{player}.txt"}}, player), FAILED);
	EXPECT_EQ(after_playing(COPY, {{"from", "user://../"}, {"to", "user://all"}}), FAILED);
	EXPECT_EQ(after_playing(COPY, {{"from", "user://"}, {"to", "user://../all"}}), FAILED);
	EXPECT_EQ(text_of("save/../x.txt"), "mine");
	// This one lies outside the save folder, so it is taken away by hand.
	fs::remove(place("save/../x.txt"));
}

TEST_F(FileKindsTest, AVariableThatNamesNothingIsNotAllThatLiesThere) {
	put("save/saves/1.txt", "one");
	for (const char *path : {"user://saves/{slot}", "user://saves/{slot}/", "user://saves/{slot}/.", "user://{slot}"}) {
		for (const char *slot : {"", " ", ".", "..", "../saves", "/"}) {
			EXPECT_EQ(after_playing(BIN, {{"path", path}}, {{"slot", slot}}), FAILED) << path << " with " << slot;
		}
	}
	EXPECT_EQ(text_of("save/saves/1.txt"), "one");
	// A slot that does name something still works, even with a slash after it.
	EXPECT_EQ(after_playing(BIN, {{"path", "user://saves/{slot}/"}}, {{"slot", "1.txt"}}), Words());
	EXPECT_FALSE(fs::exists(place("save/saves/1.txt")));
}

TEST_F(FileKindsTest, AFolderIsCopiedWithAllThatIsInIt) {
	put("from/a.txt", "a");
	put("from/.hidden", "h");
	put("from/deep/b.txt", "b");
	put("to/kept.txt", "kept");
	// The link leads from from/deep back to from, so a copy that followed it would find itself
	// again without end.
	fs::create_directory_symlink("..", home / "from/deep/up");
	const Settings copy = {
			{"from", real("from")}, {"to", real("to")}, {"done_event", "done"}, {"store_problem_in", "why"}};
	// The folder "to" is there already because of kept.txt, and only_if_new is on unless it is
	// turned off.
	EXPECT_EQ(after_playing(COPY, copy, {{"why", ""}}), FAILED);
	EXPECT_EQ(value("why"), Variant("there is already something at " + real("to") + "."));
	Settings over = copy;
	over.push_back({"only_if_new", false});
	EXPECT_EQ(after_playing(COPY, over), Words{"done"});
	for (const char *file : {"a.txt", ".hidden", "deep/b.txt", "kept.txt"}) {
		EXPECT_TRUE(fs::exists(home / "to" / file)) << file;
	}
	EXPECT_FALSE(fs::exists(home / "to/deep/up")) << "which leads back";

	fs::create_directory_symlink("from", home / "link");
	// The same folder or a place inside it, spelled in five ways: plainly, with a slash, with a
	// dot, through a link and by way of "..". Comparing the texts of the paths would miss some of
	// them.
	for (const char *inside : {"from", "from/", "./from/new", "link/new", "from/deep/../new"}) {
		EXPECT_EQ(make(COPY)->call("copy", real("from"), real(inside), false),
				Variant("a folder cannot be copied into itself."))
				<< inside;
	}
	// "from2" begins with the letters of "from" but lies beside it, so it must not be taken for a
	// place inside.
	EXPECT_EQ(make(COPY)->call("copy", real("from"), real("from2"), true), Variant(""));
	EXPECT_EQ(text_of("from/a.txt"), "a");
}

TEST_F(FileKindsTest, AnUpdateIsCopiedOverTheProgramAroundIt) {
	put("program/run.txt", "old");
	put("program/update/run.txt", "new");
	put("program/update/data/deep/level.txt", "new");
	fs::create_directory_symlink("..", home / "program/update/data/up");
	// Here the source lies inside the target, the reverse of the case that is refused, so this
	// copy has to go through.
	EXPECT_EQ(after_playing(COPY,
					  {{"from", real("program/update")}, {"to", real("program")}, {"only_if_new", false},
							  {"done_event", "done"}}),
			Words{"done"});
	EXPECT_EQ(text_of("program/run.txt"), "new");
	EXPECT_EQ(text_of("program/data/deep/level.txt"), "new");
}

TEST_F(FileKindsTest, ACopyCanBeChanged) {
	put("project/notes.txt", "a");
	fs::permissions(home / "project/notes.txt", fs::perms(0444));
	ASSERT_EQ(make(COPY)->call("copy", real("project"), real("copy"), true), Variant(""));
	// The copy has the source's 0444 and the owner's right to write besides, which makes 0644.
	EXPECT_EQ(fs::status(home / "copy/notes.txt").permissions(), fs::perms(0644));
}

TEST_F(FileKindsTest, ABackUpThatIsAskedForAgainAndAgainIsMade) {
	// 30 files of 50000 bytes make 1.5 megabytes, so that the six copies, started below without a
	// frame between them, have work to do at the same time.
	for (int i = 0; i < 30; i++) {
		put(("from/" + std::to_string(i)).c_str(), std::string(50000, 'x'));
	}
	const Settings back_up = {
			{"from", real("from")}, {"to", real("to")}, {"only_if_new", false}, {"done_event", "done"}};
	std::vector<Node *> pressed;
	for (int i = 0; i < 6; i++) {
		pressed.push_back(play(Array::make(make(COPY, back_up))));
	}
	for (Node *each : pressed) {
		for (int i = 0; i < 5000 && !each->call("is_finished", 0); i++) {
			idle();
			wait_a_moment();
		}
		EXPECT_EQ(heard_by(each), Words{"done"});
	}
	// Exactly the 30 files: no half-written or temporary ones may be left beside them.
	EXPECT_EQ(std::distance(fs::directory_iterator(home / "to"), {}), 30);
}

TEST_F(FileKindsTest, TwoRegionsCopyAtOnceAndOneThatIsLeftIsForgotten) {
	put("from/a.txt", "a");
	Array regions;
	for (const char *to : {"one", "two"}) {
		// The event has the name of the folder, so the words that are heard tell which copy is
		// done.
		const Ref<Resource> copy = make(COPY, {{"from", real("from")}, {"to", real(to)}, {"done_event", to}});
		regions.push_back(make("SCMachineParallelState", {{"states", Array::make(state(to, Array::make(copy)))}}));
	}
	const Ref<Resource> both = state("Both", Array());
	both->set("parallel_states", regions);
	play_states(Array::make(both));
	Words done;
	for (int i = 0; i < 1000 && done.size() < 2; i++) {
		idle();
		wait_a_moment();
		const Words more = heard();
		done.insert(done.end(), more.begin(), more.end());
	}
	// Either copy may end first.
	std::sort(done.begin(), done.end());
	EXPECT_EQ(done, (Words{"one", "two"}));
	play(Array::make(make(COPY, {{"from", real("from")}, {"to", real("three")}, {"done_event", "three"}})));
	// The machine goes while its copy may still be under way. No frame is played after that, so
	// the file has to arrive by the work of the thread alone.
	memdelete(machine);
	for (int i = 0; i < 1000 && !fs::exists(home / "three/a.txt"); i++) {
		wait_a_moment();
	}
	EXPECT_TRUE(fs::exists(home / "three/a.txt"));
}

TEST_F(FileKindsTest, TheBinTakesOneThingAndNeverEverything) {
	put("save/old.txt", "old");
	EXPECT_EQ(after_playing(BIN, {{"path", "user://old.txt"}, {"done_event", "gone"}}), Words{"gone"});
	// Three folders above the save folder is where the Trash of the desktop lies, with what was
	// thrown away in its "files".
	EXPECT_EQ(text_of("save/../../../Trash/files/old.txt"), "old");
	fs::create_directory_symlink(home, place("save/way home"));
	fs::create_directories(home / "Documents");
	const String project = ProjectSettings::get_singleton()->globalize_path("res://");
	// Different spellings of folders that hold far more than one thing: the home, also through a
	// missing folder or a link, what lies above the save folder, the roots, the project and the
	// folder of the running program.
	for (const String &path : {real(""), real("."), real("missing/.."), real("save/../../../.."), real("save/way home"),
				 String("/"), String("C:/"), project, project.path_join(".."),
				 OS::get_singleton()->get_executable_path().get_base_dir()}) {
		EXPECT_EQ(after_playing(BIN, {{"path", path}}), FAILED) << path.utf8().get_data();
	}
	EXPECT_TRUE(fs::exists(user_folder));
	// What a program works in stays.
	put("work/a.txt", "a");
	// Stands in for lsof and answers in its field format, a letter before each value: p for the
	// process, c for the command and n for the name of what is open.
	put("tools/lsof", "#!/bin/sh\necho p1\necho ceditor\necho n" + (home / "work").string() + "\n");
	fs::permissions(home / "tools/lsof", fs::perms(0755));
	setenv("PATH", ((home / "tools").string() + ":" + path_before).c_str(), 1);
	EXPECT_EQ(after_playing(BIN, {{"path", real("work/")}, {"store_problem_in", "why"}}, {{"why", ""}}), FAILED);
	EXPECT_EQ(value("why"), Variant("work is open in editor. Close it there first, then try again."));
}

TEST_F(FileKindsTest, ThePlayerChoosesAFolder) {
	// Looks among the direct children of the root, and also at those without an owner, as a node
	// made by code has none. Null when no window is open.
	const auto window = [&] {
		const TypedArray<Node> windows = root->find_children("*", "FileDialog", false, false);
		return windows.is_empty() ? nullptr : Object::cast_to<Node>(windows[0]);
	};
	const Ref<Resource> choose = make(CHOOSE,
			{{"store_in", "where"}, {"chosen_event", "chosen"}, {"cancelled_event", "closed"},
					{"start_in", real("save")}});
	play(Array::make(choose), {{"where", ""}});
	idle();
	ASSERT_TRUE(window());
	EXPECT_EQ(window()->get("current_dir"), Variant(real("save")));
	EXPECT_TRUE(window()->get("visible"));
	// Sends by hand the signal that the dialog gives when somebody picks a folder.
	window()->emit_signal("dir_selected", "/home/me");
	EXPECT_EQ(value("where"), Variant("/home/me"));
	EXPECT_EQ(heard(), Words{"chosen"});
	EXPECT_TRUE(machine->call("is_finished", 0));
	idle();
	EXPECT_FALSE(window());
	play(Array::make(choose), {{"where", ""}});
	idle();
	window()->emit_signal("canceled");
	EXPECT_EQ(heard(), Words{"closed"});
	idle();
	play(Array::make(choose), {{"where", ""}});
	idle();
	// Fetched before the machine stops. The window is still there until the next frame, and what
	// it signals in between must not reach anybody.
	Node *open = window();
	machine->call("stop");
	open->emit_signal("canceled");
	EXPECT_EQ(heard(), Words());
	idle();
	EXPECT_FALSE(window());
}

TEST_F(FileKindsTest, AProgramIsStartedWithWhatItIsHanded) {
	put("tool", "");
	const Ref<Resource> run = make(RUN);
	String started;
	int64_t number = 7;
	// Takes the place of the real start: it gets the path and the arguments and answers with a
	// number, where 0 means that nothing was started. It is set through one action but also
	// reached by those that after_playing makes, so it is shared between them.
	run->call("set_start_process", answering([&](const Variant **p_arguments, int) {
		started = String(*p_arguments[0]) + " " + String(" ").join(*p_arguments[1]);
		return Variant(number);
	}));
	const auto start = [&](const char *p_program) {
		return after_playing(RUN,
				{{"program", real(p_program)}, {"arguments", Array::make("-v", "{level}")}, {"started_event", "on"}},
				{{"level", 3}});
	};
	EXPECT_EQ(start("tool"), Words{"on"});
	EXPECT_EQ(started, real("tool") + " -v 3");
	number = 0;
	EXPECT_EQ(start("tool"), FAILED);
	run->call("set_start_process", Callable());
}

TEST_F(FileKindsTest, WhetherAFileOrAFolderIsThere) {
	enum { A_FILE, A_FOLDER, EITHER };
	constexpr const char *EXISTS = "SCFileExistsCondition";
	put("save/notes.txt", "x");
	put("save/saves/2.json", "{}");
	struct Case {
		Variant path;
		int what;
		bool is_there;
	};
	// Spaces round the name are dropped, {slot} is filled in as 2, and a full path works as well
	// as one in the save folder. An empty path has to be false, although the save folder itself is
	// there.
	const Case cases[] = {
			{" notes.txt ", A_FILE, true},
			{"notes.txt", A_FOLDER, false},
			{"saves", A_FILE, false},
			{"saves", A_FOLDER, true},
			{"saves", EITHER, true},
			{"saves/{slot}.json", A_FILE, true},
			{real("save/notes.txt"), EITHER, true},
			{"gone.txt", EITHER, false},
			{"", EITHER, false},
	};
	for (const Case &each : cases) {
		const Ref<Resource> exists = make(EXISTS, {{"path", each.path}, {"what", each.what}});
		const Settings check = {{"condition", exists}, {"store_in", "there"}};
		EXPECT_EQ(after("SCCheckAction", check, {{"slot", 2}}, "there"), Variant(each.is_there))
				<< testing::PrintToString(each.path);
	}
	expect_summaries({
			{EXISTS, {}, "Something is at (pick one)"},
			{EXISTS, {{"path", "saves/{slot}.json"}, {"what", A_FILE}}, "A file is at saves/{slot}.json"},
	});
}
