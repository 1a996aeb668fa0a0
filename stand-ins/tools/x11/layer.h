#ifndef LAYER_H
#define LAYER_H

#include "picture.h"

/* Lays over the picture what the file LAYER_FILE holds, when there is one. */
void addLayer(Picture *picture);

#endif
