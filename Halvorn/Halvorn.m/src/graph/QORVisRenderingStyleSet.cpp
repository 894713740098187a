/*
 * Keeps the styles in a deque that grows on demand; a clone copies the deque and then replaces
 * each mesh material with a copy of its own.
 */
#include "graph/QORVisRenderingStyleSet.h"

#include "System/QORHolder.h"

QORVisRenderingStyleSet* QORVisRenderingStyleSet::Clone() const {
  auto* const clone = new QORVisRenderingStyleSet(*this);
  for (QORVisPLMRenderingStyleData& style : clone->_styles) {
    if (const QORGraphicMaterial* const material = style.GetMeshMaterial())
      style.SetMeshMaterial(QORHolder<QORGraphicMaterial>(new QORGraphicMaterial(*material)).get());
  }
  return clone;
}

const QORVisPLMRenderingStyleData* QORVisRenderingStyleSet::GetRenderingStyle(unsigned index) const {
  return index < _styles.size() ? &_styles[index] : nullptr;
}

void QORVisRenderingStyleSet::SetRenderingStyle(unsigned index, const QORVisPLMRenderingStyleData& style) {
  // Widened before 1 is added, since the largest unsigned index would otherwise wrap to a size of
  // 0.
  if (index >= _styles.size()) _styles.resize(size_t{index} + 1);
  _styles[index] = style;
}
