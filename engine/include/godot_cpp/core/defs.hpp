// Compiler words and small arithmetic helpers that every header may use.
#pragma once

#include <cstddef>
#include <cstdint>
#include <cstring>

#define GDE_EXPORT __attribute__((visibility("default")))
#define _ALWAYS_INLINE_ __attribute__((always_inline)) inline
#define _FORCE_INLINE_ _ALWAYS_INLINE_
#define _NO_DISCARD_ [[nodiscard]]

#ifndef likely
#define likely(x) __builtin_expect(!!(x), 1)
#define unlikely(x) __builtin_expect(!!(x), 0)
#endif

#ifndef _STR
#define _STR(m_x) #m_x
#define _MKSTR(m_x) _STR(m_x)
#endif

namespace godot {
typedef float real_t;
} // namespace godot
