// See the header.
#include "kinds/tiles/terrain_work.h"

#include "common/values.h"

#include <godot_cpp/core/error_macros.hpp>
#include <godot_cpp/core/math.hpp>
#include <godot_cpp/variant/packed_color_array.hpp>
#include <godot_cpp/variant/packed_float32_array.hpp>
#include <godot_cpp/variant/packed_vector3_array.hpp>

#include <array>
#include <bit>
#include <unordered_map>
#include <vector>

namespace {

constexpr int64_t FLOATS_OF_PLACE = 6;
constexpr double MOST_THINGS = 100e6;

/// A PCG32: its numbers are the same everywhere, which those of the engine needn't be.
class Draws {
	static constexpr uint64_t FACTOR = 0x5851F42D4C957F2D, STEP = 0x14057B7EF767814F;
	uint64_t state = 0;

public:
	explicit Draws(int64_t seed) {
		next();
		state += (uint64_t)seed;
		next();
	}
	uint32_t next() {
		const uint64_t old = state;
		state = old * FACTOR + STEP;
		return std::rotr((uint32_t)(((old >> 18) ^ old) >> 27), (int)(old >> 59));
	}
	/// From 0 to below 1.
	double share() { return next() * 0x1p-32; }
};

struct Spot {
	double x, z;
};

/// The ground under things: its edge, its slope and its height.
class Ground {
	const float *heights;
	const int64_t side;
	const double step;

	struct Cell {
		float h00, h10, h01, h11;
		double across, down;
	};
	Cell cell_at(const Spot &spot) const {
		const double across = (spot.x + half) / step, down = (spot.z + half) / step;
		const int64_t column = std::min((int64_t)across, side - 2), row = std::min((int64_t)down, side - 2);
		const float *first = heights + row * side + column;
		return {first[0], first[1], first[side], first[side + 1], across - column, down - row};
	}

public:
	/// Half of its width.
	const double half;

	Ground(const PackedFloat32Array &p_heights, int64_t p_side, double p_step) :
			heights(p_heights.ptr()), side(p_side), step(p_step), half(0.5 * (p_side - 1) * p_step) {}

	Spot anywhere(Draws &draws) const {
		const double x = draws.share() * 2 * half - half;
		return {x, draws.share() * 2 * half - half};
	}
	/// With a metre to spare.
	bool holds(const Spot &spot) const { return std::abs(spot.x) <= half - 1.0 && std::abs(spot.z) <= half - 1.0; }

	double slope(const Spot &spot) const {
		const Cell c = cell_at(spot);
		const double along_x = std::max(std::abs(c.h10 - c.h00), std::abs(c.h11 - c.h01));
		const double along_z = std::max(std::abs(c.h01 - c.h00), std::abs(c.h11 - c.h10));
		return std::sqrt(along_x * along_x + along_z * along_z) / step;
	}
	double height(const Spot &spot) const {
		const Cell c = cell_at(spot);
		return (c.h00 + (c.h10 - c.h00) * c.across) * (1 - c.down) + (c.h01 + (c.h11 - c.h01) * c.across) * c.down;
	}
};

/// Mostly near one of the centres, a few metres off.
Spot spot_in_clusters(Draws &draws, const Ground &ground, const std::vector<Spot> &centres) {
	if (draws.share() >= 0.85) {
		return ground.anywhere(draws);
	}
	const Spot &centre = centres[draws.next() % centres.size()];
	const double angle = draws.share() * FULL_TURN;
	const double length = std::sqrt(-2 * std::log(std::max(draws.share(), 1e-12)));
	const double distance = std::abs(std::cos(FULL_TURN * draws.share()) * length * 6.0);
	return {centre.x + std::cos(angle) * distance, centre.z + std::sin(angle) * distance};
}

template <typename Array, typename T>
Array packed(const std::vector<T> &values) {
	Array made;
	made.resize((int64_t)values.size());
	std::copy(values.begin(), values.end(), made.ptrw());
	return made;
}

} // namespace

// ---- Where things stand ----

PackedFloat32Array SCTerrainWork::place_things(const PackedFloat32Array &ground, int64_t side, double step,
		double per_m2, int64_t seed, double keep, double lowest, double steepest, bool clustered) {
	if (!(per_m2 > 0) || !(step > 0) || side < 2 || side > ground.size() / side) {
		return PackedFloat32Array();
	}
	const Ground under(ground, side, step);
	const double wanted = 4 * under.half * under.half * per_m2;
	ERR_FAIL_COND_V_MSG(!(wanted <= MOST_THINGS), PackedFloat32Array(), "Too many things to place on this ground.");
	const int64_t count = (int64_t)wanted;

	Draws draws(seed);
	std::vector<Spot> centres(!clustered ? 0 : count > 299 ? count / 60 : 4);
	for (Spot &centre : centres) {
		centre = under.anywhere(draws);
	}
	std::vector<float> places;
	places.reserve(FLOATS_OF_PLACE * count);
	for (int64_t tries = 3 * count; tries > 0 && (int64_t)places.size() < FLOATS_OF_PLACE * count; tries--) {
		const Spot spot = clustered ? spot_in_clusters(draws, under, centres) : under.anywhere(draws);
		if (!under.holds(spot) || keep * keep > spot.x * spot.x + spot.z * spot.z || under.slope(spot) > steepest) {
			continue;
		}
		const double height = under.height(spot);
		if (height < lowest) {
			continue;
		}
		const double scale = draws.share() * (1.35 - 0.75) + 0.75;
		const double turn = draws.share() * FULL_TURN;
		for (const double part : {spot.x, height, spot.z, scale, turn, draws.share()}) {
			places.push_back((float)part);
		}
	}
	return packed<PackedFloat32Array>(places);
}

