#pragma once

#include <span>
#include <vector>

#include "System/QORHolder.h"
#include "reps/QOR3DBagRep.h"

class QORFilterNotification;
class QORNotification;
class QORVisFilter;
class VisSGFilterVisitor;

// A bag with filters, which act on all that lies below it. It tells observers of their changes, and has them
// updated whenever its bounds are computed.
class QOR_EXPORT QOR3DFilterBagRep : public QOR3DBagRep {
  QORDeclareClass;

  enum ZModeFilterEnum : int { NoZModeFilter = -1, ZModeOn = 0, ZModeOff = 1 };

  static QOR3DFilterBagRep* CreateRep();
  static void* operator new(size_t size) noexcept;
  static void operator delete(void* rep);
  // The copy has the same filters. Assignment takes nothing but those.
  QOR3DFilterBagRep(const QOR3DFilterBagRep& source);
  QOR3DFilterBagRep& operator=(const QOR3DFilterBagRep& source);

  // The bag keeps a reference on each, and has each once. Renders meet them in this order.
  HRESULT AddFilter(QORVisFilter* filter);
  HRESULT RemoveFilter(QORVisFilter* filter);
  void EmptyFilters();
  const std::vector<QORHolder<QORVisFilter>>& GetFilters() const { return _filters; }
  // How many are of a type; 0 for the type that all have.
  int GetFilterNumber(unsigned type) const;
  void Visit(VisSGFilterVisitor& visitor) const;

  // By the last filter of their kind; E_FAIL without one. The value has the modes of both impositions.
  HRESULT GetGASFilterAttribute(QORGraphicAttributeSet& attributes) const;
  HRESULT GetGASInheritFilterValue(int& value) const;
  ZModeFilterEnum GetZModeFilterValue() const;
  // By the first filter of their kind.
  HRESULT GetLayerFilter(unsigned char* hidden) const;
  HRESULT GetRepViewModeInFilter(int& viewMode) const;
  // Of all its layer filters.
  void UpdateLayerFilter(const unsigned char* shown);
  // Whether an annotation shows hidden reps, which then count for the bounds.
  bool HasAFForceShowMode() const { return _forceShowCount != 0; }
  // What counts in the bag where the bounds of this content are asked for.
  QORContent GetMeasuredContent(QORContent asked) const {
    return HasAFForceShowMode() ? QORContent::Whole : asked;
  }

  // Filters without a record are left out, and reported unless their streaming was switched off.
  void Stream(QORStreamer& streamer, int writeTag) override;
  void UnStream(QORStreamer& streamer) override;

  void DrawShading(QORRender& render, int inside) override;
  void ComputeBoundingElement(int show) override;
  unsigned GetSizeInBytes(int mode) override;

 protected:
  QOR3DFilterBagRep();
  ~QOR3DFilterBagRep() override;

  bool MeasureContent(QORContent content) override;

  void PushFilters(QORRender& render) const override;
  void PopFilters(QORRender& render) const override;

  void UpdateFilterCB(const char* event, void* sender, QORNotification* notification, void* data, int id);
  // Tells the observers that a filter changed.
  void UpdateFilter(QORVisFilter* filter, QORFilterNotification* notification);
  // The bag is observable only while a render engine can do what its filters do.
  void CheckFiltersForObserver();
  // The rendering styles in its record, which only bags of products have.
  virtual std::span<unsigned> GetStyles() { return {}; }

 private:
  class Adapter;

  void Hold(QORVisFilter& filter);
  QORHolder<QORVisFilter> Drop(size_t index);
  void SetForceShowCount(int count);

  std::vector<QORHolder<QORVisFilter>> _filters;
  std::vector<int> _subscriptions;  // one for each filter
  int _forceShowCount = 0;
  bool _wantsObservable = false;
};
