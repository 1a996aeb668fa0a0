/* The shape of the cursor, and the mouse buttons, whatever window they are pressed in. */
#include <X11/extensions/XInput2.h>
#include <X11/extensions/Xfixes.h>
#include <stdio.h>
#include <string.h>

#include "commands.h"
#include "cursor-shape.h"
#include "screen.h"

static void reportCursor(XEvent *event) {
  static const char *last;
  (void)event;
  XFixesCursorImage *cursor = XFixesGetCursorImage(display);
  const char *shape = cursor ? nameCursorShape(cursor) : "default";
  if (cursor) XFree(cursor);
  if (last && !strcmp(shape, last)) return;
  last = shape;
  printf("{\"cursorType\":\"%s\"}", shape);
  endLine();
}

void watchCursor(void) {
  int firstEvent, firstError;
  if (!XFixesQueryExtension(display, &firstEvent, &firstError)) fail("The X display has no extension \"XFIXES\".");
  XFixesSelectCursorInput(display, root, XFixesDisplayCursorNotifyMask);
  reportCursor(NULL);
  watchEvents(reportCursor);
}

static int inputExtension;

static void reportButton(XEvent *event) {
  static const char *const NAMES[] = {NULL, "left", "middle", "right"};
  XGenericEventCookie *cookie = &event->xcookie;
  if (cookie->extension != inputExtension || !XGetEventData(display, cookie)) return;
  int button = ((XIRawEvent *)cookie->data)->detail;
  bool isPressed = cookie->evtype == XI_RawButtonPress;
  XFreeEventData(display, cookie);
  /* The turns of a wheel arrive as buttons, too. */
  if (button < 1 || button > 3) return;

  Window top, child;
  int x, y, insideX, insideY;
  unsigned int state = 0;
  XQueryPointer(display, root, &top, &child, &x, &y, &insideX, &insideY, &state);
  printf("{\"pressed\":%s,\"button\":\"%s\",\"controlKey\":%s}", isPressed ? "true" : "false", NAMES[button],
         state & ControlMask ? "true" : "false");
  endLine();
}

void watchButtons(void) {
  int firstEvent, firstError, major = 2, minor = 2;
  if (!XQueryExtension(display, "XInputExtension", &inputExtension, &firstEvent, &firstError) ||
      XIQueryVersion(display, &major, &minor) != Success)
    fail("The X display has no extension \"XInputExtension\" 2.");
  unsigned char bits[XIMaskLen(XI_LASTEVENT)] = {0};
  XISetMask(bits, XI_RawButtonPress);
  XISetMask(bits, XI_RawButtonRelease);
  XIEventMask mask = {XIAllMasterDevices, sizeof bits, bits};
  XISelectEvents(display, root, &mask, 1);
  XSync(display, False);
  watchEvents(reportButton);
}
