/*
 * Defines the identifier under which QORPixelImage queries its streaming extension.
 */
#include "Image/QORIPixelImageStreaming.h"

QORImplementInterface(QORIPixelImageStreaming, "{59FF9792-58FE-41D8-958E-0FAB58B78B13}");
