// A disk that is full after so many bytes.
#pragma once

#include <sys/resource.h>

#include <csignal>

/// While it lives, no file grows beyond this size: what a full disk does to a write.
struct FullDisk {
	rlimit before;
	explicit FullDisk(rlim_t p_left) {
		std::signal(SIGXFSZ, SIG_IGN);
		getrlimit(RLIMIT_FSIZE, &before);
		const rlimit now{p_left, before.rlim_max};
		setrlimit(RLIMIT_FSIZE, &now);
	}
	~FullDisk() { setrlimit(RLIMIT_FSIZE, &before); }
};
