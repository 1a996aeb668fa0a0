#ifndef CURSOR_SHAPE_H
#define CURSOR_SHAPE_H

#include <X11/extensions/Xfixes.h>

/* What a page's style sheet calls this cursor. */
const char *nameCursorShape(const XFixesCursorImage *cursor);

#endif
