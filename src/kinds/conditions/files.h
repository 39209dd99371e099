// The condition about a file or a folder.
#pragma once

#include "kinds/kind.h"

class SCFileExistsCondition : public SCMachineCondition {
	SC_CONDITION(SCFileExistsCondition)

public:
	enum What : int { A_FILE, A_FOLDER, EITHER };

	String path;
	What what = EITHER;

	String _summary() const override;
};
