// Mixes a player's clips as a tree of nodes says. Its parameters are those of its nodes, by their path in the tree.
#include <godot_cpp/classes/animation_tree.hpp>

#include "core/animation/tree_part.hpp"
#include "core/engine_class.hpp"

#include <godot_cpp/classes/animation.hpp>
#include <godot_cpp/classes/animation_root_node.hpp>
#include <godot_cpp/variant/callable_method_pointer.hpp>

ENGINE_CLASS(AnimationTree)

namespace godot {

using engine::TreePart;

/// Calls for each parameter, those of the outer nodes first, until one call answers true.
template <typename F>
static bool visit(TreePart *p_part, F &&p_call) {
	if (!p_part) {
		return false;
	}
	for (TreePart::Parameter &parameter : p_part->parameters) {
		if (p_call(parameter)) {
			return true;
		}
	}
	for (const std::unique_ptr<TreePart> &part : p_part->inside) {
		if (visit(part.get(), p_call)) {
			return true;
		}
	}
	return false;
}
static TreePart::Parameter *find(TreePart *p_top, const StringName &p_name) {
	TreePart::Parameter *found = nullptr;
	visit(p_top, [&](TreePart::Parameter &p_parameter) {
		found = p_parameter.name == p_name ? &p_parameter : nullptr;
		return found != nullptr;
	});
	return found;
}

AnimationTree::AnimationTree() {}
AnimationTree::~AnimationTree() {}

void AnimationTree::set_tree_root(const Ref<AnimationRootNode> &p_animation_node) {
	const Callable changed = callable_mp(this, &AnimationTree::set_up);
	if (tree_root.is_valid()) {
		tree_root->disconnect("tree_changed", changed);
	}
	tree_root = p_animation_node;
	if (tree_root.is_valid()) {
		tree_root->connect("tree_changed", changed);
	}
	set_up();
}
Ref<AnimationRootNode> AnimationTree::get_tree_root() const { return tree_root; }

/// What is known of a parameter already stays.
void AnimationTree::set_up() {
	const std::unique_ptr<TreePart> before = std::move(top);
	if (tree_root.is_valid()) {
		top = std::make_unique<TreePart>(this, tree_root, "parameters/");
	}
	visit(top.get(), [&](TreePart::Parameter &r_parameter) {
		if (const TreePart::Parameter *same = find(before.get(), r_parameter.name)) {
			r_parameter.value = same->value;
		}
		return false;
	});
	set_running(top != nullptr);
	notify_property_list_changed();
}

void AnimationTree::go_on(double p_seconds) {
	const AnimationMixer *player = cast_to<AnimationMixer>(get_node_or_null(anim_player));
	clips = player ? player : this;
	top->run(p_seconds, false);
	clips = nullptr;
}
Ref<Animation> AnimationTree::clip(const StringName &p_name) const {
	return clips->has_animation(p_name) ? clips->get_animation(p_name) : nullptr;
}

bool AnimationTree::_set(const StringName &p_name, const Variant &p_value) {
	TreePart::Parameter *parameter = find(top.get(), p_name);
	if (!parameter) {
		return false;
	}
	// What the tree tells can't be told to it, such as whether a shot is under way.
	if (parameter->usage & PROPERTY_USAGE_STORAGE) {
		parameter->value = p_value;
	}
	return true;
}
bool AnimationTree::_get(const StringName &p_name, Variant &r_ret) const {
	const TreePart::Parameter *parameter = find(top.get(), p_name);
	if (parameter) {
		r_ret = parameter->value;
	}
	return parameter;
}
void AnimationTree::_get_property_list(List<PropertyInfo> *p_list) const {
	visit(top.get(), [p_list](const TreePart::Parameter &p_parameter) {
		p_list->push_back(PropertyInfo(
				p_parameter.value.get_type(), p_parameter.name, PROPERTY_HINT_NONE, "", p_parameter.usage));
		return false;
	});
}

void AnimationTree::_bind_methods() {
	BIND_VALUE(tree_root);
	BIND_PROPERTY(anim_player, set_animation_player, get_animation_player, PROPERTY_HINT_NODE_PATH_VALID_TYPES,
			"AnimationPlayer");
}

} // namespace godot
