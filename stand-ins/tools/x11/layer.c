/*
 * Another program writes what lies over the screen into a file that both have open: three numbers, which are the side
 * that is ready (1 or 2, 0 for neither), the width and the height, then both sides, each with all its pixels. It writes
 * the one while this program reads the other.
 */
#include "layer.h"

#include <stdio.h>
#include <sys/mman.h>
#include <sys/stat.h>

#include "screen.h"

#define LAYER_FILE 4

typedef struct {
  volatile uint32_t readySide;
  uint32_t width, height;
  uint32_t pixels[];
} Layer;

static const Layer *openLayer(void) {
  struct stat file;
  if (fstat(LAYER_FILE, &file) || !S_ISREG(file.st_mode)) return NULL;
  const Layer *layer = mmap(NULL, file.st_size, PROT_READ, MAP_SHARED, LAYER_FILE, 0);
  if (layer == MAP_FAILED) fail("The layer over the screen can't be read.");
  return layer;
}

/* Bytes of red, green, blue and alpha over a pixel that is 0xXXRRGGBB. */
static uint32_t blend(uint32_t over, uint32_t under) {
  uint32_t alpha = over >> 24, rest = 255 - alpha;
  uint32_t red = ((over & 0xff) * alpha + (under >> 16 & 0xff) * rest) / 255;
  uint32_t green = ((over >> 8 & 0xff) * alpha + (under >> 8 & 0xff) * rest) / 255;
  uint32_t blue = ((over >> 16 & 0xff) * alpha + (under & 0xff) * rest) / 255;
  return red << 16 | green << 8 | blue;
}

void addLayer(Picture *picture) {
  static const Layer *layer;
  static bool isOpened;
  if (!isOpened) layer = openLayer();
  isOpened = true;
  if (!layer || !layer->readySide) return;

  const uint32_t *pixels = layer->pixels + (size_t)(layer->readySide - 1) * layer->width * layer->height;
  int width = (int)layer->width < picture->width ? (int)layer->width : picture->width;
  int height = (int)layer->height < picture->height ? (int)layer->height : picture->height;
  for (int y = 0; y < height; y++) {
    const uint32_t *over = pixels + (size_t)y * layer->width;
    uint32_t *under = picture->pixels + (size_t)y * picture->width;
    for (int x = 0; x < width; x++)
      if (over[x] >> 24) under[x] = blend(over[x], under[x]);
  }
}
