// What Copy Folder does while a machine runs: a thread of its own copies, and the action looks at each update whether it
// is over.
#include "common/files.h"
#include "common/unloading.h"
#include "kinds/action_shapes.h"
#include "kinds/files/file_names.h"
#include "kinds/files/folders.h"

#include <godot_cpp/classes/dir_access.hpp>
#include <godot_cpp/classes/file_access.hpp>

#include <atomic>
#include <list>
#include <thread>

namespace {

struct Outcome {
	SCCopyFolderAction::Result result = SCCopyFolderAction::COPIED;
	String about;
};

// ---- Copying ----

class Copier {
	const std::atomic<bool> *const must_stop;
	/// The folders that lie above the one that is being copied.
	std::vector<String> above;

	/// A link may lead back to a folder that is being copied, or to one that the copy itself is in, and on without end.
	bool leads_back(const String &folder, const String &copy) const {
		return lies_in(copy, folder) ||
				std::any_of(above.begin(), above.end(), [&](const String &each) { return lies_in(each, folder); });
	}

	Outcome copy_tree(const String &from, const String &to) {
		if (DirAccess::make_dir_recursive_absolute(to) != OK) {
			return {SCCopyFolderAction::FOLDER_NOT_MADE, to};
		}
		const Ref<DirAccess> folder = DirAccess::open(from);
		if (folder.is_null()) {
			return {SCCopyFolderAction::FOLDER_NOT_OPENED, from};
		}
		folder->set_include_hidden(true);
		for (const String &file : folder->get_files()) {
			if (must_stop && *must_stop) {
				return {};
			}
			if (copy_whole(from.path_join(file), to.path_join(file)) != OK) {
				return {SCCopyFolderAction::FILE_NOT_COPIED, file};
			}
		}
		above.push_back(from);
		for (const String &name : folder->get_directories()) {
			const String inner = from.path_join(name), copy = to.path_join(name);
			if (leads_back(inner, copy)) {
				continue;
			}
			const Outcome outcome = copy_tree(inner, copy);
			if (outcome.result != SCCopyFolderAction::COPIED) {
				return outcome;
			}
		}
		above.pop_back();
		return {};
	}

public:
	explicit Copier(const std::atomic<bool> *p_must_stop) : must_stop(p_must_stop) {}
	Outcome copy(const String &from, const String &to) { return copy_tree(from, to); }
};

Outcome copy_folder(
		const String &from, const String &to, bool only_if_new, const std::atomic<bool> *must_stop = nullptr) {
	if (from.is_empty() || to.is_empty()) {
		return {SCCopyFolderAction::NEEDS_BOTH, ""};
	}
	if (leaves_user_folder(from) || !DirAccess::dir_exists_absolute(from)) {
		return {SCCopyFolderAction::NO_FOLDER, from};
	}
	if (leaves_user_folder(to)) {
		return {SCCopyFolderAction::FOLDER_NOT_MADE, to};
	}
	if (only_if_new && (DirAccess::dir_exists_absolute(to) || FileAccess::file_exists(to))) {
		return {SCCopyFolderAction::ALREADY_THERE, to};
	}
	if (lies_in(to, from)) {
		return {SCCopyFolderAction::INTO_ITSELF, ""};
	}
	return Copier(must_stop).copy(from, to);
}

// ---- In the background ----

struct Job {
	/// An object that lies in the action's memory and goes with it.
	uint64_t waited_for_by = 0;
	Outcome outcome;
	std::atomic<bool> is_done = false;
	std::atomic<bool> must_stop = false;
	std::thread thread;
};

/// The copies under way, and those whose end nobody has looked at. Only the main thread touches the list. It is never freed:
/// a process that ends without unloading the module may still copy.
std::list<Job> &jobs = *new std::list<Job>;

void end(std::list<Job>::iterator job) {
	job->thread.join();
	jobs.erase(job);
}
/// Nobody looks at the end of a copy whose state was left.
void end_what_nobody_waits_for() {
	for (auto job = jobs.begin(); job != jobs.end();) {
		const auto this_one = job++;
		if (this_one->is_done && !ObjectDB::get_instance(this_one->waited_for_by)) {
			end(this_one);
		}
	}
}

struct CopyFolder final : SCNativeAction {
	void enter(SCMachineBase *machine, Object *action, int index) override {
		const String from = filled_name(machine, SC_SETTING(action, from));
		const String to = filled_name(machine, SC_SETTING(action, to));
		const bool only_if_new = SC_SETTING(action, only_if_new);
		end_what_nobody_waits_for();
		Ref<RefCounted> waiting;
		waiting.instantiate();
		machine->slot(index)[SC_NAME("waiting")] = waiting;
		Job &job = jobs.emplace_back();
		job.waited_for_by = waiting->get_instance_id();
		job.thread = std::thread([&job, from, to, only_if_new] {
			job.outcome = copy_folder(from, to, only_if_new, &job.must_stop);
			job.is_done = true;
		});
	}

	void update(SCMachineBase *machine, Object *action, int index, double delta) override {
		const Object *waiting = live_object(machine->slot(index).get(SC_NAME("waiting"), Variant()));
		const auto job = std::find_if(jobs.begin(), jobs.end(),
				[&](const Job &each) { return waiting && each.waited_for_by == waiting->get_instance_id(); });
		if (job == jobs.end() || !job->is_done) {
			return;
		}
		const Outcome outcome = job->outcome;
		end(job);
		if (outcome.result == SCCopyFolderAction::COPIED) {
			send_and_finish(machine, index, SC_SETTING(action, done_event));
			return;
		}
		const StringName failed_event = SC_SETTING(action, failed_event);
		const String problem = SCCopyFolderAction::_problem_words(outcome.result, outcome.about);
		action->call(SC_NAME("_warn_copy"), machine, index, problem);
		store(machine, SC_SETTING(action, store_problem_in), problem);
		if (machine->still_here()) {
			send_and_finish(machine, index, failed_event);
		}
	}
};

Variant copy_folder_helper(const Array &arguments) {
	ERR_FAIL_COND_V(arguments.size() != 3, Array());
	const Outcome outcome = copy_folder(arguments[0], arguments[1], arguments[2]);
	return Array::make((int)outcome.result, outcome.about);
}

/// Their code goes with the module, so each ends with the file that it has in hand.
SC_AT_UNLOADING(copies) {
	for (Job &job : jobs) {
		job.must_stop = true;
	}
	while (!jobs.empty()) {
		end(jobs.begin());
	}
}

} // namespace

SC_NATIVES(copy_folder) {
	register_native_action<CopyFolder>("copy_folder");
	register_native_helper("copy_folder", &copy_folder_helper);
}
