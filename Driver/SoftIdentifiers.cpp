/*
 * Finds the identifiers in a window around a pixel by drawing them as colours. _GetOutputData
 * clips the window to the picture kept for the viewpoint, starts that picture afresh if its size,
 * the engine's number or the camera has changed, and lets Draw fill in the tiles still missing.
 * Draw renders a clone of the viewpoint with IdentifierRender, whose table turns the colours back.
 * The table lasts for one drawing only, so the picture stores identifiers, not colours.
 */
#include "SoftIdentifiers.h"

#include <algorithm>

#include "SoftDrawRender.h"
#include "SoftEngine.h"
#include "SoftSupport.h"
#include "System/QORHolder.h"
#include "base/QORVisualizationScheduler.h"
#include "culling/QORDisplayListRecord.h"
#include "render/QORRepRender.h"
#include "viewpoint/QOR3DViewpoint.h"

namespace {

// Places in the table lie between these two: 0 is left to the background, 0xFFFFFF to what is
// drawn without an identifier.
constexpr uint32_t BackgroundColor = 0xFF000000, OthersColor = 0xFFFFFF;

// Each identifier becomes a colour: its place in a table, from 1 on.
class IdentifierRender : public SoftDrawRender {
 public:
  IdentifierRender(SoftSupport& canvas, const SoftEngine::Presentation& presentation)
      : SoftDrawRender(canvas), _presentation(presentation) {
    DrawExactColors();
  }

  uint32_t GetIdentifier(uint32_t color) const {
    const uint32_t place = color & 0xFFFFFF;
    return color == BackgroundColor       ? VisGPUIDManager::BackgroundID
           : place <= _identifiers.size() ? _identifiers[place - 1]
                                          : VisGPUIDManager::InvalidID;
  }

  void DrawDL(QORDisplayList& displayList, QORVizElementType type) override {
    // Without this, parts of a list that set no identifier would be credited to the last one of
    // the list before.
    SetDrawGeomIndex(0);
    SoftDrawRender::DrawDL(displayList, type);
  }
  void SetDrawGeomIndex(unsigned identifier) override {
    _color = OthersColor;
    // The table stops at 0xFFFFFE entries, so no place reaches OthersColor; identifiers that come
    // later read back as InvalidID. One that is set twice takes two places, and both lead back to
    // it.
    if (identifier != 0 && _identifiers.size() + 1 < _color) {
      _identifiers.push_back(identifier);
      _color = static_cast<uint32_t>(_identifiers.size());
    }
    // The override ignores these arguments and passes the new _color on to the base class.
    SetColor(0, 0, 0, 1);
    _isShown = identifier == 0 || _presentation.ShowsIdentifier(identifier);
  }
  // Most parts lie beside the window, and cost next to nothing.
  void SetVertexAssembly(const vIVertexAssembly* assembly) override {
    _nextAssembly = assembly;
    if (!assembly) SoftDrawRender::SetVertexAssembly(nullptr);
  }
  void PushSimpleDraw(const vIndexBufferRange& range) override {
    if (!_isShown) return;
    // The assembly is handed on with its first shown range only. Emptying _nextAssembly keeps
    // further ranges from setting it again, while a hidden range leaves it waiting.
    if (_nextAssembly) SoftDrawRender::SetVertexAssembly(std::exchange(_nextAssembly, nullptr));
    SoftDrawRender::PushSimpleDraw(range);
  }
  void SetColor(float, float, float, float) override {
    // The lowest byte becomes red: place 258, which is 0x102, gives 2/255, 1/255 and 0.
    const auto channel = [this](int shift) { return static_cast<float>(_color >> shift & 255) / 255; };
    SoftDrawRender::SetColor(channel(0), channel(8), channel(16), 1);
  }

