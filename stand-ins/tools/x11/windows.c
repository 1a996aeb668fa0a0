/* The windows that the window manager knows, with their frames: what a person sees as a window. */
#include <X11/Xatom.h>
#include <X11/Xutil.h>
#include <X11/extensions/Xcomposite.h>
#include <stdio.h>
#include <string.h>

#include "commands.h"
#include "frame.h"
#include "screen.h"

/* Reads a property of 32-bit values, which Xlib gives as longs. */
static unsigned long *readValues(Window window, const char *name, unsigned long *count) {
  Atom type;
  int format;
  unsigned long left;
  unsigned char *values = NULL;
  Atom property = XInternAtom(display, name, False);
  *count = 0;
  int status = XGetWindowProperty(display, window, property, 0, 1 << 24, False, AnyPropertyType, &type, &format, count,
                                  &left, &values);
  if (status == Success && format == 32) return (unsigned long *)values;
  if (values) XFree(values);
  *count = 0;
  return NULL;
}

Window frameOf(Window window) {
  Window parent, top, *children;
  unsigned int count;
  while (XQueryTree(display, window, &top, &parent, &children, &count)) {
    if (children) XFree(children);
    if (parent == top || parent == None) return window;
    window = parent;
  }
  return None;
}

bool findFrame(Window window, Frame *frame) {
  XWindowAttributes own, around;
  frame->window = frameOf(window);
  bool isShown = frame->window && XGetWindowAttributes(display, window, &own) && own.map_state == IsViewable &&
                 XGetWindowAttributes(display, frame->window, &around) && around.map_state == IsViewable;
  if (hadError() || !isShown) return false;
  frame->x = around.x;
  frame->y = around.y;
  frame->width = around.width + 2 * around.border_width;
  frame->height = around.height + 2 * around.border_width;
  return true;
}

static void printFrame(const Frame *frame) {
  printf("\"x\":%d,\"y\":%d,\"width\":%d,\"height\":%d", frame->x, frame->y, frame->width, frame->height);
}

static void printName(Window window) {
  XTextProperty text = {0};
  char **names = NULL;
  int count = 0;
  Atom modernName = XInternAtom(display, "_NET_WM_NAME", False);
  bool hasName = (XGetTextProperty(display, window, &text, modernName) || XGetWMName(display, window, &text)) &&
                 Xutf8TextPropertyToTextList(display, &text, &names, &count) >= 0 && count > 0;
  printJsonText(hasName ? names[0] : "");
  if (names) XFreeStringList(names);
  if (text.value) XFree(text.value);
}

static void printOwner(Window window) {
  XClassHint hint = {0};
  XGetClassHint(display, window, &hint);
  printJsonText(hint.res_class ? hint.res_class : "");
  if (hint.res_class) XFree(hint.res_class);
  if (hint.res_name) XFree(hint.res_name);
}

/* The smallest that fills 64 pixels, else the largest: its size, and its pixels as hexadecimal ARGB. */
static void printIcon(Window window) {
  unsigned long count;
  unsigned long *values = readValues(window, "_NET_WM_ICON", &count);
  unsigned long best = 0, bestWidth = 0;
  for (unsigned long at = 0; at + 2 < count && values[at] && values[at + 1];) {
    unsigned long width = values[at], size = width * values[at + 1];
    if (width > 4096 || values[at + 1] > 4096 || at + 2 + size > count) break;
    bool isBetter = bestWidth < 64 ? width > bestWidth : width >= 64 && width < bestWidth;
    if (isBetter) {
      best = at;
      bestWidth = width;
    }
    at += 2 + size;
  }
  if (bestWidth) {
    printf(",\"icon\":{\"width\":%lu,\"height\":%lu,\"argb\":\"", bestWidth, values[best + 1]);
    for (unsigned long at = 0; at < bestWidth * values[best + 1]; at++)
      printf("%08lx", values[best + 2 + at] & 0xffffffff);
    printf("\"}");
  }
  if (values) XFree(values);
}

static bool isPartOfDesktop(Window window) {
  unsigned long count;
  unsigned long *types = readValues(window, "_NET_WM_WINDOW_TYPE", &count);
  bool isPart = count > 0 && (types[0] == XInternAtom(display, "_NET_WM_WINDOW_TYPE_DESKTOP", False) ||
                              types[0] == XInternAtom(display, "_NET_WM_WINDOW_TYPE_DOCK", False));
  if (types) XFree(types);
  return isPart;
}

void listWindows(bool withIcons) {
  unsigned long count;
  unsigned long *windows = readValues(root, "_NET_CLIENT_LIST_STACKING", &count);
  const char *separator = "";
  putchar('[');
  while (count-- > 0) {
    Window window = windows[count];
    Frame frame;
    if (isPartOfDesktop(window) || !findFrame(window, &frame)) continue;
    printf("%s{\"id\":%lu,\"name\":", separator, window);
    printName(window);
    printf(",\"owner\":");
    printOwner(window);
    unsigned long pidCount;
    unsigned long *pid = readValues(window, "_NET_WM_PID", &pidCount);
    if (pidCount) printf(",\"processId\":%lu", *pid);
    if (pid) XFree(pid);
    putchar(',');
    printFrame(&frame);
    if (withIcons) printIcon(window);
    putchar('}');
    separator = ",";
  }
  putchar(']');
  endLine();
}

static Window watched;

static void reportFrame(XEvent *event) {
  static Frame last;
  static bool wasShown, isReported;
  (void)event;

  Frame frame;
  memset(&frame, 0, sizeof frame);
  bool isShown = findFrame(watched, &frame);
  if (isReported && isShown == wasShown && !(isShown && memcmp(&frame, &last, sizeof frame))) return;
  /* The window manager moves the frame and not the window in it, and may give it another one. */
  if (isShown && frame.window != last.window) XSelectInput(display, frame.window, StructureNotifyMask);
  if (isShown) {
    putchar('{');
    printFrame(&frame);
    putchar('}');
  } else printf("null");
  endLine();
  last = frame;
  wasShown = isShown;
  isReported = true;
}

void watchWindow(unsigned long id) {
  watched = id;
  XSelectInput(display, watched, StructureNotifyMask);
  reportFrame(NULL);
  watchEvents(reportFrame);
}

/* While this runs, each window has all of its picture, also the parts under others. */
void keepWindowsWhole(void) {
  XCompositeRedirectSubwindows(display, root, CompositeRedirectAutomatic);
  if (hadError()) fail("The X display has no extension \"Composite\".");
  while (readCommand(-1, false) != STOP) continue;
}
