#pragma once

#include <array>
#include <functional>
#include <initializer_list>
#include <map>
#include <string>
#include <vector>

#include "System/QORHolder.h"
#include "System/QORUnicodeString.h"
#include "clouds/OOCPointData.h"
#include "geometry/QOR4x4Matrix.h"
#include "textures/IVisTexturePtr.h"

class QORGraphicMaterial;
class QORPixelImage;

// How a cloud is drawn: two materials with the same effect, one for its points and one for the impostors that
// stand for what isn't loaded, the sizes of the points, volumes and a palette that the effect gets as small
// textures, and the data that it needs of each point.
class QOR_EXPORT QORPointCloudEffect {
 public:
  // Kinds of values, and which of the materials get them.
  enum eLayout : uint32_t { Float = 12, Float2 = 13, Float3 = 14, Color = 15 };
  enum eShaderType : uint32_t { PointShader = 1, ImpostorShader = 2, BothShaders = 3 };
  using Planes = float[6][4];

  struct Request {
    oocpc::visu::Layout layout;
    const char* name;
    oocpc::visu::Type type = oocpc::visu::TypeNative;
  };

  QORPointCloudEffect();
  // With this technique, which needs these data.
  QORPointCloudEffect(const QORUnicodeString& file, const char* technique,
                      std::initializer_list<Request> requests);
  virtual ~QORPointCloudEffect();
  QORPointCloudEffect(const QORPointCloudEffect&) = delete;
  QORPointCloudEffect& operator=(const QORPointCloudEffect&) = delete;

  // The file or the name of the effect. Another one brings new materials.
  void SetRORIZEffect(const QORUnicodeString& file);
  QORUnicodeString GetRORIZEffect() const { return _file; }
  QORUnicodeString GetRORIZLegacyImpostorEffect() const { return _legacyImpostorFile; }
  void SetTechnique(const char* technique);
  bool HasSameTechnique(const QORPointCloudEffect& other) const;
  // The technique and its data, whatever the colours are.
  bool IsOfSameKind(const QORPointCloudEffect& other) const {
    return HasSameTechnique(other) && _requestedData == other._requestedData;
  }
  // And with the palette, the volumes and the parameters that the other one brings along.
  bool ShowsTheSame(const QORPointCloudEffect& other) const;
  QORGraphicMaterial* GetMaterial() const { return _material.get(); }
  QORGraphicMaterial* GetImpostorMaterial() const { return _impostorMaterial.get(); }
  // The data are the floats of the layout.
  HRESULT SetParameter(const char* data, eLayout layout, const char* name, eShaderType shader);
  HRESULT SetParameter(float value, const char* name, eShaderType shader) {
    return SetParameter(reinterpret_cast<const char*>(&value), Float, name, shader);
  }

  // The material of the points, and the other one if it was given a value of this name, too.
  eShaderType GetShadersWith(const char* name) const {
    return name && _impostorParameters.contains(name) ? BothShaders : PointShader;
  }

  // In pixels: near the eye and far away, or in a parallel view. The impostors have their own.
  void SetMinPointSize(float size);
  void SetMaxPointSize(float size);
  void SetOrthoPointSize(float size);
  void SetImpostorMinPointSize(float size);
  void SetImpostorMaxPointSize(float size);
  void SetImpostorOrthoPointSize(float size);
  float GetMinPointSize() const { return _points.min; }
  float GetMaxPointSize() const { return _points.max; }
  float GetOrthoPointSize() const { return _points.ortho; }
  float GetImpostorMinPointSize() const { return _impostors.min; }
  float GetImpostorMaxPointSize() const { return _impostors.max; }
  float GetImpostorOrthoPointSize() const { return _impostors.ortho; }
  void SetProjectionConic(int conic);
  int GetProjectionConic() const { return _projectionConic; }
  // The radius in pixels from which on nodes matter.
  void SetPixelAreaThreshold(float pixels) { _pixelAreaThreshold = pixels > 0 ? pixels : 0; }
  float GetPixelAreaThreshold() const { return _pixelAreaThreshold; }

  void RequestData(oocpc::visu::Layout layout, const char* name, oocpc::visu::Type type);
  const std::vector<std::string>& GetRequestedData() const { return _requestedData; }
  std::vector<oocpc::visu::MetaData>& GetRequestedDataLayout() { return _requestedLayout; }
  // The layouts stay.
  void ClearRequestedData() { _requestedData.clear(); }
  void SetLayout(unsigned layout) { _layout = layout; }

  // Up to 30 volumes, for identifiers up to 3. False when there is no room.
  bool AddFrustumQuery(const Planes& planes, int identifier);
  bool AddBoxQuery(const float min[3], const float max[3], int identifier);
  bool AddSphereQuery(const float center[3], float radius, int identifier);
  void ClearQueries();
  // Up to 32 ranges of values, with their colours: red in the lowest byte.
  bool AddPaletteElement(float min, float max, unsigned color);
  void ClearPalette();

  // What is highlighted.
  void HighlightTrap(unsigned char on) { _highlightTrap = on; }
  unsigned char HighlightTrap() const { return _highlightTrap; }
  void SetFrustum(const Planes& planes);
  void GetFrustum(Planes& planes) const;
  // Also gives it to the effect, moved by the transformation.
  void FrustumQuery(const Planes& planes);
  void SetTransformation(bool on, const QOR4x4Matrix& transformation);

 private:
  struct Sizes {
    float min, max, ortho;
  };
  struct FreeImage {
    void operator()(QORPixelImage* image) const;
  };
  // Rows of floats that effects get as a texture.
  struct Table {
    Table(int width, int height);
    float* GetRow(int row) const;
    void Update();
    bool HasSameRows(const Table& other, int count) const;

    const int width;
    const std::unique_ptr<QORPixelImage, FreeImage> image;
    IVisTexturePtr texture;
  };

  void SetSize(float& size, float value, const char* name, eShaderType shader);
  void TellMaterials(const char* name, float value);
  HRESULT Tell(const std::array<float, 4>& values, eLayout layout, const char* name, eShaderType shader);
  bool AddQuery(int identifier, float kind, std::span<const float> first, std::span<const float> second);

  unsigned _layout = 0;
  QORUnicodeString _file, _legacyImpostorFile;
  Sizes _points{1.5f, 4, 2}, _impostors{2, 4, 2};
  int _projectionConic = 1;
  float _pixelAreaThreshold = 50;
  // Those that a host has set, of either material.
  using Parameters = std::map<std::string, std::array<float, 4>, std::less<>>;
  Parameters _pointParameters, _impostorParameters;
  std::vector<std::string> _requestedData;
  std::vector<oocpc::visu::MetaData> _requestedLayout;
  unsigned char _highlightTrap = 0;
  Planes _frustum = {};
  QORHolder<QORGraphicMaterial> _material, _impostorMaterial;
  Table _queries, _palette;
  int _queryCount = 0, _paletteSize = 0;
  bool _isTransformed = false;
  QOR4x4Matrix _transformation;
};
