/*
 * Prints a Matroska stream of uncompressed pictures, each with the moment that it was taken. An encoder that is too slow
 * so gets fewer pictures, and the recording keeps its true length. Time stands still during a pause.
 */
#include <errno.h>
#include <math.h>
#include <signal.h>
#include <stdio.h>
#include <stdlib.h>
#include <string.h>
#include <sys/ioctl.h>
#include <sys/time.h>
#include <time.h>
#include <unistd.h>

#include "commands.h"
#include "layer.h"
#include "picture.h"
#include "planes.h"
#include "screen.h"

#define REPORT_FILE 3
#define TICKS_PER_SECOND 10000
#define SAMPLES_PER_SECOND 48000

typedef struct {
  uint8_t bytes[512];
  size_t length;
} Bytes;

static void addNumber(Bytes *to, uint64_t value, int byteCount) {
  while (byteCount-- > 0) to->bytes[to->length++] = value >> (8 * byteCount);
}

static void addHead(Bytes *to, uint32_t id, uint64_t size) {
  addNumber(to, id, id > 0xffffff ? 4 : id > 0xffff ? 3 : id > 0xff ? 2 : 1);
  addNumber(to, size | 1ULL << 56, 8);
}

static void addValue(Bytes *to, uint32_t id, uint64_t value) {
  addHead(to, id, 8);
  addNumber(to, value, 8);
}

static void addBytes(Bytes *to, uint32_t id, const void *bytes, size_t length) {
  addHead(to, id, length);
  memcpy(to->bytes + to->length, bytes, length);
  to->length += length;
}

static void addGroup(Bytes *to, uint32_t id, const Bytes *members) { addBytes(to, id, members->bytes, members->length); }

static void send(const void *bytes, size_t length) {
  while (length > 0) {
    ssize_t count = write(STDOUT_FILENO, bytes, length);
    if (count < 0 && errno == EINTR) continue;
    if (count < 0) fail("Nobody takes the pictures: %s", strerror(errno));
    bytes = (const char *)bytes + count;
    length -= count;
  }
}

static void describeTrack(Bytes *tracks, int number, const char *codec, long blockNanoseconds, uint32_t formatId,
                          const Bytes *format) {
  Bytes track = {.length = 0};
  addValue(&track, 0xD7, number);
  addValue(&track, 0x73C5, number);
  addValue(&track, 0x83, number);
  addBytes(&track, 0x86, codec, strlen(codec));
  if (blockNanoseconds) addValue(&track, 0x23E383, blockNanoseconds);
  addGroup(&track, formatId, format);
  addGroup(tracks, 0xAE, &track);
}

static void sendHead(const Source *source, int framesPerSecond, bool hasSound) {
  Bytes head = {.length = 0}, type = {.length = 0}, info = {.length = 0}, tracks = {.length = 0};
  addBytes(&type, 0x4282, "matroska", 8);
  addGroup(&head, 0x1A45DFA3, &type);
  addHead(&head, 0x18538067, 0xffffffffffffff);
  addValue(&info, 0x2AD7B1, 1000000000 / TICKS_PER_SECOND);
  addGroup(&head, 0x1549A966, &info);

  Bytes picture = {.length = 0}, sound = {.length = 0};
  addValue(&picture, 0xB0, source->width);
  addValue(&picture, 0xBA, source->height);
  addBytes(&picture, 0x2EB524, "I420", 4);
  describeTrack(&tracks, 1, "V_UNCOMPRESSED", 1000000000 / framesPerSecond, 0xE0, &picture);
  if (hasSound) {
    union {
      double value;
      uint64_t bits;
    } rate = {.value = SAMPLES_PER_SECOND};
    addValue(&sound, 0xB5, rate.bits);
    addValue(&sound, 0x9F, 1);
    addValue(&sound, 0x6264, 16);
    describeTrack(&tracks, 2, "A_PCM/INT/LIT", 0, 0xE1, &sound);
  }
  addGroup(&head, 0x1654AE6B, &tracks);
  send(head.bytes, head.length);
}

static void sendBlock(int track, double seconds, const void *content, size_t length) {
  Bytes time = {.length = 0}, head = {.length = 0};
  addValue(&time, 0xE7, llround(seconds * TICKS_PER_SECOND));
  addHead(&head, 0x1F43B675, time.length + 9 + 4 + length);
  memcpy(head.bytes + head.length, time.bytes, time.length);
  head.length += time.length;
  addHead(&head, 0xA3, 4 + length);
  addNumber(&head, 0x80 | track, 1);
  addNumber(&head, 0, 2);
  addNumber(&head, 0x80, 1);
  send(head.bytes, head.length);
  send(content, length);
}

/* Until the encoder has read all that was sent, or has ended. One that still loads would miss the first pictures. */
static void waitForEncoder(void) {
  int unread;
  while (ioctl(STDOUT_FILENO, TIOCOUTQ, &unread) == 0 && unread > 0) usleep(2000);
}

