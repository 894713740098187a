#pragma once

#include "System/QORSysTypes.h"

// How deep a visit goes. What lies just below is begun and ended, but not visited.
enum VisSGVisitorStrategy_Level : uint32_t {
  VisSGVisitorStrategy_Level_Elements = 0,  // points, lines and triangles
  VisSGVisitorStrategy_Level_Primitives = 1,
  VisSGVisitorStrategy_Level_Nodes = 2,
  VisSGVisitorStrategy_Level_Groups = 3  // nodes with children
};

// What a visit leaves out.
enum VisSGVisitorStrategy_GeomRemoval : uint32_t {
  VisSGVisitorStrategy_GeomRemoval_Hidden = 0,
  VisSGVisitorStrategy_GeomRemoval_Shown = 1,  // unless the hidden is left out
  VisSGVisitorStrategy_GeomRemoval_Unpickable = 2,
  // By the filters of these kinds.
  VisSGVisitorStrategy_GeomRemoval_Clipping = 3,
  VisSGVisitorStrategy_GeomRemoval_Layer = 4,
  VisSGVisitorStrategy_GeomRemoval_Context = 5,
  VisSGVisitorStrategy_GeomRemoval_2DMode = 6,
  VisSGVisitorStrategy_GeomRemoval_Scissor = 7
};

enum VisSGVisitorStrategy_AttributeApply : uint32_t {
  VisSGVisitorStrategy_AttributeApply_Inheritance = 0  // what a node imposes holds for all below it
};

// What the context is told of each vertex.
enum VisSGVisitorStrategy_VertexCompVisit : uint32_t {
  VisSGVisitorStrategy_VertexCompVisit_Normal = 0,
  VisSGVisitorStrategy_VertexCompVisit_Color = 1,
  VisSGVisitorStrategy_VertexCompVisit_TexCoords = 2,
  VisSGVisitorStrategy_VertexCompVisit_Custom = 3
};

// What a client wants of a visit. At first: all that no filter takes away, with inheritance and every vertex
// component. Kinds that there are not are off, and setting or getting them fails.
class VisSGVisitorStrategyDefine {
 public:
  using Level = VisSGVisitorStrategy_Level;
  using Removal = VisSGVisitorStrategy_GeomRemoval;
  using Apply = VisSGVisitorStrategy_AttributeApply;
  using Component = VisSGVisitorStrategy_VertexCompVisit;

  HRESULT SetVisitLevel(Level level) {
    if (level > VisSGVisitorStrategy_Level_Groups) return E_FAIL;
    _level = level;
    return S_OK;
  }
  HRESULT GetVisitLevel(Level& level) const {
    level = _level;
    return S_OK;
  }

  HRESULT SetFilterApply(Removal kind, unsigned char on) { return _removals.Set(kind, on); }
  HRESULT GetFilterApply(Removal kind, unsigned char& on) const { return _removals.Get(kind, on); }
  bool IsFilterApply(Removal kind) const { return _removals.IsOn(kind); }
  HRESULT SetAttributeApply(Apply kind, unsigned char on) { return _applies.Set(kind, on); }
  HRESULT GetAttributeApply(Apply kind, unsigned char& on) const { return _applies.Get(kind, on); }
  bool IsAttributeApply(Apply kind) const { return _applies.IsOn(kind); }
  HRESULT SetVertexCompVisit(Component kind, unsigned char on) { return _components.Set(kind, on); }
  HRESULT GetVertexCompVisit(Component kind, unsigned char& on) const { return _components.Get(kind, on); }
  bool IsVertexCompVisit(Component kind) const { return _components.IsOn(kind); }

 private:
  template <uint32_t Count>
  struct Switches {
    HRESULT Set(uint32_t kind, unsigned char on) {
      if (kind < Count) values[kind] = on;
      return kind < Count ? S_OK : E_FAIL;
    }
    HRESULT Get(uint32_t kind, unsigned char& on) const {
      if (kind < Count) on = values[kind];
      return kind < Count ? S_OK : E_FAIL;
    }
    bool IsOn(uint32_t kind) const { return kind < Count && values[kind]; }

    unsigned char values[Count];
  };

  Level _level = VisSGVisitorStrategy_Level_Elements;
  Switches<8> _removals{{0, 0, 0, 1, 1, 1, 1, 1}};
  Switches<1> _applies{{1}};
  Switches<4> _components{{1, 1, 1, 1}};
};
