/*
 * Draws a viewpoint with the elements named by pick paths in given colours and the rest in white.
 * DrawPickPaths builds a tree of reps from the paths, with colours by sub-element number at its
 * nodes. The traversal follows that tree through _way, where DrawRepresentation pushes a node and
 * EndDrawRepresentation pops it. The IsDrawable overloads choose the colour of what comes next,
 * and SetCurrentAttribute puts it in place of the look. Colours that would come from parents,
 * images or strips are kept out.
 */
#include "picking/QORSubEltsColorCullingRender.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "Image/QORPixelImage.h"
#include "graph/QORRep.h"
#include "picking/QORPickPath.h"
#include "primitives/QOR3DImagePixelGP.h"
#include "reps/QORPlainReps.h"
#include "twod/QOR2DImagePixelGP.h"
#include "twod/QOR2DQuadStripGP.h"
#include "viewpoint/QORViewpoint.h"

namespace {

constexpr uint32_t White = 0xFFFFFFFF;
// Key of a colour that goes for a whole rep and what lies beneath it.
constexpr int Whole = -1;
constexpr int Colors = QORInheritHighlight | QORInheritColor | QORInheritASMColor | QORInheritAlpha;

}  // namespace

QORSubEltsColorCullingRender::QORSubEltsColorCullingRender(const QORSupport& support)
    : QORCullingRender(support), _currentColor(White) {
  SetSemanticLevel(-1);
  _isPicking = 1;  // reps then tell the numbers of their sub-elements
  Disable(Highlight, true);
  Disable(Prehighlight, true);
}

// The colours go in as wishes and come back as used: if paths 0 and 3 name the same element, both
// entries end with the colour of path 0. Paths of another viewpoint, or whose on-top state differs
// from the clone's, are skipped and their entries stay as they were.
void QORSubEltsColorCullingRender::DrawPickPaths(std::span<QORPickPath* const> paths,
                                                 std::vector<uint32_t>& colors, QORViewpoint& viewpoint,
                                                 QORViewpoint& clone) {
  _root = {};
  for (size_t i = 0; i < paths.size(); ++i) {
    const QORPickPath& path = *paths[i];
    if (path.GetViewpoint() != &viewpoint || path.IsOnTop() != clone.IsForTop()) continue;
    Node* node = &_root;
    for (int k = 0; k < path.Size(); ++k) node = &node->children[path[k]];
    // What is told by one path and one number, as the cells of a lattice are, is seen together.
    colors[i] = node->subEltColors.try_emplace(path.GetCurrentSubElement(), colors[i]).first->second;
  }
  _way.assign(1, &_root);
  // Lets DrawRepresentation recognise the rep that holds the viewpoint's own list, which is no
  // step in a path.
  _topReps = &(clone.IsForTop() ? viewpoint.GetOnTopRepList() : viewpoint.GetRepList());
  list<QORViewpoint> one;
  one.AppendItem(&clone);
  Draw(one, 0, 0);
}

int QORSubEltsColorCullingRender::DrawRepresentation(QORRep& rep, int mode, void*& data) {
  const Node* node = _way.back();
  const bool isTop = rep.GetChildren() == _topReps;
  // A node coloured as a whole stays current for its descendants, so they share its colour.
  // Elsewhere a rep without a child node gives null, which then holds for everything below it.
  if (node && !isTop && !node->subEltColors.contains(Whole)) {
    const auto child = node->children.find(&rep);
    node = child == node->children.end() ? nullptr : &child->second;
  }
  // Pushed even when null, since EndDrawRepresentation pops without a test.
  _way.push_back(node);
  SetColorOf(Whole);
  return QORCullingRender::DrawRepresentation(rep, mode, data);
}

int QORSubEltsColorCullingRender::EndDrawRepresentation(QORRep& rep, void*& data) {
  _way.pop_back();
  return QORCullingRender::EndDrawRepresentation(rep, data);
}

void QORSubEltsColorCullingRender::SetColorOf(int subElement) {
  SetCurrentColor(White);
  if (!_way.back()) return;
  const std::map<int, uint32_t>& colors = _way.back()->subEltColors;
  // The number comes after Whole so that its own colour wins; with neither found, white stays.
  for (const int number : {Whole, subElement})
    if (const auto found = colors.find(number); found != colors.end()) SetCurrentColor(found->second);
}

int QORSubEltsColorCullingRender::IsDrawable(int subElement) {
  SetColorOf(subElement);
  // No attributes come along in this overload, so the current ones are set again to take up the
  // new colour.
  SetCurrentAttribute(_currentAttribute);
  return QORCullingRender::IsDrawable(subElement);
}

int QORSubEltsColorCullingRender::IsDrawable(const list<int>& subElements) {
  // The first number speaks for the whole list, and an empty list counts as Whole.
  SetColorOf(subElements.Size() ? *subElements[0] : Whole);
  SetCurrentAttribute(_currentAttribute);
  return QORCullingRender::IsDrawable(subElements);
}

