/*
 * Covers the screen with a clock: a row of cells, black or white, that show the milliseconds since 1970 as a binary
 * number, the lowest digit first. The row below is its negative. Videos of it tell when each of their pictures was taken.
 */
#include <X11/Xlib.h>
#include <stdio.h>
#include <sys/time.h>
#include <time.h>

#define CELLS 16
#define DIGITS 14

static long now(void) {
  struct timeval time;
  gettimeofday(&time, NULL);
  return time.tv_sec * 1000L + time.tv_usec / 1000;
}

int main(void) {
  Display *display = XOpenDisplay(NULL);
  if (!display) return fprintf(stderr, "There is no display for a clock.\n"), 1;
  int screen = DefaultScreen(display), width = DisplayWidth(display, 0), height = DisplayHeight(display, 0);
  XSetWindowAttributes attributes = {.override_redirect = True};
  Window clock = XCreateWindow(display, DefaultRootWindow(display), 0, 0, width, height, 0, CopyFromParent, InputOutput,
                               CopyFromParent, CWOverrideRedirect, &attributes);
  XMapRaised(display, clock);
  GC pen = XCreateGC(display, clock, 0, NULL);
  int rowHeight = height / 10, top = height * 4 / 10;
  Pixmap rows = XCreatePixmap(display, clock, width, 2 * rowHeight, DefaultDepth(display, screen));

  for (long shown = 0;; nanosleep(&(struct timespec){.tv_nsec = 1000000}, NULL)) {
    long time = now();
    for (int cell = 0; cell < CELLS; cell++) {
      for (int row = 0; row < 2; row++) {
        int digit = cell < DIGITS ? time >> cell & 1 : 0, left = cell * width / CELLS;
        XSetForeground(display, pen, digit != row ? 0xffffff : 0);
        XFillRectangle(display, rows, pen, left, row * rowHeight, (cell + 1) * width / CELLS - left, rowHeight);
      }
    }
    /* In one step: a picture must not show half of a change. */
    XCopyArea(display, rows, clock, pen, 0, 0, width, 2 * rowHeight, 0, top);
    XSync(display, False);
    if (!shown) puts("shown"), fflush(stdout);
    shown = time;
  }
}
