#include "SoftIdentifiers.h"

#include <algorithm>

#include "SoftDrawRender.h"
#include "SoftEngine.h"
#include "SoftSupport.h"
#include "System/QORHolder.h"
#include "base/QORVisualizationScheduler.h"
#include "render/QORRepRender.h"
#include "viewpoint/QOR3DViewpoint.h"

namespace {

constexpr uint32_t BackgroundColor = 0xFF000000, OthersColor = 0xFFFFFF;

// Each identifier becomes a colour: its place in a table, from 1 on.
class IdentifierRender : public SoftDrawRender {
 public:
  explicit IdentifierRender(SoftSupport& canvas) : SoftDrawRender(canvas) { DrawExactColors(); }

  uint32_t GetIdentifier(uint32_t color) const {
    const uint32_t place = color & 0xFFFFFF;
    return color == BackgroundColor       ? VisGPUIDManager::BackgroundID
           : place <= _identifiers.size() ? _identifiers[place - 1]
                                          : VisGPUIDManager::InvalidID;
  }

  void DrawDL(QORDisplayList& displayList, QORVizElementType type) override {
    SetDrawGeomIndex(0);
    SoftDrawRender::DrawDL(displayList, type);
  }
  void SetDrawGeomIndex(unsigned identifier) override {
    _color = OthersColor;
    if (identifier != 0 && _identifiers.size() + 1 < _color) {
      _identifiers.push_back(identifier);
      _color = static_cast<uint32_t>(_identifiers.size());
    }
    SetColor(0, 0, 0, 1);
  }
  void SetColor(float, float, float, float) override {
    const auto channel = [this](int shift) { return static_cast<float>(_color >> shift & 255) / 255; };
    SoftDrawRender::SetColor(channel(0), channel(8), channel(16), 1);
  }

 private:
  std::vector<uint32_t> _identifiers;
  uint32_t _color = OthersColor;
};

std::vector<uint32_t> Draw(SoftEngine& engine, QOR3DViewpoint& viewpoint, int width, int height) {
  const QORHolder<SoftSupport> canvas(new SoftSupport(engine.GetSupport(), width, height));
  canvas->GetRaster().Clear(BackgroundColor);
  QORVisualizationScheduler::LockCachedDestructions();
  QOR3DViewpoint* const clone = viewpoint.FullClone();
  list<QORViewpoint> viewpoints;
  viewpoints.AppendItem(clone);
  // Highlights lie over what they repeat.
  const std::unique_ptr<QORRender> culling(engine.GetSupport().CreateCullingRender());
  for (const auto property : {QORRepRender::Highlight, QORRepRender::Prehighlight})
    static_cast<QORRepRender&>(*culling).Disable(property, true);
  culling->Draw(viewpoints, 0, 0);
  IdentifierRender render(*canvas);
  {
    const SoftEngine::Presentation presentation(&engine, clone);
    render.Draw(viewpoints, 0, 0);
  }
  clone->ResetFilledDisplayList();
  clone->Release();
  QORVisualizationScheduler::UnlockCachedDestructions();

  std::vector<uint32_t> pixels(static_cast<size_t>(width) * static_cast<size_t>(height));
  std::ranges::transform(std::span(canvas->GetRaster().GetColors(), pixels.size()), pixels.begin(),
                         [&](uint32_t color) { return render.GetIdentifier(color); });
  return pixels;
}

}  // namespace

bool SoftIdentifiers::_GetOutputData(QOR3DViewpoint& viewpoint, Identifiers& identifiers, int x, int y,
                                     int halfWidth, int halfHeight) {
  SoftEngine* const engine = SoftEngine::Find(viewpoint);
  if (!engine || !engine->IsActive()) {
    identifiers.insert(InvalidID);
    return false;
  }
  Picture& picture = _pictures[&viewpoint];
  if (picture.number != engine->CatchUp()) {
    float width, height;
    engine->GetSupport().GetWidthAndHeight(width, height);
    picture.width = std::clamp(static_cast<int>(width), 1, SoftSupport::MaxSize);
    picture.height = std::clamp(static_cast<int>(height), 1, SoftSupport::MaxSize);
    int bottom, portWidth, portHeight;
    viewpoint.GetGLViewport(picture.left, bottom, portWidth, portHeight);
    const bool hasPort = portWidth > 0 && portHeight > 0;
    if (!hasPort) picture.left = 0;
    picture.top = hasPort ? picture.height - bottom - portHeight : 0;
    picture.pixels = Draw(*engine, viewpoint, picture.width, picture.height);
    picture.number = engine->CatchUp();
  }
  const auto clip = [](int center, int half, int size) {
    const int first = std::clamp(center - half, 0, size - 1);
    return std::pair(first, std::clamp(center + half, first + 1, size));
  };
  const auto [left, right] = clip(picture.left + x, halfWidth, picture.width);
  const auto [top, bottom] = clip(picture.top + y, halfHeight, picture.height);
  for (int row = top; row < bottom; ++row) {
    const auto pixels = picture.pixels.begin() + static_cast<ptrdiff_t>(row) * picture.width;
    identifiers.insert(pixels + left, pixels + right);
  }
  return true;
}
