#ifndef COMMANDS_H
#define COMMANDS_H

#include <stdbool.h>

void listWindows(bool withIcons);
void watchWindow(unsigned long id);
void keepWindowsWhole(void);

void watchCursor(void);
void watchButtons(void);

typedef struct {
  /* 0 for a part of the screen. */
  unsigned long window;
  int x, y, width, height;
} Source;

/* Prints the size of a picture on a line of its own, then its pixels: a byte each of red, green, blue and 255. */
void takePicture(Source source);
/* Prints pictures, and the sound of a made-up microphone unless its pitch is 0, until "stop". */
void record(Source source, int framesPerSecond, int pitchHz);

#endif
