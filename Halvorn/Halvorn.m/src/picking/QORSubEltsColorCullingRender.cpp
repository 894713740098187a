#include "picking/QORSubEltsColorCullingRender.h"

#include "graph/QORRep.h"
#include "picking/QORPickPath.h"
#include "viewpoint/QORViewpoint.h"

namespace {

constexpr uint32_t White = 0xFFFFFFFF;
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

void QORSubEltsColorCullingRender::DrawPickPaths(std::span<QORPickPath* const> paths,
                                                 const std::vector<uint32_t>& colors, QORViewpoint& viewpoint,
                                                 QORViewpoint& clone) {
  _root = {};
  for (size_t i = 0; i < paths.size(); ++i) {
    const QORPickPath& path = *paths[i];
    if (path.GetViewpoint() != &viewpoint) continue;
    Node* node = &_root;
    for (int k = 0; k < path.Size(); ++k) node = &node->children[path[k]];
    node->subEltColors[path.GetCurrentSubElement()] = colors[i];
  }
  _way.assign(1, &_root);
  _topReps = &viewpoint.GetRepList();
  list<QORViewpoint> one;
  one.AppendItem(&clone);
  Draw(one, 0, 0);
}

int QORSubEltsColorCullingRender::DrawRepresentation(QORRep& rep, int mode, void*& data) {
  const Node* node = _way.back();
  const bool isTop = rep.GetChildren() == _topReps;
  if (node && !isTop && !node->subEltColors.contains(Whole)) {
    const auto child = node->children.find(&rep);
    node = child == node->children.end() ? nullptr : &child->second;
  }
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
  for (const int number : {Whole, subElement})
    if (const auto found = colors.find(number); found != colors.end()) SetCurrentColor(found->second);
}

int QORSubEltsColorCullingRender::IsDrawable(int subElement) {
  SetColorOf(subElement);
  return QORCullingRender::IsDrawable(subElement);
}

int QORSubEltsColorCullingRender::IsDrawable(const list<int>& subElements) {
  SetColorOf(subElements.Size() ? *subElements[0] : Whole);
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
  QORGraphicAttributeSet colored(attributes.GetFirstWord(), _currentColor);
  colored.SetColor(QORGraphicAttributeSet::RGBAColor);
  colored.SetHighlightMode(0);
  colored.SetLowlightMode(0);
  colored.SetTransparentMode(0);
  QORCullingRender::SetCurrentAttribute(colored);
}

void QORSubEltsColorCullingRender::InheritAttributes(const QORGraphicAttributeSet* attributes, int flags) {
  QORCullingRender::InheritAttributes(attributes, flags & ~(Colors | QOREndInheritance(Colors)));
}
