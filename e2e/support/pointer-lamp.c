/*
 * Covers the screen with a lamp that shows in the same moment what the mouse does: white while the pointer is in the
 * right half, where it is a text cursor, and green while a button is held. Videos show how well they keep time with it.
 */
#include <X11/Xlib.h>
#include <X11/cursorfont.h>
#include <stdio.h>
#include <time.h>

int main(void) {
  Display *display = XOpenDisplay(NULL);
  if (!display) return fprintf(stderr, "There is no display to light.\n"), 1;
  Window root = DefaultRootWindow(display);
  int width = DisplayWidth(display, 0), height = DisplayHeight(display, 0);
  XSetWindowAttributes attributes = {.override_redirect = True};
  Window lamp = XCreateWindow(display, root, 0, 0, width, height, 0, CopyFromParent, InputOutput, CopyFromParent,
                              CWOverrideRedirect, &attributes);
  Window rightHalf = XCreateWindow(display, lamp, width / 2, 0, width / 2, height, 0, 0, InputOnly, CopyFromParent, 0, NULL);
  XDefineCursor(display, lamp, XCreateFontCursor(display, XC_left_ptr));
  XDefineCursor(display, rightHalf, XCreateFontCursor(display, XC_xterm));
  XMapSubwindows(display, lamp);
  XMapRaised(display, lamp);

  unsigned long shown = 1;
  while (True) {
    Window ignored;
    int x, y, unused;
    unsigned int buttons;
    XQueryPointer(display, root, &ignored, &ignored, &x, &y, &unused, &unused, &buttons);
    unsigned long colour = buttons & Button1Mask ? 0x00ff00 : x >= width / 2 ? 0xffffff : 0x000000;
    if (colour != shown) {
      XSetWindowBackground(display, lamp, colour);
      XClearWindow(display, lamp);
      XFlush(display);
      if (shown == 1) puts("lit"), fflush(stdout);
      shown = colour;
    }
    nanosleep(&(struct timespec){.tv_nsec = 1000000}, NULL);
  }
}
