// Draws one mesh many times, each at its own place and in its own colour. All that differs stands in one list of numbers.
#include <godot_cpp/classes/multi_mesh.hpp>

#include "core/engine_class.hpp"

#include <godot_cpp/classes/mesh.hpp>
#include <godot_cpp/core/error_macros.hpp>

#include <algorithm>

// Keeps the numbers of all instances in one flat buffer, where each instance takes an equal run:
// its transform, then its colour if used, then its custom data if used. The format and the two
// flags fix the length of a run, so they are set first; set_instance_count then makes a zeroed
// buffer of the right size. The setters and getters of single instances reach their numbers
// through write and read, which check the instance and work out the offset.
ENGINE_CLASS(MultiMesh)

namespace godot {

ENGINE_RESOURCE_ACCESS(MultiMesh, Mesh, mesh)

void MultiMesh::set_transform_format(MultiMesh::TransformFormat p_format) {
	// The format decides how long each run is, so it may change only while there are no instances;
	// otherwise the offsets would no longer fit the numbers already in the buffer. The two flags
	// below keep the same rule.
	ERR_FAIL_COND(count > 0);
	format = p_format;
}
void MultiMesh::set_use_colors(bool p_enable) {
	ERR_FAIL_COND(count > 0);
	uses_colors = p_enable;
}
void MultiMesh::set_use_custom_data(bool p_enable) {
	ERR_FAIL_COND(count > 0);
	uses_custom_data = p_enable;
}

int32_t MultiMesh::numbers_of_instance() const {
	return numbers_of_transform() + (uses_colors ? 4 : 0) + (uses_custom_data ? 4 : 0);
}
void MultiMesh::set_instance_count(int32_t p_count) {
	ERR_FAIL_COND(p_count < 0);
	count = p_count;
	// The old numbers are dropped even when the count stays the same, so each instance has to be
	// filled again afterwards.
	buffer.clear();
	// Widened before multiplying, so that a large count doesn't overflow 32 bits.
	buffer.resize((int64_t)count * numbers_of_instance());
	buffer.fill(0);
}
void MultiMesh::set_visible_instance_count(int32_t p_count) {
	ERR_FAIL_COND(p_count < -1 || p_count > count);
	visible_count = p_count;
}
void MultiMesh::set_buffer(const PackedFloat32Array &p_buffer) {
	// An equal size keeps the offsets of write and read inside the buffer.
	ERR_FAIL_COND(p_buffer.size() != buffer.size());
	buffer = p_buffer;
}

void MultiMesh::write(int32_t p_instance, int32_t p_from, std::initializer_list<float> p_numbers) {
	ERR_FAIL_INDEX(p_instance, count);
	std::copy(p_numbers.begin(), p_numbers.end(), buffer.ptrw() + (int64_t)p_instance * numbers_of_instance() + p_from);
}
// Gives null for a bad instance, which the getters turn into a default value.
const float *MultiMesh::read(int32_t p_instance, int32_t p_from) const {
	ERR_FAIL_INDEX_V(p_instance, count, nullptr);
	return buffer.ptr() + (int64_t)p_instance * numbers_of_instance() + p_from;
}

void MultiMesh::set_instance_transform(int32_t p_instance, const Transform3D &p_transform) {
	ERR_FAIL_COND(format != TRANSFORM_3D);
	const Vector3 *rows = p_transform.basis.rows, &place = p_transform.origin;
	// Three rows of four: a row of the basis, then that axis of the origin. So the origin stands
	// at 3, 7 and 11.
	write(p_instance, 0,
			{rows[0].x, rows[0].y, rows[0].z, place.x, rows[1].x, rows[1].y, rows[1].z, place.y, rows[2].x, rows[2].y,
					rows[2].z, place.z});
}
Transform3D MultiMesh::get_instance_transform(int32_t p_instance) const {
	ERR_FAIL_COND_V(format != TRANSFORM_3D, Transform3D());
	const float *n = read(p_instance, 0);
	return n ? Transform3D(Basis(n[0], n[1], n[2], n[4], n[5], n[6], n[8], n[9], n[10]), Vector3(n[3], n[7], n[11]))
			 : Transform3D();
}
void MultiMesh::set_instance_transform_2d(int32_t p_instance, const Transform2D &p_transform) {
	ERR_FAIL_COND(format != TRANSFORM_2D);
	const Vector2 &x = p_transform[0], &y = p_transform[1], &place = p_transform[2];
	// Two rows of four with an unused third column. The identity moved by (5, 7) is written as 1,
	// 0, 0, 5, 0, 1, 0, 7.
	write(p_instance, 0, {x.x, y.x, 0, place.x, x.y, y.y, 0, place.y});
}
Transform2D MultiMesh::get_instance_transform_2d(int32_t p_instance) const {
	ERR_FAIL_COND_V(format != TRANSFORM_2D, Transform2D());
	const float *n = read(p_instance, 0);
	return n ? Transform2D(n[0], n[4], n[1], n[5], n[3], n[7]) : Transform2D();
}
void MultiMesh::set_instance_color(int32_t p_instance, const Color &p_color) {
	ERR_FAIL_COND(!uses_colors);
	write(p_instance, numbers_of_transform(), {p_color.r, p_color.g, p_color.b, p_color.a});
}
Color MultiMesh::get_instance_color(int32_t p_instance) const {
	ERR_FAIL_COND_V(!uses_colors, Color());
	const float *n = read(p_instance, numbers_of_transform());
	return n ? Color(n[0], n[1], n[2], n[3]) : Color();
}
void MultiMesh::set_instance_custom_data(int32_t p_instance, const Color &p_custom_data) {
	ERR_FAIL_COND(!uses_custom_data);
	// Custom data comes last, so counting back from the end finds it with or without a colour
	// before it.
	write(p_instance, numbers_of_instance() - 4, {p_custom_data.r, p_custom_data.g, p_custom_data.b, p_custom_data.a});
}
Color MultiMesh::get_instance_custom_data(int32_t p_instance) const {
	ERR_FAIL_COND_V(!uses_custom_data, Color());
	const float *n = read(p_instance, numbers_of_instance() - 4);
	return n ? Color(n[0], n[1], n[2], n[3]) : Color();
}

void MultiMesh::_bind_methods() {
	// The order matters to whoever sets the properties as listed: format and flags are refused
	// once there are instances, and the buffer only fits after the count.
	BIND_PROPERTY(transform_format, set_transform_format, get_transform_format, PROPERTY_HINT_ENUM, "2D,3D");
	BIND_PROPERTY(use_colors, set_use_colors, is_using_colors);
	BIND_PROPERTY(use_custom_data, set_use_custom_data, is_using_custom_data);
	BIND_VALUE(instance_count, PROPERTY_HINT_RANGE, "0,16384,1,or_greater");
	BIND_VALUE(visible_instance_count, PROPERTY_HINT_RANGE, "-1,16384,1,or_greater");
	BIND_VALUE(mesh, PROPERTY_HINT_RESOURCE_TYPE, "Mesh");
	BIND_VALUE(buffer);
	BIND_METHOD(set_instance_transform, "instance", "transform");
	BIND_METHOD(get_instance_transform, "instance");
	BIND_METHOD(set_instance_transform_2d, "instance", "transform");
	BIND_METHOD(get_instance_transform_2d, "instance");
	BIND_METHOD(set_instance_color, "instance", "color");
	BIND_METHOD(get_instance_color, "instance");
	BIND_METHOD(set_instance_custom_data, "instance", "custom_data");
	BIND_METHOD(get_instance_custom_data, "instance");
	BIND_ENUM_CONSTANT(TRANSFORM_2D);
	BIND_ENUM_CONSTANT(TRANSFORM_3D);
}

} // namespace godot