typedef struct {
  int framesPerSecond, pitchHz;
  const uint8_t *planes;
  size_t length;
  /* The last that was sent. */
  long frame;
  long samplesSent;
} Output;

/* A tenth of a second of tone at each full second, so that sound and picture can be compared. */
static void sendSound(Output *to, long until) {
  int16_t samples[4096];
  while (to->samplesSent < until) {
    long from = to->samplesSent, count = until - from < 4096 ? until - from : 4096;
    for (long at = 0; at < count; at++) {
      double second = (double)((from + at) % SAMPLES_PER_SECOND) / SAMPLES_PER_SECOND;
      double loudness = second < 0.1 ? 0.2 * sin(M_PI * second / 0.1) : 0;
      samples[at] = lround(32767 * loudness * sin(2 * M_PI * to->pitchHz * second));
    }
    sendBlock(2, (double)from / SAMPLES_PER_SECOND, samples, count * sizeof *samples);
    to->samplesSent += count;
  }
}

static void sendFrame(Output *to, long frame) {
  sendBlock(1, (double)frame / to->framesPerSecond, to->planes, to->length);
  if (to->pitchHz) sendSound(to, (frame + 1) * SAMPLES_PER_SECOND / to->framesPerSecond);
  to->frame = frame;
}

static double seconds(void) {
  struct timespec now;
  clock_gettime(CLOCK_MONOTONIC, &now);
  return now.tv_sec + now.tv_nsec / 1e9;
}

/* In milliseconds since 1970. */
static double wallClock(void) {
  struct timeval now;
  gettimeofday(&now, NULL);
  return now.tv_sec * 1e3 + now.tv_usec / 1e3;
}

/* Waits for the end of a pause; false when the recording is to end. */
static bool waitForResume(void) {
  while (true) {
    Command command = readCommand(-1, false);
    if (command != NO_COMMAND && command != PAUSE) return command == RESUME;
  }
}

/* Until the next picture is due; false when the recording is to end. A pause moves its start. */
static bool waitFor(double moment, double *start) {
  while (true) {
    double left = *start + moment - seconds();
    /* A machine that is too slow for its pictures must still hear the end. */
    Command command = readCommand(left > 0 ? ceil(left * 1000) : 0, false);
    if (command == STOP) return false;
    if (command == PAUSE) {
      double pausedAt = seconds();
      dprintf(REPORT_FILE, "paused %.3f\n", wallClock());
      bool goesOn = waitForResume();
      *start += seconds() - pausedAt;
      if (!goesOn) return false;
      dprintf(REPORT_FILE, "resumed %.3f\n", wallClock());
    } else if (left <= 0) {
      return true;
    }
  }
}

void record(Source source, int framesPerSecond, int pitchHz) {
  signal(SIGPIPE, SIG_IGN);
  prepareSource(&source);
  /* Colours are stored once for two by two pixels. */
  source.width = source.width > 2 ? source.width & ~1 : 2;
  source.height = source.height > 2 ? source.height & ~1 : 2;
  size_t size = (size_t)source.width * source.height;
  Picture picture = {source.width, source.height, calloc(size, 4)};
  uint32_t *last = calloc(size, 4);
  uint8_t *planes = malloc(size * 3 / 2);
  if (!picture.pixels || !last || !planes) fail("There is no memory for %d × %d pixels.", source.width, source.height);
  toPlanes(&picture, planes);
  sendHead(&source, framesPerSecond, pitchHz > 0);
  waitForEncoder();

  Output output = {framesPerSecond, pitchHz, planes, size * 3 / 2, .frame = 0, .samplesSent = 0};
  double start = seconds();
  dprintf(REPORT_FILE, "first %.3f\n", wallClock());
  long frame = 0;
  while (fillPicture(&source, &picture) != GONE) {
    addLayer(&picture);
    if (memcmp(last, picture.pixels, size * 4)) {
      toPlanes(&picture, planes);
      memcpy(last, picture.pixels, size * 4);
    }
    sendFrame(&output, frame);
    if (!waitFor((frame + 1.0) / framesPerSecond, &start)) break;
    /* Those that this machine was too slow for are left out. */
    frame = (seconds() - start) * framesPerSecond;
  }
  /* The last picture lasts until the end, also when the encoder was too slow to take another one before it. */
  frame = (seconds() - start) * framesPerSecond;
  if (frame > output.frame) sendFrame(&output, frame);
  /* Whoever counts the recorded time must hear of the end then, not before. */
  double end = (output.frame + 1.0) / framesPerSecond, left = start + end - seconds();
  if (left > 0) nanosleep(&(struct timespec){.tv_nsec = left * 1e9}, NULL);
  dprintf(REPORT_FILE, "ended %.3f\n", end);
}
