// What the kinds that work with groups do while a machine runs.
#include "common/name_map.h"
#include "kinds/action_shapes.h"
#include "kinds/cases.h"
#include "kinds/node/children.h"
#include "kinds/node/groups.h"
#include "kinds/transform/places.h"
#include "world/in_the_game.h"

#include <godot_cpp/classes/scene_tree.hpp>

namespace {

// ---- Group ----

struct Group final : SCReadingAction {
	using enum SCGroupAction::Change;
	using enum SCGroupAction::Problem;

	bool repeats(Object *action) const override {
		return SCGroupAction::reads(SC_SETTING(action, change)) && runs_every_frame(action);
	}

	void act(SCMachineBase *machine, Object *action, int index, double scale) override {
		const StringName group = SC_SETTING(action, group);
		const int64_t change = SC_SETTING(action, change);
		if (group.is_empty()) {
			warn(machine, action, index, NO_GROUP);
		} else if (!machine->is_inside_tree()) {
			return;
		} else if (SCGroupAction::reads(change)) {
			read(machine, action, index, group, change);
		} else if (change >= ADD && change <= REMOVE_CHILDREN) {
			sort(machine, action, index, group, change);
		}
	}

private:
	static void warn(SCMachineBase *machine, Object *action, int index, int which) {
		action->call(SC_NAME("_warn_group"), machine, index, which);
	}

	/// Puts nodes in or takes them out.
	static void sort(SCMachineBase *machine, Object *action, int index, const StringName &group, int64_t change) {
		Node *node = node_for_path(machine, SC_SETTING(action, node_path));
		if (!node) {
			return warn(machine, action, index, NO_NODE);
		}
		const bool puts_in = change == ADD || change == ADD_CHILDREN;
		for (const Variant &each :
				change == ADD || change == REMOVE ? Array::make(node) : children_without_machines(node)) {
			Node *member = live_node(each);
			if (puts_in) {
				member->add_to_group(group, true);
			} else if (member->is_in_group(group)) {
				member->remove_from_group(group);
			}
		}
	}

	/// Counts the members or lists them.
	static void read(SCMachineBase *machine, Object *action, int index, const StringName &group, int64_t change) {
		const NodePath path = SC_SETTING(action, only_under_path);
		const Node *room = path.is_empty() ? nullptr : node_for_path(machine, path);
		if (!path.is_empty() && !room) {
			return warn(machine, action, index, change == COUNT ? NOWHERE_TO_COUNT : NOWHERE_TO_LOOK);
		}
		if (change == LIST) {
			Array members;
			for_each_member(machine, group, room, [&](const Variant &member) { members.push_back(member); });
			store(machine, SC_SETTING(action, store_list_in), members);
			return;
		}
		int64_t count = 0;
		for_each_member(machine, group, room, [&](const Variant &) { count++; });
		const StringName event = count ? Variant(StringName()) : SC_SETTING(action, empty_event);
		store(machine, SC_SETTING(action, store_count_in), count);
		send_at_last(machine, event);
	}

	/// Those inside the room, if there is one. What is removed at the end of this frame is no member any more.
	template <typename F>
	static void for_each_member(const Node *machine, const StringName &group, const Node *room, F &&do_with) {
		for (const Variant &each : Array(machine->get_tree()->get_nodes_in_group(group))) {
			Node *member = live_node(each);
			if (member && (!room || room->is_ancestor_of(member)) && !is_going(member, room)) {
				do_with(each);
			}
		}
	}
};

// ---- Group Switch ----

struct GroupSwitch final : SCChoosingAction {
	using enum SCGroupSwitchAction::Problem;

	StringName choose(SCMachineBase *machine, Object *action, int index) override {
		const auto warn = [&](int which, Node *node = nullptr, int64_t matched = -1) {
			action->call(SC_NAME("_warn_switch"), machine, index, which, node, matched);
		};
		const Array groups = SC_SETTING(action, groups);
		if (groups.is_empty()) {
			warn(NO_GROUPS);
		}
		Node *node = node_for_path(machine, SC_SETTING(action, node_path));
		if (!node) {
			if (!is_without_value(machine, action, SC_NAME("node_path"))) {
				warn(NO_NODE);
			}
			return event_of(action, -1);
		}
		const int64_t matched = first_group_of(node, groups);
		if (matched >= Array(SC_SETTING(action, events)).size()) {
			warn(NO_EVENT, node, matched);
		}
		return event_of(action, matched);
	}

private:
	/// The place of the first group that the node is in, or -1.
	static int64_t first_group_of(const Node *node, const Array &groups) {
		for (int64_t i = 0; i < groups.size(); i++) {
			const StringName &group = without_blanks(groups[i]);
			if (!group.is_empty() && node->is_in_group(group)) {
				return i;
			}
		}
		return -1;
	}

	/// Worked out once for each name, since an action can ask on every frame.
	static const StringName &without_blanks(const StringName &name) {
		static auto &known = *new SCNameTable<StringName>();
		const auto [place, is_new] = known.try_emplace(name);
		if (is_new) {
			place->second = String(name).strip_edges();
		}
		return place->second;
	}
};

} // namespace

SC_NATIVES(groups) {
	register_native_action<Group>("group");
	register_native_action<GroupSwitch>("group_switch");
}
