#pragma once

#include "textures/QORVisuTextureData.h"
#include "textures/QORVisuTextureParameters.h"

class QORString;
class QORSupport;
class QORVisuContext;
enum QORVisEyeType : int;
enum QORVisuTextureType : int;

// What a texture is for; viewpoints find theirs again by it.
struct QOR_EXPORT QORVisuTextureInfo {
  QORVisuTextureInfo() = default;
  // The ratio is not part of the purpose: it stays behind.
  QORVisuTextureInfo(const QORVisuTextureInfo& other) { *this = other; }
  QORVisuTextureInfo& operator=(const QORVisuTextureInfo& other);
  // A negative identifier on the left fits any.
  bool operator==(const QORVisuTextureInfo& other) const;

  QORVisuTextureType type{};
  QORVisEyeType eyeType{};
  int32_t dynamicType = 0;
  int32_t selector = 1;  // counts only for some types
  int32_t id = 0;
  int32_t state = 0;
  float visibilityRatio = 1;
};

// A texture of a graphics driver, as far as it does not depend on one: size, format, sampling, and the pixels
// if they are kept in memory. Drivers derive theirs, and a QORVisuContextFactory that makes them; here the
// operations of the device do nothing. A change of size, format or type drops the pixels.
class QOR_EXPORT QORVisuTexture : public QORVizBaseIUnknown {
 public:
  using QORTextureType = QORVisuTextureData::QORTextureType;

  virtual int Bind(QORVisuContext*) { return 0; }
  virtual int UnBind(QORVisuContext*) { return 0; }
  virtual void Grab(int, int, int, int, int, QORSupport*) {}
  virtual void DeclareToFx(const QORString& /*name*/, QORVisuContext*) {}
  // In this mode a texture keeps sizes that are no powers of two.
  virtual void SetRectangleMode() {}
  virtual int IsRectangleMode() const { return 0; }
  virtual void SetMultiSampling(unsigned) {}
  virtual void SetCubeMapMode() {}
  virtual int IsCubeMapMode() const { return 0; }
  virtual void RemoveFromFx() {}
  virtual void SetTextureID(unsigned) {}
  virtual unsigned GetTextureID() const { return 0; }

  void GetDimension(int& width, int& height) const { width = m_width, height = m_height; }
  int GetDepth() const { return m_depth; }
  QORTextureFormat GetFormat() const { return m_format; }
  QORTextureType GetDataType() const { return m_dataType; }
  int GetFloatMode() const { return m_floatMode; }
  unsigned char GetStoreInRamFlag() const { return m_storeInRam; }
  unsigned GetMultiSampling() const { return m_multiSampling; }
  int IsMultiSampleMode() const { return m_multiSampling > 0; }
  unsigned GetStorageID() const { return m_storageId; }

  void SetDimension(int width, int height);
  void SetFormat(QORTextureFormat format) { Change(m_format, format); }
  void SetDataType(QORTextureType type) { Change(m_dataType, type); }
  void SetFloatMode(int mode) { Change(m_floatMode, static_cast<signed char>(mode)); }
  void SetStoreInRamFlag(unsigned char isOn) { Change(m_storeInRam, isOn); }
  // To the next powers of two.
  void ResizeDimensionToPowerOf2();

  // Takes over size and format of the pixels and holds a reference on them; null only drops the former ones.
  void SetData(QORVisuTextureData* data);
  void ReleaseCPUData();
  int IsDataSetOnGPU() const;
  void InvalidateParameters() { m_areParametersApplied = false; }

  QORVisuTextureParameters GetTextureParameters() const { return m_parameters; }
  int IsSameParam(const QORVisuTextureParameters& parameters) const {
    return m_parameters.IsEqual(parameters);
  }
  void SetTextureParameters(const QORVisuTextureParameters& parameters);

  // To be drawn into.
  void SetTextureForFBO() { m_isDrawnInto = true, m_storeInRam = 0; }
  void MarkTextureAsPreMultiplied() { m_isPreMultiplied = true; }
  int IsTexturePreMultiplied() const { return m_isPreMultiplied; }

  QORVisuTextureInfo& GetInfo() { return m_info; }
  void SetInfo(const QORVisuTextureInfo& info) { m_info = info; }
  QORVisuTextureType GetType() const { return m_info.type; }
  void SetType(QORVisuTextureType type) { m_info.type = type; }
  QORVisEyeType GetEyeType() const { return m_info.eyeType; }
  void SetEyeType(QORVisEyeType type) { m_info.eyeType = type; }
  int GetDynamicType() const { return m_info.dynamicType; }
  void SetDynamicType(int type) { m_info.dynamicType = type; }
  int GetID() const { return m_info.id; }
  void SetID(int id) { m_info.id = id; }
  float GetState() const { return static_cast<float>(m_info.state); }
  void SetState(int state) { m_info.state = state; }
  float GetVisibilityRatio() const { return m_info.visibilityRatio; }
  void SetVisibilityRatio(float ratio) { m_info.visibilityRatio = ratio; }

  // What the driver's textures can do: 1 yes, 0 no, -1 until a driver says so.
  static int16_t _s_textureClampAbilityFlag;
  static int16_t _s_depthTextureAbilityFlag;
  static int16_t _s_shadowAbilityFlag;
  static int16_t _s_rectangleTextureAbilityFlag;
  static int16_t _s_rgTextureAbilityFlag;
  static int16_t _s_floatTextureAbilityFlag;

 protected:
  friend class QORVisuContextFactory;

  QORVisuTexture(int width, int height, QORTextureFormat format, int depth);
  ~QORVisuTexture() override;

  // Whatever depends on the size or format is gone.
  virtual void InvalidateTexture();
  virtual void ApplyConstructionParametersGPU() {}
  virtual void PrepareDataForFBO() {}

  void InvalidateData() { m_isDataSet = false; }
  // Makes the pixels in memory fit, if there are to be any.
  void CheckDataAllocation();

  // The driver's to fill in.
  uint32_t m_storageId = 0;
  uint32_t m_multiSampling = 0;
  bool m_areParametersApplied = false;
  bool m_isDataSet = false;
  bool m_isCreatedOnGPU = false;
  bool m_isFaceUploaded[6] = {};  // only the first of a plain texture
  bool m_isDrawnInto = false;
  QORVisuTextureData* m_data = nullptr;

 private:
  template <class T>
  void Change(T& member, T value) {
    if (member == value) return;
    member = value;
    InvalidateTexture();
  }

  int32_t m_width, m_height, m_depth;
  QORTextureFormat m_format;
  QORTextureType m_dataType = QORVisuTextureData::UnsignedByte;
  signed char m_floatMode = 0;
  unsigned char m_storeInRam = 0;
  bool m_isPreMultiplied = false;
  QORVisuTextureInfo m_info;
  QORVisuTextureParameters m_parameters;
};
