// Files that are replaced whole or not at all, and places that are one place however they are written.
#include "full_disk.h"
#include "stage.h"

#include "common/files.h"

#include <godot_cpp/classes/dir_access.hpp>
#include <godot_cpp/classes/file_access.hpp>
#include <godot_cpp/classes/project_settings.hpp>

#include <filesystem>

using namespace stage;

class FilesTest : public Stage {
protected:
	String folder = "user://files_test";

	void SetUp() override {
		Stage::SetUp();
		// Makes the folder itself along with the one in it.
		DirAccess::make_dir_recursive_absolute(folder + "/deep");
	}
	std::string real(const String &p_path) {
		return ProjectSettings::get_singleton()->globalize_path(p_path).utf8().get_data();
	}
	// One byte a letter, so the count is the size of the file as well as the length of its text.
	static PackedByteArray letters(int p_count) { return String("x").repeat(p_count).to_utf8_buffer(); }
};

TEST_F(FilesTest, AFullDiskLeavesTheOldFile) {
	const String save = folder + "/save.txt", copy = folder + "/copy.txt";
	ASSERT_EQ(write_whole(save, letters(10)), OK);
	ASSERT_EQ(write_whole(copy, letters(3000)), OK);
	Error written, copied;
	{
		// Both writes are larger than the 1000 bytes allowed. The limit holds for the whole
		// process, so it ends with this block, before the results are looked at and the copy is
		// tried again.
		FullDisk full(1000);
		written = write_whole(save, letters(2000));
		copied = copy_whole(copy, save);
	}
	EXPECT_EQ(written, ERR_FILE_CANT_WRITE);
	EXPECT_EQ(copied, ERR_FILE_CANT_WRITE);
	EXPECT_EQ(FileAccess::get_file_as_string(save).length(), 10);
	// Just the save and the copy: a failed write must not leave a half-written file beside them.
	// Folders aren't counted here.
	EXPECT_EQ(DirAccess::get_files_at(folder).size(), 2);
	EXPECT_EQ(copy_whole(copy, save), OK);
	EXPECT_EQ(FileAccess::get_file_as_string(save).length(), 3000);
	EXPECT_NE(write_whole(folder + "/missing/save.txt", letters(1)), OK);
	// A folder already has this name and can't be replaced by a file.
	EXPECT_NE(write_whole(folder + "/deep", letters(1)), OK);
}

TEST_F(FilesTest, ALinkGoesOnLeadingToItsFile) {
	const String save = folder + "/save.txt", link = folder + "/link.txt";
	write_whole(save, letters(1));
	// Unlike what a new file usually gets, so permissions that were lost in replacing it would
	// show.
	std::filesystem::permissions(real(save), std::filesystem::perms(0640));
	std::filesystem::create_symlink("save.txt", real(link));
	// Putting a new file in place of the path as given would turn the link into a plain file and
	// leave the old save untouched.
	EXPECT_EQ(write_whole(link, letters(5)), OK);
	EXPECT_TRUE(std::filesystem::is_symlink(real(link)));
	EXPECT_EQ(FileAccess::get_file_as_string(save).length(), 5);
	EXPECT_EQ(std::filesystem::status(real(save)).permissions(), std::filesystem::perms(0640));
}

TEST_F(FilesTest, APlaceIsKnownHoweverItIsWritten) {
	std::filesystem::create_directory_symlink("deep", real(folder + "/link"));
	// A place may not exist yet, and what exists of it can lead through a link. Names count whole:
	// "deeper" begins with "deep" but doesn't lie in it. A folder lies in itself, an empty path
	// nowhere.
	const struct {
		String place, in;
		bool lies;
	} cases[] = {
			{folder, folder, true},
			{folder + "/deep/", folder + "/./deep", true},
			{folder + "/deep/../deep/not/yet", folder + "/deep", true},
			{folder + "/link/new", folder + "/deep", true},
			{String(real(folder).c_str()) + "/deep/x", folder + "/link", true},
			{folder + "/deeper", folder + "/deep", false},
			{folder, folder + "/deep", false},
			{folder, folder + "/missing", false},
			{"", folder, false},
			{".", "/", true},
	};
	for (const auto &each : cases) {
		EXPECT_EQ(lies_in(each.place, each.in), each.lies) << each.place.utf8().get_data();
	}
	const struct {
		const char *path;
		bool leaves;
	} paths[] = {{"user://a/../b", false}, {"user://..notes.txt", false}, {"user://../x", true},
			{"user://saves/../../x", true}, {"user://saves\\..\\..\\x", true}, {"user:///etc", false},
			{"/etc/../x", false}};
	for (const auto &each : paths) {
		EXPECT_EQ(leaves_user_folder(each.path), each.leaves) << each.path;
	}
}
