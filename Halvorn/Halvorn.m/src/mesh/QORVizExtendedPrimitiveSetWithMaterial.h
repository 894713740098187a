#pragma once

#include <memory>
#include <vector>

#include "System/list.h"
#include "materials/QORGroupOfFacesWithMaterials.h"
#include "mesh/QORVizExtendedPrimitiveSet.h"

class QORMaterialApplication;

// A set of faces with attributes and materials for each, and with named groups of them that have materials of
// their own.
class QOR_EXPORT QORVizExtendedPrimitiveSetWithMaterial : public QORVizExtendedPrimitiveSet {
 public:
  QORVizExtendedPrimitiveSetWithMaterial();
  // Takes over the arrays, from malloc, but neither materials nor groups. Only the primitives are needed.
  QORVizExtendedPrimitiveSetWithMaterial(unsigned count, QORVizPrimitive** primitives,
                                         QORGraphicAttributeSet* attributes, QORGraphicMaterial** materials,
                                         QORVizGeomType type);
  // The lists, one for each primitive, are an array from new.
  QORVizExtendedPrimitiveSetWithMaterial(unsigned count, QORVizPrimitive** primitives,
                                         QORGraphicAttributeSet* attributes,
                                         list<QORMaterialApplication>* applications, unsigned groupCount,
                                         QORGroupOfFacesWithMaterials** groups, QORVizGeomType type);
  ~QORVizExtendedPrimitiveSetWithMaterial() override;

  // Where materials are unknown or not wanted it is written as a set without them.
  void Stream(QORStreamer& streamer, int withTag) override;
  void UnStream(QORStreamer& streamer) override;

  void AllocateVBOPrimitives(unsigned count) override;
  void SetVBOPrimitive(unsigned index, QORVizPrimitive* primitive, const QORGraphicAttributeSet* attributes,
                       QORGraphicMaterial* material) override;
  QORGraphicMaterial* GetVBOGraphicMaterial(unsigned index) override;

  bool WithGraphicMaterial() override { return true; }
  // Its own, or without any those of a group.
  QORVisAppliedMaterial* GetVisAppliedMaterial(unsigned index) const override;
  QORGraphicMaterial* GetGraphicMaterial(unsigned index) override;
  QORMappingOperator* GetMappingOperator(unsigned index) override;
  // Only for a primitive that has an applied material.
  void SetGraphicMaterial(unsigned index, QORGraphicMaterial* material);

  bool WithGroupsOfFacesWithMaterials() const override { return _groups.GetSize() != 0; }
  unsigned GetNumberOfGroups() const override { return _groups.GetSize(); }
  QORGroupOfFacesWithMaterials* GetGroupOfFacesWithMaterials(unsigned index) const override {
    return _groups.Get(index);
  }

 private:
  QORVisAppliedMaterial* FindOwn(unsigned index) const {
    return index < _materials.size() ? _materials[index].get() : nullptr;
  }
  void AddAppliedMaterial(QORGraphicMaterial* material);
  void StreamMaterials(QORStreamer& streamer);
  void UnStreamMaterials(QORStreamer& streamer);
  void StreamGroups(QORStreamer& streamer) const;
  void UnStreamGroups(QORStreamer& streamer, unsigned groupCount);
  // The primitives that have more applications than their groups give them.
  std::vector<unsigned> FindPrimitivesWithOwnMaterials() const;

  // Of the ordinary primitives, then of the merged ones; there may be fewer, and gaps.
  std::vector<std::unique_ptr<QORVisAppliedMaterial>> _materials;
  QORGroupsOfFaces _groups;
};
