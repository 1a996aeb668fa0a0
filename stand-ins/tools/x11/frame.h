#ifndef FRAME_H
#define FRAME_H

#include <X11/Xlib.h>
#include <stdbool.h>

/* A window with the title bar and the borders that the window manager gave it, in pixels of the screen. */
typedef struct {
  Window window;
  int x, y, width, height;
} Frame;

Window frameOf(Window window);
/* False when the window is hidden or gone. */
bool findFrame(Window window, Frame *frame);

#endif
