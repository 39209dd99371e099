// The System kind: what a game asks of the computer or phone it runs on.
#pragma once

#include "kinds/kind.h"

class SCSystemAction : public SCMachineAction {
	SC_KIND(SCSystemAction, SCMachineAction, .uses_run_mode = false, .finishes_as_it_starts = When::ALWAYS)

public:
	enum Ask : int {
		OPEN_WEB_PAGE,
		COPY_TEXT,
		PASTE_TEXT,
		DATE_AND_TIME,
		OS_NAME,
		OPEN_A_FILE,
		WHERE_A_FOLDER_IS,
	};
	enum Folder : int { WHERE_THE_GAME_IS, DOCUMENTS, DESKTOP, DOWNLOADS, USER_DATA };
	/// What _warn_system has words for.
	enum Problem : int { NO_ADDRESS, NOTHING_TO_OPEN };

	Ask ask = DATE_AND_TIME;
	String text;
	Folder folder = DOCUMENTS;
	StringName store_in;
	StringName store_time_in;
	StringName store_extra_in;

	/// For scripts: "web", "windows", "mac", "android", "ios" or "linux".
	static String runs_on();
	/// For scripts: the folder's whole path.
	static String folder_path(Folder which);

	String _summary() const override;

	void _warn_system(SCMachineBase *m, int index, int which, const String &place);
};

VARIANT_ENUM_CAST(SCSystemAction::Folder);