int QORSubEltsColorCullingRender::IsDrawable(const QORGraphicAttributeSet& attributes) {
  SetColorOf(Whole);
  return QORCullingRender::IsDrawable(attributes);
}

int QORSubEltsColorCullingRender::IsDrawable(const QORGraphicAttributeSet& attributes, int subElement) {
  SetColorOf(subElement);
  return QORCullingRender::IsDrawable(attributes, subElement);
}

int QORSubEltsColorCullingRender::IsDrawable(const QORGraphicAttributeSet& attributes,
                                             const list<int>& subElements) {
  SetColorOf(subElements.Size() ? *subElements[0] : Whole);
  return QORCullingRender::IsDrawable(attributes, subElements);
}

void QORSubEltsColorCullingRender::SetCurrentAttribute(const QORGraphicAttributeSet& attributes) {
  // The first word keeps the other attributes while the second becomes the colour. Highlight,
  // lowlight and transparency are then cleared, as they could change what is drawn.
  QORGraphicAttributeSet colored(attributes.GetFirstWord(), _currentColor);
  colored.SetColor(QORGraphicAttributeSet::RGBAColor);
  colored.SetHighlightMode(0);
  colored.SetLowlightMode(0);
  colored.SetTransparentMode(0);
  QORCullingRender::SetCurrentAttribute(colored);
}

// Pictures and strips bring their own colours along.

QORHolder<QORPixelImage> QORSubEltsColorCullingRender::Paint(const QORPixelImage& image) const {
  int width, height;
  image.GetSize(width, height);
  QORHolder<QORPixelImage> painted(new QORPixelImage(width, height, RGB));
  const std::array<float, 3> color = GetColor();
  unsigned char* const bytes = painted->GetPixelsToModify();
  for (size_t i = 0; bytes && i < 3 * size_t(width) * size_t(height); ++i)
    bytes[i] = static_cast<unsigned char>(std::lround(color[i % 3] * 255));
  return painted;
}

// Red, green and blue sit in the upper three bytes: 0xFF800000 gives 1, about 0.502 and 0. The
// lowest byte is left out.
std::array<float, 3> QORSubEltsColorCullingRender::GetColor() const {
  const uint32_t color = _currentAttribute.GetSecondWord();
  const auto channel = [color](int shift) { return static_cast<float>(color >> shift & 255) / 255; };
  return {channel(24), channel(16), channel(8)};
}

// Only these two exact classes are repainted. For others, or without an image, image stays null
// and the primitive is drawn as it is.
void QORSubEltsColorCullingRender::DrawDynamicGP(QORDynamicGP& gp) {
  const float* place;
  QORPixelImage* image = nullptr;
  int alphaMode, x, y;
  if (QORIsExactly<QOR3DImagePixelGP>(gp)) {
    static_cast<QOR3DImagePixelGP&>(gp).Get(&place, &image, &x, &y);
    if (image) _painted.emplace_back(new QOR3DImagePixelGP(QORMathPointf(place), Paint(*image).get(), x, y));
  } else if (QORIsExactly<QOR2DImagePixelGP>(gp)) {
    static_cast<QOR2DImagePixelGP&>(gp).Get(&place, &image, &alphaMode, &x, &y);
    if (image)
      _painted.emplace_back(new QOR2DImagePixelGP({place[0], place[1]}, Paint(*image).get(), 0, x, y));
  }
  // When image is set, the last entry of _painted is the copy just made. The list owns it beyond
  // this call.
  QORCullingRender::DrawDynamicGP(image ? static_cast<QORDynamicGP&>(*_painted.back()) : gp);
}

void QORSubEltsColorCullingRender::Draw2DQuadStrip(QOR2DQuadStripGP& gp) {
  const float *points, *own;
  int count;
  unsigned char alpha;
  gp.Get(&points, &count, &own, &alpha);
  std::vector<float> colors;
  // One colour of three floats for each point, so 4 points need 12 floats.
  for (int i = 0; i < count; ++i) std::ranges::copy(GetColor(), std::back_inserter(colors));
  auto* const strip = new QOR2DQuadStripGP(points, count, colors.data(), 0);
  _painted.emplace_back(strip);
  QORCullingRender::Draw2DQuadStrip(*strip);
}

void QORSubEltsColorCullingRender::InheritAttributes(const QORGraphicAttributeSet* attributes, int flags) {
  // Both the colour flags and those that end their inheritance are taken out, so no parent's
  // colour replaces the chosen one; other flags pass through.
  QORCullingRender::InheritAttributes(attributes, flags & ~(Colors | QOREndInheritance(Colors)));
}

// Imposed looks lose their colour kinds for the same reason, and the remaining kinds still apply.
void QORSubEltsColorCullingRender::OverruleAttributes(const void* owner, int kinds, const QORImposedLook& by,
                                                      bool isAnnotation) {
  QORCullingRender::OverruleAttributes(owner, kinds & ~Colors, by, isAnnotation);
}
