// The marks on a node that is faded, hidden or blocked, which scripts may read.
#pragma once

#include "common/names.h"

/// The running fade's Tween.
#define SC_FADE SC_NAME("tallowmere_fade")
/// Whether that fade shows the node.
#define SC_FADING_IN SC_NAME("tallowmere_fading_in")
/// How opaque the node is when it is fully shown; kept while a fade runs.
#define SC_ALPHA SC_NAME("tallowmere_alpha")
/// A control's mouse filter from before its input was blocked.
#define SC_MOUSE_FILTER SC_NAME("tallowmere_mouse_filter")
/// Its recursive mouse and focus behaviours from before.
#define SC_INPUT_INSIDE SC_NAME("tallowmere_input_inside")
/// The callable that gives the input back when anything shows the control.
#define SC_INPUT_WATCH SC_NAME("tallowmere_input_watch")
