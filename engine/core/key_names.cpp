// The table of key names. Modifiers stand before the key, joined by plus signs.
#include "core/key_names.hpp"

#include <utility>

namespace engine {

using namespace godot;

namespace {

// Turns key codes with modifier bits into text, and text back into codes. Both directions walk the
// same two tables from the top, so the first matching entry wins and what one writes the other can
// read. A combination is split into parts: modifier words come from the small table, and the last
// word, the key itself, from the big one. No name contains a plus sign, and this has to stay so,
// because reading takes a plus for the joint between words.
const std::pair<Key, const char *> NAMES[] = {
		{KEY_SPACE, "Space"},
		{KEY_EXCLAM, "Exclam"},
		{KEY_QUOTEDBL, "QuoteDbl"},
		{KEY_NUMBERSIGN, "NumberSign"},
		{KEY_DOLLAR, "Dollar"},
		{KEY_PERCENT, "Percent"},
		{KEY_AMPERSAND, "Ampersand"},
		{KEY_APOSTROPHE, "Apostrophe"},
		{KEY_PARENLEFT, "ParenLeft"},
		{KEY_PARENRIGHT, "ParenRight"},
		{KEY_ASTERISK, "Asterisk"},
		{KEY_PLUS, "Plus"},
		{KEY_COMMA, "Comma"},
		{KEY_MINUS, "Minus"},
		{KEY_PERIOD, "Period"},
		{KEY_SLASH, "Slash"},
		{KEY_0, "0"},
		{KEY_1, "1"},
		{KEY_2, "2"},
		{KEY_3, "3"},
		{KEY_4, "4"},
		{KEY_5, "5"},
		{KEY_6, "6"},
		{KEY_7, "7"},
		{KEY_8, "8"},
		{KEY_9, "9"},
		{KEY_COLON, "Colon"},
		{KEY_SEMICOLON, "Semicolon"},
		{KEY_LESS, "Less"},
		{KEY_EQUAL, "Equal"},
		{KEY_GREATER, "Greater"},
		{KEY_QUESTION, "Question"},
		{KEY_AT, "At"},
		{KEY_A, "A"},
		{KEY_B, "B"},
		{KEY_C, "C"},
		{KEY_D, "D"},
		{KEY_E, "E"},
		{KEY_F, "F"},
		{KEY_G, "G"},
		{KEY_H, "H"},
		{KEY_I, "I"},
		{KEY_J, "J"},
		{KEY_K, "K"},
		{KEY_L, "L"},
		{KEY_M, "M"},
		{KEY_N, "N"},
		{KEY_O, "O"},
		{KEY_P, "P"},
		{KEY_Q, "Q"},
		{KEY_R, "R"},
		{KEY_S, "S"},
		{KEY_T, "T"},
		{KEY_U, "U"},
		{KEY_V, "V"},
		{KEY_W, "W"},
		{KEY_X, "X"},
		{KEY_Y, "Y"},
		{KEY_Z, "Z"},
		{KEY_BRACKETLEFT, "BracketLeft"},
		{KEY_BACKSLASH, "BackSlash"},
		{KEY_BRACKETRIGHT, "BracketRight"},
		{KEY_ASCIICIRCUM, "AsciiCircum"},
		{KEY_UNDERSCORE, "Underscore"},
		{KEY_QUOTELEFT, "QuoteLeft"},
		{KEY_BRACELEFT, "BraceLeft"},
		{KEY_BAR, "Bar"},
		{KEY_BRACERIGHT, "BraceRight"},
		{KEY_ASCIITILDE, "AsciiTilde"},
		{KEY_YEN, "Yen"},
		{KEY_SECTION, "Section"},
		{KEY_ESCAPE, "Escape"},
		{KEY_TAB, "Tab"},
		{KEY_BACKTAB, "Backtab"},
		{KEY_BACKSPACE, "Backspace"},
		{KEY_ENTER, "Enter"},
		{KEY_KP_ENTER, "Kp Enter"},
		{KEY_INSERT, "Insert"},
		{KEY_DELETE, "Delete"},
		{KEY_PAUSE, "Pause"},
		{KEY_PRINT, "Print"},
		{KEY_SYSREQ, "SysReq"},
		{KEY_CLEAR, "Clear"},
		{KEY_HOME, "Home"},
		{KEY_END, "End"},
		{KEY_LEFT, "Left"},
		{KEY_UP, "Up"},
		{KEY_RIGHT, "Right"},
		{KEY_DOWN, "Down"},
		{KEY_PAGEUP, "PageUp"},
		{KEY_PAGEDOWN, "PageDown"},
		{KEY_SHIFT, "Shift"},
		{KEY_CTRL, "Ctrl"},
		{KEY_META, "Meta"},
		{KEY_ALT, "Alt"},
		{KEY_CAPSLOCK, "CapsLock"},
		{KEY_NUMLOCK, "NumLock"},
		{KEY_SCROLLLOCK, "ScrollLock"},
		{KEY_F1, "F1"},
		{KEY_F2, "F2"},
		{KEY_F3, "F3"},
		{KEY_F4, "F4"},
		{KEY_F5, "F5"},
		{KEY_F6, "F6"},
		{KEY_F7, "F7"},
		{KEY_F8, "F8"},
		{KEY_F9, "F9"},
		{KEY_F10, "F10"},
		{KEY_F11, "F11"},
		{KEY_F12, "F12"},
		{KEY_F13, "F13"},
		{KEY_F14, "F14"},
		{KEY_F15, "F15"},
		{KEY_F16, "F16"},
		{KEY_F17, "F17"},
		{KEY_F18, "F18"},
		{KEY_F19, "F19"},
		{KEY_F20, "F20"},
		{KEY_F21, "F21"},
		{KEY_F22, "F22"},
		{KEY_F23, "F23"},
		{KEY_F24, "F24"},
		{KEY_F25, "F25"},
		{KEY_F26, "F26"},
		{KEY_F27, "F27"},
		{KEY_F28, "F28"},
		{KEY_F29, "F29"},
		{KEY_F30, "F30"},
		{KEY_F31, "F31"},
		{KEY_F32, "F32"},
		{KEY_F33, "F33"},
		{KEY_F34, "F34"},
		{KEY_F35, "F35"},
		{KEY_MENU, "Menu"},
		{KEY_HYPER, "Hyper"},
		{KEY_HELP, "Help"},
		{KEY_BACK, "Back"},
		{KEY_FORWARD, "Forward"},
		{KEY_STOP, "Stop"},
		{KEY_REFRESH, "Refresh"},
		{KEY_VOLUMEDOWN, "VolumeDown"},
		{KEY_VOLUMEMUTE, "VolumeMute"},
		{KEY_VOLUMEUP, "VolumeUp"},
		{KEY_MEDIAPLAY, "MediaPlay"},
		{KEY_MEDIASTOP, "MediaStop"},
		{KEY_MEDIAPREVIOUS, "MediaPrevious"},
		{KEY_MEDIANEXT, "MediaNext"},
		{KEY_MEDIARECORD, "MediaRecord"},
		{KEY_HOMEPAGE, "HomePage"},
		{KEY_FAVORITES, "Favorites"},
		{KEY_SEARCH, "Search"},
		{KEY_STANDBY, "StandBy"},
		{KEY_OPENURL, "OpenURL"},
		{KEY_LAUNCHMAIL, "LaunchMail"},
		{KEY_LAUNCHMEDIA, "LaunchMedia"},
		{KEY_LAUNCH0, "Launch0"},
		{KEY_LAUNCH1, "Launch1"},
		{KEY_LAUNCH2, "Launch2"},
		{KEY_LAUNCH3, "Launch3"},
		{KEY_LAUNCH4, "Launch4"},
		{KEY_LAUNCH5, "Launch5"},
		{KEY_LAUNCH6, "Launch6"},
		{KEY_LAUNCH7, "Launch7"},
		{KEY_LAUNCH8, "Launch8"},
		{KEY_LAUNCH9, "Launch9"},
		{KEY_LAUNCHA, "LaunchA"},
		{KEY_LAUNCHB, "LaunchB"},
		{KEY_LAUNCHC, "LaunchC"},
		{KEY_LAUNCHD, "LaunchD"},
		{KEY_LAUNCHE, "LaunchE"},
		{KEY_LAUNCHF, "LaunchF"},
		{KEY_GLOBE, "Globe"},
		{KEY_KEYBOARD, "Keyboard"},
		{KEY_JIS_EISU, "JIS Eisu"},
		{KEY_JIS_KANA, "JIS Kana"},
		{KEY_KP_MULTIPLY, "Kp Multiply"},
		{KEY_KP_DIVIDE, "Kp Divide"},
		{KEY_KP_SUBTRACT, "Kp Subtract"},
		{KEY_KP_PERIOD, "Kp Period"},
		{KEY_KP_ADD, "Kp Add"},
		{KEY_KP_0, "Kp 0"},
		{KEY_KP_1, "Kp 1"},
		{KEY_KP_2, "Kp 2"},
		{KEY_KP_3, "Kp 3"},
		{KEY_KP_4, "Kp 4"},
		{KEY_KP_5, "Kp 5"},
		{KEY_KP_6, "Kp 6"},
		{KEY_KP_7, "Kp 7"},
		{KEY_KP_8, "Kp 8"},
		{KEY_KP_9, "Kp 9"},
		{KEY_UNKNOWN, "Unknown"},
};

// The order here is the order of the written words, so Ctrl, Shift and A read "Ctrl+Shift+A".
// Reading takes them in whatever order they come. The same four words also name keys of their own
// in the big table: a word followed by a plus and more text is a modifier, the last word is a key.
const std::pair<KeyModifierMask, const char *> MODIFIERS[] = {
		{KEY_MASK_CTRL, "Ctrl"}, {KEY_MASK_SHIFT, "Shift"}, {KEY_MASK_ALT, "Alt"}, {KEY_MASK_META, "Meta"}};

} // namespace

String key_name(Key p_key) {
	String text;
	for (const auto &[mask, word] : MODIFIERS) {
		if ((int64_t)p_key & mask) {
			text += String(word) + "+";
		}
	}
	for (const auto &[key, word] : NAMES) {
		// The table holds bare codes, so the modifier bits have to be masked off first. For KEY_A
		// with the Ctrl bit, the loop above has left "Ctrl+", this finds KEY_A, and the result is
		// "Ctrl+A".
		if (key == ((int64_t)p_key & KEY_CODE_MASK)) {
			return text + word;
		}
	}
	return text;
}

Key key_named(const String &p_name) {
	int64_t found = 0;
	String rest = p_name;
	// A round cuts one word off the front: "Ctrl+A" has its plus at 4, so "Ctrl" is looked up and
	// "A" remains. A plus at the very start or end joins nothing and ends the loop, so the cut
	// never leaves an empty rest.
	for (int64_t plus = rest.find("+"); plus > 0 && plus + 1 < rest.length(); plus = rest.find("+")) {
		for (const auto &[mask, word] : MODIFIERS) {
			// Bits are gathered with a bitwise or, so a modifier that is named twice counts once.
			found |= rest.left(plus).nocasecmp_to(word) == 0 ? mask : 0;
		}
		rest = rest.substr(plus + 1);
	}
	for (const auto &[key, word] : NAMES) {
		if (rest.nocasecmp_to(word) == 0) {
			// Modifier bits lie outside those of the key code, so the two join without disturbing
			// each other. "ctrl+shift" gives the Ctrl bit with KEY_SHIFT, since its last word is
			// looked up as a key.
			return Key(found | key);
		}
	}
	// Modifiers found on the way are dropped when the last word names no key.
	return KEY_NONE;
}

} // namespace engine
