/*
 * Makes assemblies and streams that describe geometry and write it out when a copy is asked for. A
 * caller creates an assembly and its streams, then passes both to the setters, where the assembly
 * takes its own reference to the stream. A stream made by a baking factory carries a copy of the
 * matrix and applies it to the vertices after they have been written to the destination. A factory
 * that doesn't bake is also registered as an extension, so that drawables can ask for one.
 */
#include "batching/VisREIntermediateBatchBufferFactory.h"

#include <algorithm>

#include "System/QORCheck.h"
#include "System/QORUnicodeString.h"
#include "base/QORVizBaseCodeExtensionID.h"
#include "batching/BatchTransforms.h"
#include "drawinfo/QORIBufferFactory.h"
#include "drawinfo/vIDrawInfoStreamBaseAdaptor.h"
#include "drawinfo/vIVertexAssembly.h"
#include "drawinfo/vRawBufferDataStrategy.h"

using Factory = VisREIntermediateBatchBufferFactory;
using Matrix = VKL::vTMatrix44<double>;

namespace {

class Stream final : public vIDrawInfoStreamBaseAdaptor {
 public:
  using vIDrawInfoStreamBaseAdaptor::vIDrawInfoStreamBaseAdaptor;

  // The base writes the vertices first, since baking changes them in place. Both `start` and
  // `size` count from `destination`: with a start of 48 and a size of 240, baking may touch 192
  // bytes.
  bool CopyBufferData(void* destination, size_t start, size_t size, unsigned baseVertex,
                      const VBDesc* layout) override {
    if (!vIDrawInfoStreamBaseAdaptor::CopyBufferData(destination, start, size, baseVertex, layout))
      return false;
    // A size of 0 is none.
    if (baked)
      Bake(static_cast<char*>(destination) + start, size == 0 ? SIZE_MAX : size - std::min(start, size),
           layout ? *layout : GetVBDesc());
    return true;
  }
  vDrawInformation* GetDrawInfo(QORRep*) const override { return _info; }
  void SetDrawInfo(vDrawInformation* info) override { _info = info; }

  QORUnicodeString name;
  // Null leaves the vertices as the base wrote them.
  std::unique_ptr<Matrix> baked;

 private:
  void Bake(char* vertices, size_t room, const VBDesc& layout) const {
    const auto apply = [&](auto transform, const Matrix& matrix, AttributeRole role) {
      const AttributeDesc* const attribute = layout.Find(role);
      // The transforms work on three floats per vertex, and a stride of 0 would divide by zero
      // below.
      if (!attribute || attribute->type != eFloat || attribute->count < 3 || attribute->stride == 0) return;
      auto* const x = reinterpret_cast<float*>(vertices + attribute->offset);
      // Counts whole vertices that fit: 100 bytes of room at a stride of 24 give 4, or fewer if
      // the stream has fewer.
      const auto count = static_cast<unsigned>(std::min<size_t>(GetCount(), room / attribute->stride));
      transform(matrix, x, x + 1, x + 2, attribute->stride, count);
    };
    apply(TransformPoints, *baked, ePosition);
    Matrix forNormals;
    // Normals need the inverse transpose to stay perpendicular under uneven scaling. Without
    // normals in the layout, or without an inverse, the positions alone are changed.
    if (!layout.Find(eNormal) || !baked->ComputeInverseTransposeTransform(forNormals)) return;
    // A mirror turns the triangles round, and their normals follow.
    if (forNormals.Determinant33() < 0)
      forNormals = Matrix::MultiplyAB(forNormals, Matrix(-1, 0, 0, 0, 0, -1, 0, 0, 0, 0, -1, 0, 0, 0, 0, 1));
    // For a mirror in x, the diagonal -1, 1, 1 has become 1, -1, -1 by now, so a normal along z is
    // reversed.
    for (const AttributeRole role : {eNormal, eTangent, eBiNormal})
      apply(TransformDirections, forNormals, role);
  }

  // Stored as given, without taking a reference.
  vDrawInformation* _info = nullptr;
};

// Gives back one reference instead of deleting, because others may still hold the stream.
struct StreamReleaser {
  void operator()(Stream* stream) const { stream->ReleaseStream(); }
};
using HeldStream = std::unique_ptr<Stream, StreamReleaser>;

// Adds the reference that StreamReleaser later gives back, so the caller's own is untouched. The
// cast isn't checked: the stream must be one that this factory class made.
HeldStream Hold(vIDrawInfoStream* stream) {
  stream->AddRefStream();
  return HeldStream(static_cast<Stream*>(stream));
}

class Assembly final : public vIVertexAssembly {
 public:
  vIDrawInfoStream* GetVertexBuffer() const override { return vertices.get(); }
  vIDrawInfoStream* GetIndexBuffer() const override { return indices.get(); }
  vIDrawInfoStream* GetNamedVertexBuffer(unsigned index, QORUnicodeString& name) const override {
    // Past the end, `name` keeps its value and null tells a caller that counts upwards to stop.
    if (index >= named.size()) return nullptr;
    name = named[index]->name;
    return named[index].get();
  }
  void PreserveGeometry(vDrawInformation*, unsigned) override {}

