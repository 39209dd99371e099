// Draws one mesh many times, each at its own place and in its own colour. All that differs stands in one list of numbers.
#pragma once

#include <godot_cpp/classes/resource.hpp>
#include <godot_cpp/core/stored_values.hpp>

namespace godot {

class Mesh;

class MultiMesh : public Resource {
	GDCLASS(MultiMesh, Resource)

public:
	enum TransformFormat {
		TRANSFORM_2D = 0,
		TRANSFORM_3D = 1,
	};

	ENGINE_RESOURCE(Mesh, mesh)

	// What each instance has is settled before there are any.
	void set_transform_format(MultiMesh::TransformFormat p_format);
	MultiMesh::TransformFormat get_transform_format() const { return format; }
	void set_use_colors(bool p_enable);
	bool is_using_colors() const { return uses_colors; }
	void set_use_custom_data(bool p_enable);
	bool is_using_custom_data() const { return uses_custom_data; }

	/// Forgets what the instances had.
	void set_instance_count(int32_t p_count);
	int32_t get_instance_count() const { return count; }
	/// -1 for all of them.
	void set_visible_instance_count(int32_t p_count);
	int32_t get_visible_instance_count() const { return visible_count; }

	void set_instance_transform(int32_t p_instance, const Transform3D &p_transform);
	Transform3D get_instance_transform(int32_t p_instance) const;
	void set_instance_transform_2d(int32_t p_instance, const Transform2D &p_transform);
	Transform2D get_instance_transform_2d(int32_t p_instance) const;
	void set_instance_color(int32_t p_instance, const Color &p_color);
	Color get_instance_color(int32_t p_instance) const;
	void set_instance_custom_data(int32_t p_instance, const Color &p_custom_data);
	Color get_instance_custom_data(int32_t p_instance) const;

	void set_buffer(const PackedFloat32Array &p_buffer);
	PackedFloat32Array get_buffer() const { return buffer; }

private:
	TransformFormat format = TRANSFORM_2D;
	bool uses_colors = false;
	bool uses_custom_data = false;
	int32_t count = 0;
	int32_t visible_count = -1;
	PackedFloat32Array buffer;

	int32_t numbers_of_transform() const { return format == TRANSFORM_3D ? 12 : 8; }
	int32_t numbers_of_instance() const;
	void write(int32_t p_instance, int32_t p_from, std::initializer_list<float> p_numbers);
	const float *read(int32_t p_instance, int32_t p_from) const;

protected:
	static void _bind_methods();
};

} // namespace godot

VARIANT_ENUM_CAST(MultiMesh::TransformFormat);
