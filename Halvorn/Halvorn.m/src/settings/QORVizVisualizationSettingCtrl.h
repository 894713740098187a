#pragma once

#include <atomic>
#include <bit>
#include <mutex>
#include <vector>

#include "System/QORSysSettingController.h"
#include "settings/QORIVizVisualizationSettingAtt.h"

// What a row of the list becomes: a number, and the operations.
#define QORNameValue(Type, Name, ...) Name,
#define QORNameColor(Name, ...) Name,
#define QORDefineValue(Type, Name, ...)  \
  HRESULT Get##Name(Type& value) const { \
    return Read(Name, value), S_OK;      \
  }                                      \
  HRESULT Set##Name(Type value) {        \
    return Write(Name, value);           \
  }                                      \
  QORDefineSettingInfo(QORVizVisualizationSettingCtrl, Name, GetKey(Name))
#define QORDefineColor(Name, ...)                                           \
  HRESULT Get##Name(uint32_t& red, uint32_t& green, uint32_t& blue) const { \
    const uint32_t color = Read(Name);                                      \
    red = color >> 16, green = color >> 8 & 0xFF, blue = color & 0xFF;      \
    return S_OK;                                                            \
  }                                                                         \
  HRESULT Set##Name(uint32_t red, uint32_t green, uint32_t blue) {          \
    if ((red | green | blue) > 0xFF) return E_FAIL;                         \
    return Write(Name, red << 16 | green << 8 | blue);                      \
  }                                                                         \
  QORDefineSettingInfo(QORVizVisualizationSettingCtrl, Name, GetKey(Name))

// The visualization settings of the process: a cache over the repository "VisualizationRepository".
//
// Reading an attribute is one load from the cache, on any thread. Writing goes to the repository first. The
// cache follows the repository when others change it, see QORSysSettingRepository_Updated.
class QOR_EXPORT QORVizVisualizationSettingCtrl final : public QORSysSettingController {
  QORDeclareClass;

  enum Attribute {
    QORVisualizationAttributes(QORNameValue, QORNameColor)  //
    QORFurtherVisualizationAttributes(QORNameValue)         //
    AttributeCount
  };

  // Settings that are reset together.
  enum Group { Ungrouped = 0, Performance = 1, Navigation = 2, Display = 3, Lighting = 5 };

  // The only object; made at the first call and never destroyed.
  [[gnu::always_inline]] static QORVizVisualizationSettingCtrl& Get() {
    QORVizVisualizationSettingCtrl* const made = _instance.load(std::memory_order_acquire);
    return made ? *made : Make();
  }
  static HRESULT GetSettingController(const IID& iid, void** out);

  // The four operations of every attribute.
  QORVisualizationAttributes(QORDefineValue, QORDefineColor);
  QORFurtherVisualizationAttributes(QORDefineValue);

  HRESULT GetTransparencyMode(bool& on) const { return Read(TransparencyMode, on), S_OK; }
  HRESULT SetTransparencyMode(bool on) { return Write(TransparencyMode, on); }
  HRESULT GetGraphicsAPI(bool& on) const { return Read(GraphicsAPI, on), S_OK; }
  HRESULT SetGraphicsAPI(bool on) { return Write(GraphicsAPI, on); }
  // Modes 2 and 3 are 1 and 0 of another family, which switching keeps.
  HRESULT GetBackFaceCullingMode(bool& on) const;
  HRESULT SetBackFaceCullingMode(bool on);

  HRESULT Rollback() override;
  HRESULT ResetToAdminValues(const char* const* attributes, int count) override;
  // Fills the cache from the repository.
  HRESULT Initialize() override;
  static std::vector<const char*> GetAttributeNames(Group group);
  // Gives the repository the defaults as if the user had chosen them.
  void WriteDefaults();

 private:
  QORVizVisualizationSettingCtrl();
  [[gnu::cold]] static QORVizVisualizationSettingCtrl& Make();
  static const char* GetKey(Attribute attribute);
  static uint32_t GetDefault(Attribute attribute);

  // Floats by their bits, colours as 0xRRGGBB.
  uint32_t Read(Attribute attribute) const { return _values[attribute].load(std::memory_order_relaxed); }
  void Read(Attribute attribute, uint32_t& value) const { value = Read(attribute); }
  void Read(Attribute attribute, bool& value) const { value = Read(attribute) != 0; }
  void Read(Attribute attribute, float& value) const { value = std::bit_cast<float>(Read(attribute)); }
  // A stored mode that does not exist leaves the output as it is.
  void Read(Attribute attribute, QORVizSettingMode& mode) const;

  HRESULT Write(Attribute attribute, uint32_t value);
  HRESULT Write(Attribute attribute, bool value) { return Write(attribute, uint32_t{value}); }
  HRESULT Write(Attribute attribute, float value);
  HRESULT Write(Attribute attribute, QORVizSettingMode mode);
  HRESULT Store(Attribute attribute, uint32_t value);

  // The steps of Initialize, on a copy of the cache.
  static void ApplyDefaultValues(uint32_t* values);
  void LoadFromRepository(uint32_t* values);
  void ReadStored(Attribute attribute, uint32_t& value) const;
  uint32_t ReadCull(Attribute cull, uint32_t levelOfDetail) const;
  void ApplyFormerDefaults(uint32_t* values) const;
  static void TellChanges(const bool* hasChanged);
  void OnRepositoryUpdated(const char*, void*, QORNotification*, void*, int);

  static std::atomic<QORVizVisualizationSettingCtrl*> _instance;

  std::mutex _mutex;  // of writers
  std::atomic<uint32_t> _values[AttributeCount];
};

#undef QORNameValue
#undef QORNameColor
#undef QORDefineValue
#undef QORDefineColor
