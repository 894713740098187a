#pragma once

#include "filters/QORVisContextFilterValue.h"
#include "filters/QORVisFilter.h"
#include "filters/QORVisPathEntry.h"
#include "filters/QORVisPathStrategy.h"

class IVisSGContextFilter;

class QOR_EXPORT QORVisContextFilterPath : public QORVisPathEntry {
 public:
  using QORVisPathEntry::QORVisPathEntry;

  const QORVisContextFilterValue& GetValue() const { return _value; }
  void SetValue(const QORVisContextFilterValue& value) { _value = value; }

  bool IsInvisible() const override { return _value.IsInvisible(); }
  bool IsNotPickable() const override { return _value.IsNotPickable(); }
  void Publish(QORVisPublisher& publisher) const override;

 private:
  QORVisContextFilterValue _value;
};

// Shows chosen occurrences below it in a context of their own; in negative mode nothing else is shown. Paths
// are named and resolved as those of a QORVisAnnotation, but a value acts like the attributes of a rep that
// hands them down: the uppermost holds.
class QOR_EXPORT QORVisContextFilter : public QORVisFilter {
 public:
  // Null without a strategy.
  static QORVisContextFilter* Create(QORVisContextFilterStrategy* strategy, unsigned negativeMode);
  static void* operator new(size_t size) noexcept;
  static void operator delete(void* filter);
  HRESULT QueryInterface(const GUID& iid, void** out) override;
  IVisSGContextFilter* GetIVisSGContextFilter() const;

  static constexpr unsigned _sQORVisContextFilterType = 9;
  static unsigned GetFilterType() { return _sQORVisContextFilterType; }
  int IsATypeOfFilter(unsigned type) const override;
  unsigned GetNegativeVisibilityMode() const;
  // With a reference for the caller.
  HRESULT GetStrategy(QORVisContextFilterStrategy*& strategy) const;

  // Both are copied; a path that it has already gets the new value. In negative mode none is invisible.
  HRESULT AddPath(QORPathElement* path, const QORVisContextFilterValue& value);
  HRESULT RemovePath(QORPathElement* path);
  void Empty();
  // Resolves the new paths at once.
  void Initialize();

  // Only the paths that are not resolved yet; they stay the filter's.
  unsigned GetNumPaths() const;
  HRESULT GetPath(unsigned index, QORVisContextFilterPath*& path) const;

  // S_OK or E_FAIL, by the values of the path and of its beginnings.
  HRESULT IsPathVisible(QORPathElement* path) const;
  HRESULT IsAxesMadeVisible(QORPathElement* path) const;
  HRESULT IsPointsMadeVisible(QORPathElement* path) const;
  HRESULT IsWiresMadeVisible(QORPathElement* path) const;

 protected:
  QORVisContextFilter(QORVisContextFilterStrategy& strategy, unsigned negativeMode);
  ~QORVisContextFilter() override;
};
