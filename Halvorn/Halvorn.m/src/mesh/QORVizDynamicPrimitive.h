#pragma once

#include "mesh/QORVizPrimitive.h"

class IVisSGObject;
class IVisSGPrimitive;
class QORViewpoint;
class QORViewport;

// A packed primitive whose shape depends on the view: renders keep it and call ImmediateDraw with the
// viewpoint of the moment.
class QOR_EXPORT QORVizDynamicPrimitive : public QORVizPrimitive {
 public:
  static void* operator new(size_t size) noexcept;
  static void operator delete(void* primitive);

  using QORVizPrimitive::Draw;
  void Draw(QORRender& render) override;
  HRESULT QueryInterface(const GUID& iid, void** out) override;
  virtual IVisSGObject* GetInterface() const;
  IVisSGPrimitive* GetIVisSGPrimitive() const;
  virtual void ImmediateDraw(QORRender& render, const QORViewpoint* viewpoint,
                             const QORViewport* viewport) = 0;

 protected:
  ~QORVizDynamicPrimitive() override;
};
