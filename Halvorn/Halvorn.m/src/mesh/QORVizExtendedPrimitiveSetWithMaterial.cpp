/*
 * Adds applied materials to the primitives of a set, numbered like the attributes of the base, and
 * groups of faces with materials that lookups take into account. Stream chooses by version and
 * settings between a plain set, one material for each primitive, and groups followed by the
 * primitives with materials of their own. UnStream takes the same way by the version and the group
 * count, so both sides have to change together.
 */
#include "mesh/QORVizExtendedPrimitiveSetWithMaterial.h"

#include <cstdlib>

#include "materials/QORAddApplications.h"
#include "materials/QORGraphicMaterial.h"
#include "materials/QORGroupOfFacesWithMaterials.h"
#include "materials/QORMaterialApplication.h"
#include "materials/VisMaterialApplication.h"
#include "stream/QORQMVSetting.h"
#include "stream/QORStreamer.h"

namespace {

constexpr unsigned char Tag = 3;
constexpr int MaterialVersion = 2100180;
constexpr int GroupVersion = 210041800;

// Writer and reader both ask here, so they agree on the form. Only GroupVersion itself is compact;
// later versions are not.
uint32_t GetApplicationSettings(const QORStreamer& streamer) {
  return streamer.GetCurrentVersion() == GroupVersion ? QORStreamAllCompact : QORStreamAll;
}

void Apply(QORVisAppliedMaterial& applied, QORGraphicMaterial* material) {
  applied.SetGraphicMaterial(material);
  applied.SetMappingOperator(material ? material->GetMappingOperator() : nullptr);
}

}  // namespace

using Set = QORVizExtendedPrimitiveSetWithMaterial;

Set::QORVizExtendedPrimitiveSetWithMaterial() = default;

Set::QORVizExtendedPrimitiveSetWithMaterial(unsigned count, QORVizPrimitive** primitives,
                                            QORGraphicAttributeSet* attributes,
                                            QORGraphicMaterial** materials, QORVizGeomType type)
    : QORVizExtendedPrimitiveSet(count, primitives, attributes, type, 0) {
  // Without the array _materials stays empty, and FindOwn answers null for each primitive. Only
  // the array is freed, not the materials in it.
  for (unsigned i = 0; materials && i < count; ++i) AddAppliedMaterial(materials[i]);
  std::free(materials);
}

Set::QORVizExtendedPrimitiveSetWithMaterial(unsigned count, QORVizPrimitive** primitives,
                                            QORGraphicAttributeSet* attributes,
                                            list<QORMaterialApplication>* applications, unsigned groupCount,
                                            QORGroupOfFacesWithMaterials** groups, QORVizGeomType type)
    : QORVizExtendedPrimitiveSet(count, primitives, attributes, type, 0) {
  // The entry is made first, as the target for the applications, so a primitive with an empty list
  // has one, too.
  for (unsigned i = 0; applications && i < count; ++i) {
    AddAppliedMaterial(nullptr);
    QORAddApplications(applications[i], *_materials.back());
  }
  delete[] applications;
  // The groups are copied and stay with the caller. For a null one an empty group is added, so
  // that there are as many as groupCount says.
  for (unsigned i = 0; groups && i < groupCount; ++i) {
    auto copy = std::make_unique<QORGroupOfFacesWithMaterials>();
    if (groups[i]) {
      copy->SetListOfFaces(groups[i]->GetListOfFaces());
      QORAddApplications(groups[i]->GetListOfMaterialApplication(), *copy);
      copy->SetName(groups[i]->GetName());
    }
    _groups.Add(std::move(copy));
  }
  std::free(groups);
}

QORVizExtendedPrimitiveSetWithMaterial::~QORVizExtendedPrimitiveSetWithMaterial() = default;

// Without a material the entry is empty but not null, so SetGraphicMaterial can fill it later.
void Set::AddAppliedMaterial(QORGraphicMaterial* material) {
  _materials.push_back(std::make_unique<QORVisAppliedMaterial>());
  if (material) Apply(*_materials.back(), material);
}

QORVisAppliedMaterial* Set::GetVisAppliedMaterial(unsigned index) const {
  return _groups.Find(static_cast<int>(index), FindOwn(index));
}

