#pragma once

#include <functional>

class QORPixelImage;
class QORString;

// One model in each way to draw it, and in each appearance. The function writes a name at a place of the
// picture, which is RGB and the caller's to release. Null without a graphics driver.
QORPixelImage* DrawLooks(const std::function<void(QORPixelImage&, int x, int y, const QORString&)>& label);
