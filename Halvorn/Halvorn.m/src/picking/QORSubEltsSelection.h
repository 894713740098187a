#pragma once

#include "picking/QORPickingInsideRender.h"
#include "picking/QORPickingNoOutsideRender.h"

// What a render that selects reps needs to select their numbered sub-elements: faces, edges and other
// primitives. Each is judged as a rep that held it alone would be, and becomes a path of its own with its
// number. What a leaf draws without a number stands for the leaf.
//
// A rep that wants to be selected as one whole calls BeginStopSubEltsPicking before it is visited.
template <class Base>
class QOR_EXPORT QORSubEltsSelection : public Base {
 public:
  // Highlights are no sub-elements.
  void Draw(list<QORViewpoint>& viewpoints, int stereoMode, float stereoValue) override;
  void DrawFurtive(list<QORViewpoint>&, int, float) override {}
  void DrawDialog(list<QORViewpoint>&, int, float) override {}
  void BeginStopSubEltsPicking(const QORRep& rep);
  void EndStopSubEltsPicking(const QORRep& rep);

  using Base::DrawRepresentation;
  int DrawRepresentation(QORRep& rep, int mode, void*& data) override;
  int EndDrawRepresentation(QORRep& rep, void*& data) override;
  void PushReference() override;
  void PopReference() override;
  using Base::IsDrawable;
  int IsDrawable(const list<int>& subElements) override;
  int IsDrawable(int subElement) override;
  int IsDrawable(const QORGraphicAttributeSet& attributes, const QOR3DBoundingSphere& sphere,
                 const QORRep& rep, QORGraphicMaterial* material) override;
  int IsDrawable(const QORGraphicAttributeSet& attributes, const QOR2DBoundingBox& box,
                 const QORRep& rep) override;

 protected:
  QORSubEltsSelection(const QORSupport& support, float x, float y, float dx, float dy, QORPickPathList& hits,
                      bool looksForHidden);

  bool IsPickable(const QORGraphicAttributeSet& attributes) override;
  // Gets the hits of this traversal, and for each of them whether it is seen in the window.
  virtual void KeepVisible(int first, const std::vector<bool>& isSeen) = 0;

 private:
  void EndSubElement();
  int Enter(const QORRep& rep, auto&& isDrawable);

  const bool _looksForHidden;
  const QORRep* _stopRep = nullptr;  // to be selected as a whole
  bool _isStopped = false;           // it is under visit
};

extern template class QORSubEltsSelection<QORPickingInsideRender>;
extern template class QORSubEltsSelection<QORPickingNoOutsideRender>;
