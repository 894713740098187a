#pragma once

#include "linetypes/QORACADdata.h"
#include "linetypes/QORCustomLineType.h"
#include "linetypes/QORNumberedValues.h"

class QORUnicodeString;

// The line types and the line weights of a drawing, see QORNumberedValues. Each table is saved as a JSON
// document. Reading one adds its entries, up to the first that is faulty; a newer version is refused.

class QOR_EXPORT QORCustomLineTypeTable : public QORACADdata {
 public:
  HRESULT AddCustomLineType(const QORCustomLineType& type, uint32_t& id) { return _types.Add(type, id); }
  HRESULT GetCustomLineType(uint32_t id, QORCustomLineType& type) const { return _types.Get(id, type); }
  HRESULT SetCustomLineType(uint32_t id, const QORCustomLineType& type) { return _types.Set(id, type); }
  uint32_t GetNumberOfCustomLineTypes() const { return _types.Size(); }
  void Empty() override { _types.Empty(); }
  bool IsEqual(const QORCustomLineTypeTable& other) const { return _types.IsEqual(other._types); }

  virtual HRESULT Stream(QORUnicodeString& document) const;
  virtual HRESULT UnStream(const char* document, float& version);

 private:
  QORNumberedValues<QORCustomLineType> _types;
};

class QOR_EXPORT QORCustomLineWeightTable : public QORACADdata {
 public:
  HRESULT AddCustomLineWeight(const QORCustomLineWeight& weight, uint32_t& id) {
    return _weights.Add(weight, id);
  }
  HRESULT GetCustomLineWeight(uint32_t id, QORCustomLineWeight& weight) const {
    return _weights.Get(id, weight);
  }
  HRESULT SetCustomLineWeight(uint32_t id, const QORCustomLineWeight& weight) {
    return _weights.Set(id, weight);
  }
  uint32_t GetNumberOfCustomLineWeights() const { return _weights.Size(); }
  void Empty() override { _weights.Empty(); }
  bool IsEqual(const QORCustomLineWeightTable& other) const { return _weights.IsEqual(other._weights); }

  virtual HRESULT Stream(QORUnicodeString& document) const;
  virtual HRESULT UnStream(const char* document, float& version);

 private:
  QORNumberedValues<QORCustomLineWeight> _weights;
};
