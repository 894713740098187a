#pragma once

#include "System/QORHandler.h"
#include "graph/QORGraphicAttributeSet.h"
#include "materials/QORGraphicMaterial.h"

// How the reps of one kind in a product structure are drawn: with which material in place of their own, and
// whether with edges, in which attributes. These colour the faces as well, unless there is a material.
class QORVisPLMRenderingStyleData {
 public:
  QORVisPLMRenderingStyleData() = default;
  QORVisPLMRenderingStyleData(QORGraphicMaterial* meshMaterial, const QORGraphicAttributeSet& edgeAttributes,
                              int edgeVisibility, int filterMode)
      : _meshMaterial(meshMaterial),
        _edgeAttributes(edgeAttributes),
        _edgeVisibility(edgeVisibility & 1),
        _filterMode(filterMode & 1) {}

  QORGraphicMaterial* GetMeshMaterial() const { return _meshMaterial; }
  void SetMeshMaterial(QORGraphicMaterial* material) { _meshMaterial = material; }
  const QORGraphicAttributeSet& GetEdgeAtt() const { return _edgeAttributes; }
  void SetEdgeAtt(const QORGraphicAttributeSet& attributes) { _edgeAttributes = attributes; }
  int GetEdgeVisibility() const { return _edgeVisibility; }
  void SetEdgeVisibility(int on) { _edgeVisibility = on & 1; }
  int GetFilterMode() const { return _filterMode; }
  void SetFilterMode(int on) { _filterMode = on & 1; }

 private:
  QORHandler<QORGraphicMaterial> _meshMaterial;
  QORGraphicAttributeSet _edgeAttributes;
  bool _edgeVisibility = false;
  bool _filterMode = false;
};
