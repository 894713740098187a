#pragma once

#include "composites/QORCompMesh.h"
#include "serialization/QORSGSerializationSurrogate.h"

class QORTFANCompressedMesh;

// Writes triangles as fans, in about half the room of their indices. To use it, give it to the channel of the
// meshes; readers find it by themselves. The triangles come back in another order.
class QOR_EXPORT QORSGSerializationSurrogateConnectedMesh : public QORSGSerializationSurrogate<QORCompMesh> {
 public:
  static constexpr GUID Id = QORMakeGuid("7925CAA1-CA4A-4C80-9FB4-8F2DC03833A7");
  QORSGSerializationSurrogateConnectedMesh() : QORSGSerializationSurrogate(Id, 2) {}

 protected:
  HRESULT Write(const ContextPtr& context, const StreamPtr& stream, QORCompMesh& mesh) override;
  HRESULT Read(const ContextPtr& context, const StreamPtr& stream, QORCompMesh& mesh) override;

 private:
  // Version 1 had one width of numbers for all meshes.
  int GetWidth(const QORTFANCompressedMesh& mesh) const;
};
