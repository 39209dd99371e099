// Names: one entry for each text, found without a lock, added under one and never freed.
#include "core/text/text_access.hpp"

#include <godot_cpp/core/error_macros.hpp>

#include <atomic>
#include <mutex>

using namespace godot;
using engine::NameEntry;
using engine::text_hash;
using engine::TextView;
using engine::view;

namespace {

constexpr size_t CHAINS = 1 << 16;

/// Readers walk a chain while somebody adds to its front, so an entry is complete before it is hung in.
std::atomic<NameEntry *> chains[CHAINS];
std::mutex adding;

// The hash is compared first, so texts are compared only when it matches. The acquire pairs with
// the release store in entry_for().
template <typename Same>
NameEntry *find_entry(uint32_t p_hash, Same &&p_same) {
	NameEntry *entry = chains[p_hash % CHAINS].load(std::memory_order_acquire);
	while (entry && (entry->hash != p_hash || !p_same(entry->text))) {
		entry = entry->next;
	}
	return entry;
}

const NameEntry *entry_for(const String &p_text, uint32_t p_hash) {
	const auto same = [&](const String &p_other) { return p_other == p_text; };
	if (const NameEntry *known = find_entry(p_hash, same)) {
		return known;
	}
	std::lock_guard lock(adding);
	// Another thread may have added the text before the lock was taken; without this second look
	// it could get two entries.
	if (const NameEntry *known = find_entry(p_hash, same)) {
		return known;
	}
	std::atomic<NameEntry *> &chain = chains[p_hash % CHAINS];
	// A relaxed load is enough, as the lock already orders those who add.
	NameEntry *entry = new NameEntry{chain.load(std::memory_order_relaxed), p_hash, p_text};
	chain.store(entry, std::memory_order_release);
	return entry;
}

} // namespace

StringName::StringName(const String &p_from) {
	if (!p_from.is_empty()) {
		entry = entry_for(p_from, text_hash(view(p_from)));
	}
}

StringName::StringName(const char *p_from, bool p_static) {
	if (!p_from || !*p_from) {
		return;
	}
	// This must yield the same hash as text_hash() for the same text, or one name could end up in
	// two chains. "a" gives 5381 * 33 + 97 = 177670, chain 46598.
	uint32_t hash = 5381;
	for (const char *at = p_from; *at; at++) {
		hash = hash * 33 + (uint8_t)*at;
	}
	// Comparing with the plain characters avoids building a String for a known name.
	entry = find_entry(hash, [&](const String &p_text) { return p_text == p_from; });
	if (!entry) {
		entry = entry_for(String(p_from), hash);
	}
}

const String &StringName::text() const {
	// Never deleted, so the reference stays good even while the program shuts down.
	static const String *const nothing = new String;
	return entry ? entry->text : *nothing;
}

String::String(const StringName &p_from) {
	if (const NameEntry *entry = engine::TextAccess::entry(p_from)) {
		*this = entry->text;
	}
}
