// Deferred calls and writes.
#include "core/message_queue.hpp"

#include "core/object_access.hpp"

#include <deque>
#include <mutex>

namespace engine {

namespace {

// Holds calls and property writes in one queue behind a mutex, first in, first out, until it is
// flushed. Both kinds become a message: a nonzero object id marks a write, zero a call. A flush
// takes one message at a time and delivers it with the lock released, so what runs may queue more,
// and that runs in the same flush. Forgetting takes the messages in the same way but delivers
// none.
struct Message {
	Callable callable;
	std::vector<Variant> values;
	/// For a write: the object and its property. The value stands in `values`.
	uint64_t object = 0;
	StringName property;
};

struct Queue {
	std::mutex lock;
	std::deque<Message> messages;
};
Queue &queue() {
	// Not deleted, so code that runs while the program ends can still reach it.
	static Queue *const the_queue = new Queue;
	return *the_queue;
}

void add(Message p_message) {
	const std::lock_guard<std::mutex> guard(queue().lock);
	queue().messages.push_back(std::move(p_message));
}

bool take(Message &r_message) {
	const std::lock_guard<std::mutex> guard(queue().lock);
	if (queue().messages.empty()) {
		return false;
	}
	r_message = std::move(queue().messages.front());
	queue().messages.pop_front();
	return true;
}

void deliver(const Message &p_message) {
	if (p_message.object) {
		// Only the id was kept, so an object that is gone by now is found missing here and its
		// write is dropped.
		if (Object *object = ObjectDB::get_instance(p_message.object)) {
			object->set(p_message.property, p_message.values[0]);
		}
		return;
	}
	// A call whose object has gone is dropped silently; a callable with no object id goes on.
	if (p_message.callable.get_object_id() && !p_message.callable.get_object()) {
		return;
	}
	std::vector<const Variant *> args;
	for (const Variant &value : p_message.values) {
		args.push_back(&value);
	}
	Variant result;
	GDExtensionCallError error;
	call_callable(p_message.callable, args.data(), (int)args.size(), result, error);
	if (error.error != GDEXTENSION_CALL_OK && error.error != GDEXTENSION_CALL_ERROR_INSTANCE_IS_NULL) {
		ERR_PRINT("Error calling deferred method: " +
				call_error_text(p_message.callable.get_method(), args.data(), (int)args.size(), error));
	}
}

} // namespace

void queue_call(const Callable &p_callable, const Variant *p_values, int p_count) {
	add({p_callable, std::vector<Variant>(p_values, p_values + p_count), 0, StringName()});
}
void queue_set(uint64_t p_object, const StringName &p_property, const Variant &p_value) {
	add({Callable(), {p_value}, p_object, p_property});
}

void flush_deferred_calls() {
	Message message;
	while (take(message)) {
		deliver(message);
		// Lets go of the values now; otherwise the next take would destroy them while it holds the
		// lock.
		message = Message();
	}
}

void forget_deferred_calls() {
	Message message;
	while (take(message)) {
	}
}

} // namespace engine
