# What can be hurt: put it below a character, as an area that bullets and blows touch. The health itself is a variable
# of the character's machine, which hears of every hit.
class_name SCHurtBox
extends Node

# The variable that holds the health.
@export var health_variable := &"health"


# The machine that keeps the health, or null.
func machine() -> SCMachineBase:
	return SCMachine.machine_of_or_above(self)


# Takes health off. The machine is sent HURT with the damage, or DIED when its health runs out.
func take_hit(damage: float, _attacker: Node = null, _knockback := 1.0) -> void:
	var keeper := machine()
	if not keeper or not keeper.has_value(health_variable):
		return
	var health := SCMachineAction.as_number(keeper.get_value(health_variable))
	if damage <= 0.0 or health <= 0.0:
		return
	keeper.set_value(health_variable, SCMachineAction.keep_whole(keeper, health_variable, maxf(health - damage, 0.0)))
	var is_beaten := SCMachineAction.as_number(keeper.get_value(health_variable)) <= 0.0
	keeper.send_event(&"DIED" if is_beaten else &"HURT", damage)
