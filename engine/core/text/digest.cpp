// The three digests share their frame: the message with its length behind it, cut into blocks of 64 bytes, each of which
// is stirred into a few 32-bit words.
#include "core/text/digest.hpp"

#include <bit>
#include <cmath>
#include <string>

namespace engine {

using Words = std::vector<uint32_t>;

// The bytes are widened to unsigned 32 bits first, so that shifting by 24 can't run into a sign
// bit. Bytes 01 02 03 04 give 0x01020304 with the big end first, otherwise 0x04030201.
static uint32_t word_at(const uint8_t *p_bytes, bool p_big_first) {
	const uint32_t a = p_bytes[0], b = p_bytes[1], c = p_bytes[2], d = p_bytes[3];
	return p_big_first ? a << 24 | b << 16 | c << 8 | d : d << 24 | c << 16 | b << 8 | a;
}

static void put(std::string &r_bytes, uint64_t p_value, int p_count, bool p_big_first) {
	for (int i = 0; i < p_count; i++) {
		// The cast keeps the lowest 8 bits of what was shifted down. With the big end first,
		// 0x0102 in two bytes shifts by 8 and then by 0, giving 01 02.
		r_bytes += (char)(p_value >> 8 * (p_big_first ? p_count - 1 - i : i));
	}
}

// Runs the shared frame: it pads, then lets p_stir change the state once per block, then writes
// the state out. The number of words in p_state sets the digest's length: 4 make 16 bytes, 5 make
// 20, 8 make 32.
template <typename F>
static Digest digest(std::string_view p_bytes, Words p_state, bool p_big_first, F &&p_stir) {
	std::string message(p_bytes);
	message += (char)0x80;
	// Fills with zeros up to 8 bytes short of a full block, leaving room for the length in bits. 3
	// bytes are 4 with the mark and grow to 56; 56 bytes are 57 with the mark, no longer fit one
	// block and grow to 120.
	message.resize((message.size() + 8 + 63) / 64 * 64 - 8);
	put(message, (uint64_t)p_bytes.size() * 8, 8, p_big_first);

	// The message fills the first 16 words; the rest is room in which the SHA stirrers spread them
	// out.
	uint32_t block[80];
	for (size_t at = 0; at < message.size(); at += 64) {
		for (int i = 0; i < 16; i++) {
			block[i] = word_at(reinterpret_cast<const uint8_t *>(message.data()) + at + i * 4, p_big_first);
		}
		// The state from before the block is added back word by word afterwards, wrapping at 32
		// bits, so it must be copied before stirring.
		const Words before = p_state;
		p_stir(p_state, block);
		for (size_t i = 0; i < p_state.size(); i++) {
			p_state[i] += before[i];
		}
	}
	std::string made;
	for (const uint32_t word : p_state) {
		put(made, word, 4, p_big_first);
	}
	return Digest(made.begin(), made.end());
}

Digest md5(std::string_view p_bytes) {
	static constexpr int TURNS[4][4] = {{7, 12, 17, 22}, {5, 9, 14, 20}, {4, 11, 16, 23}, {6, 10, 15, 21}};
	// Worked out once, on the first call; the angles are in radians.
	static const Words SINES = [] {
		Words sines;
		for (int i = 1; i <= 64; i++) {
			sines.push_back((uint32_t)std::floor(std::abs(std::sin((double)i)) * 4294967296.0));
		}
		return sines;
	}();
	return digest(p_bytes, {0x67452301, 0xEFCDAB89, 0x98BADCFE, 0x10325476}, false, [](Words &s, const uint32_t *w) {
		for (int i = 0; i < 64; i++) {
			const int round = i / 16;
			const uint32_t mixed = round == 0 ? (s[1] & s[2]) | (~s[1] & s[3])
					: round == 1			  ? (s[3] & s[1]) | (~s[3] & s[2])
					: round == 2			  ? s[1] ^ s[2] ^ s[3]
											  : s[2] ^ (s[1] | ~s[3]);
			static constexpr int STEP[4] = {1, 5, 3, 7}, START[4] = {0, 1, 5, 0};
			// The steps are odd, so a round uses all 16 words once, in its own order: round 1
			// begins with words 1, 6 and 11.
			const uint32_t sum = s[0] + mixed + SINES[i] + w[(STEP[round] * i + START[round]) % 16];
			// The new list is complete before it is assigned, so all its entries come from the old
			// state.
			s = {s[3], s[1] + std::rotl(sum, TURNS[round][i % 4]), s[1], s[2]};
		}
	});
}

Digest sha1(std::string_view p_bytes) {
	const Words start = {0x67452301, 0xEFCDAB89, 0x98BADCFE, 0x10325476, 0xC3D2E1F0};
	return digest(p_bytes, start, true, [](Words &s, uint32_t *w) {
		// Must run upwards, since later words are built from those just made.
		for (int i = 16; i < 80; i++) {
			w[i] = std::rotl(w[i - 3] ^ w[i - 8] ^ w[i - 14] ^ w[i - 16], 1);
		}
		static constexpr uint32_t KEYS[4] = {0x5A827999, 0x6ED9EBA1, 0x8F1BBCDC, 0xCA62C1D6};
		for (int i = 0; i < 80; i++) {
			const int round = i / 20;
			// Rounds 1 and 3 share the last form and differ in their key.
			const uint32_t mixed = round == 0 ? (s[1] & s[2]) | (~s[1] & s[3])
					: round == 2			  ? (s[1] & s[2]) | (s[1] & s[3]) | (s[2] & s[3])
											  : s[1] ^ s[2] ^ s[3];
			s = {std::rotl(s[0], 5) + mixed + s[4] + KEYS[round] + w[i], s[0], std::rotl(s[1], 30), s[2], s[3]};
		}
	});
}

/// The first 32 bits behind the point of the cube roots (or square roots) of the first prime numbers.
static Words roots_of_primes(size_t p_count, int p_root) {
	Words roots;
	for (unsigned n = 2; roots.size() < p_count; n++) {
		bool prime = true;
		for (unsigned i = 2; i * i <= n; i++) {
			prime &= n % i != 0;
		}
		if (prime) {
			// Anything but 2 for p_root means the cube root. The square root of 2, 1.41421…,
			// leaves 0.41421…, which times 2^32 is 0x6A09E667.
			const long double root = p_root == 2 ? std::sqrt((long double)n) : std::cbrt((long double)n);
			roots.push_back((uint32_t)((root - std::floor(root)) * 4294967296.0L));
		}
	}
	return roots;
}

Digest sha256(std::string_view p_bytes) {
	static const Words KEYS = roots_of_primes(64, 3);
	static const Words START = roots_of_primes(8, 2);
	// START is copied into the frame, so stirring leaves the static words as they were.
	return digest(p_bytes, START, true, [](Words &s, uint32_t *w) {
		for (int i = 16; i < 64; i++) {
			// The shift binds tighter than ^, so it applies to the last term alone; unlike the
			// rotations, it drops bits.
			const uint32_t a = std::rotr(w[i - 15], 7) ^ std::rotr(w[i - 15], 18) ^ w[i - 15] >> 3;
			const uint32_t b = std::rotr(w[i - 2], 17) ^ std::rotr(w[i - 2], 19) ^ w[i - 2] >> 10;
			w[i] = w[i - 16] + a + w[i - 7] + b;
		}
		for (int i = 0; i < 64; i++) {
			const uint32_t e = std::rotr(s[4], 6) ^ std::rotr(s[4], 11) ^ std::rotr(s[4], 25);
			const uint32_t a = std::rotr(s[0], 2) ^ std::rotr(s[0], 13) ^ std::rotr(s[0], 22);
			const uint32_t one = s[7] + e + ((s[4] & s[5]) ^ (~s[4] & s[6])) + KEYS[i] + w[i];
			const uint32_t two = a + ((s[0] & s[1]) ^ (s[0] & s[2]) ^ (s[1] & s[2]));
			// `one` goes in twice: into the new first word and onto the old fourth, which becomes
			// the fifth.
			s = {one + two, s[0], s[1], s[2], s[3] + one, s[4], s[5], s[6]};
		}
	});
}

} // namespace engine
