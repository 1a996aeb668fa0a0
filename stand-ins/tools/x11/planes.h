#ifndef PLANES_H
#define PLANES_H

#include "picture.h"

/* The picture as video stores it: brightness, then two planes of colour at half the size (BT.709, limited range). */
void toPlanes(const Picture *picture, uint8_t *planes);

#endif
