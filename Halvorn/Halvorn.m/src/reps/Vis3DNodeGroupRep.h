#pragma once

#include "graph/VisAttribute.h"
#include "reps/QOR3DBagRep.h"

// A bag with three more attributes, which hold for all that lies below it: a texture matrix, a rendering mode
// that takes the place of the view mode, and a fixed size, the millimetres that the diameter of its content
// covers on the screen. Files keep none of them.
class QOR_EXPORT Vis3DNodeGroupRep : public QOR3DBagRep {
  QORDeclareClass;

  static Vis3DNodeGroupRep* CreateRep();
  // The copy shares these attributes.
  Vis3DNodeGroupRep(const Vis3DNodeGroupRep& source);
  Vis3DNodeGroupRep& operator=(const Vis3DNodeGroupRep& source);
  unsigned GetSizeInBytes(int mode) override;

  // Null until one of the three is written.
  VisAttribute* GetVisAttribute() const { return _attribute.get(); }
  HRESULT GetAttribute(_VisAttributeID id, _VisDataType type, void* data) override;
  HRESULT SetAttribute(_VisAttributeID id, _VisDataType type, void* data) override;

  // Whether it keeps its size on the screen. Then the middle of its bounds stays in its place.
  virtual bool HasFixedSize() const { return GetFixedSize().has_value(); }
  // With a fixed size the bounds are infinite: the extent depends on the view.
  void SetBoundingElement(const QOR3DBoundingSphere& sphere) override;
  void AddBoundingElement(const QOR3DBoundingSphere& content) override;
  void DrawShading(QORRender& render, int inside) override;
  void DrawPath(QORRender& render, int inside, QORRepPath& path) override;

 protected:
  Vis3DNodeGroupRep();
  ~Vis3DNodeGroupRep() override;

  bool MeasureContent(QORContent content) override;
  // What is hidden has its size in the hidden space.
  const QOR3DBoundingSphere& GetScaledBounds(const QORRender& render);
  // Nothing may cull what has another size in each view.
  void AddInfiniteContent();
  // Gives a unit of the model this size on the screen. It keeps its own where there is no view, as in boxes.
  static QOR4x4Matrix GetScalingAbout(QORRender& render, const QORMathPointf& center, float millimetres);

 private:
  std::optional<float> GetFixedSize() const;
  void DrawAtFixedSize(QORRender& render, auto&& draw);
  void _NotifyObservers(_VisAttributeID id);

  QORHolder<VisAttribute> _attribute;
};