  HeldStream vertices, indices;
  std::vector<HeldStream> named;
};

// Null when either is missing.
Assembly* Check(vIVertexAssembly* assembly, const vIDrawInfoStream* iBuffer) {
  // An assembly of another class becomes null here too, and the setters then change nothing.
  auto* const myAssembly = dynamic_cast<Assembly*>(assembly);
  return QORCheckPointer(myAssembly) && QORCheckPointer(iBuffer) ? myAssembly : nullptr;
}

// Null when it would be too large.
Stream* NewVertexStream(const Factory::VBDesc& description) {
  const bool isRaw = vRawBufferDataStrategy::HasRawBuffers(description);
  const Factory::VBDesc layout = isRaw ? vRawBufferDataStrategy::GetStreamLayout(description) : description;
  // Multiplied in 64 bits: 134217728 vertices of 32 bytes are 4294967296 bytes, which would wrap
  // to 0 in 32 bits and pass the test.
  const uint64_t size = uint64_t{layout.GetStride()} * layout.vertexCount;
  if (size > UINT32_MAX) return nullptr;
  auto* const stream =
      new Stream(static_cast<unsigned>(size), layout.attributes.size(), layout.attributes.data());
  // The strategy needs the description as it was given, with its raw buffers, and not the stream's
  // layout.
  if (isRaw) stream->SetDataStrategy(new vRawBufferDataStrategy(description));
  return stream;
}

class Extension final : public QORIBufferFactory {
 public:
  QORVizBaseCodeExtensionID* GetID() const override;
  vIDrawable::BufferFactory* CreateBufferFactory(QORRep&) override { return new Factory(Matrix(), false); }
};

// It never ends.
auto* const registration = new QORVizBaseCodeExtensionID(
    "VisREIntermediateBatchBufferFactory", "vIDrawable", QORIBufferFactory::Protocol,
    []() -> QORVizBaseCodeExtension* { return new Extension; });

// Defined down here because it returns `registration`, whose lambda in turn needs the complete
// class.
QORVizBaseCodeExtensionID* Extension::GetID() const {
  return registration;
}

}  // namespace

vIVertexAssembly* Factory::CreateAssembly() {
  return new Assembly;
}

vIDrawInfoStream* Factory::CreateVertexBuffer(const VBDesc& description) {
  Stream* const stream = NewVertexStream(description);
  // The stream gets its own copy of the matrix, as it may be read after the factory is gone. A
  // description without positions is not baked.
  if (stream && _bake && description.Find(vIDrawInfoStream::ePosition))
    stream->baked = std::make_unique<Matrix>(_matrix);
  return stream;
}

vIDrawInfoStream* Factory::CreateNamedVertexBuffer(const VBDesc& description,
                                                   const QORUnicodeString& iIdentifier) {
  if (!QORCheckTrue(!iIdentifier.IsNull())) return nullptr;
  Stream* const stream = NewVertexStream(description);
  // Named streams carry no matrix, even when the factory bakes.
  if (stream) stream->name = iIdentifier;
  return stream;
}

vIDrawInfoStream* Factory::CreateIndexBuffer(unsigned sizeInBytes, vIDrawInfoStream::AttributeType iFormat,
                                             VisRawBuffer* indices) {
  if (!QORCheckTrue(iFormat == vIDrawInfoStream::eUChar || iFormat == vIDrawInfoStream::eUShort ||
                    iFormat == vIDrawInfoStream::eUInt))
    return nullptr;
  // A stream of indices is described as one attribute with one component, packed without gaps.
  const vIDrawInfoStream::AttributeDesc index(vIDrawInfoStream::eIndex, iFormat, 1, 0,
                                              vIDrawInfoStream::GetAttributeSize(iFormat), nullptr);
  auto* const stream = new Stream(sizeInBytes, 1, &index);
  if (indices) stream->SetDataStrategy(new vRawBufferDataStrategy(indices, iFormat));
  return stream;
}

// Hold takes the new reference before the assignment releases the old one, so setting the same
// stream again doesn't destroy it.
void Factory::SetAssemblyVertexBuffer(vIVertexAssembly* assembly, vIDrawInfoStream* iBuffer) {
  if (Assembly* const own = Check(assembly, iBuffer)) own->vertices = Hold(iBuffer);
}

void Factory::SetAssemblyIndexBuffer(vIVertexAssembly* assembly, vIDrawInfoStream* iBuffer) {
  if (Assembly* const own = Check(assembly, iBuffer)) own->indices = Hold(iBuffer);
}

void Factory::AddAssemblyVertexBuffer(vIVertexAssembly* assembly, vIDrawInfoStream* iBuffer) {
  if (Assembly* const own = Check(assembly, iBuffer)) own->named.push_back(Hold(iBuffer));
}