 private:
  std::vector<uint32_t> _identifiers;
  uint32_t _color = OthersColor;
  const SoftEngine::Presentation& _presentation;
  const vIVertexAssembly* _nextAssembly = nullptr;
  bool _isShown = true;
};

// Into a picture of this size.
void Draw(SoftEngine& engine, QOR3DViewpoint& viewpoint, int width, int height,
          const SoftRaster::Rectangle& area, std::vector<uint32_t>& pixels) {
  const QORHolder<SoftSupport> canvas(new SoftSupport(engine.GetSupport(), width, height));
  canvas->GetRaster().Clear(BackgroundColor);
  const QORFrameScope frame;
  QOR3DViewpoint* const clone = viewpoint.FullClone();
  list<QORViewpoint> viewpoints;
  viewpoints.AppendItem(clone);
  // Highlights lie over what they repeat.
  const std::unique_ptr<QORRender> culling(engine.GetSupport().CreateCullingRender());
  for (const auto property : {QORRepRender::Highlight, QORRepRender::Prehighlight})
    static_cast<QORRepRender&>(*culling).Disable(property, true);
  // Rows of the area count from the top, the scissor from the bottom: in a height of 600, rows 128
  // to 256 start at 344.
  const QORScissorStruct window{area.left, height - area.bottom, area.right - area.left,
                                area.bottom - area.top};
  static_cast<QORRepRender&>(*culling).SetScissor(window.x, window.y, window.width, window.height);
  // This pass fills the display lists of the clone, which the second one draws, so it has to come
  // first.
  culling->Draw(viewpoints, 0, 0);
  std::optional<SoftEngine::Presentation> presentation(std::in_place, &engine, clone, &window);
  IdentifierRender render(*canvas, *presentation);
  render.Draw(viewpoints, 0, 0);
  // The presentation was built on the clone, so it ends before the lists are reset and the clone
  // is released.
  presentation.reset();
  clone->ResetFilledDisplayList();
  clone->Release();

  const uint32_t* const colors = canvas->GetRaster().GetColors();
  for (int y = area.top; y < area.bottom; ++y)
    for (size_t i = size_t(y) * width + area.left; i < size_t(y) * width + area.right; ++i)
      pixels[i] = render.GetIdentifier(colors[i]);
}

}  // namespace

SoftIdentifiers::Camera::Camera(const QORSupport& support, QOR3DViewpoint& viewpoint) {
  float width, height;
  support.GetWidthAndHeight(width, height);
  const float corners[][2] = {{0, 0}, {width, 0}, {0, height}};
  for (int i = 0; i < 3; ++i)
    viewpoint.ComputeModelFromPixel(corners[i][0], corners[i][1], _points[2 * i], _points[2 * i + 1], width,
                                    height, support.GetMMInSupportUnit(), support.GetRatioWH());
  // The six points are projected back at once instead of keeping the corners, so IsThatOf compares
  // results of the same arithmetic and can ask for exact equality.
  _places = Place(support, viewpoint);
}

auto SoftIdentifiers::Camera::Place(const QORSupport& support, QOR3DViewpoint& viewpoint) const -> Places {
  Places places;
  float width, height;
  support.GetWidthAndHeight(width, height);
  for (size_t i = 0; i < _points.size(); ++i)
    viewpoint.ComputePixelFromModel(_points[i], places.pixels[i], width, height, support.GetMMInSupportUnit(),
                                    support.GetRatioWH());
  auto& [left, bottom, portWidth, portHeight] = places.port;
  viewpoint.GetGLViewport(left, bottom, portWidth, portHeight);
  return places;
}

SoftIdentifiers::Picture::Picture(int width, int height)
    : width(width),
      height(height),
      pixels(size_t(width) * height),
      isKnown(size_t(width / Tile + 1) * (height / Tile + 1)) {}

