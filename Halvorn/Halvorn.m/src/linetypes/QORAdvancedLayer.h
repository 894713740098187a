/*
 * Holds the looks of layers, overrides that pair a look with a layer number, and two containers
 * for them. The table and the filter both keep their entries in QORNumberedValues and pass calls
 * straight on to it. Looks and overrides are plain values that are copied in and out, with IsEqual
 * and GetHash built on the same fields.
 */
#pragma once

#include "filters/QORVisFilter.h"
#include "linetypes/QORACADdata.h"
#include "linetypes/QORHashNumbers.h"
#include "linetypes/QORNumberedValues.h"

// The look of a layer of a drawing. The library keeps it for those who draw drafting content.
class QOR_EXPORT QORAdvancedLayer {
 public:
  static constexpr unsigned MaxTransparency = 100, MaxLineWeight = 25;

  virtual ~QORAdvancedLayer() = default;

  // Each output may be null. A component above 255 becomes 0.
  void GetColorRGB(unsigned* red, unsigned* green, unsigned* blue) const;
  void SetColorRGB(unsigned red, unsigned green, unsigned blue);
  bool IsFrozen() const { return _look.isFrozen; }
  void SetFrozen(bool on) { _look.isFrozen = on; }
  // Above their maximum these two become 1.
  unsigned GetTransparency() const { return _look.transparency; }
  // 100 is kept and 101 becomes 1. The check comes before the value is narrowed to a byte;
  // otherwise 256 would turn into 0.
  void SetTransparency(unsigned percent) { _look.transparency = percent <= MaxTransparency ? percent : 1; }
  uint16_t GetLineWeight() const { return _look.lineWeight; }
  // The limit also makes the weight fit the byte in which Look keeps it.
  void SetLineWeight(uint16_t weight) { _look.lineWeight = weight <= MaxLineWeight ? weight : 1; }
  uint16_t GetLineTypeIndex() const { return _look.lineTypeIndex; }
  // Stored unchecked, as a layer does not know the table of line types.
  void SetLineTypeIndex(uint16_t index) { _look.lineTypeIndex = index; }
  float GetLineScale() const { return _look.lineScale; }
  void SetLineScale(float scale) { _look.lineScale = scale; }

  bool IsEqual(const QORAdvancedLayer& other) const { return _look == other._look; }
  size_t GetHash() const;

 private:
  struct Look {
    // Compares member by member, so padding bytes do not count and a new field is included by
    // itself. A scale that is NaN makes a look unequal even to itself.
    bool operator==(const Look&) const = default;

    // A new layer starts with all of these at zero or false, its line scale included.
    uint8_t red, green, blue, transparency, lineWeight;
    bool isFrozen;
    uint16_t lineTypeIndex;
    float lineScale;
  } _look = {};
};

// Another look for the layer of this number.
class QOR_EXPORT QORAdvancedLayerOverride {
 public:
  virtual ~QORAdvancedLayerOverride() = default;

  uint32_t GetLayerNumber() const { return _number; }
  void SetLayerNumber(uint32_t number) { _number = number; }
  // Gives access to the stored layer itself; a change through it also changes what IsEqual and
  // GetHash answer.
  QORAdvancedLayer& GetAdvancedLayerOverride() { return _layer; }
  const QORAdvancedLayer& GetAdvancedLayerOverride() const { return _layer; }
  void SetAdvancedLayerOverride(const QORAdvancedLayer& layer) { _layer = layer; }

  // The number counts too: the same look for layers 3 and 4 makes two different overrides.
  bool IsEqual(const QORAdvancedLayerOverride& other) const {
    return _number == other._number && _layer.IsEqual(other._layer);
  }
  size_t GetHash() const { return QORHashNumbers(_layer.GetHash(), _number); }

 private:
  uint32_t _number = 0;
  QORAdvancedLayer _layer;
};

// The layers of a drawing, see QORNumberedValues.
class QOR_EXPORT QORAdvancedLayerTable : public QORACADdata {
 public:
  HRESULT AddAdvancedLayer(const QORAdvancedLayer& layer, uint32_t& id) { return _layers.Add(layer, id); }
  HRESULT GetAdvancedLayer(uint32_t id, QORAdvancedLayer& layer) const { return _layers.Get(id, layer); }
  HRESULT SetAdvancedLayer(uint32_t id, const QORAdvancedLayer& layer) { return _layers.Set(id, layer); }
  uint32_t GetNumberOfAdvancedLayers() const { return _layers.Size(); }
  // Replaces the version in QORACADdata, which does nothing.
  void Empty() override { _layers.Empty(); }

 private:
  QORNumberedValues<QORAdvancedLayer> _layers;
};

// Carries overrides to where filters go; it filters nothing itself.
class QOR_EXPORT QORAdvancedLayerOverrideFilter : public QORVisFilter {
 public:
  // Must be spelled out, because declaring a copy constructor removes the implicit default one.
  QORAdvancedLayerOverrideFilter() = default;
  QORAdvancedLayerOverrideFilter(const QORAdvancedLayerOverrideFilter&) = default;
  QORAdvancedLayerOverrideFilter& operator=(const QORAdvancedLayerOverrideFilter&) = default;

  HRESULT AddLayerOverride(const QORAdvancedLayerOverride& value, uint32_t& id) {
    return _overrides.Add(value, id);
  }
  HRESULT GetLayerOverride(uint32_t id, QORAdvancedLayerOverride& value) const {
    return _overrides.Get(id, value);
  }
  HRESULT SetLayerOverride(uint32_t id, const QORAdvancedLayerOverride& value) {
    return _overrides.Set(id, value);
  }
  uint32_t GetNumberOfLayerOverrides() const { return _overrides.Size(); }
  void Empty() { _overrides.Empty(); }

 protected:
  // Protected, so that outside code can neither delete a filter directly nor hold one as a local
  // variable.
  ~QORAdvancedLayerOverrideFilter() override;

 private:
  QORNumberedValues<QORAdvancedLayerOverride> _overrides;
};
