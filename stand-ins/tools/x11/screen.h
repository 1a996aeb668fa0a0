/* What every command of this program needs of the X display and of its own standard input. */
#ifndef SCREEN_H
#define SCREEN_H

#include <X11/Xlib.h>
#include <stdbool.h>
#include <stdint.h>

extern Display *display;
extern Window root;

void openScreen(void);
/* Ends the program with a message. */
_Noreturn void fail(const char *format, ...) __attribute__((format(printf, 1, 2)));

/* Windows of other programs can go at any moment: whether a request since the last call met such a one. */
bool hadError(void);

void printJsonText(const char *text);
/* Ends a JSON value, and hands it over at once. */
void endLine(void);

typedef enum { NO_COMMAND, PAUSE, RESUME, STOP } Command;
/* Waits that long for a line on the standard input, or for an X event when asked to; its end is a "stop". */
Command readCommand(int timeoutMs, bool untilEvent);

/* Hands over each X event until "stop". */
void watchEvents(void (*receive)(XEvent *event));

#endif
