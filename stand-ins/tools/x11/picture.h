#ifndef PICTURE_H
#define PICTURE_H

#include <X11/Xlib.h>
#include <stdbool.h>
#include <stdint.h>

#include "commands.h"

typedef enum { TAKEN, HIDDEN, GONE } Outcome;

/* Pixels are 0xXXRRGGBB, row by row without gaps. */
typedef struct {
  int width, height;
  uint32_t *pixels;
} Picture;

/* Gives each window all of its picture, also the parts under others. */
void prepareSource(Source *source);
/* Fills the picture, whose size stays as it is: a window that has changed its own is fitted into it. */
Outcome fillPicture(const Source *source, Picture *picture);

#endif
