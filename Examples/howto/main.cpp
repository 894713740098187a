// The answers of HOWTO.md, each tried on a model of three boxes:   howto
#include <algorithm>
#include <chrono>
#include <cmath>
#include <cstdio>
#include <functional>
#include <future>
#include <ranges>
#include <string>
#include <vector>

#include "Image/QORPixelImage.h"
#include "System/QORFiles.h"
#include "System/QORHolder.h"
#include "System/QORUnicodeString.h"
#include "System/QORUuid.h"
#include "ambiance/QORVisInfiniteEnvironment.h"
#include "builders/VisSolids.h"
#include "drawing/QORGraphicsDriver.h"
#include "environment/QORVisInfiniteEnvironmentFactory.h"
#include "environment/QORVisRenderingQualityManager.h"
#include "filters/QORVisClippingFilter.h"
#include "filters/QORVisPolygonOffsetFilter.h"
#include "filters/VisClipPlaneDesc.h"
#include "format/QORQMVRep.h"
#include "geometry/CreateBoundingSphere.h"
#include "graph/QORRepPath.h"
#include "materials/QORGraphicMaterial.h"
#include "materials/QORMaterialApplicationOperations.h"
#include "materials/VisMaterial.h"
#include "materials/VisMaterialFactory.h"
#include "mesh/QORVizVertexBufferEditHelper.h"
#include "picking/QORPickPathList.h"
#include "picking/QORPickingNeighbourhoodRender.h"
#include "picking/QORPickingRender.h"
#include "primitives/QOR3DAnnotationTextGP.h"
#include "primitives/QOR3DFaceGP.h"
#include "primitives/QOR3DLineGP.h"
#include "primitives/QORFreeTypeTextGP.h"
#include "reps/QOR3DAxisRep.h"
#include "reps/QOR3DCustomRep.h"
#include "reps/QOR3DFilterBagRep.h"
#include "reps/QORVizBasePathElementRep.h"
#include "reps/Vis3DBillboardRep.h"
#include "reps/Vis3DFixedSizeNodeGroupRep.h"
#include "reps/VisPrimitiveGroupBuilder.h"
#include "scenegraph/QORSGReadWriteTransaction.h"
#include "scenegraph/QORSceneGraph.h"
#include "scenegraph/QORSceneGraphIndex.h"
#include "scenegraph/QORSceneGraphMetaDataManager.h"
#include "support/QORColorMap.h"
#include "support/QORSupport.h"
#include "texturefonts/QORFreeTypeFontManager.h"
#include "texturefonts/QORFreeTypeTextFormat.h"
#include "textures/VisTextureFactory.h"
#include "twod/QOR2DAnnotationTextGP.h"
#include "twod/QOR2DCustomRep.h"
#include "viewpoint/QOR2DViewpoint.h"
#include "viewpoint/QOR3DViewpoint.h"

namespace {

// Runs a set of small checks, each of which does one job with the viewer and reports whether it
// worked. Apart from LayMarking, which builds its own root, the checks start from a fresh Model;
// those that need a picture open a Window on its root. They make their change through the reps,
// the viewpoint or a transaction, then judge it by counted pixels, picture hashes, projected
// points or the state of the graph. A Window is declared after its Model, so it closes first and
// takes the root out of its viewpoint while the graph still lives. The checks share nothing but
// two temporary files, whose names main hands to them.
constexpr uint32_t Red = 0xCC2020FF, Blue = 0x2040CCFF;

QOR3DRep* MakeBox(uint32_t color) {
  // A corner and three edge vectors: the cube is 50 mm wide, centred on the z axis and standing on
  // z = 0. Its top at z = 50 and its middle at z = 25 are used as fixed numbers by several checks.
  QOR3DRep* const box = CreateVis3DCuboid({-25, -25, 0}, {50, 0, 0}, {0, 50, 0}, {0, 0, 50});
  box->SetGraphicAttributeSet(QORGraphicAttributeSet::FromRGBA(color, QORTypeVolume));
  box->SetInheritanceMode(QORInheritColor);
  return box;
}

// A picture of a model, as an application's window would have it.
struct Window {
  explicit Window(QOR3DRep& model, int width = 320, int height = 240)
      : model(model), width(width), height(height) {
    auto* const description = new QORSupport(width, height, nullptr);
    support = createSupport(description, nullptr, nullptr);
    description->Release();
    // The line of sight passes through the origin: 100 times (-2, 4, -3) added to the eye gives
    // (0, 0, 0). The distance is provisional, as Fit sets the framing below.
    viewpoint =
        new QOR3DViewpoint({200, -400, 300}, {-2, 4, -3}, {0, 0, 1}, 1, 10000, QORProjectionPerspective, 500);
    viewpoint->SetMain3DViewpoint(1);
    viewpoint->AddRep(&model);
    support->AddViewpoint(viewpoint, QORSupport::AfterEquals);
    // Frames what hangs under the model now. Reps that a check adds later don't change the framing
    // unless it calls Fit or Reframe again.
    Fit();
  }
  // The model stays with its scene graph.
  ~Window() {
    // Needs the model alive, so whoever owns it must outlast the Window.
    viewpoint->RemoveRep(&model);
    support->Release();
  }

  void Fit() { viewpoint->Reframe(width, height, support->GetMMInSupportUnit(), support->GetRatioWH()); }
  // Renders anew at each call, so two calls around a change give the pictures before and after it.
  // The holder releases the picture.
  QORHolder<QORPixelImage> Draw() {
    support->Draw();
    return QORHolder<QORPixelImage>(support->GrabPixelImage(0, 0, width, height, nullptr, 0));
  }
  // Pixels in which red or blue prevails.
  int Count(uint32_t color) {
    const auto picture = Draw();
    const unsigned char* pixel = picture->GetPixelsToRead();
    int count = 0;
    // Four bytes a pixel, red first and blue third. Comparing the two channels instead of matching
    // a colour keeps shaded faces in the count: 102, 16, 16 is still red, as 102 > 32. Greys,
    // black and white count as neither, since equal channels never pass the factor of 2.
    for (int i = 0; i < width * height; ++i, pixel += 4)
      count += color == Red ? pixel[0] > 2 * pixel[2] : pixel[2] > 2 * pixel[0];
    return count;
  }
  // The result counts y from the top down, while the rows of a grabbed picture run from the bottom
  // up. To look up a projected point in a picture, take row height - 1 - y, as KeepAlpha does.
  QORMathPoint2Df ToPixel(const QORMathPointf& point) {
    QORMathPoint2Df pixel;
    viewpoint->ComputePixelFromModel(point, pixel, width, height, support->GetMMInSupportUnit(),
                                     support->GetRatioWH());
    return pixel;
  }

