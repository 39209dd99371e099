// Programming errors: each macro writes the engine's own wording to the error output and leaves the function.
#pragma once

#include <godot_cpp/variant/string.hpp>

namespace godot::internal {

// Turns a failed check into a printed report and an early return. Each public macro hands its test
// and the source text of its arguments to _LEAVE_IF, which calls print_failure and returns. The
// index macros first let out_of_bounds word the numbers. When the check passes, none of the texts
// are built.
void print_failure(
		const char *p_function, const char *p_file, int p_line, const String &p_what, const String &p_message);
String out_of_bounds(const char *p_index_text, int64_t p_index, const char *p_size_text, int64_t p_size);

} // namespace godot::internal

// The variable part is the value to return and stays empty in a void function. The closing else
// takes up the caller's semicolon and keeps an else after an unbraced if with the outer if.
#define _LEAVE_IF(m_wrong, m_what, m_msg, ...)                                                                         \
	if (unlikely(m_wrong)) {                                                                                           \
		::godot::internal::print_failure(__FUNCTION__, __FILE__, __LINE__, m_what, m_msg);                             \
		return __VA_ARGS__;                                                                                            \
	} else                                                                                                             \
		((void)0)

// Index and size are pasted several times, so pass expressions without side effects. Size 3
// accepts 0 to 2.
#define _INDEX_IS_WRONG(m_index, m_size) ((m_index) < 0 || (m_index) >= (m_size))
#define _OUT_OF_BOUNDS(m_index, m_size) ::godot::internal::out_of_bounds(#m_index, m_index, #m_size, m_size)
#define ERR_FAIL_INDEX(m_index, m_size) _LEAVE_IF(_INDEX_IS_WRONG(m_index, m_size), _OUT_OF_BOUNDS(m_index, m_size), "")
#define ERR_FAIL_INDEX_V(m_index, m_size, m_retval)                                                                    \
	_LEAVE_IF(_INDEX_IS_WRONG(m_index, m_size), _OUT_OF_BOUNDS(m_index, m_size), "", m_retval)

#define ERR_FAIL_NULL_MSG(m_param, m_msg) _LEAVE_IF((m_param) == nullptr, "Parameter \"" #m_param "\" is null.", m_msg)
#define ERR_FAIL_NULL_V_MSG(m_param, m_retval, m_msg)                                                                  \
	_LEAVE_IF((m_param) == nullptr, "Parameter \"" #m_param "\" is null.", m_msg, m_retval)
#define ERR_FAIL_NULL(m_param) ERR_FAIL_NULL_MSG(m_param, "")
#define ERR_FAIL_NULL_V(m_param, m_retval) ERR_FAIL_NULL_V_MSG(m_param, m_retval, "")

#define ERR_FAIL_COND_MSG(m_cond, m_msg) _LEAVE_IF(m_cond, "Condition \"" #m_cond "\" is true.", m_msg)
// ERR_FAIL_COND_V(n == 0, -1) reports: Condition "n == 0" is true. Returning: -1.
#define ERR_FAIL_COND_V_MSG(m_cond, m_retval, m_msg)                                                                   \
	_LEAVE_IF(m_cond, "Condition \"" #m_cond "\" is true. Returning: " #m_retval, m_msg, m_retval)
#define ERR_FAIL_COND(m_cond) ERR_FAIL_COND_MSG(m_cond, "")
#define ERR_FAIL_COND_V(m_cond, m_retval) ERR_FAIL_COND_V_MSG(m_cond, m_retval, "")