QORGraphicMaterial* Set::GetGraphicMaterial(unsigned index) {
  const QORVisAppliedMaterial* const applied = GetVisAppliedMaterial(index);
  return applied ? applied->GetGraphicMaterial() : nullptr;
}

QORMappingOperator* Set::GetMappingOperator(unsigned index) {
  const QORVisAppliedMaterial* const applied = GetVisAppliedMaterial(index);
  return applied ? applied->GetMappingOperator() : nullptr;
}

void Set::SetGraphicMaterial(unsigned index, QORGraphicMaterial* material) {
  // Looks only at the entry of the primitive, since a change to that of a group would reach its
  // other faces.
  if (QORVisAppliedMaterial* const applied = FindOwn(index)) Apply(*applied, material);
}

// Merged primitives.

void Set::AllocateVBOPrimitives(unsigned count) {
  // Cuts off the merged entries of an earlier allocation and never grows: with 4 ordinary
  // primitives, 7 entries become 4. SetVBOPrimitive makes the room again.
  if (_materials.size() > GetNumberOfPrimitives()) _materials.resize(GetNumberOfPrimitives());
  QORVizExtendedPrimitiveSet::AllocateVBOPrimitives(count);
}

void Set::SetVBOPrimitive(unsigned index, QORVizPrimitive* primitive,
                          const QORGraphicAttributeSet* attributes, QORGraphicMaterial* material) {
  if (index >= GetNumberOfVBOPrimitives()) return;
  // Ordinary primitives without an entry get null here, so that merged ones keep their place: with
  // 6 ordinary and 2 merged, index 1 is entry 7.
  _materials.resize(size_t{GetNumberOfPrimitives()} + GetNumberOfVBOPrimitives());
  // Always a new entry, so that an earlier material doesn't remain when this one is null.
  auto& applied = _materials[GetNumberOfPrimitives() + index] = std::make_unique<QORVisAppliedMaterial>();
  if (material) Apply(*applied, material);
  QORVizExtendedPrimitiveSet::SetVBOPrimitive(index, primitive, attributes, material);
}

QORGraphicMaterial* Set::GetVBOGraphicMaterial(unsigned index) {
  return index < GetNumberOfVBOPrimitives() ? GetGraphicMaterial(GetNumberOfPrimitives() + index) : nullptr;
}

// Streams.

void Set::Stream(QORStreamer& streamer, int withTag) {
  const int version = streamer.GetCurrentVersion();
  const QORQMVSetting* const settings = streamer.GetQMVSettings();
  // The base writes its own tag here, so that a reader takes the data for a set without materials.
  if (version < MaterialVersion || (settings && settings->GetNoMaterialFlag()))
    return QORVizExtendedPrimitiveSet::Stream(streamer, withTag);
  if (withTag) streamer.WriteUChar(Tag);
  QORVizExtendedPrimitiveSet::Stream(streamer, 0);
  // Written even when it is 0, because UnStream then knows that materials for each primitive
  // follow.
  if (version >= GroupVersion) streamer.WriteUInt(GetNumberOfGroups());
  const bool hasGroups = version >= GroupVersion && GetNumberOfGroups() != 0;
  hasGroups ? StreamGroups(streamer) : StreamMaterials(streamer);
}

void Set::UnStream(QORStreamer& streamer) {
  QORVizExtendedPrimitiveSet::UnStream(streamer);
  // Entries are appended below and found by their position, so old ones would shift them all.
  _materials.clear();
  _groups.Clear();
  unsigned groupCount = 0;
  // Older streams have no count; it stays 0 and leads to the materials of each primitive.
  if (streamer.GetCurrentVersion() >= GroupVersion) streamer.ReadUInt(groupCount);
  if (streamer.IsCorrupted()) return;
  groupCount != 0 ? UnStreamGroups(streamer, groupCount) : UnStreamMaterials(streamer);
}