  QOR3DRep& model;
  // In pixels, and equal to the size of the support: Fit, Draw, Count and ToPixel all read them,
  // so a resize must change both together.
  int width, height;
  QORSupport* support;
  QOR3DViewpoint* viewpoint;
};

// Three places of one red box, named "part 0" to "part 2".
struct Model {
  Model() {
    QOR3DBagRep* const bag = QOR3DBagRep::CreateRep();
    graph.AttachTo(bag);
    // The graph holds the root from here on, so the creator's reference can go.
    bag->Release();
    // One rep under three bags. Whatever is set on the box shows at all three places, so the
    // checks change a single part through its bag.
    QOR3DRep* const box = MakeBox(Red);
    QORSGReadWriteTransaction* edit = nullptr;
    graph.CreateReadWriteTransaction(edit);
    for (int i = 0; i < 3; ++i) {
      places[i] = QOR3DBagRep::CreateRep();
      // Puts the boxes at x = 0, 100 and 200, with gaps of 50 mm between them.
      places[i]->SetMatrix(QOR4x4Matrix(QORMathVectorf(100.f * i, 0, 0)));
      // The transaction works on a current rep. Going back to the root in each pass keeps the
      // places side by side; without it the second place would hang under the first. Moving to the
      // new place then gives the name and the weight to the bag and not to the shared box.
      edit->MoveToRootRep();
      edit->AppendChildRep(places[i]);
      edit->MoveToRep(places[i]);
      edit->SetRepIndexID(("part " + std::to_string(i)).c_str());
      edit->SetRepMetadata("weight", i == 1 ? "5 kg" : "3 kg");
      edit->AppendChildRep(box);
    }
    edit->Commit();
    graph.CloseTransaction(edit);
  }
  // The cast holds because the constructor attached a QOR3DBagRep as root.
  QOR3DBagRep& Root() { return *static_cast<QOR3DBagRep*>(graph.GetRootRep()); }

