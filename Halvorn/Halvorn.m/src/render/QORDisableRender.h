#pragma once

#include "render/QORRender.h"

// Swallows a subtree: what a render answers from PushMatrix when it wants nothing of the content.
class QOR_EXPORT QORDisableRender : public QORRender {
 public:
  explicit QORDisableRender(const QORSupport& support) : QORRender(support) {}
  QORDisableRender(const QORDisableRender& source) = default;
  QORDisableRender& operator=(const QORDisableRender& source) = default;

  QORRender* PushMatrix(QOR3x3Matrix&) override { return this; }
  QORRender* PushMatrix(QOR4x4Matrix&) override { return this; }
  void PopMatrix(QORRender* render) override;
};
