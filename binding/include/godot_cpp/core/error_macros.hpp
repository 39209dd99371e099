// Programming errors: each macro writes the engine's own wording to the error output and leaves the function.
#pragma once

#include <godot_cpp/variant/string.hpp>

namespace godot {

void _err_print_error(const char *p_function, const char *p_file, int p_line, const String &p_error,
		const String &p_message, bool p_is_warning = false);
void _err_print_index_error(const char *p_function, const char *p_file, int p_line, int64_t p_index, int64_t p_size,
		const char *p_index_text, const char *p_size_text, const String &p_message);

} // namespace godot

#define FUNCTION_STR __FUNCTION__
#define _ERR_PRINT_HERE(...) ::godot::_err_print_error(FUNCTION_STR, __FILE__, __LINE__, __VA_ARGS__)

#define ERR_FAIL_INDEX_MSG(m_index, m_size, m_msg)                                                                     \
	if (unlikely((m_index) < 0 || (m_index) >= (m_size))) {                                                            \
		::godot::_err_print_index_error(                                                                               \
				FUNCTION_STR, __FILE__, __LINE__, m_index, m_size, _STR(m_index), _STR(m_size), m_msg);                \
		return;                                                                                                        \
	} else                                                                                                             \
		((void)0)
#define ERR_FAIL_INDEX(m_index, m_size) ERR_FAIL_INDEX_MSG(m_index, m_size, "")
#define ERR_FAIL_INDEX_V_MSG(m_index, m_size, m_retval, m_msg)                                                         \
	if (unlikely((m_index) < 0 || (m_index) >= (m_size))) {                                                            \
		::godot::_err_print_index_error(                                                                               \
				FUNCTION_STR, __FILE__, __LINE__, m_index, m_size, _STR(m_index), _STR(m_size), m_msg);                \
		return m_retval;                                                                                               \
	} else                                                                                                             \
		((void)0)
#define ERR_FAIL_INDEX_V(m_index, m_size, m_retval) ERR_FAIL_INDEX_V_MSG(m_index, m_size, m_retval, "")
#define ERR_FAIL_UNSIGNED_INDEX(m_index, m_size)                                                                       \
	if (unlikely((m_index) >= (m_size))) {                                                                             \
		::godot::_err_print_index_error(                                                                               \
				FUNCTION_STR, __FILE__, __LINE__, m_index, m_size, _STR(m_index), _STR(m_size));                       \
		return;                                                                                                        \
	} else                                                                                                             \
		((void)0)

#define ERR_FAIL_NULL_MSG(m_param, m_msg)                                                                              \
	if (unlikely(m_param == nullptr)) {                                                                                \
		_ERR_PRINT_HERE("Parameter \"" _STR(m_param) "\" is null.", m_msg);                                            \
		return;                                                                                                        \
	} else                                                                                                             \
		((void)0)
#define ERR_FAIL_NULL(m_param) ERR_FAIL_NULL_MSG(m_param, "")
#define ERR_FAIL_NULL_V_MSG(m_param, m_retval, m_msg)                                                                  \
	if (unlikely(m_param == nullptr)) {                                                                                \
		_ERR_PRINT_HERE("Parameter \"" _STR(m_param) "\" is null.", m_msg);                                            \
		return m_retval;                                                                                               \
	} else                                                                                                             \
		((void)0)
#define ERR_FAIL_NULL_V(m_param, m_retval) ERR_FAIL_NULL_V_MSG(m_param, m_retval, "")

#define ERR_FAIL_COND_MSG(m_cond, m_msg)                                                                               \
	if (unlikely(m_cond)) {                                                                                            \
		_ERR_PRINT_HERE("Condition \"" _STR(m_cond) "\" is true.", m_msg);                                             \
		return;                                                                                                        \
	} else                                                                                                             \
		((void)0)
#define ERR_FAIL_COND(m_cond) ERR_FAIL_COND_MSG(m_cond, "")
#define ERR_FAIL_COND_V_MSG(m_cond, m_retval, m_msg)                                                                   \
	if (unlikely(m_cond)) {                                                                                            \
		_ERR_PRINT_HERE("Condition \"" _STR(m_cond) "\" is true. Returning: " _STR(m_retval), m_msg);                  \
		return m_retval;                                                                                               \
	} else                                                                                                             \
		((void)0)
#define ERR_FAIL_COND_V(m_cond, m_retval) ERR_FAIL_COND_V_MSG(m_cond, m_retval, "")

#define ERR_CONTINUE_MSG(m_cond, m_msg)                                                                                \
	if (unlikely(m_cond)) {                                                                                            \
		_ERR_PRINT_HERE("Condition \"" _STR(m_cond) "\" is true. Continuing.", m_msg);                                 \
		continue;                                                                                                      \
	} else                                                                                                             \
		((void)0)
#define ERR_CONTINUE(m_cond) ERR_CONTINUE_MSG(m_cond, "")
#define ERR_BREAK_MSG(m_cond, m_msg)                                                                                   \
	if (unlikely(m_cond)) {                                                                                            \
		_ERR_PRINT_HERE("Condition \"" _STR(m_cond) "\" is true. Breaking.", m_msg);                                   \
		break;                                                                                                         \
	} else                                                                                                             \
		((void)0)
#define ERR_BREAK(m_cond) ERR_BREAK_MSG(m_cond, "")

#define ERR_FAIL_MSG(m_msg)                                                                                            \
	if (true) {                                                                                                        \
		_ERR_PRINT_HERE("Method/function failed.", m_msg);                                                             \
		return;                                                                                                        \
	} else                                                                                                             \
		((void)0)
#define ERR_FAIL() ERR_FAIL_MSG("")
#define ERR_FAIL_V_MSG(m_retval, m_msg)                                                                                \
	if (true) {                                                                                                        \
		_ERR_PRINT_HERE("Method/function failed. Returning: " _STR(m_retval), m_msg);                                  \
		return m_retval;                                                                                               \
	} else                                                                                                             \
		((void)0)
#define ERR_FAIL_V(m_retval) ERR_FAIL_V_MSG(m_retval, "")

#define ERR_PRINT(m_msg) _ERR_PRINT_HERE(m_msg, "")
#define WARN_PRINT(m_msg) _ERR_PRINT_HERE(m_msg, "", true)