  QORSceneGraph graph;
  // Plain pointers into the graph. After Destroy on a place its entry must not be used again.
  QOR3DBagRep* places[3];
};

// ---- The view ----

bool Fit() {
  Model model;
  Window window(model.Root());
  const int whole = window.Count(Red);
  // One part alone: its sphere, where its place puts it.
  QOR3DBoundingSphere sphere = model.places[0]->GetBoundingElement();
  // The sphere takes the place of the viewpoint's whole content in the framing. It already
  // contains the matrix of the place, and the root has none here, so it needs no further
  // transformation. FindByNameAndHighlight shows the case with a placed root.
  window.viewpoint->Reframe(window.width, window.height, window.support->GetMMInSupportUnit(),
                            window.support->GetRatioWH(), sphere);
  return whole > 1000 && window.Count(Red) > 2 * whole;
}

// As with the mouse: to the right and down.
bool Turn() {
  Model model;
  Window window(model.Root());
  const auto before = window.Draw();
  const float dx = 40, dy = 10;
  window.viewpoint->SetGravityDirection({0, 0, 1});
  window.viewpoint->SetGravityMode(QORGravityImmediate);
  // The vertical drag feeds the first angle and the horizontal drag the second, at 0.01 a pixel:
  // 10 down gives 0.1 and 40 to the right gives 0.4.
  window.viewpoint->Rotate({0.01f * dy, 0.01f * dx, 0}, window.viewpoint->GetTarget());
  return window.Draw()->GetPixelsHash() != before->GetPixelsHash();
}

// What lies at the target follows the mouse.
bool Move() {
  Model model;
  Window window(model.Root());
  QOR3DViewpoint& viewpoint = *window.viewpoint;
  const QORMathPointf target = viewpoint.GetTarget();
  const QORMathPoint2Df before = window.ToPixel(target);
  const float dx = 30, dy = 20;
  // Model length covered by one pixel at the focus distance. In perspective it holds for that
  // depth alone, which is why the check follows the target and not some nearer point.
  const float unit =
      viewpoint.GetFocusDistance() * viewpoint.GetScaleFactor(window.width, window.height,
                                                              window.support->GetMMInSupportUnit(),
                                                              window.support->GetRatioWH());
  // The matrix turns view axes, x to the right and y up, into model directions. The eye goes left
  // and up so that the picture goes right and down: the target should land 30 pixels further right
  // and 20 lower.
  viewpoint.SetEyePosition(viewpoint.GetEyePosition() +
                           viewpoint.GetMatrix() * QORMathVector(-dx * unit, dy * unit, 0));
  const QORMathPoint2Df after = window.ToPixel(target);
  return std::abs(after.x - before.x - dx) < 1 && std::abs(after.y - before.y - dy) < 1;
}

bool LookAtPoint() {
  Model model;
  Window window(model.Root());
  QOR3DViewpoint& viewpoint = *window.viewpoint;
  const QORMathPoint point(200, 0, 50);
  const QORMathPoint eye = viewpoint.GetEyePosition();
  viewpoint.SetTarget(QORMathPointf(point));
  // SetTarget by itself leaves the eye where it was, so the view has to be moved in a second step.
  if (viewpoint.GetEyePosition().DistanceTo(eye) > 0) return false;
  // Stepping back from the point by the focus distance along the line of sight puts it in the
  // middle of the picture, at pixel 160, 120, without turning the view.
  viewpoint.SetEyePosition(point -
                           QORMathVector(viewpoint.GetSightDirection()) * viewpoint.GetFocusDistance());
  const QORMathPoint2Df pixel = window.ToPixel(QORMathPointf(point));
  return std::abs(pixel.x - window.width / 2.f) < 1 && std::abs(pixel.y - window.height / 2.f) < 1;
}

// By coming nearer: SetZoom would change the lens, which a later fit keeps.
bool Zoom() {
  Model model;
  Window window(model.Root());
  const int before = window.Count(Red);
  QOR3DViewpoint& viewpoint = *window.viewpoint;
  // With the focus cut into six steps, going one step forward leaves five to the same plane. The
  // focus must shrink along with the move, and the zoom then grows by 6/5 = 1.2.
  const float step = viewpoint.GetFocusDistance() / 6, zoom = viewpoint.GetZoom();
  viewpoint.SetEyePosition(viewpoint.GetEyePosition() + QORMathVector(viewpoint.GetSightDirection()) * step);
  viewpoint.SetFocus(5 * step);
  return window.Count(Red) > before && std::abs(viewpoint.GetZoom() / zoom - 1.2f) < 0.001f;
}

// A rectangle of pixels then fills the view, as far as its shape allows.
bool ZoomToRectangle() {
  Model model;
  Window window(model.Root());
  QOR3DViewpoint& viewpoint = *window.viewpoint;
  const float left = 100, top = 60, width = 80, height = 40;
  // Offset of the rectangle's middle from the middle of the window, with y turned to point up: dx
  // = 100 + 40 - 160 = -20 and dy = 120 - (60 + 20) = 40. The local width and height are those of
  // the rectangle and not of the window.
  const float dx = left + width / 2 - window.width / 2.f, dy = window.height / 2.f - (top + height / 2);
  // The larger of the two ratios decides, so that the whole rectangle stays in view: 80 / 320 =
  // 0.25 against 40 / 240 = 0.17 gives 0.25. The width is filled, and the 40 rows grow to 160 of
  // 240.
  const float focus = viewpoint.GetFocusDistance(),
              share = std::max(width / window.width, height / window.height);
  const float unit =
      focus * viewpoint.GetScaleFactor(window.width, window.height, window.support->GetMMInSupportUnit(),
                                       window.support->GetRatioWH());
  // Middle of the rectangle's left edge in the model, taken before the eye moves. Afterwards it
  // should lie on the left border of the window at half height.
  const QORMathPoint side = viewpoint.GetTargetPosition() +
                            viewpoint.GetMatrix() * QORMathVector((dx - width / 2) * unit, dy * unit, 0);
  // The z axis of the view points back to the viewer, so (0.25 - 1) * focus is a step forward by
  // three quarters of the focus. Setting the focus to the remaining quarter keeps its plane where
  // it was.
  viewpoint.SetEyePosition(viewpoint.GetEyePosition() +
                           viewpoint.GetMatrix() * QORMathVector(dx * unit, dy * unit, (share - 1) * focus));
  viewpoint.SetFocus(share * focus);
  const QORMathPoint2Df pixel = window.ToPixel(QORMathPointf(side));
  return std::abs(pixel.x) < 1 && std::abs(pixel.y - window.height / 2.f) < 1;
}

bool LookFromAbove() {
  Model model;
  Window window(model.Root());
  window.viewpoint->Set(window.viewpoint->GetTarget(), {0, 0, -1}, {0, 1, 0});
  window.Fit();
  // Two points that differ in y alone must share a column when y points up in the picture, and the
  // farther one has the smaller pixel y because pixels count from the top.
  const QORMathPoint2Df low = window.ToPixel({0, 0, 0}), high = window.ToPixel({0, 25, 0});
  return std::abs(low.x - high.x) < 1 && high.y < low.y;
}

// A support of twice the size, whose picture is halved.
bool SmoothEdges() {
  Model model;
  Window window(model.Root());
  // Two windows may show one root: each viewpoint adds it and removes it for itself. Here 640 by
  // 480 pixels are drawn, four for each pixel of the result.
  Window large(model.Root(), 2 * window.width, 2 * window.height);
  const auto picture = large.Draw();
  const QORHolder<QORPixelImage> smooth(picture->CreateZoomedImage(window.width, window.height, 1));
  int width, height;
  smooth->GetSize(width, height);
  return width == window.width && height == window.height;
}

// In the upper left corner.
QOR2DViewpoint& AddTitle(Window& window) {
  auto* const title = new QOR2DViewpoint;
  // Joining two enumerators gives an integer, so the result has to be cast back to the
  // enumeration.
  title->SetAnchor(static_cast<QOR2DViewpoint::Anchor>(QOR2DViewpoint::Left | QOR2DViewpoint::Top));
  title->AddRep(QOR2DCustomRep::CreateRep(new QOR2DAnnotationTextGP({5, -5}, "Motor", TOPLEFT, 0, 0),
                                          QORGraphicAttributeSet::FromRGBA(Blue, QORTypeOverlay)));
  window.support->AddViewpoint(title, QORSupport::AfterEquals);
  return *title;
}

bool LayTitleOver() {
  Model model;
  Window window(model.Root());
  // Counted first, so that any blue already in the picture isn't taken for the title.
  const int before = window.Count(Blue);
  AddTitle(window);
  return window.Count(Blue) > before;
}

// On a page of 300 dots an inch.
bool DrawToScale() {
  Model model;
  Window page(model.Root());
  QOR3DViewpoint& viewpoint = *page.viewpoint;
  // In a parallel projection a length has the same size at every depth, so one scale can hold for
  // the whole page.
  viewpoint.SetProjectionType(QORProjectionParallel);
  viewpoint.Set(viewpoint.GetTarget(), {0, 0, -1}, {0, 1, 0});
  // The focus times the scale factor is the model length of a pixel. Solving for the focus with
  // 25.4 / 300 = 0.0847 mm a dot gives the wanted scale.
  viewpoint.SetFocus(25.4f / 300 /
                     viewpoint.GetScaleFactor(page.width, page.height, page.support->GetMMInSupportUnit(),
                                              page.support->GetRatioWH()));
  viewpoint.SetEyePosition(QORMathPoint(100, 0, 50) -
                           QORMathVector(viewpoint.GetSightDirection()) * viewpoint.GetFocusDistance());
  // The middle box is 50 mm wide, which makes about 590.6 dots. That is more than the 320 pixels
  // of the page, but the projection also works for points outside the picture.
  const float dots = page.ToPixel({125, 0, 50}).x - page.ToPixel({75, 0, 50}).x;
  return std::abs(dots * 25.4f / 300 - 50) < 0.01f;
}

// Each tile shows its part of the page, to the pixel.
bool PrintInTiles() {
  Model model;
  // Four tiles of half the width and height. The sides of the page must be even, or the halves
  // would leave a strip over.
  Window page(model.Root()), tile(model.Root(), page.width / 2, page.height / 2);
  *tile.viewpoint = *page.viewpoint;
  AddTitle(page);
  QOR2DViewpoint& title = AddTitle(tile);
  const float unit = tile.support->GetMMInSupportUnit();
  const auto whole = page.Draw();
  const QORHolder<QORPixelImage> printed(new QORPixelImage(page.width, page.height, RGBA));
  for (int y = 0; y < page.height; y += tile.height)
    for (int x = 0; x < page.width; x += tile.width) {
      // The viewport keeps the size of the page and is shifted so that one part of it falls on the
      // tile. For the upper right tile it starts at -160, -120 and is 320 by 240 large.
      tile.viewpoint->SetGLViewport(-x, -y, page.width, page.height);
      // The title's viewpoint measures in mm from the upper left corner, and unit is in dots a mm.
      // Rows count from the bottom, so the upper tiles get y = 120 + 120 - 240 = 0 and the lower
      // ones -120 / unit, the place of their own upper corner on the page.
      title.SetOrigin({x / unit, (y + tile.height - page.height) / unit});
      // The temporary picture lives until the call has returned, so passing its bare pointer is
      // enough.
      printed->InsertPixelImage(x, y, tile.Draw().get());
    }
  return std::equal(whole->GetPixelsToRead(), whole->GetPixelsToRead() + 4 * page.width * page.height,
                    printed->GetPixelsToRead());
}

// A note of 6 mm on the screen and on a page of three times as many dots.
bool PrintNote() {
  QORFreeTypeTextFormat* format = nullptr;
  QORFreeTypeFontManager::Get().GetTextFormat("DejaVu Sans", 64, QORFreeType::FontWeightNormal,
                                              QORFreeType::FontStyleUpright, QORFreeType::FormatHint3D,
                                              &format);
  auto* const text = QOR3DCustomRep::CreateRep(new QORFreeTypeTextGP({0, 0, 0}, "Ø 8", format),
                                               QORGraphicAttributeSet::FromRGBA(Blue, QORTypeOverlay));
  format->Release();
  auto* const board = Vis3DBillboardRep::CreateRep(Vis3DBillboardType_Spherical);
  board->AddChild(text);
  auto* const note = Vis3DFixedSizeNodeGroupRep::CreateRep();
  note->SetInvariantPoint(QORMathPointf(0, 0, 0));
  // Turns the text size of 64 into the 6 mm wanted on the output: 64 * 6 / 64 = 6.
  note->SetScaleFactor(6.f / 64);
  note->AddChild(board);

  Model model;
  model.Root().AddChild(note);
  Window screen(model.Root()), page(model.Root(), 3 * screen.width, 3 * screen.height);
  // Three times the dots on each mm makes the page a sharper print of the same paper size. The
  // note then takes three times as many pixels each way, so about nine times as many in all; the
  // limits of 7 and 11 leave room for the rounding of thin strokes.
  page.support->SetMMInSupportUnit(3 * screen.support->GetMMInSupportUnit());
  const int small = screen.Count(Blue), large = page.Count(Blue);
  return small > 0 && large > 7 * small && large < 11 * small;
}

bool LeaveOutBackground() {
  Model model;
  Window window(model.Root());
  window.support->Draw();
  const QORHolder<QORPixelImage> depths(
      window.support->GrabPixelZImage(0, 0, window.width, window.height, nullptr));
  const float* const depth = depths->GetFloatingPixelsToRead();
  // The depth buffer is cleared to 1, so a pixel with exactly that depth had nothing drawn on it.
  // The first value is a corner; the other lies in row 120, column 160, on the middle box.
  return depth[0] == 1 && depth[window.width * window.height / 2 + window.width / 2] < 1;
}

// Has the same signature as SetBackgroundOfEnvironment, so that KeepAlpha can take either by
// pointer.
void SetBackground(QORSupport& support, bool isWhite) {
  const float light = isWhite ? 1 : 0;
  support.SetBackgroundColor(light, light, light);
}
// An environment keeps its light, without its ground.
void SetBackgroundOfEnvironment(QORSupport& support, bool isWhite) {
  const QORHolder<QORVisInfiniteEnvironment> environment(
      QORVisInfiniteEnvironmentFactory::Create("WhiteReview"));
  // The backgrounds and the ground that come with the environment go first, so that the plain
  // colour alone lies behind the model.
  environment->RemoveAllBackgrounds();
  environment->RemovePlane();
  QORVisBackgroundEnvData plain;
  const unsigned char light = isWhite ? 255 : 0;
  // Both colours must be equal: KeepAlpha reckons with one background value for every pixel.
  plain._color = plain._secondColor = {light, light, light, 255};
  environment->AddBasicBackground(plain);
  support.SetInfiniteEnvironment(environment.get());
}

// What the background shines through differs by that much before black and before white. Axes stay black.
bool KeepAlpha(void (*setBackground)(QORSupport&, bool)) {
  Model model;
  Window window(model.Root());
  QOR3DBagRep& place = *model.places[1];
  place.SetColorRGBA(0x20, 0x40, 0xCC, 80);
  place.SetTransparentMode(1);
  // Passes colour and alpha from the bag down to the shared box, so one place turns clear and the
  // other two stay opaque.
  place.SetInheritanceMode(QORInheritColor + QORInheritAlpha);
  model.Root().AddChild(QOR3DAxisRep::CreateRep(QOR4x4Matrix(), 40, 8));
  const auto drawBefore = [&](bool isWhite) {
    setBackground(*window.support, isWhite);
    window.support->Draw();  // an environment sets the colours then
    // The contrast colour has to be the same in both pictures. An axis drawn black before white
    // and white before black would give 255 - (0 - 255) = 510, far outside the range of an alpha.
    window.support->GetColorMap()->SetColor(QORColorContrast, 0, 0, 0);
    return window.Draw();
  };
  const auto white = drawBefore(true), picture = drawBefore(false);
  // A pixel is alpha * colour + (1 - alpha) * background, so the colour drops out of the
  // difference between the two pictures. For an alpha of 80 they differ by 175, and 255 - 175 =
  // 80. Bare background differs by 255 and gives 0, an opaque part by 0 and gives 255. One channel
  // is enough, as the backgrounds are grey.
  const auto getAlpha = [&](int x, int y) {
    const int at = 4 * (y * window.width + x);
    return 255 - (white->GetPixelsToRead()[at] - picture->GetPixelsToRead()[at]);
  };
  // Anything above 255 would show that some colour changed along with the background.
  int most = 0;
  for (int y = 0; y < window.height; ++y)
    for (int x = 0; x < window.width; ++x) most = std::max(most, getAlpha(x, y));
  // The line of sight can cross more than one clear face, each of which adds cover, so the value
  // may exceed 80 but must stay below 255.
  const int alpha = getAlpha(window.width / 2, window.height / 2);
  const QORMathPoint2Df opaque = window.ToPixel({0, 0, 25});
  return most == 255 && getAlpha(0, 0) == 0 && alpha >= 80 && alpha < 255 &&
         getAlpha(static_cast<int>(opaque.x), window.height - 1 - static_cast<int>(opaque.y)) == 255;
}

bool FollowWindow() {
  Model model;
  Window window(model.Root());
  // The fields change in the same statement as the support, so that the next Draw grabs a picture
  // of the new size.
  window.support->SetWidthAndHeight(window.width = 200, window.height = 100);
  return window.Count(Red) > 500;
}

// ---- The model ----

// The nearest hit under the middle of the picture.
QORPickPath* PickMiddle(Window& window, QORPickPathList& hits) {
  // The returned path belongs to the list, so the caller must keep hits as long as it uses the
  // path. When nothing lies under the middle the result is null.
  const float x = window.width / 2.f, y = window.height / 2.f;
  QORPickingRender pick(*window.support, x, y, 1, 1, hits);
  pick.Draw(window.support->GetListOfViewpoint(), 0, 0);
  // The paths come in no order to rely on, so the first is the nearest only after this sort.
  hits.SortGraphicAttributeSet(QORPickNearest);
  return hits.GetPathCount() > 0 ? hits.GetPickPathList()[0] : nullptr;
}

bool NameWhatWasClicked() {
  Model model;
  Window window(model.Root());
  QORPickPathList hits;
  QORPickPath* const hit = PickMiddle(window, hits);
  QORUnicodeString name;
  // The path runs from the root down to the picked rep. Neither the root nor the shared box was
  // given an ID; the name comes from the place between them. Without a hit the name stays empty
  // and the check fails.
  for (int i = 0; hit && i < hit->Size(); ++i) model.graph.GetIndex()->GetRepID((*hit)[i], name);
  return name == "part 1";
}

// The file is that of another model, whose middle part has taken the place of ours.
bool KnowPartOfLinkedFile(const QORUnicodeString& path) {
  const QORUuid id("6f1c7a52-0d5e-4f0b-9b53-2f6f0a3e8d11");
  Model other, model;
  // The identifier must be set before saving, as it travels in the file and is what tells the part
  // apart after loading.
  other.places[1]->SetUuid(id);
  other.graph.SaveToQMV(path);
  // Leaves the middle to the linked model, so that a click there can't hit our own part.
  model.places[1]->Destroy();
  QORQMVRep* const link = QORQMVRep::CreateRep(path.ConvertToChar());
  link->SwitchToFull();
  model.Root().AddChild(link);
  Window window(model.Root());
  QORPickPathList hits;
  QORPickPath* const hit = PickMiddle(window, hits);
  QORUuid found;
  // The cast passes over reps in the path that aren't bags, such as the box itself.
  for (int i = 0; hit && i < hit->Size(); ++i)
    if (auto* const bag = QORSysDynamicCast<QOR3DBagRep>((*hit)[i])) bag->GetUuid(found);
  return found == id;
}

bool ClickLineOnFace() {
  Model model;
  Window window(model.Root());
  QORPickPathList onFace, onLine;
  const QORMathPointf at(PickMiddle(window, onFace)->GetGlobalIntersectionPoint());
  // Two points 10 mm apart around the clicked one. The line lies at the same depth as the face it
  // was picked on.
  const float ends[] = {at.x - 5, at.y, at.z, at.x + 5, at.y, at.z};
  QOR3DRep* const line = QOR3DCustomRep::CreateRep(new QOR3DLineGP(ends, 2, QORCopyArrays, QORLineOpen),
                                                   QORGraphicAttributeSet::FromRGBA(Blue, QORTypeEdge));
  line->SetBoundingElement(QOR3DBoundingSphere(at, 5));
  model.Root().AddChild(line);
  // Looks in a neighbourhood of 3 pixels, since a line is too thin to be met exactly.
  QORPickingNeighbourhoodRender pick(*window.support, window.width / 2.f, window.height / 2.f, 3, onLine);
  pick.Draw(window.support->GetListOfViewpoint(), 0, 0);
  // Another order than in PickMiddle: line and face are equally far from the eye here, so depth
  // can't bring the line to the front.
  onLine.SortGraphicAttributeSet(QORPickClosest);
  const QORPickPath& hit = *onLine.GetPickPathList()[0];
  return hit[hit.Size() - 1] == line;
}

bool ClickBesidePart() {
  Model model;
  Window window(model.Root());
  const auto isHit = [&](float x, float halfSize) {
    QORPickPathList hits;
    QORPickingRender pick(*window.support, x, window.height / 2.f, halfSize, halfSize, hits);
    // Lets a face count as hit when the picking window touches it, and not just when its middle
    // does.
    pick.UsePickingWindowSizeForFaces(1);
    pick.Draw(window.support->GetListOfViewpoint(), 0, 0);
    return hits.GetPathCount() != 0;
  };
  // Walks along the middle row from the left border to the first pixel that hits a part.
  float rim = 0;
  while (rim < window.width && !isHit(rim, 0)) ++rim;
  // Four pixels short of the part, a window reaching five to each side overlaps its rim by one.
  return isHit(rim - 4, 5);
}

bool HighlightIt() {
  Model model;
  Window window(model.Root());
  const auto before = window.Draw();
  QORPickPathList hits;
  QORPickPath* const hit = PickMiddle(window, hits);
  hit->SetSubElementList({});  // all of it, and not only the face that was clicked
  auto* const mark = new QORVizBasePathElementRep(hit, 1);
  mark->SetHighlightMode(1, 0);
  window.viewpoint->AddRepForHighlight(mark);
  const bool isSeen = window.Draw()->GetPixelsHash() != before->GetPixelsHash();
  // Destroying the mark also takes it out of the viewpoint, so the next picture must equal the
  // first.
  mark->Destroy();
  return isSeen && window.Draw()->GetPixelsHash() == before->GetPixelsHash();
}

// The bags above a part place it, and are the way to it.
bool FindByNameAndHighlight() {
  Model model;
  // Moves the whole model away from where the part's own sphere would put it, so the check fails
  // if the placements above the part are left out.
  model.Root().SetMatrix(QOR4x4Matrix(QORMathVectorf(0, 500, 0)));
  Window window(model.Root());
  const int whole = window.Count(Red);
  QORRep* const part = model.graph.GetIndex()->GetRep("part 1");
  QOR3DBoundingSphere sphere = static_cast<QOR3DRep*>(part)->GetBoundingElement();
  std::vector<QORRep*> way{part};
  // Climbs from the part to the root. The sphere already includes the part's own matrix, so the
  // placements are applied from the parent upward; here the root adds 500 to y. Taking the first
  // parent is enough because a place has just one, unlike the box, which has three.
  while (way.back() != &model.Root()) {
    QORRep* const bag = way.back()->GetRepParents(0);
    if (bag->GetPlacement()) sphere *= *bag->GetPlacement();
    way.push_back(bag);
  }
  window.viewpoint->Reframe(window.width, window.height, window.support->GetMMInSupportUnit(),
                            window.support->GetRatioWH(), sphere);
  const auto before = window.Draw();
  const QORHolder<QORRepPath> path(new QORRepPath);
  // The way was gathered from the bottom up, while a path starts at the root.
  for (QORRep* const rep : way | std::views::reverse) path->AddRep(*rep, 1);
  auto* const mark = new QORVizBasePathElementRep(path.get(), 1);
  mark->SetHighlightMode(1, 0);
  window.viewpoint->AddRepForHighlight(mark);
  return window.Count(Red) > whole && window.Draw()->GetPixelsHash() != before->GetPixelsHash();
}

bool ColourOnePlace() {
  Model model;
  Window window(model.Root());
  model.places[1]->SetColorRGBA(0x20, 0x40, 0xCC, 0xFF);
  // The colour set on the bag reaches the box through this place alone, as the rep shared by all
  // three isn't touched.
  model.places[1]->SetInheritanceMode(QORInheritColor);
  return window.Count(Blue) > 100 && window.Count(Red) > 100;
}

// A triangle above the boxes turns from red to blue, as results do from step to step.
bool ColourVertices() {
  Model model;
  const float corners[] = {-25, -25, 60, 225, -25, 60, 225, 25, 60};
  const unsigned char red[] = {204, 32, 32, 255, 204, 32, 32, 255, 204, 32, 32, 255},
                      blue[] = {32, 64, 204, 255, 32, 64, 204, 255, 32, 64, 204, 255};
  VisPrimitiveGroupBuilder builder;
  // Kept in a variable because the same buffer is refilled later; the positions stay as they are.
  const VisPrimitiveGroupBuilder::Buffer colors = builder.MakeBuffer(red);
  builder.AddComponent(VisVertexComponent_Position, builder.MakeBuffer(corners), 3, 3, VisDataType_Float);
  builder.AddComponent(VisVertexComponent_Color, colors, 3, 4, VisDataType_UInt8);
  builder.SetAttribute(VisAttributeID_ElementKind, QORTypeSkin);
  model.Root().AddChild(builder.CreateRep(VisDrawType_Triangles));
  Window window(model.Root());
  // The triangle is given no normals, so its colours are shown without lighting.
  window.support->DisableLighting(1);
  const int before = window.Count(Blue);
  // The new data goes between StartUpdate and EndUpdate, and has the length of the old: three
  // vertices of four bytes. The rep isn't rebuilt.
  colors->StartUpdate();
  colors->SetData(blue, sizeof blue, 0);
  colors->EndUpdate();
  return before == 0 && window.Count(Blue) > 100;
}

bool MakeTransparent() {
  Model model;
  Window window(model.Root());
  QOR3DBagRep& place = *model.places[1];
  place.SetColorRGBA(0x20, 0x40, 0xCC, 80);
  place.SetInheritanceMode(QORInheritColor + QORInheritAlpha);
  // The alpha is already 80 here, but the transparent mode isn't on yet, so the comparison shows
  // the effect of the mode.
  const auto opaque = window.Draw();
  place.SetTransparentMode(1);
  const auto withEdges = window.Draw();
  place.SetViewMode(QORViewFaces, 1, 0);
  return withEdges->GetPixelsHash() != opaque->GetPixelsHash() &&
         window.Draw()->GetPixelsHash() != withEdges->GetPixelsHash();
}

// Reps wear the factory's wrapper of a material. Boxes have no texture coordinates: the picture is laid on
// from six sides, and repeated every 50 mm.
bool WearPicture(const QORUnicodeString& path) {
  const QORHolder<QORPixelImage> paint(new QORPixelImage(1, 1, RGB));
  paint->GetPixelsToModify()[2] = 255;
  paint->WriteToFileEx("PNG", path);
  const VisMaterialFactory factory;
  const QORHolder<VisMaterial> material(factory.CreateMaterial(factory.GetKVPBRModel_Latest()));
  material->SetParameterTexture(material->GetParameterIndex("albedo"),
                                VisTextureFactory::CreateTextureFromFile(path.CastToCharPtr(), true, true));
  material->SetParameterValue1f(material->GetParameterIndex("roughness"), 0.4f);
  const QORHolder<QORGraphicMaterial> wrapper(factory.CreateGraphicMaterialWrapper(material.get()));
  Model model;
  Window window(model.Root());
  QORMaterialApplication application(wrapper.get(), 1, 1);
  // 0.02 * 50 mm = 1, one whole width of the picture.
  const double scale[] = {0.02, 0, 0, 0, 0, 0.02, 0, 0, 0, 0, 0.02, 0, 0, 0, 0, 1};
  QORMaterialApplicationOperations::SetMappingOperator(&application, VisMaterialEnum::eUVSlot_Default,
                                                       VisMaterialEnum::eMappingCubic, QOR4x4Matrix(scale));
  model.places[1]->AddMaterialApplication(application);
  // The material is already applied to the part, but this mode makes the view show it.
  window.support->SetViewMode(QORViewMaterials, 1);
  return window.Count(Blue) > 100 && window.Count(Red) > 100;
}

bool HideAndShow() {
  Model model;
  Window window(model.Root());
  const int whole = window.Count(Red);
  // 1 hides the part and 0 shows it again.
  model.places[0]->SetShowMode(1, 0);
  const int rest = window.Count(Red);
  model.places[0]->SetShowMode(0, 0);
  return rest < whole && window.Count(Red) == whole;
}

bool DeletePart() {
  Model model;
  Window window(model.Root());
  const int whole = window.Count(Red);
  // Takes the place out of the root as well. The box lives on under the other two.
  model.places[0]->Destroy();
  return window.Count(Red) < whole && model.Root().GetChildren()->Size() == 2;
}

bool MovePart() {
  Model model;
  Window window(model.Root());
  const auto before = window.Draw();
  // Replaces the matrix instead of adding to it, so the full position is given: x stays at 200 and
  // z rises by 60.
  model.places[2]->SetMatrix(QOR4x4Matrix(QORMathVectorf(200, 0, 60)));
  return window.Draw()->GetPixelsHash() != before->GetPixelsHash();
}

// A blue square above one box is pulled across all of them.
bool ChangeShape() {
  Model model;
  const float corners[] = {-25, -25, 60, 25, -25, 60, 25, 25, 60, -25, 25, 60}, normal[] = {0, 0, 1};
  // Indices count floats and not vertices: 0, 3, 6 are corners 0, 1 and 2, and 0, 6, 9 are corners
  // 0, 2 and 3.
  const int triangles[] = {0, 3, 6, 0, 6, 9};
  auto* const face = new QOR3DFaceGP(corners, 12, normal, 3, triangles, 2, {}, 0, {}, {}, 0, {}, {}, 0,
                                     QORCopyArrays, {}, {});
  QOR3DCustomRep* const rep =
      QOR3DCustomRep::CreateRep(face, QORGraphicAttributeSet::FromRGBA(Blue, QORTypeVolume));
  rep->SetBoundingElement(QORGetSphereAround(corners, 4));
  model.Root().AddChild(rep);
  Window window(model.Root());
  const int before = window.Count(Blue);
  {
    // The block ends the helper's life, and with it the edit, before the next picture is drawn.
    QORVizVertexBufferEditHelper edit;
    if (FAILED(edit.Reset(face->GetVertexBuffer(), rep))) return false;
    // Moves corners 1 and 2 from x = 25 to 225. The square becomes 250 mm long, five times as
    // much; asking for three leaves room for perspective.
    for (const int corner : {1, 2}) edit.GetVertices()[3 * corner] += 200;
  }
  return before > 100 && window.Count(Blue) > 3 * before;
}

// One part by a filter, then the whole view by its support. Solids get caps.
bool Cut() {
  Model model;
  // A plane through the origin across y, which halves boxes that reach from y = -25 to 25.
  float point[] = {0, 0, 0}, normal[] = {0, 1, 0};
  const QORHolder<QORVisClippingFilter> plane(
      QORVisClippingFilter::Create(1, point, normal, nullptr, nullptr, VisClipPlaneDesc::Capped));
  plane->ActivateCappingPicking();
  QOR3DFilterBagRep* const cut = QOR3DFilterBagRep::CreateRep();
  cut->AddFilter(plane.get());
  cut->AddChild(MakeBox(Blue));
  model.Root().AddChild(cut);
  Window window(model.Root());
  const auto before = window.Draw();
  window.support->AddClippingPlane(1, point, normal, 1);
  return window.Draw()->GetPixelsHash() != before->GetPixelsHash();
}

// A thin red plate that ends in the top of the blue box.
bool LayMarking() {
  QOR3DBagRep* const root = QOR3DBagRep::CreateRep();
  // Pushes the box back in depth by a step. Its top and that of the plate both lie at z = 50, and
  // without the offset neither would surely win.
  const QORHolder<QORVisFilter> back(QORVisPolygonOffsetFilter::Create(PolyOffsetOneStep));
  QOR3DFilterBagRep* const below = QOR3DFilterBagRep::CreateRep();
  below->AddFilter(back.get());
  below->AddChild(MakeBox(Blue));
  QOR3DRep* const marking = CreateVis3DCuboid({-20, -20, 49}, {40, 0, 0}, {0, 40, 0}, {0, 0, 1});
  marking->SetColorRGBA(0xCC, 0x20, 0x20, 0xFF);
  root->AddChild(below);
  int box, rest, seen;
  {
    Window window(*root);
    // Edges have neither of the two colours and would upset the pixel count below.
    window.support->SetViewMode(QORViewEdges, 0);
    box = window.Count(Blue);
    root->AddChild(marking);
    rest = window.Count(Blue), seen = window.Count(Red);
  }
  // The window is closed by now. No graph owns this root, so it is destroyed by hand.
  root->Destroy();
  // Each pixel of the box must be either blue or covered by red, so the two counts add up to the
  // first one, give or take 4 at the borders.
  return seen > box / 6 && std::abs(seen + rest - box) <= 4;
}

bool Annotate() {
  Model model;
  Window window(model.Root());
  const auto before = window.Draw();
  const QORMathPointf place(0, 0, 60);
  QOR3DCustomRep* const text =
      QOR3DCustomRep::CreateRep(new QOR3DAnnotationTextGP(place, "Motor", BASECENTER, 0, 0, 0),
                                QORGraphicAttributeSet::FromRGBA(0x000000FF, QORTypeOverlay));
  text->SetBoundingElement(QOR3DBoundingSphere(place, 0, 10));  // 10 mm of the screen
  model.Root().AddChild(text);
  model.Root().AddChild(QOR3DAxisRep::CreateRep(QOR4x4Matrix(), 40, 8));
  window.support->ActivateGridPlane(1, {0, 0, 1}, {1, 0, 0});
  return window.Draw()->GetPixelsHash() != before->GetPixelsHash();
}

bool DropAnEdit() {
  Model model;
  QORSGReadWriteTransaction* edit = nullptr;
  model.graph.CreateReadWriteTransaction(edit);
  edit->MoveToRootRep();
  edit->RemoveRep(model.places[0], 0);
  // After the rollback the commit has nothing left to apply, so all three children must still be
  // there.
  edit->Rollback();
  const bool isDropped = SUCCEEDED(edit->Commit()) && model.Root().GetChildren()->Size() == 3;
  model.graph.CloseTransaction(edit);
  return isDropped;
}

bool FindParts() {
  Model model;
  std::vector<QORRep*> parts;
  // Parts 0 and 2 carry this weight, part 1 has 5 kg.
  model.graph.GetMetadataManager()->SimpleSelect(parts, "weight", "3 kg");
  return parts.size() == 2 && model.graph.GetIndex()->GetRep("part 0") == model.places[0];
}

// The part hangs in both graphs; its name belongs to the first.
bool SaveOnePart(const QORUnicodeString& path) {
  Model model;
  QORSceneGraph selection;
  QOR3DBagRep* const bag = QOR3DBagRep::CreateRep();
  selection.AttachTo(bag);
  bag->Release();
  bag->AddChild(model.places[1]);
  // The index of the new graph doesn't know the name, so it is entered by hand. LoadBesideFrames
  // looks for it after reading the file.
  selection.GetIndex()->AddRepToIndex(model.places[1], "part 1");
  return SUCCEEDED(selection.SaveToQMV(path));
}

// A fourth box, behind the others.
bool CopyPart() {
  Model model;
  Window window(model.Root());
  const int before = window.Count(Red);
  QORSGReadOnlyTransaction* cursor = nullptr;
  model.graph.CreateReadOnlyTransaction(cursor);
  cursor->MoveToRep(model.places[1]);
  QORRep* const copy = cursor->CloneCurrentRep();
  model.graph.CloseTransaction(cursor);
  if (!copy) return false;
  // The copy starts with the matrix of part 1 and would coincide with it. It is a copy of a place,
  // so the cast to a bag holds.
  static_cast<QOR3DBagRep*>(copy)->SetMatrix(QOR4x4Matrix(QORMathVectorf(100, 100, 0)));
  model.Root().AddChild(copy);
  return window.Count(Red) > before + 100;
}

// The file is read beside the frames, and joins the model between two of them, with its names.
bool LoadBesideFrames(const QORUnicodeString& path) {
  Model model;
  Window window(model.Root());
  // Declared before the future, whose destructor waits for the thread, so the graph outlives the
  // loading. Until get returns, the thread alone touches it.
  QORSceneGraph loaded;
  // The launch policy is needed: a deferred task would never report ready, and the loop below
  // would not end.
  auto loading = std::async(std::launch::async, [&] { return loaded.LoadFromQMV(path); });
  while (loading.wait_for(std::chrono::seconds(0)) != std::future_status::ready) window.support->Draw();
  if (FAILED(loading.get())) return false;
  model.places[1]->Destroy();  // a name that is taken would stay where it is
  QORSGReadWriteTransaction* edit = nullptr;
  model.graph.CreateReadWriteTransaction(edit);
  edit->AppendChildScene(loaded);
  const bool isAppended = SUCCEEDED(edit->Commit());
  model.graph.CloseTransaction(edit);
  return isAppended && model.graph.GetIndex()->GetRep("part 1");
}

bool DrawFaster() {
  Model model;
  Window window(model.Root());
  const int before = window.Count(Red);
  QORVisRenderingQualityManager::ForceActivateOptimizedRendering(*window.support, true);
  // Without edges some pixels change colour, hence the margin of a quarter in the comparison.
  window.support->SetViewMode(QORViewEdges, 0);
  return std::abs(window.Count(Red) - before) < before / 4;
}

}  // namespace

