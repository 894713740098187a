/*
 * Draws viewpoints into one offscreen picture and writes it as a PNG file. The support made by the
 * constructor owns the viewpoints that are added and draws them when the picture is saved. It may
 * be null, and each method copes with that, so callers learn of a missing driver at the latest
 * when saving fails. Two helpers build cameras, one of them with a labelled scene.
 */
#include "Canvas.h"

#include <cstdio>
#include <utility>

#include "Image/QORPixelImage.h"
#include "System/QORString.h"
#include "drawing/QORGraphicsDriver.h"
#include "primitives/QOR3DAnnotationTextGP.h"
#include "reps/QOR3DCustomRep.h"
#include "support/QORSupport.h"
#include "viewpoint/QOR3DViewpoint.h"

Canvas::Canvas(int width, int height) : _width(width), _height(height) {
  QORSupport* const description = new QORSupport(width, height, nullptr);
  _support = createSupport(description, nullptr, nullptr);
  description->Release();
  if (_support) _support->SetBackgroundColor(0.93f, 0.95f, 0.98f);
}

Canvas::~Canvas() {
  if (_support) _support->Release();
}

void Canvas::Add(QORViewpoint* viewpoint, int x, int y, int width, int height) {
  viewpoint->SetGLViewport(x, y, width, height);
  // The reference is taken over in both cases, so without a support it has to be given back here.
  if (_support)
    _support->AddViewpoint(viewpoint, QORSupport::AfterEquals);
  else
    viewpoint->Release();
}

bool Canvas::Save(const std::string& path, int reduction) {
  if (!_support) {
    std::fprintf(stderr, "demo: there is no graphics driver\n");
    return false;
  }
  _support->Draw();
  QORPixelImage* picture = _support->GrabPixelImage(0, 0, _width, _height, nullptr, 0);
  // A reduction of 4 halves twice, to 1/2 and then 1/4 of the full size; 1 skips the loop. The
  // smaller picture is made before the exchange hands out the old one for release.
  for (int step = 2; step <= reduction; step *= 2)
    std::exchange(picture, picture->CreateZoomedImage(_width / step, _height / step, 1))->Release();
  const bool isSaved = picture->WriteToFile("PNG", QORString(path)) == 0;
  std::fprintf(isSaved ? stdout : stderr, isSaved ? "%s\n" : "demo: cannot write %s\n", path.c_str());
  picture->Release();
  return isSaved;
}

QOR3DViewpoint* LookAt(const QORMathPointf& target, const QORMathPointf& eye, float angle, float nearPlane,
                       float farPlane, float focus) {
  auto* const viewpoint = new QOR3DViewpoint(eye, QORMathDirectionf(target - eye), {0, 0, 1}, nearPlane,
                                             farPlane, QORProjectionPerspective, focus);
  viewpoint->SetAngle(angle);
  return viewpoint;
}

QOR3DViewpoint* MakeStudio(const char* label, QOR3DRep* rep) {
  const QORMathPointf place(1.5f, -4, -4.6f);
  QOR3DCustomRep* const text = QOR3DCustomRep::CreateRep(
      new QOR3DAnnotationTextGP(place, QORUnicodeString(label), BASECENTER, 0, 0, 0),
      QORGraphicAttributeSet::FromRGBA(0x203050FF, QORTypeOverlay));
  text->SetBoundingElement(QOR3DBoundingSphere(place, 5, 0));
  QOR3DViewpoint* const viewpoint = LookAt({0, 0, -0.8f}, {12, -32, 19}, 8.5f, 10, 100, 40);
  viewpoint->AddRep(rep);
  viewpoint->AddRep(text);
  return viewpoint;
}
