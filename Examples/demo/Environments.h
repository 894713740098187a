#pragma once

#include <functional>

class QORPixelImage;
class QORString;

// One model under each predefined environment, and under an ambiance with a computed sky. The function writes
// a name at a place of the picture, which is RGB and the caller's to release. Null without a graphics driver.
QORPixelImage* DrawEnvironments(
    const std::function<void(QORPixelImage&, int x, int y, const QORString&)>& label);
