// Who uses a thing; see the header.
#include "world/users.h"

#include "common/by_object.h"
#include "common/ids.h"
#include "sc_machine.h"

static SCByObject<uint64_t> last_users;

void use_thing(Node *p_thing, Node *p_user, const StringName &p_event) {
	if (!p_thing || p_event.is_empty()) {
		return;
	}
	if (SCMachine *machine = SCMachine::machine_of_or_above(p_thing)) {
		last_users.of(id_of(machine_target(machine))) = id_of(p_user);
	}
	SCMachineBase::note_sender(p_event, p_user);
	SCTelling(p_event).tell(p_thing, p_user);
}

Node *last_user_of(const Node *p_thing) {
	const uint64_t *user = last_users.find(id_of(p_thing));
	return user ? node_of(*user) : nullptr;
}