// Only the material on top of each.
void Set::StreamMaterials(QORStreamer& streamer) {
  for (unsigned i = 0; i < GetNumberOfPrimitives(); ++i) {
    QORGraphicMaterial* const material = GetGraphicMaterial(i);
    const bool isWritten = material && material->GetStreamable();
    // Each primitive has a flag, also where nothing follows, because the reader counts primitives
    // by them.
    streamer.WriteBoolean(isWritten);
    if (isWritten)
      QORMaterialApplication(material, 1, VisMaterialApplication::NoLayer)
          .Stream(streamer, QORStreamMaterial);
  }
}

void Set::UnStreamMaterials(QORStreamer& streamer) {
  for (unsigned i = 0; i < GetNumberOfPrimitives() && !streamer.IsCorrupted(); ++i) {
    QORMaterialApplication application;
    if (streamer.ReadBoolean()) application.Unstream(streamer, QORStreamMaterial);
    // Also after a flag of 0, so that entry i belongs to primitive i.
    AddAppliedMaterial(application.GetGraphicMaterial());
  }
}

// Takes the applications of each streamed group off the count of its faces. A primitive with 3, in
// a group with 2, has 1 left and is found; with 2 it has none left and the group is enough. Counts
// are signed, as a face may have fewer than its group.
std::vector<unsigned> Set::FindPrimitivesWithOwnMaterials() const {
  std::vector<int64_t> own(GetNumberOfPrimitives());
  for (unsigned i = 0; i < own.size(); ++i) {
    if (const QORVisAppliedMaterial* const applied = FindOwn(i))
      own[i] = applied->GetNumberOfMaterialApplication();
  }
  for (const auto& group : _groups.GetAll()) {
    // Such a group isn't written, so its faces must bring these materials themselves.
    if (!group->GetStreamable()) continue;
    for (const int face : group->GetListOfFaces()) {
      // A negative face number becomes a huge one in the cast and is skipped like others out of
      // range.
      if (static_cast<size_t>(face) < own.size()) own[face] -= group->GetNumberOfMaterialApplication();
    }
  }
  std::vector<unsigned> found;
  for (unsigned i = 0; i < own.size(); ++i) {
    if (own[i] > 0) found.push_back(i);
  }
  return found;
}

void Set::StreamGroups(QORStreamer& streamer) const {
  streamer.WriteBoolean(1);
  for (const auto& group : _groups.GetAll()) {
    // The count in the stream includes groups that are left out, so each has a flag.
    streamer.WriteBoolean(group->GetStreamable());
    if (group->GetStreamable()) group->Stream(streamer);
  }
  const std::vector<unsigned> primitives = FindPrimitivesWithOwnMaterials();
  streamer.WriteUInt(static_cast<unsigned>(primitives.size()));
  for (const unsigned index : primitives) {
    streamer.WriteInt(static_cast<int>(index));
    // Never null here: only primitives with an entry can have a count above 0.
    _materials[index]->Stream(streamer, GetApplicationSettings(streamer));
  }
}

void Set::UnStreamGroups(QORStreamer& streamer, unsigned groupCount) {
  if (!streamer.ReadBoolean() || !streamer.CheckCount(groupCount, 1)) return;
  for (unsigned i = 0; i < groupCount && !streamer.IsCorrupted(); ++i) {
    // A group that was left out isn't added, so there may be fewer groups than groupCount.
    if (!streamer.ReadBoolean()) continue;
    auto group = std::make_unique<QORGroupOfFacesWithMaterials>();
    group->Unstream(streamer);
    _groups.Add(std::move(group));
  }
  // Only primitives with materials of their own follow, by index, so all get an empty entry first.
  for (unsigned i = 0; i < GetNumberOfPrimitives(); ++i) AddAppliedMaterial(nullptr);
  unsigned entryCount;
  streamer.ReadUInt(entryCount);
  for (; entryCount > 0 && !streamer.IsCorrupted(); --entryCount) {
    int index;
    streamer.ReadInt(index);
    // An entry whose index fits no primitive is read into this, so that the stream moves on to the
    // next.
    QORVisAppliedMaterial dropped;
    QORVisAppliedMaterial* const applied = FindOwn(static_cast<unsigned>(index));
    // Applications that are already there mean that the index came twice.
    if (applied && applied->GetNumberOfMaterialApplication() != 0) return streamer.SetCorrupted();
    (applied ? *applied : dropped).Unstream(streamer, GetApplicationSettings(streamer));
  }
}
