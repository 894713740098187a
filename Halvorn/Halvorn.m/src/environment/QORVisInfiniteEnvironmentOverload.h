#pragma once

#include "ambiance/QORVisAttachedStacks.h"
#include "base/QORVizBaseIUnknown.h"

struct QORVisInfiniteEnvironmentExtendedData;

// Changes whichever environment a support shows, without touching it: the stack hands Overload a copy. A
// derived class calls SetModify when it would now change something else.
class QOR_EXPORT QORVisInfiniteEnvironmentOverload : public QORVizBaseIUnknown {
  QORDeclareClass;

  QORVisInfiniteEnvironmentOverload(const QORVisInfiniteEnvironmentOverload&) = delete;
  QORVisInfiniteEnvironmentOverload& operator=(const QORVisInfiniteEnvironmentOverload&) = delete;

  virtual bool IsActivated() const { return _deactivations == 0; }
  // Pairs may nest.
  void DeActivate(int off);
  void SetModify() { _stacks.SetModify(); }
  void ApplicateOverload(QORVisInfiniteEnvironmentExtendedData& data) const;

 protected:
  QORVisInfiniteEnvironmentOverload() = default;
  ~QORVisInfiniteEnvironmentOverload() override;

  virtual void Overload(QORVisInfiniteEnvironmentExtendedData&) const {}

 private:
  friend class QORVisInfiniteEnvironmentStack;

  QORVisAttachedStacks _stacks;
  uint32_t _deactivations = 0;
};
