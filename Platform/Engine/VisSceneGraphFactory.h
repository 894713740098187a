#pragma once

#include "System/QORSysTypes.h"

class IVisSGObject;
class VisSGPrimitiveDescription;

// Makes scene-graph nodes and primitives for callers that know only their interfaces. Every object handed out
// carries one reference for the caller. A primitive group of points or triangles is made from buffers and
// descriptions (VisCore.h):
//   CreatePrimitiveDescription, SetVerticesDescription, AddIndicesDescription, CreatePrimitive,
//   Create3DPrimitiveGroup, IVisSG3DPrimitiveGroup::AddPrimitive.
// The first factory made is the process's.
class QOR_EXPORT VisSceneGraphFactory {
 public:
  // E_FAIL and null when there is none.
  static HRESULT GetSceneGraphFactory(VisSceneGraphFactory*&);

  virtual HRESULT CreatePrimitiveDescription(VisSGPrimitiveDescription**) = 0;
  virtual HRESULT Create3DNodeGroup(IVisSGObject**) = 0;
  virtual HRESULT Create3DFixedSizeNodeGroup(IVisSGObject**) = 0;
  virtual HRESULT Create3DBillboard(IVisSGObject**) = 0;
  virtual HRESULT Create3DPrimitiveGroup(IVisSGObject**) = 0;
  virtual HRESULT CreatePrimitive(VisSGPrimitiveDescription*, IVisSGObject**) = 0;
  virtual HRESULT CreateGPGPUPrimitive(VisSGPrimitiveDescription*, IVisSGObject**) = 0;
  virtual HRESULT Create2DNodeGroup(IVisSGObject**) = 0;
  virtual HRESULT Create2DPrimitiveGroup(IVisSGObject**) = 0;
  // By the identifier of an interface; the data is what that kind of object is made from, or null.
  virtual HRESULT CreateObject(const IID&, void* data, IVisSGObject**) = 0;
  virtual ~VisSceneGraphFactory();

 protected:
  VisSceneGraphFactory();
  VisSceneGraphFactory(const VisSceneGraphFactory&) = delete;
  VisSceneGraphFactory& operator=(const VisSceneGraphFactory&) = delete;
};
