#pragma once

#include <memory>

#include "geometry/QOR4x4Matrix.h"
#include "occurrence/VisSGOccurrenceFeatureGenericHandler.h"

// The texture matrix of an occurrence: that of its father times its rep's, or shared with the father.
class VisSGTextureMatrixFeature : public VisSGFeatureOf<VisSGTextureMatrixFeature, VisSGFeature_TextureMatrix,
                                                        VisSGObserverAllocationTable::TextureMatrices> {
 public:
  const QOR4x4Matrix* GetTextureMatrix() const { return _matrix.get(); }
  bool IsLocalTextureMtx() const { return Has(Local); }
  bool hasParentWithTextureMtx() const { return Has(HasParent); }

 private:
  friend class VisSGTextureMatrixHandler;
  static constexpr uint64_t Local = 1 << 5, HasParent = 1 << 6;

  std::shared_ptr<const QOR4x4Matrix> _matrix;
};

// Its changes reach the notifier as those of the material.
class QOR_EXPORT VisSGTextureMatrixHandler : public VisSGHandlerOf<VisSGTextureMatrixFeature> {
 public:
  explicit VisSGTextureMatrixHandler(VisSGOccurrenceObserver& observer)
      : VisSGHandlerOf(observer, OnlyObserved) {}
  // Null leaves the matrix as it is.
  static void GetTextureMatrix(const VisSGTextureMatrixFeature* feature, QOR4x4Matrix& matrix) {
    if (feature) matrix = *feature->GetTextureMatrix();
  }

 private:
  Feature* _CreateFeature(QORRep& rep, Node* father, bool, bool) override;
  void Notify(Node& top) override;
};
