#include "screen.h"

#include <errno.h>
#include <poll.h>
#include <stdarg.h>
#include <stdio.h>
#include <stdlib.h>
#include <string.h>
#include <unistd.h>

Display *display;
Window root;
static bool metError;

_Noreturn void fail(const char *format, ...) {
  va_list arguments;
  va_start(arguments, format);
  vfprintf(stderr, format, arguments);
  va_end(arguments);
  fputc('\n', stderr);
  exit(1);
}

static int noteError(Display *from, XErrorEvent *error) {
  (void)from;
  (void)error;
  metError = true;
  return 0;
}

void openScreen(void) {
  display = XOpenDisplay(NULL);
  if (!display) fail("The X display \"%s\" can't be opened.", XDisplayName(NULL));
  root = DefaultRootWindow(display);
  XSetErrorHandler(noteError);
}

bool hadError(void) {
  XSync(display, False);
  bool had = metError;
  metError = false;
  return had;
}

void printJsonText(const char *text) {
  putchar('"');
  for (const unsigned char *next = (const unsigned char *)text; *next; next++) {
    if (*next < 0x20) printf("\\u%04x", *next);
    else {
      if (*next == '"' || *next == '\\') putchar('\\');
      putchar(*next);
    }
  }
  putchar('"');
}

void endLine(void) {
  putchar('\n');
  fflush(stdout);
}

static Command toCommand(const char *line) {
  if (!strcmp(line, "pause")) return PAUSE;
  if (!strcmp(line, "resume")) return RESUME;
  if (!strcmp(line, "stop")) return STOP;
  return NO_COMMAND;
}

Command readCommand(int timeoutMs, bool untilEvent) {
  static char waiting[256];
  static size_t length;

  char *end = memchr(waiting, '\n', length);
  if (!end) {
    struct pollfd sources[] = {{STDIN_FILENO, POLLIN, 0}, {ConnectionNumber(display), POLLIN, 0}};
    if (poll(sources, untilEvent ? 2 : 1, timeoutMs) < 0 && errno != EINTR) fail("poll: %s", strerror(errno));
    if (!sources[0].revents) return NO_COMMAND;
    if (length == sizeof waiting) length = 0;
    ssize_t count = read(STDIN_FILENO, waiting + length, sizeof waiting - length);
    if (count <= 0) return STOP;
    length += count;
    end = memchr(waiting, '\n', length);
  }
  if (!end) return NO_COMMAND;
  *end = '\0';
  Command command = toCommand(waiting);
  length -= end + 1 - waiting;
  memmove(waiting, end + 1, length);
  return command;
}

void watchEvents(void (*receive)(XEvent *event)) {
  do {
    while (XPending(display)) {
      XEvent event;
      XNextEvent(display, &event);
      receive(&event);
    }
  } while (readCommand(-1, true) != STOP);
}
