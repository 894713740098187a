// The driver's computation of hidden lines, which the library finds as an extension of all reps.

#include "SoftHiddenLines.h"
#include "base/QORVizBaseCodeExtensionID.h"
#include "silhouettes/QORHLRDisplayList.h"
#include "silhouettes/QORHLROutputMaker.h"
#include "silhouettes/QORHLRPlaneView.h"
#include "viewpoint/QOR3DViewpoint.h"

namespace {

// Lines look as they do over shaded faces, but for what is imposed on the instance.
QORGraphicAttributeSet GetLook(QORGraphicAttributeSet own, const QORGraphicAttributeSet& instance,
                               unsigned imposed) {
  if (imposed & QORInheritColor) {
    constexpr uint32_t Color = 0xFF000000;
    own = {(own.GetFirstWord() & ~Color) | (instance.GetFirstWord() & Color), instance.GetSecondWord()};
  }
  if (imposed & QORInheritThickness) own.SetThickness(instance.GetThickness());
  if (imposed & QORInheritLineType) own.SetLineType(instance.GetLineType());
  own.SetType(QORTypeEdge);
  return own;
}

class SoftPlaneView final : public QORHLRPlaneView {
 public:
  void SetViewPoint(QOR3DViewpoint* viewpoint) override {
    QORHLRPlaneView::SetViewPoint(viewpoint);
    _viewpoint = viewpoint;
  }

 private:
  void DoComputeHLR() override {
    if (!_outputMaker) return;
    const int count = _displayList->NbInstances();
    SoftHiddenLines lines(*_viewpoint, _width, _height, _pixelRatio);
    for (int i = 0; i < count; ++i) {
      lines.AddFaces(*_displayList->GetInstanceRep(i), _displayList->GetInstancePosition(i),
                     _displayList->GetInstanceClippingVolume(i));
    }
    for (int i = 0; i < count; ++i) {
      auto& pieces = lines.FindLines(*_displayList->GetInstanceRep(i), _displayList->GetInstancePosition(i),
                                     _displayList->GetInstanceClippingVolume(i));
      if (!lines.HasRead()) _outputMaker->AddNonHandledRep(i);
      if (!pieces.empty()) Hand(pieces, i);
    }
  }

  void Hand(std::vector<SoftHiddenLines::Piece>& pieces, int instance) {
    _outputMaker->StartNewResult();
    for (SoftHiddenLines::Piece& piece : pieces) {
      _outputMaker->CreateOutputVectors(0, static_cast<int>(piece.points.size() / 3), piece.points.data(),
                                        GetLook(piece.look, _displayList->GetInstanceAttribute(instance),
                                                _displayList->GetInstanceGasInheritanceMode(instance)),
                                        piece.kind, TessNone);
    }
    _outputMaker->StopCurrentResult();
  }

  QOR3DViewpoint* _viewpoint = nullptr;
};

class SoftPlaneViewMaker final : public QORProtocolHLRPlaneView {
 public:
  QORVizBaseCodeExtensionID* GetID() const override;
  QORHLRPlaneView* GetPlaneView() override { return new SoftPlaneView; }
};

// It never ends.
auto* const makerID =
    new QORVizBaseCodeExtensionID("SoftPlaneView", "QORRep", QORProtocolHLRPlaneView::Protocol,
                                  []() -> QORVizBaseCodeExtension* { return new SoftPlaneViewMaker; });

QORVizBaseCodeExtensionID* SoftPlaneViewMaker::GetID() const {
  return makerID;
}

}  // namespace
