// Mixes a player's clips as a tree of nodes says, by parameters such as "parameters/Jump/request".
#pragma once

#include <godot_cpp/classes/animation_mixer.hpp>
#include <godot_cpp/core/stored_values.hpp>

#include <memory>

namespace engine {
struct TreePart;
}

namespace godot {

class AnimationRootNode;

class AnimationTree : public AnimationMixer {
	GDCLASS(AnimationTree, AnimationMixer)

public:
	AnimationTree();
	~AnimationTree() override;

	void set_tree_root(const Ref<AnimationRootNode> &p_animation_node);
	Ref<AnimationRootNode> get_tree_root() const;
	/// Whose clips it plays; its own without one.
	ENGINE_VALUE_AS(NodePath, anim_player, set_animation_player, get_animation_player)

protected:
	static void _bind_methods();
	bool _set(const StringName &p_name, const Variant &p_value);
	bool _get(const StringName &p_name, Variant &r_ret) const;
	void _get_property_list(List<PropertyInfo> *p_list) const;
	void go_on(double p_seconds) override;

private:
	friend class AnimationNodeAnimation;
	Ref<RefCounted> tree_root;
	std::unique_ptr<engine::TreePart> top;
	/// During a frame.
	const AnimationMixer *clips = nullptr;

	void set_up();
	/// Null when there is none.
	Ref<Animation> clip(const StringName &p_name) const;
};

} // namespace godot
