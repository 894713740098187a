#pragma once

#include <memory>
#include <vector>

#include "System/QORHolder.h"
#include "mesh/QORVizPrimitive.h"
#include "mesh/QORVizVertexBufferRep.h"
#include "stream/QORQMVSetting.h"

class BodySource;
class QOR3DGeomRep;
class QORQMVRep;

// Stands in for a surfacic rep of a file: the same tessellation without graphic primitives, which shows and
// is picked alike. The file rep above it brings the full rep on request.
class QOR_EXPORT QORVizSurfacicRepProxy : public QORVizVertexBufferRep {
  QORDeclareClass;

  static QORVizSurfacicRepProxy* CreateRep();
  // Only while it has no sets. With mode 1 it copies the indices, with 0 it shares them with the source; the
  // vertices are always shared. A primitive without a packed form leaves a gap.
  void BuildFrom(QOR3DGeomRep* source, int allocMode);
  // Takes over levels, sets and buffer; the arrays stay the caller's.
  void CommitSwitch(_TemporarySwitchData* data);

  int IsAProxy() const override { return 1; }
  int GetRepPosInStreamer() const override { return _position; }
  void SetRepPosInStreamer(int position) override { _position = position; }
  // Where the full rep is; null when nobody knows.
  const std::shared_ptr<BodySource>& GetSource() const { return _source; }
  void SetSource(std::shared_ptr<BodySource> source) { _source = std::move(source); }
  // The nearest one above it, by first parents; or null.
  QORQMVRep* GetQMVRep() const;
  // Both may end the proxy. The second answers what its weak reference names afterwards, which is the proxy
  // still when the file fails; null without a file rep and a source.
  void SwitchTo(QORVizSemanticLevel level);
  QORRep* SwitchToFull();

  HRESULT Explode() override;
  unsigned GetSizeInBytes(int mode) override;
  vDrawInformation* GetDrawInformation() override;
  void DrawShading(QORRender& render, int inside) override;
  void DrawPath(QORRender& render, int inside, QORRepPath& path) override;

 protected:
  using Attributes = QORGraphicAttributeSet;

  QORVizSurfacicRepProxy() = default;
  ~QORVizSurfacicRepProxy() override = default;

  // `dominant` is the colour of the faces, found out when it is null.
  void MergeColorsInFirst(Attributes& attributes, const Attributes*& dominant);
  // 1 when a face is drawn transparent, -1 when none is, 0 without attributes of faces.
  int HasTransparencyFace(QORRender& render) const;

 private:
  class Builder;

  void DrawIsopars(QORRender& render) const override;

  std::vector<QORHolder<QORVizPrimitive>> _held;  // what its sets and levels have no reference on
  std::shared_ptr<BodySource> _source;
  int _position = -1;
};
