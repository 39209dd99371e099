// The kinds for words on the screen; see the header.
#include "kinds/ui/texts.h"

#include "common/names.h"

/// The nodes that show words.
static SCHint with_words() {
	return hinted(PROPERTY_HINT_NODE_PATH_VALID_TYPES, "Label,Button,RichTextLabel,LineEdit,TextEdit,Label3D");
}

// ---- Set Text ----

void SCSetTextAction::_bind_methods() {
	using K = SCSetTextAction;
	about<K>(
			"Put words on the screen, in a label, a button, a rich text box or a line edit. Any {variable} in the text "
			"is replaced with that variable's value, so a score board is a single action. On Every Frame it keeps the "
			"words up to date. When they come from the box below, it rewrites them only when one of the variables "
			"named in it changes, so a score board costs nothing while the score stays the same. Give it Reveal "
			"Seconds and the words appear a letter at a time, the way a character speaks in a story game. Its state "
			"waits until they are all shown.");
	setting<&K::node_path>(
			with_words(), "The node whose text changes. Leave empty for Self, the node this Machine works on.");
	setting<&K::text>(multiline(),
			"The words. Write {name} anywhere to drop a variable's value in, and {target} for the name of the node "
			"that is written on, whatever variables there are. What the game has a translation for is translated "
			"there, too.");
	setting<&K::text_variable>("Read the whole text from this variable instead, ignoring the box above.");
	setting<&K::reveal_seconds>(SC::seconds(),
			"Show the words a letter at a time over this many seconds, as a character speaking. Zero shows them at "
			"once. Pressing Skip shows the rest at once.");
	setting<&K::skip_input>(
			"A key or button that shows the rest of the words at once while they are appearing. Empty cannot be "
			"skipped.")
			.shown_if(&K::may_reveal);

	ClassDB::bind_method(D_METHOD("_warn_text", "m", "index", "which"), &K::_warn_text);
}

bool SCSetTextAction::may_reveal() const { return reveal_seconds > 0 || !is_typed_in(SC_NAME("reveal_seconds")); }

String SCSetTextAction::_summary() const {
	const String who = name_in_line(node_path, "Self");
	if (text.is_empty() && text_variable.is_empty()) {
		return "Clear " + who;
	}
	const String line = text_variable.is_empty() ? vformat("%s says \"%s\"", who, text.replace("\n", " / "))
												 : vformat("%s says [%s]", who, text_variable);
	return reveal_seconds > 0 ? vformat("%s, typed out over %s s", line, number(reveal_seconds)) : line;
}

bool SCSetTextAction::_finishes_as_it_starts() const { return !repeats() && !may_reveal(); }
String SCSetTextAction::_holds_its_state() const { return may_reveal() ? "" : SCMachineAction::_holds_its_state(); }
bool SCSetTextAction::_needs_every_tick() const { return !text_variable.is_empty() || may_reveal(); }
PackedStringArray SCSetTextAction::_variables_to_watch() const {
	if (!repeats() || !text_variable.is_empty()) {
		return PackedStringArray();
	}
	PackedStringArray names = names_in(text + String(tr(text)));
	names.append_array(filled_in({from_variables.get("node_path", StringName())}));
	return names;
}

void SCSetTextAction::_warn_text(SCMachineBase *m, int index, int which) {
	const Node *node = node_of(m, node_path);
	if (which == NO_NODE) {
		warn_once_for(m, "set_text:" + String(node_path),
				vformat("Set Text on %s: there is no node at %s to write on. Pick a Label, a Button or another node "
						"with words under Node.",
						name_of(m), with_what_is_held(name_in_line(node_path, "Self"), this, m)));
	} else if (which == NO_WORDS && node) {
		warn_once_for(m, "set_text_words:" + String(node_path),
				vformat("Set Text on %s: %s has no words to show. It wants a Label, a Button, a RichTextLabel, a "
						"LineEdit, a TextEdit or a Label3D.",
						name_of(m), name_of(node)));
	} else if (which == SHOWS_ALL_AT_ONCE && node) {
		complain(m, index,
				"%s shows all its words at once, so Reveal Seconds does nothing here. A Label or a RichTextLabel can "
				"reveal them a letter at a time.",
				name_of(node));
	} else if (which == NO_VARIABLE && m) {
		for (const String &name : names_in(text_variable.is_empty() ? text : text_of(m->get_value(text_variable)))) {
			if (!m->has_value(name)) {
				complain(m, index,
						"{%s} stays as it is, since the machine has no variable of that name. %s, or correct the name "
						"in the text.",
						name, how_to_declare(name));
			}
		}
	}
}

// ---- Get Text ----

void SCGetTextAction::_bind_methods() {
	using K = SCGetTextAction;
	about<K>("Read the words in a label, a text box, a button or a rich text box into a String variable, for example "
			 "the name a player typed on a new-game page, a code typed into a keypad or the words a button shows now. "
			 "Set Text writes words, and this reads them back. On Every Frame the variable keeps up as the player "
			 "types. A rich text box gives its words as they are shown, without the tags that make them bold or "
			 "coloured.");
	setting<&K::node_path>(with_words(),
			"The label, text box, button or rich text box to read. Leave empty for Self, the node this Machine works "
			"on.");
	setting<&K::store_in>("The String variable the words go into.");

	ClassDB::bind_method(D_METHOD("_warn_get_text", "m", "index", "which", "node", "now"), &K::_warn_get_text);
}

String SCGetTextAction::_summary() const {
	return vformat("%s = %s's text", store_in, name_in_line(node_path, "Self"));
}

void SCGetTextAction::_warn_get_text(SCMachineBase *m, int index, int which, Node *node, const Variant &now) {
	if (which == NO_NODE) {
		complain(m, index,
				"there is no node at %s to read. Pick a Label, a LineEdit or another node with words under Node.",
				name_in_line(node_path, "Self"));
	} else if (which == NO_WORDS && node) {
		complain(m, index,
				"%s has no words to read. It wants a Label, a LineEdit, a TextEdit, a RichTextLabel or a Button.",
				name_of(node));
	} else if (which == NO_STORE && node) {
		complain(m, index, "Store In is empty, so the words of %s go nowhere. Pick a String variable there.",
				name_of(node));
	} else if (which == NOT_FOR_TEXT) {
		complain(m, index,
				"%s holds %s, and words are a String, so %s is left as it was. Store them in a String variable.",
				store_in, kind_in_words(now), store_in);
	}
}
