/*
 * Collects buffers, vertex components, indices, attributes and instances, and turns them into a
 * rep with one primitive. The core factory makes the buffers and descriptions; CreateRep then has
 * the scene graph factory make the primitive and its group. Results of the collecting steps go
 * through Note, which keeps a failure in _isSound for good, so callers may chain steps and look at
 * the rep alone. Components and indices have to be added before CreateRep, which reads them for
 * the bounding sphere and the primitive.
 */
#include "reps/VisPrimitiveGroupBuilder.h"

#include <limits>

#include "Engine/IVisSG.h"
#include "Engine/VisSceneGraphFactory.h"
#include "System/QORCheck.h"
#include "geometry/CreateBoundingSphere.h"
#include "primitives/VisBufferRuns.h"
#include "reps/QOR3DRep.h"

VisPrimitiveGroupBuilder::VisPrimitiveGroupBuilder() {
  // If there is no factory, _vertices stays null and _isSound false. The later steps test that
  // flag before they use either pointer.
  VisVerticesDescription* vertices = nullptr;
  if (Note(VisCoreFactory::GetCoreFactory(_factory))) Note(_factory->CreateVerticesDescription(&vertices));
  _vertices.reset(vertices);
}

auto VisPrimitiveGroupBuilder::CopyBytes(const void* bytes, size_t size, _VisRawBufferContentHint content)
    -> Buffer {
  VisRawBuffer* buffer = nullptr;
  // Note gives false after an earlier failure too, so the factory is then left alone. The engine
  // takes the size in 32 bits: without the test, 4294967308 bytes would be cut to 12 by the cast.
  if (Note(size <= std::numeric_limits<unsigned>::max() ? S_OK : E_OUTOFMEMORY))
    Note(_factory->CreateCPUGPURawBuffer(static_cast<unsigned>(size), VisRawBufferAllocation_Default, content,
                                         bytes, &buffer));
  return Buffer(buffer);
}

auto VisPrimitiveGroupBuilder::MakeBuffer(std::shared_ptr<uint8_t[]> block, size_t size,
                                          _VisRawBufferContentHint content) -> Buffer {
  VisRawBuffer* buffer = nullptr;
  // A null block counts as a lack of memory, so callers can pass on a failed allocation unchecked.
  if (Note(block && size <= std::numeric_limits<unsigned>::max() ? S_OK : E_OUTOFMEMORY) &&
      Note(_factory->CreateGPUOnlyRawBuffer(static_cast<unsigned>(size), VisRawBufferAllocation_Default,
                                            content, &buffer)))
    Note(buffer->TransferData(std::move(block)));
  // If the transfer fails the buffer is still returned, but _isSound is false and no rep comes of
  // it.
  return Buffer(buffer);
}

void VisPrimitiveGroupBuilder::AddComponent(_VisVertexComponent component, const Buffer& buffer, size_t count,
                                            unsigned dimension, _VisDataType type, unsigned offset,
                                            unsigned stride) {
  // This can't be left to Note: its argument is evaluated first, and would use _vertices when that
  // may be null.
  if (_isSound)
    Note(_vertices->SetComponent(component, buffer.get(), static_cast<unsigned>(count), dimension, type,
                                 offset, VisVerticesDescriptionCardinality_PerVertex, stride));
}

void VisPrimitiveGroupBuilder::SetIndices(const std::vector<uint32_t>& indices) {
  const Buffer buffer = MakeBuffer(indices, VisRawBufferContent_Indices);
  VisIndicesDescription* description = nullptr;
  if (!_isSound || !Note(_factory->CreateIndicesDescription(&description))) return;
  // Held before the next call, so that it is released whatever SetIndices returns. A second call
  // replaces the earlier indices.
  _indices.reset(description);
  Note(description->SetIndices(buffer.get(), static_cast<unsigned>(indices.size()), VisDataType_UInt32, 0));
}

void VisPrimitiveGroupBuilder::SetInstances(size_t count, Buffer buffer) {
  // The count travels with the other 32-bit attributes. The buffer is kept apart because MakeRep
  // has to set it as a pointer.
  SetAttribute(VisAttributeID_InstanceCount, static_cast<uint32_t>(count));
  _instances = std::move(buffer);
}

QOR3DRep* VisPrimitiveGroupBuilder::CreateRep(unsigned drawType) {
  // The points describe one unplaced copy, so a sphere around them would be wrong for instances.
  // These get the empty sphere until the host sets another.
  return CreateRep(drawType, _isSound && !_instances ? GetSphereAroundPoints() : QOR3DBoundingSphere());
}

QOR3DRep* VisPrimitiveGroupBuilder::CreateRep(unsigned drawType, const QOR3DBoundingSphere& sphere) {
  QOR3DRep* const rep = _isSound ? MakeRep(drawType) : nullptr;
  if (QORCheckPointer(rep, "a component of another type than floats, or an earlier step that failed"))
    rep->SetBoundingElement(sphere);
  return rep;
}

QOR3DBoundingSphere VisPrimitiveGroupBuilder::GetSphereAroundPoints() const {
  std::vector<float> points;
  VisCopyVectors(*_vertices, VisVertexComponent_Position, points);
  // Three floats make a point: 36 floats are 12 points.
  return QORGetSphereAround(points.data(), static_cast<int>(points.size() / 3));
}

QOR3DRep* VisPrimitiveGroupBuilder::MakeRep(unsigned drawType) {
  VisSceneGraphFactory* factory = nullptr;
  VisSGPrimitiveDescription* made = nullptr;
  if (FAILED(VisSceneGraphFactory::GetSceneGraphFactory(factory)) ||
      FAILED(factory->CreatePrimitiveDescription(&made)))
    return nullptr;
  const std::unique_ptr<VisSGPrimitiveDescription> description(made);
  IVisSGObject* object = nullptr;
  // _indices is null where SetIndices wasn't called; the description is added all the same, as it
  // carries the draw type.
  if (FAILED(description->SetVerticesDescription(_vertices.get())) ||
      FAILED(description->AddIndicesDescription(_indices.get(), drawType)) ||
      FAILED(factory->CreatePrimitive(made, &object)))
    return nullptr;
  // Drops the reference of creation at the end; the group takes one of its own in AddPrimitive.
  const QORHolder<IVisSGPrimitive> primitive(static_cast<IVisSGPrimitive*>(object));
  if (FAILED(factory->Create3DPrimitiveGroup(&object))) return nullptr;
  QORHolder<IVisSG3DPrimitiveGroup> group(static_cast<IVisSG3DPrimitiveGroup*>(object));
  void* entry = nullptr;
  bool isDone = SUCCEEDED(group->AddPrimitive(primitive.get(), entry));
  // The attribute is a pointer and is passed by its address, hence the named variable.
  if (VisRawBuffer* instances = _instances.get())
    isDone &= SUCCEEDED(
        group->SetPrimitiveAttribute(entry, VisAttributeID_InstanceBuffer, VisDataType_Pointer, &instances));
  for (auto [id, value] : _attributes)
    isDone &= SUCCEEDED(group->SetPrimitiveAttribute(entry, id, VisDataType_UInt32, &value));
  // On success the holder gives its reference to the caller. After a failure it keeps it, and so
  // releases the half-made group on return.
  return isDone ? static_cast<QOR3DRep*>(static_cast<QORRep*>(group.release()->GetObject())) : nullptr;
}
