#pragma once

#include <optional>

#include "System/QORSysTypes.h"
#include "System/QORUnicodeString.h"

class QORVizVertexBuffer;

// What becomes of an array that is handed to a set: copied; used in place and left to the caller; taken over,
// from malloc.
enum TCLifecycleManagement : int { TCCopy = 0, TCReference = 1, TCAdopt = 2 };

// What becomes of the coordinates that a host supplied. A frame sets them aside before it computes others,
// and they come back with the frame that has no operator. A host that computes some replaces the default
// ones.
enum class QORHostTextures : int { SetAside, Replace, ComeBack };

// One named array of texture coordinates, 1 to 3 components a vertex. Sets with a standard name are streamed
// with their vertex buffer.
class QOR_EXPORT QORVisTextureCoordinateSet {
 public:
  static constexpr const char* s_LegacyUVSet = "LEGACY_UV_SET";
  static constexpr const char* s_DefaultTCSet = "DEFAULT_TC_SET";
  static constexpr const char* s_ExternalTCSet0 = "EXTERNAL_TC_SET_0";
  static constexpr const char* s_ExternalTCSet1 = "EXTERNAL_TC_SET_1";
  static constexpr const char* s_ExternalTCSet2 = "EXTERNAL_TC_SET_2";

  // Where vertices lie whose faces have no coordinates, while others in the buffer do. No texture shows
  // there.
  static constexpr float Nowhere[] = {__builtin_nanf(""), __builtin_nanf(""), __builtin_nanf("")};
  static bool IsNowhere(float coordinate) { return coordinate != coordinate; }

  // What a material shows that names a set by its hash key, or none. The default one stands in for one that
  // the buffer lacks. Null without coordinates.
  static const QORVisTextureCoordinateSet* FindShown(const QORVizVertexBuffer& buffer,
                                                     std::optional<uint32_t> key);

  explicit QORVisTextureCoordinateSet(const QORUnicodeString& identifier);
  QORVisTextureCoordinateSet(const QORVisTextureCoordinateSet&) = delete;
  QORVisTextureCoordinateSet& operator=(const QORVisTextureCoordinateSet&) = delete;
  ~QORVisTextureCoordinateSet();

  // A new default set, null when the arguments don't fit. Only copies may change the number of components:
  // the first ones are kept, missing ones are 0.
  static QORVisTextureCoordinateSet* Build(unsigned vertexCount, unsigned sourceComponents,
                                           unsigned components, const float* coordinates,
                                           TCLifecycleManagement management);
  static QORVisTextureCoordinateSet* Build(unsigned vertexCount, unsigned components,
                                           const float* coordinates);

  HRESULT Allocate(unsigned vertexCount, unsigned components, int zeroFill);
  // Keeps what is there; new values are 0.
  HRESULT EnsureCapacity(unsigned vertexCount, unsigned components);
  // A copy goes into an array for as many vertices, which Allocate makes: E_FAIL without one.
  HRESULT SupplyCoordinates(unsigned vertexCount, unsigned components, const float* coordinates,
                            TCLifecycleManagement management);
  // Brings each component to 0..1, with 0 always in its range.
  HRESULT NormalizeCoordinates();
  HRESULT Empty(bool resetIdentifier);

  unsigned GetNumberOfVertices() const { return _vertexCount; }
  unsigned GetDimension() const { return _components; }
  const float* GetCoordinates() const { return _coordinates; }
  float* GetCoordinates() { return _coordinates; }
  bool HasCoordinates() const { return _coordinates != nullptr; }

  const QORUnicodeString& GetIdentifier() const { return _identifier; }
  void SetIdentifier(const QORUnicodeString& identifier);
  unsigned char GetStreamable() const { return _streamable; }
  void SetStreamable(unsigned char streamable);

  // Where a render keeps its copy of the set.
  unsigned GetStorageID() const { return _storage; }
  void SetStorageID(unsigned id) { _storage = id; }
  int StorageIDisValid() const { return _storage != 0 && _storage != 0x7FFFFFFF; }

 private:
  void ReleaseCoordinates();

  uint32_t _vertexCount : 29 = 0;
  uint32_t _components : 2 = 0;
  uint32_t _owner : 1 = 0;
  uint32_t _storage = 0x7FFFFFFF;
  float* _coordinates = nullptr;
  QORUnicodeString _identifier;
  unsigned char _streamable = 1;
};
