#include "planes.h"

#if defined __x86_64__ && defined __GLIBC__
#define FOR_EACH_PROCESSOR __attribute__((target_clones("avx2", "default")))
#else
#define FOR_EACH_PROCESSOR
#endif

#define RED(pixel) (int)((pixel) >> 16 & 0xff)
#define GREEN(pixel) (int)((pixel) >> 8 & 0xff)
#define BLUE(pixel) (int)((pixel) & 0xff)

/* The factors are parts of 65536; the added halves round. */
FOR_EACH_PROCESSOR static void toBrightness(const uint32_t *pixels, uint8_t *plane, int count) {
  for (int at = 0; at < count; at++) {
    uint32_t pixel = pixels[at];
    plane[at] = (11966 * RED(pixel) + 40254 * GREEN(pixel) + 4064 * BLUE(pixel) + (16 << 16) + 32768) >> 16;
  }
}

FOR_EACH_PROCESSOR static void toColour(const uint32_t *upper, const uint32_t *lower, uint8_t *blue, uint8_t *red,
                                        int count) {
  for (int at = 0; at < count; at++) {
    uint32_t one = upper[2 * at], two = upper[2 * at + 1], three = lower[2 * at], four = lower[2 * at + 1];
    int r = RED(one) + RED(two) + RED(three) + RED(four);
    int g = GREEN(one) + GREEN(two) + GREEN(three) + GREEN(four);
    int b = BLUE(one) + BLUE(two) + BLUE(three) + BLUE(four);
    blue[at] = (-6596 * r - 22189 * g + 28785 * b + (512 << 16) + 131072) >> 18;
    red[at] = (28784 * r - 26145 * g - 2639 * b + (512 << 16) + 131072) >> 18;
  }
}

void toPlanes(const Picture *picture, uint8_t *planes) {
  int width = picture->width, height = picture->height;
  uint8_t *blue = planes + (size_t)width * height, *red = blue + (size_t)width * height / 4;
  toBrightness(picture->pixels, planes, width * height);
  for (int y = 0; y < height; y += 2) {
    const uint32_t *upper = picture->pixels + (size_t)y * width;
    size_t at = (size_t)y / 2 * (width / 2);
    toColour(upper, upper + width, blue + at, red + at, width / 2);
  }
}
