#pragma once

#include <vector>

#include "System/QORHolder.h"
#include "reps/QOR3DBagRep.h"

class QORVisFilter;

// A bag with filters, which act on all that lies below it.
class QOR_EXPORT QOR3DFilterBagRep : public QOR3DBagRep {
  QORDeclareClass;

  static QOR3DFilterBagRep* CreateRep();

  // The bag keeps a reference on each, and has each once. Renders meet them in this order.
  HRESULT AddFilter(QORVisFilter* filter);
  HRESULT RemoveFilter(QORVisFilter* filter);
  void EmptyFilters();
  // How many are of a type; 0 for the type that all have.
  int GetFilterNumber(unsigned type) const;

  // Filters without a record are left out, and reported unless their streaming was switched off.
  void Stream(QORStreamer& streamer, int writeTag) override;
  void UnStream(QORStreamer& streamer) override;

  void DrawShading(QORRender& render, int inside) override;
  void DrawPath(QORRender& render, int inside, QORRepPath& path) override;

 protected:
  QOR3DFilterBagRep();
  ~QOR3DFilterBagRep() override;

  void PushFilters(QORRender& render) const override;
  void PopFilters(QORRender& render) const override;

 private:
  std::vector<QORHolder<QORVisFilter>> _filters;
};
