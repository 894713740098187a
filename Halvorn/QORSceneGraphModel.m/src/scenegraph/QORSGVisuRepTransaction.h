#pragma once

#include <cstdint>

#include "System/QORExport.h"
#include "System/QORSysTypes.h"

class QOR3DCustomRepDrawableData;
class QORRep;

// What stands behind a QORSGVisuRepTransaction: the order in which the engine paints the rep. Setters answer
// S_FALSE when nothing changes, and tell the rep's observers otherwise.
class QOR_EXPORT QORSGVisuRepTransactionImpl {
 public:
  explicit QORSGVisuRepTransactionImpl(QORRep& rep) : _rep(rep) {}
  virtual ~QORSGVisuRepTransactionImpl() = default;

  QORRep& GetRep() const { return _rep; }
  HRESULT SetDrawingPriority(uint16_t priority);
  // E_UNEXPECTED while the rep has no drawable data.
  HRESULT GetDrawingPriority(uint16_t& priority) const;
  // With 1, the priority of the rep's attributes also holds for primitives of no particular type.
  HRESULT SetAttributePriorityUsageForNoneType(uint8_t value);
  bool IsAttributePriorityUsedForNoneType() const;

  // Null for any class but QOR3DCustomRep itself.
  static QOR3DCustomRepDrawableData* CreateOrGetCustomRepDrawableData(QORRep& rep);
  static QOR3DCustomRepDrawableData* GetCustomRepDrawableData(QORRep& rep);

 private:
  HRESULT PriorityChanged();

  QORRep& _rep;
};

// Sets at once how the engine treats a custom rep, which must outlive the transaction; the settings stay with
// the rep. For a rep of any other class, also a derived one, everything answers E_UNEXPECTED or false.
class QOR_EXPORT QORSGVisuRepTransaction {
 public:
  explicit QORSGVisuRepTransaction(QORRep& rep) : _impl(rep) {}
  virtual ~QORSGVisuRepTransaction() = default;

  // 1: the rep is compiled and observed, if its primitives allow it. 0: it is left to the renders.
  HRESULT SetOptimizedMode(uint8_t mode);
  // Whether a mode was set, either one.
  bool IsInOptimizedMode() const;
  QORSGVisuRepTransactionImpl* GetImpl() { return &_impl; }

 private:
  QORSGVisuRepTransactionImpl _impl;
};
