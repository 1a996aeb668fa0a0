/* The parts of the desktop stand-in that need the X display itself. */
#include <stdio.h>
#include <stdlib.h>
#include <string.h>

#include "commands.h"
#include "screen.h"

#define USAGE                                                                                                       \
  "Commands: windows [--icons], watch-window ID, keep-windows-whole, cursor, buttons,\n"                           \
  "picture SOURCE, record SOURCE FRAMES_PER_SECOND PITCH_HZ. A source is a window's ID or X,Y,WIDTH,HEIGHT."

static Source readSource(const char *text) {
  Source source = {0};
  if (!strchr(text, ',')) source.window = strtoul(text, NULL, 10);
  else if (sscanf(text, "%d,%d,%d,%d", &source.x, &source.y, &source.width, &source.height) != 4) source.width = 0;
  if (!source.window && (source.width < 1 || source.height < 1)) fail("\"%s\" is no source. %s", text, USAGE);
  return source;
}

int main(int count, char **arguments) {
  const char *command = count > 1 ? arguments[1] : "";
  openScreen();
  if (!strcmp(command, "windows")) listWindows(count > 2 && !strcmp(arguments[2], "--icons"));
  else if (!strcmp(command, "watch-window") && count == 3) watchWindow(strtoul(arguments[2], NULL, 10));
  else if (!strcmp(command, "keep-windows-whole")) keepWindowsWhole();
  else if (!strcmp(command, "cursor")) watchCursor();
  else if (!strcmp(command, "buttons")) watchButtons();
  else if (!strcmp(command, "picture") && count == 3) takePicture(readSource(arguments[2]));
  else if (!strcmp(command, "record") && count == 5)
    record(readSource(arguments[2]), atoi(arguments[3]), atoi(arguments[4]));
  else fail("%s", USAGE);
  return 0;
}