// ---- What draws them ----

Dictionary SCTerrainWork::pack_things(const PackedFloat32Array &places, double scale_by, double sink,
		const Color &colour, double dimmest, double spread, const PackedColorArray &palette, double piece) {
	Dictionary chunks;
	if (!(piece > 0)) {
		return chunks;
	}
	const auto chunk_along = [&](float at) { return (uint32_t)whole_number(std::floor(at / piece)); };
	std::unordered_map<uint64_t, std::vector<float>> buffers;
	std::vector<uint64_t> in_order;
	const float *place = places.ptr();
	for (int64_t left = places.size() / FLOATS_OF_PLACE; left > 0; left--, place += FLOATS_OF_PLACE) {
		const float x = place[0], height = place[1], z = place[2], turn = place[4], random = place[5];
		const uint64_t key = (uint64_t)chunk_along(x) << 32 | chunk_along(z);
		const auto [found, is_new] = buffers.try_emplace(key);
		if (is_new) {
			in_order.push_back(key);
		}
		Color tint = colour;
		if (dimmest < 0 && !palette.is_empty()) {
			tint = palette[Math::posmod(whole_number((double)random * palette.size()), palette.size())];
		} else {
			const float brightness = (float)(random * spread + dimmest);
			tint = Color(colour.r * brightness, colour.g * brightness, colour.b * brightness);
		}
		const double size = place[3] * scale_by, cosine = std::cos((double)turn), sine = std::sin((double)turn);
		for (const double part : {cosine * size, 0.0, sine * size, (double)x, 0.0, size, 0.0, height + size * sink,
					 -sine * size, 0.0, cosine * size, (double)z}) {
			found->second.push_back((float)part);
		}
		found->second.insert(found->second.end(), {tint.r, tint.g, tint.b, random});
	}
	for (const uint64_t key : in_order) {
		chunks[Vector2i((int32_t)(key >> 32), (int32_t)key)] = packed<PackedFloat32Array>(buffers[key]);
	}
	return chunks;
}

// ---- What collides with them ----

/// The corners of a ring with six sides; the last is the first again.
static const std::array<Spot, 7> &ring() {
	static const std::array<Spot, 7> corners = [] {
		std::array<Spot, 7> made;
		for (int i = 0; i < 7; i++) {
			made[i] = {std::cos(i * FULL_TURN / 6.0), std::sin(i * FULL_TURN / 6.0)};
		}
		return made;
	}();
	return corners;
}

static void add_trunk(std::vector<Vector3> &r_faces, const Vector3 &at, double radius, double height) {
	const auto corner = [&](int i, float y) {
		return Vector3(at.x + (float)(radius * ring()[i].x), y, at.z + (float)(radius * ring()[i].z));
	};
	const float top = at.y + (float)height;
	for (int i = 1; i < 7; i++) {
		const Vector3 low = corner(i - 1, at.y), next_low = corner(i, at.y);
		const Vector3 high = corner(i - 1, top), next_high = corner(i, top);
		r_faces.insert(r_faces.end(),
				{low, next_high, next_low, low, high, next_high, Vector3(at.x, top, at.z), next_high, high});
	}
}

static void add_boulder(std::vector<Vector3> &r_faces, const Vector3 &at, double size) {
	const float radius = (float)(0.7 * size * 0.95), rise = (float)(0.55 * size), middle = at.y + (float)(0.2 * size);
	const Vector3 top(at.x, middle + rise, at.z), bottom(at.x, middle - rise * 0.6f, at.z);
	const auto corner = [&](int i) {
		return Vector3(at.x + (float)ring()[i].x * radius, middle, at.z + (float)ring()[i].z * radius);
	};
	for (int i = 1; i < 7; i++) {
		const Vector3 near = corner(i - 1), far = corner(i);
		r_faces.insert(r_faces.end(), {top, far, near, bottom, near, far});
	}
}

PackedVector3Array SCTerrainWork::solid_faces(
		const PackedFloat32Array &places, double trunk_radius, double trunk_height, double boulder_size) {
	const int64_t count = places.size() / FLOATS_OF_PLACE;
	const bool trunks = trunk_radius > 0;
	std::vector<Vector3> faces;
	faces.reserve(count * (trunks ? 54 : 36));
	const float *place = places.ptr();
	for (int64_t i = 0; i < count; i++, place += FLOATS_OF_PLACE) {
		const Vector3 at(place[0], place[1], place[2]);
		if (trunks) {
			add_trunk(faces, at, trunk_radius, trunk_height);
		} else {
			add_boulder(faces, at, place[3] * boulder_size);
		}
	}
	return packed<PackedVector3Array>(faces);
}

void SCTerrainWork::_bind_methods() {
	ClassDB::bind_static_method("SCTerrainWork",
			D_METHOD("place_things", "ground", "side", "step", "per_m2", "seed", "keep", "lowest", "steepest",
					"clustered"),
			&SCTerrainWork::place_things);
	ClassDB::bind_static_method("SCTerrainWork",
			D_METHOD("pack_things", "places", "scale_by", "sink", "colour", "dimmest", "spread", "palette", "piece"),
			&SCTerrainWork::pack_things);
	ClassDB::bind_static_method("SCTerrainWork",
			D_METHOD("solid_faces", "places", "trunk_radius", "trunk_height", "boulder_size"),
			&SCTerrainWork::solid_faces);
}