int main() {
  // The process number keeps two runs at the same time from writing to each other's files.
  const QORUnicodeString name = QORGetTempDirectory() + "howto-" + std::to_string(QORGetProcessId()).c_str();
  const QORUnicodeString file = name + ".qmv", picture = name + ".png";
  // The order matters for the model file: "save one part" must run before "load beside frames",
  // which reads what it wrote. The linked file check writes the same path earlier.
  const std::pair<const char*, std::function<bool()>> answers[] = {
      {"fit all, or one part", Fit},
      {"turn", Turn},
      {"move", Move},
      {"look at a point", LookAtPoint},
      {"zoom", Zoom},
      {"zoom to a rectangle", ZoomToRectangle},
      {"look from above", LookFromAbove},
      {"follow the window", FollowWindow},
      {"smooth edges", SmoothEdges},
      {"draw true to scale", DrawToScale},
      {"print in tiles", PrintInTiles},
      {"print a note", PrintNote},
      {"lay a title over the view", LayTitleOver},
      {"leave out the background", LeaveOutBackground},
      {"keep the alpha of clear parts", [] { return KeepAlpha(SetBackground); }},
      {"keep it in an environment", [] { return KeepAlpha(SetBackgroundOfEnvironment); }},
      {"name what was clicked", NameWhatWasClicked},
      {"know a part of a linked file", [&] { return KnowPartOfLinkedFile(file); }},
      {"click a line on a face", ClickLineOnFace},
      {"click beside a part", ClickBesidePart},
      {"highlight it", HighlightIt},
      {"highlight what was found by name", FindByNameAndHighlight},
      {"colour one place of a shared part", ColourOnePlace},
      {"colour each vertex", ColourVertices},
      {"make a part transparent", MakeTransparent},
      {"wear a picture", [&] { return WearPicture(picture); }},
      {"delete a part", DeletePart},
      {"hide and show", HideAndShow},
      {"move a part", MovePart},
      {"change a shape", ChangeShape},
      {"cut", Cut},
      {"lay a marking on a face", LayMarking},
      {"axes, a grid and a text", Annotate},
      {"drop an edit", DropAnEdit},
      {"find parts by name and value", FindParts},
      {"save one part", [&] { return SaveOnePart(file); }},
      {"copy a part", CopyPart},
      {"load beside frames", [&] { return LoadBesideFrames(file); }},
      {"draw faster", DrawFaster},
  };
  int failures = 0;
  for (const auto& [what, works] : answers) {
    // A failed check doesn't stop the others; the number of failures becomes the exit code, so 0
    // means that all of them worked.
    if (works()) continue;
    std::fprintf(stderr, "howto: %s doesn't work\n", what);
    ++failures;
  }
  QORDeleteFile(file);
  QORDeleteFile(picture);
  return failures;
}
