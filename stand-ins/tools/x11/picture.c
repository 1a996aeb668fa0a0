#include "picture.h"

#include <X11/Xutil.h>
#include <X11/extensions/XShm.h>
#include <X11/extensions/Xcomposite.h>
#include <stdio.h>
#include <stdlib.h>
#include <string.h>
#include <sys/ipc.h>
#include <sys/shm.h>
#include <time.h>

#include "frame.h"
#include "screen.h"

/* How long a window needs to paint the parts of it that lay under others until now. */
#define REPAINT_MS 200

/* The pixels travel through memory that the display server writes into. */
static XImage *shared;
static XShmSegmentInfo memory;

static void shareMemory(int width, int height) {
  if (shared && shared->width == width && shared->height == height) return;
  if (shared) {
    XShmDetach(display, &memory);
    XSync(display, False);
    XDestroyImage(shared);
    shmdt(memory.shmaddr);
  }
  shared = XShmCreateImage(display, DefaultVisual(display, DefaultScreen(display)),
                           DefaultDepth(display, DefaultScreen(display)), ZPixmap, NULL, &memory, width, height);
  if (!shared || shared->bits_per_pixel != 32) fail("The X display must have 24 bits of colour and shared memory.");
  memory.shmid = shmget(IPC_PRIVATE, (size_t)shared->bytes_per_line * height, IPC_CREAT | 0600);
  memory.shmaddr = shared->data = shmat(memory.shmid, NULL, 0);
  memory.readOnly = False;
  if (memory.shmid < 0 || memory.shmaddr == (void *)-1) fail("There is no memory for a picture of %d × %d.", width, height);
  XShmAttach(display, &memory);
  XSync(display, False);
  /* Gone as soon as nobody uses it any more, however the programs end. */
  shmctl(memory.shmid, IPC_RMID, NULL);
}

/* Copies what was grabbed to its place; the rest stays as it was. */
static void place(Picture *picture, int left, int top) {
  for (int y = 0; y < shared->height; y++)
    memcpy(picture->pixels + (size_t)(top + y) * picture->width + left, shared->data + (size_t)y * shared->bytes_per_line,
           (size_t)shared->width * 4);
}

/* Scales what was grabbed to fit, in the middle, on black. */
static void fit(Picture *picture) {
  double scale = (double)picture->width / shared->width;
  if (shared->height * scale > picture->height) scale = (double)picture->height / shared->height;
  int width = shared->width * scale, height = shared->height * scale;
  int left = (picture->width - width) / 2, top = (picture->height - height) / 2;
  memset(picture->pixels, 0, (size_t)picture->width * picture->height * 4);
  for (int y = 0; y < height; y++) {
    const uint32_t *from = (uint32_t *)(shared->data + (size_t)(int)(y / scale) * shared->bytes_per_line);
    uint32_t *to = picture->pixels + (size_t)(top + y) * picture->width + left;
    for (int x = 0; x < width; x++) to[x] = from[(int)(x / scale)];
  }
}

static Outcome fillFromScreen(const Source *area, Picture *picture) {
  XWindowAttributes screen;
  XGetWindowAttributes(display, root, &screen);
  int left = area->x < 0 ? -area->x : 0, top = area->y < 0 ? -area->y : 0;
  int right = area->x + area->width > screen.width ? screen.width - area->x : area->width;
  int bottom = area->y + area->height > screen.height ? screen.height - area->y : area->height;
  if (right <= left || bottom <= top) return GONE;
  shareMemory(right - left, bottom - top);
  XShmGetImage(display, root, shared, area->x + left, area->y + top, AllPlanes);
  place(picture, left, top);
  return TAKEN;
}

static Outcome fillFromWindow(Window window, Picture *picture) {
  Frame frame;
  if (!findFrame(window, &frame)) {
    XWindowAttributes attributes;
    bool exists = XGetWindowAttributes(display, window, &attributes);
    return !hadError() && exists ? HIDDEN : GONE;
  }
  Pixmap pixmap = XCompositeNameWindowPixmap(display, frame.window);
  shareMemory(frame.width, frame.height);
  XShmGetImage(display, pixmap, shared, 0, 0, AllPlanes);
  XFreePixmap(display, pixmap);
  if (hadError()) return HIDDEN;
  if (frame.width == picture->width && frame.height == picture->height) place(picture, 0, 0);
  else fit(picture);
  return TAKEN;
}

Outcome fillPicture(const Source *source, Picture *picture) {
  return source->window ? fillFromWindow(source->window, picture) : fillFromScreen(source, picture);
}

void prepareSource(Source *source) {
  if (!source->window) return;
  Frame frame;
  if (!findFrame(source->window, &frame)) fail("There is no visible window %lu.", source->window);
  source->width = frame.width;
  source->height = frame.height;
  XFreePixmap(display, XCompositeNameWindowPixmap(display, frame.window));
  if (!hadError()) return;
  XCompositeRedirectWindow(display, frame.window, CompositeRedirectAutomatic);
  if (hadError()) fail("The X display has no extension \"Composite\".");
  nanosleep(&(struct timespec){.tv_nsec = REPAINT_MS * 1000000L}, NULL);
}

void takePicture(Source source) {
  prepareSource(&source);
  size_t size = (size_t)source.width * source.height;
  Picture picture = {source.width, source.height, calloc(size, 4)};
  if (!picture.pixels) fail("There is no memory for %d × %d pixels.", source.width, source.height);
  if (fillPicture(&source, &picture) != TAKEN) fail("Nothing of it is on the screen.");
  for (size_t at = 0; at < size; at++) {
    uint32_t pixel = picture.pixels[at];
    picture.pixels[at] = 0xff000000 | (pixel & 0xff) << 16 | (pixel & 0xff00) | (pixel >> 16 & 0xff);
  }
  printf("%d %d\n", source.width, source.height);
  if (fwrite(picture.pixels, 4, size, stdout) != size || fflush(stdout)) fail("The picture could not be written.");
}
