/*
 * Cursors of the X display carry a name when the program took them from a theme in the usual way. Others are told by
 * their picture: browsers load the theme's pictures themselves, and old programs take a sign of the cursor font.
 */
#include "cursor-shape.h"

#include <X11/Xcursor/Xcursor.h>
#include <X11/Xutil.h>
#include <X11/cursorfont.h>
#include <string.h>

#include "screen.h"

#define MOST_NAMES 6

typedef struct {
  const char *shape;
  /* In themes; the first that a theme has is the one that it draws. */
  const char *names[MOST_NAMES];
  int sign;
} Shape;

static const Shape SHAPES[] = {
    {"text", {"text", "xterm", "ibeam"}, XC_xterm},
    {"pointer", {"pointer", "hand2", "hand1", "hand", "pointing_hand"}, XC_hand2},
    {"grab", {"grab", "openhand"}, XC_hand1},
    {"grabbing", {"grabbing", "closedhand", "dnd-move"}, 0},
    {"move", {"move", "fleur", "size_all"}, XC_fleur},
    {"all-scroll", {"all-scroll"}, 0},
    {"crosshair", {"crosshair", "cross", "tcross"}, XC_crosshair},
    {"wait", {"wait", "watch"}, XC_watch},
    {"progress", {"progress", "left_ptr_watch", "half-busy"}, 0},
    {"help", {"help", "question_arrow", "whats_this", "left_ptr_help"}, XC_question_arrow},
    {"not-allowed", {"not-allowed", "crossed_circle", "forbidden", "circle"}, XC_circle},
    {"no-drop", {"no-drop", "dnd-no-drop"}, 0},
    {"copy", {"copy", "dnd-copy"}, 0},
    {"alias", {"alias", "dnd-link", "link"}, 0},
    {"context-menu", {"context-menu"}, 0},
    {"cell", {"cell", "plus"}, XC_plus},
    {"vertical-text", {"vertical-text"}, 0},
    {"zoom-in", {"zoom-in"}, 0},
    {"zoom-out", {"zoom-out"}, 0},
    {"ew-resize", {"ew-resize", "sb_h_double_arrow", "h_double_arrow", "size_hor"}, XC_sb_h_double_arrow},
    {"ns-resize", {"ns-resize", "sb_v_double_arrow", "v_double_arrow", "size_ver"}, XC_sb_v_double_arrow},
    {"col-resize", {"col-resize", "split_h"}, 0},
    {"row-resize", {"row-resize", "split_v"}, 0},
    {"nesw-resize", {"nesw-resize", "fd_double_arrow", "size_bdiag"}, 0},
    {"nwse-resize", {"nwse-resize", "bd_double_arrow", "size_fdiag"}, 0},
    {"w-resize", {"w-resize", "left_side"}, XC_left_side},
    {"e-resize", {"e-resize", "right_side"}, XC_right_side},
    {"n-resize", {"n-resize", "top_side"}, XC_top_side},
    {"s-resize", {"s-resize", "bottom_side"}, XC_bottom_side},
    {"nw-resize", {"nw-resize", "top_left_corner"}, XC_top_left_corner},
    {"ne-resize", {"ne-resize", "top_right_corner"}, XC_top_right_corner},
    {"sw-resize", {"sw-resize", "bottom_left_corner"}, XC_bottom_left_corner},
    {"se-resize", {"se-resize", "bottom_right_corner"}, XC_bottom_right_corner},
};

static bool hasName(const Shape *shape, const char *name) {
  for (int at = 0; at < MOST_NAMES && shape->names[at]; at++)
    if (!strcmp(shape->names[at], name)) return true;
  return false;
}

static bool isThemePicture(const Shape *shape, const XFixesCursorImage *cursor) {
  XcursorImage *image = NULL;
  for (int at = 0; at < MOST_NAMES && shape->names[at] && !image; at++)
    image = XcursorLibraryLoadImage(shape->names[at], XcursorGetTheme(display), cursor->width);
  if (!image) return false;
  bool isSame = image->width == cursor->width && image->height == cursor->height && image->xhot == cursor->xhot &&
                image->yhot == cursor->yhot;
  for (size_t at = 0; isSame && at < (size_t)image->width * image->height; at++)
    isSame = image->pixels[at] == (uint32_t)cursor->pixels[at];
  XcursorImageDestroy(image);
  return isSame;
}

/* The sign after the drawn one is its outline: the cursor covers exactly that. */
static bool isFontSign(const Shape *shape, const XFixesCursorImage *cursor) {
  static XFontStruct *font;
  if (!font) font = XLoadQueryFont(display, "cursor");
  if (!font || !shape->sign) return false;

  XChar2b outline = {0, shape->sign + 1};
  XCharStruct size;
  int direction, ascent, descent;
  XTextExtents16(font, &outline, 1, &direction, &ascent, &descent, &size);
  if (size.rbearing - size.lbearing != cursor->width || size.ascent + size.descent != cursor->height) return false;

  Pixmap drawn = XCreatePixmap(display, root, cursor->width, cursor->height, 1);
  GC context = XCreateGC(display, drawn, GCFont, &(XGCValues){.font = font->fid});
  XFillRectangle(display, drawn, context, 0, 0, cursor->width, cursor->height);
  XSetForeground(display, context, 1);
  XDrawString16(display, drawn, context, -size.lbearing, size.ascent, &outline, 1);
  XImage *image = XGetImage(display, drawn, 0, 0, cursor->width, cursor->height, 1, XYPixmap);
  bool isSame = image != NULL;
  for (int y = 0; isSame && y < cursor->height; y++)
    for (int x = 0; isSame && x < cursor->width; x++)
      isSame = (XGetPixel(image, x, y) != 0) == (cursor->pixels[y * cursor->width + x] >> 24 != 0);
  if (image) XDestroyImage(image);
  XFreeGC(display, context);
  XFreePixmap(display, drawn);
  return isSame;
}

const char *nameCursorShape(const XFixesCursorImage *cursor) {
  bool isNamed = cursor->name && *cursor->name;
  for (size_t at = 0; at < sizeof SHAPES / sizeof *SHAPES; at++) {
    const Shape *shape = &SHAPES[at];
    if (isNamed ? hasName(shape, cursor->name) : isThemePicture(shape, cursor) || isFontSign(shape, cursor))
      return shape->shape;
  }
  return "default";
}
