// The nodes that show what Draw Debug draws: one for each canvas and one for each viewport with a 3D world, shared by
// all machines.
//
// A drawer works only while it has something to show. It goes to sleep a frame later than it could: whoever draws every
// frame may do it after the drawer's turn, and the engine sorts its nodes anew at each switch.
//
// While the game is paused, what was drawn before stays as it is, for a look round. Whoever draws in the pause itself
// goes on with it, so those drawings end as always.
#pragma once

#include <godot_cpp/classes/immediate_mesh.hpp>
#include <godot_cpp/classes/mesh_instance3d.hpp>
#include <godot_cpp/classes/node2d.hpp>
#include <godot_cpp/variant/packed_vector2_array.hpp>
#include <godot_cpp/variant/packed_vector3_array.hpp>

#include <vector>

using namespace godot;

/// What a drawer shows at the moment. Points is a packed array whose points are the ends of lines, two for each.
template <typename Points>
class SCDrawings {
public:
	struct Drawing {
		Points lines;
		Color color;
		double seconds_left = 0.0;
		/// When it was added: the number of that physics or idle frame.
		int64_t frame = 0;
		bool physics = false;
		bool in_pause = false;
	};

	auto begin() const { return drawings.begin(); }
	auto end() const { return drawings.end(); }
	bool is_empty() const { return drawings.empty(); }
	void add(const Points &p_lines, const Color &p_color, double p_seconds);
	/// Drops the drawings whose time is over; true when there were some. Each stays for the frame it was added in.
	bool pass_time(double p_seconds);

	/// For scripts: each drawing as an Array of its five values.
	Array to_list() const;
	void take_list(const Array &p_list);

private:
	std::vector<Drawing> drawings;

	void keep(const Drawing &p_drawing);
};

class SCDebugDrawings2D : public Node2D {
	GDCLASS(SCDebugDrawings2D, Node2D)

public:
	SCDebugDrawings2D();
	/// The one that draws where the node is drawn, made at its first use; null for a node outside of the tree.
	static SCDebugDrawings2D *of(const Node *p_node);

	void add(const PackedVector2Array &lines, const Color &colour, double seconds);
	void set_drawn(const Array &value);
	Array get_drawn() const { return drawings.to_list(); }

	void _process(double p_delta) override;
	void _draw() override;

protected:
	static void _bind_methods();

private:
	SCDrawings<PackedVector2Array> drawings;

	void show_changes();
};

class SCDebugDrawings3D : public MeshInstance3D {
	GDCLASS(SCDebugDrawings3D, MeshInstance3D)

public:
	SCDebugDrawings3D();
	static SCDebugDrawings3D *of(const Node *p_node);

	void add(const PackedVector3Array &lines, const Color &colour, double seconds);
	void set_drawn(const Array &value);
	Array get_drawn() const { return drawings.to_list(); }

	void _process(double p_delta) override;

protected:
	static void _bind_methods();

private:
	SCDrawings<PackedVector3Array> drawings;
	Ref<ImmediateMesh> lines_mesh;
	bool rebuild_pending = false;

	void show_changes();
	void rebuild();
};