// With the tile and its area.
void SoftIdentifiers::Picture::ForEachTile(const SoftRaster::Rectangle& area, auto&& visit) const {
  // An area from 100 to 300 touches tiles 0, 1 and 2. The row length must match the one isKnown
  // was sized with, and tiles at the right and bottom edges are cut to the picture.
  for (int y = area.top / Tile; y * Tile < area.bottom; ++y)
    for (int x = area.left / Tile; x * Tile < area.right; ++x)
      visit(size_t(y) * (width / Tile + 1) + x,
            SoftRaster::Rectangle{x * Tile, y * Tile, (x + 1) * Tile, (y + 1) * Tile}.Intersect(
                {0, 0, width, height}));
}

SoftRaster::Rectangle SoftIdentifiers::Picture::FindMissing(const SoftRaster::Rectangle& window) const {
  // Starts inside out, so that left stays at or beyond right when nothing is missing. Known tiles
  // between missing ones fall into the result too and are drawn again.
  SoftRaster::Rectangle all{width, height, 0, 0};
  ForEachTile(window, [&](size_t tile, const SoftRaster::Rectangle& area) {
    if (!isKnown[tile])
      all = {std::min(all.left, area.left), std::min(all.top, area.top), std::max(all.right, area.right),
             std::max(all.bottom, area.bottom)};
  });
  return all;
}

bool SoftIdentifiers::_GetOutputData(QOR3DViewpoint& viewpoint, Identifiers& identifiers, int x, int y,
                                     int halfWidth, int halfHeight) {
  const auto* const support = dynamic_cast<const SoftSupport*>(GetSupport());
  SoftEngine* const engine = support ? support->GetEngine() : nullptr;
  if (!engine || !engine->IsActive()) {
    identifiers.insert(InvalidID);
    return false;
  }
  float supportWidth, supportHeight;
  engine->GetSupport().GetWidthAndHeight(supportWidth, supportHeight);
  const int width = std::clamp(static_cast<int>(supportWidth), 1, SoftSupport::MaxSize),
            height = std::clamp(static_cast<int>(supportHeight), 1, SoftSupport::MaxSize);
  int portLeft, portBottom, portWidth, portHeight;
  viewpoint.GetGLViewport(portLeft, portBottom, portWidth, portHeight);
  const bool hasPort = portWidth > 0 && portHeight > 0;
  // Gives a half-open range of at least one pixel within the picture: 5 with a half of 10 becomes
  // 0 to 15, and a half of 0 still reads the pixel itself.
  const auto clip = [](int center, int half, int size) {
    const int first = std::clamp(center - half, 0, size - 1);
    return std::pair(first, std::clamp(center + half, first + 1, size));
  };
  const auto [left, right] = clip((hasPort ? portLeft : 0) + x, halfWidth, width);
  // The viewport is measured from the bottom but y from the top: with a height of 600 and a port
  // of 300 at the bottom, rows start at 300.
  const auto [top, bottom] = clip((hasPort ? height - portBottom - portHeight : 0) + y, halfHeight, height);

  // A new entry has size 0, which never equals the clamped size, so it is replaced below before
  // anything is read from it.
  Picture& picture = _pictures[&viewpoint];
  if (picture.width != width || picture.height != height || picture.number != engine->CatchUp() ||
      !picture.camera.IsThatOf(engine->GetSupport(), viewpoint))
    picture = Picture(width, height);
  const SoftRaster::Rectangle missing = picture.FindMissing({left, top, right, bottom});
  if (missing.left < missing.right) {
    picture.camera = Camera(engine->GetSupport(), viewpoint);
    Draw(*engine, viewpoint, width, height, missing, picture.pixels);
    picture.ForEachTile(missing, [&](size_t tile, const auto&) { picture.isKnown[tile] = true; });
    // Taken again after the drawing, so that a number which moved on meanwhile doesn't discard the
    // new tiles at the next call.
    picture.number = engine->CatchUp();
  }
  for (int row = top; row < bottom; ++row) {
    const auto pixels = picture.pixels.begin() + ptrdiff_t{row} * width;
    identifiers.insert(pixels + left, pixels + right);
  }
  return true;
}
