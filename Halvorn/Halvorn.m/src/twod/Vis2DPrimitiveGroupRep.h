#pragma once

#include <vector>

#include "graph/VisAttribute.h"
#include "primitives/VisPrimitive.h"
#include "twod/QOR2DRep.h"

// 2D leaf that holds primitives of the render engine, each with its attributes, in drawing order. Unlike the
// 3D group it takes references of its own on both.
class QOR_EXPORT Vis2DPrimitiveGroupRep : public QOR2DRep {
  QORDeclareClass;

  static Vis2DPrimitiveGroupRep* CreateRep();
  static void* operator new(size_t size) noexcept;
  static void operator delete(void* rep);

  using QOR2DRep::QueryInterface;
  HRESULT QueryInterface(const IID& iid, void** out) override;
  IVisSG2DPrimitiveGroup* GetIVisSG2DPrimitiveGroup() const;

  void AddVisPrimitive(VisPrimitive* ipVisPrimitive, const VisAttribute& attribute);
  // Its first entry.
  void RemoveVisPrimitive(VisPrimitive* primitive);
  int GetVisPrimitiveSize() const { return static_cast<int>(m_List.size()); }
  // Both with a reference for the caller. Outside the list they report, and answer null and the default.
  VisPrimitive* GetVisPrimitive(int iIndex) const;
  VisAttribute* GetAttribut(int iIndex) const;

  int IsOkToDraw(QORRender&, int) override { return 1; }
  void DrawShading(QORRender& render, int inside) override;
  void DrawPath(QORRender& render, int inside, QORRepPath&) override { DrawShading(render, inside); }

 protected:
  Vis2DPrimitiveGroupRep();
  ~Vis2DPrimitiveGroupRep() override;

 private:
  std::vector<std::pair<QORHolder<VisPrimitive>, QORHolder<VisAttribute>>> m_List;
};
