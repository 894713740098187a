#pragma once

#include <array>
#include <map>
#include <span>
#include <vector>

#include "System/QORHolder.h"
#include "culling/QORCullingRender.h"
#include "primitives/QORGraphicPrimitive.h"

class QORPickPath;
class QORPixelImage;

// Records an ordinary frame in which every picked path has a colour of its own, and all else is white.
class QORSubEltsColorCullingRender : public QORCullingRender {
 public:
  explicit QORSubEltsColorCullingRender(const QORSupport& support);

  // The paths that end in this viewpoint, into the display list of its clone, which the render has to
  // outlive. Those that nothing tells apart get one colour.
  void DrawPickPaths(std::span<QORPickPath* const> paths, std::vector<uint32_t>& colors,
                     QORViewpoint& viewpoint, QORViewpoint& clone);
  void SetCurrentColor(uint32_t color) { _currentColor = color; }

  using QORCullingRender::DrawRepresentation;
  int DrawRepresentation(QORRep& rep, int mode, void*& data) override;
  int EndDrawRepresentation(QORRep& rep, void*& data) override;
  using QORCullingRender::IsDrawable;
  int IsDrawable(int subElement) override;
  int IsDrawable(const list<int>& subElements) override;
  int IsDrawable(const QORGraphicAttributeSet& attributes) override;
  int IsDrawable(const QORGraphicAttributeSet& attributes, int subElement) override;
  int IsDrawable(const QORGraphicAttributeSet& attributes, const list<int>& subElements) override;
  // Picks find what the finest level has.
  int Get3DLODNumber(const QOR3DBoundingSphere&, int, const float*) const override { return 0; }
  using QORCullingRender::SetCurrentAttribute;
  void SetCurrentAttribute(const QORGraphicAttributeSet& attributes) override;
  void DrawDynamicGP(QORDynamicGP& gp) override;
  void Draw2DQuadStrip(QOR2DQuadStripGP& gp) override;
  // No colour is imposed on others.
  void InheritAttributes(const QORGraphicAttributeSet* attributes, int flags) override;
  void OverruleAttributes(const void* owner, int kinds, const QORImposedLook& by, bool isAnnotation) override;

 private:
  // A rep on the way to picked ones.
  struct Node {
    std::map<const QORRep*, Node> children;
    std::map<int, uint32_t> subEltColors;  // -1: of the rep as a whole
  };

  void SetColorOf(int subElement);
  std::array<float, 3> GetColor() const;
  QORHolder<QORPixelImage> Paint(const QORPixelImage& image) const;

  Node _root;
  const list<QORRep>* _topReps = nullptr;  // in the clone they lie in a bag that paths leave out
  std::vector<const Node*> _way;           // to the rep under visit; null where no picked one lies below
  uint32_t _currentColor;
  std::vector<QORHolder<QORGraphicPrimitive>> _painted;  // in place of those with colours of their own
};
