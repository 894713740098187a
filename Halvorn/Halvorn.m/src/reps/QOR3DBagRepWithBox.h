#pragma once

#include "reps/QOR3DFinalBagRep.h"

// A bag that may carry its bounding box: minimum and maximum, 6 floats, until the bag becomes invalid.
class QOR_EXPORT QOR3DBagRepWithBox : public QOR3DFinalBagRep {
  QORDeclareClass;

  static QOR3DBagRepWithBox* CreateRep();
  QOR3DBagRepWithBox(const QOR3DBagRepWithBox& source);
  QOR3DBagRepWithBox& operator=(const QOR3DBagRepWithBox& source);

  // Copied; null takes it away.
  void SetBoundingBox(const float* box);
  // Null without a box.
  const float* GetBoundingBox() const { return _box; }
  void SetInvalid() override;

 protected:
  QOR3DBagRepWithBox() = default;
  ~QOR3DBagRepWithBox() override;

 private:
  float* _box = nullptr;
};
