#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "System/QORExport.h"
#include "System/QORSysTypes.h"
#include "System/QORUnicodeString.h"
#include "textures/IVisTexturePtr.h"

class QOR2DViewpoint;
class QOR3DLightSourceRep;
class QOR3DViewpoint;
class QORGraphicMaterial;
class QORMaterialApplication;
class QORSupport;
class QORVisAmbiance;

// Unit documents hold items of one kind: a JSON text, and named blocks with the images that it refers to.
namespace vis::unit {

// It doesn't own its bytes. Blocks that an export hands out are freed by the receiver, with
// `::operator delete`.
struct BinaryBuffer {
  std::string name;
  char* data = nullptr;
  uint64_t size = 0;
};

struct SerializedData {
  QORUnicodeString json;
  std::vector<BinaryBuffer> binaries;  // in the order of the document's "binaries"
};

enum class FormatVersion : int32_t { V3_2 = 0, V4_0 = 1 };
enum class FileExportMode : int32_t { ZipPackage = 0, SingleStream = 1 };

struct ImageExportSettings {
  enum Encoding : uint32_t { PNG = 0, BasisKTX2 = 1, JPEGUnlessAlpha = 2, JPEG = 3 };

  uint32_t imageFormat = PNG;
  uint32_t basisQualityLevel = 128;
  uint32_t basisCompressionLevel = 2;
  uint32_t jpegQuality = 80;
  bool generateMipMaps = false;
  bool convertFloatImages = false;  // to 8 bits, in place of Radiance pictures
  bool losslessNormalMaps = false;
};

struct ExportSettings {
  FormatVersion version = FormatVersion::V4_0;
  // These three are only carried for the caller.
  bool exportPreconvolvedIBL = false;
  uint32_t iblLambertParameter = 4096;
  uint32_t iblGGXParameter = 1024;
  ImageExportSettings image = {};
};

// Lets a host keep images outside a document, and supply them again. Called on the caller's thread.
class QOR_EXPORT CallbackHandler {
 public:
  virtual ~CallbackHandler() = default;

  // Writing. The number under which the host knows the texture; 0 leaves it to the document.
  virtual uint32_t GetExternalImageId(const IVisTexturePtr& texture, std::string& name) = 0;
  virtual bool IsExternalImage(uint32_t hash, const IVisTexturePtr& texture) = 0;
  // Asked after these two: where the host keeps the bytes of an image that the document describes. An empty
  // URI leaves them to the document.
  virtual std::string GetExternalUri(const IVisTexturePtr&, bool& /*isJPEG*/) { return {}; }

  // Reading. An empty texture lets the document make its own.
  virtual IVisTexturePtr GetTexture(const std::string& key) = 0;
  virtual void OnTextureCreated(const IVisTexturePtr& texture) = 0;
  // The bytes stay the host's.
  virtual BinaryBuffer ResolveExternalBinary(const std::string& uri) = 0;

  // Writing. May change how the images of one material are coded.
  virtual void AdjustImageExportSettings(QORGraphicMaterial* material, ImageExportSettings* settings) = 0;
};

template <class T>
using Position = typename std::vector<T>::const_iterator;

// Each replaces the text and appends its blocks, or fails and leaves the data as it was. Null items are
// skipped; the handler may be null. No other thread may draw the support meanwhile.
QOR_EXPORT HRESULT ToStrov(const QORVisAmbiance& ambiance, SerializedData& data, CallbackHandler* handler,
                           const ExportSettings& settings);
QOR_EXPORT HRESULT ToStrov(Position<QOR2DViewpoint*> begin, Position<QOR2DViewpoint*> end,
                           SerializedData& data, const ExportSettings& settings);
QOR_EXPORT HRESULT ToStrov(Position<QOR3DLightSourceRep*> begin, Position<QOR3DLightSourceRep*> end,
                           SerializedData& data, const ExportSettings& settings);
QOR_EXPORT HRESULT ToStrov(Position<QOR3DViewpoint*> begin, Position<QOR3DViewpoint*> end,
                           const QORSupport& support, SerializedData& data, CallbackHandler* handler,
                           const ExportSettings& settings);
QOR_EXPORT HRESULT ToStrov(Position<QORMaterialApplication*> begin, Position<QORMaterialApplication*> end,
                           SerializedData& data, CallbackHandler* handler, const ExportSettings& settings);
QOR_EXPORT HRESULT ToStrov(Position<IVisTexturePtr> begin, Position<IVisTexturePtr> end, SerializedData& data,
                           CallbackHandler* handler, const ExportSettings& settings);

// A file that can't be written whole stays as it was.
QOR_EXPORT HRESULT WriteStrovStreamToFile(const SerializedData& data, const QORUnicodeString& path,
                                          const FileExportMode& mode);

}  // namespace vis::unit
