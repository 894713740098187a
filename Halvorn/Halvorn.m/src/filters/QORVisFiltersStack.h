#pragma once

#include <any>
#include <array>
#include <climits>
#include <vector>

#include "filters/l_QORVisFilter.h"

// The filters that a traversal is under, the last one on top, and the layers they leave out.
class QOR_EXPORT QORVisFiltersStack {
 public:
  static constexpr int LayerCount = 1024;

  static QORVisFiltersStack* Create() { return new QORVisFiltersStack; }
  QORVisFiltersStack(const QORVisFiltersStack&) = delete;
  QORVisFiltersStack& operator=(const QORVisFiltersStack&) = delete;
  void AddRef() { ++_references; }
  void Release();

  bool IsEmpty() const { return _filters.empty(); }
  // From the bottom up.
  const std::vector<l_QORVisFilter*>& GetFilters() const { return _filters; }
  // Holds a reference; null is ignored.
  void PushFilter(l_QORVisFilter* filter);
  // The last one that is this letter, or stands for it; null when there is none.
  l_QORVisFilter* FindFilter(const l_QORVisFilter& letter) const;
  void PopFilter();

  // Combined with the mask below, a layer is out when either says so.
  void PushLayerMask(const unsigned char mask[LayerCount], int combine);
  void PopLayerMask();
  void GetLayerMask(unsigned char mask[LayerCount]) const;
  bool IsLayerMasked(unsigned layer) const { return !_layerMasks.empty() && _layerMasks.back()[layer]; }

  // What a filter finds at its push and puts back at its pop. It is kept here, as one filter may be in nested
  // bags, and in several traversals at once.
  template <class T>
  void Save(const T& state) {
    _saved.emplace_back(state);
  }
  template <class T>
  T Restore() {
    const T state = std::any_cast<T>(_saved.back());
    _saved.pop_back();
    return state;
  }

  // Asks from the top down until a filter leaves the rep out. The reason is written only when one of these
  // lowest filters gives one.
  int IsFiltered(QORRep& rep, QORRender& render, VisFilteringEnums& reason, int lowest = INT_MAX) const;
  void FilterRepresentation(QORRep& rep, QORRender& render) const;
  void EndFilterRepresentation(QORRep& rep, QORRender& render) const;

  // The same for visitors. Without any filter the answer is not written.
  HRESULT IsFiltered(IVisSGNode& node, VisSGVisitor& visitor, int& filtered) const;
  HRESULT FilterSGNode(IVisSGNode& node, VisSGVisitor& visitor) const;
  HRESULT EndFilterSGNode(IVisSGNode& node, VisSGVisitor& visitor) const;
  HRESULT IsSGPointFiltered(_VisDataType type, const void* point, VisSGVisitor& visitor, int& filtered) const;
  HRESULT IsSGLineFiltered(_VisDataType type, const void* p1, const void* p2, VisSGVisitor& visitor,
                           int& filtered) const;
  HRESULT IsSGTriangleFiltered(_VisDataType type, const void* p1, const void* p2, const void* p3,
                               VisSGVisitor& visitor, int& filtered) const;

 private:
  QORVisFiltersStack() = default;
  ~QORVisFiltersStack();

  std::vector<l_QORVisFilter*> _filters;
  std::vector<std::array<unsigned char, LayerCount>> _layerMasks;
  std::vector<std::any> _saved;
  int _references = 1;
};
