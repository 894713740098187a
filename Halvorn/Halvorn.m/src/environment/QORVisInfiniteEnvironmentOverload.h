#pragma once

#include "ambiance/QORVisAttachedStacks.h"
#include "base/QORVizBaseIUnknown.h"

class QORVisAmbiance;
class QORVisInfiniteEnvironmentExtendedData;
class QORVisPostEffects;

// Changes whichever environment a support shows, without touching it: the stack hands over a copy. First come
// Init and, where there are any, the ambiance and its post effects; then the blocks, which were made from
// them. A derived class calls SetModify when it would now change something else.
class QOR_EXPORT QORVisInfiniteEnvironmentOverload : public QORVizBaseIUnknown {
  QORDeclareClass;

  // Hosts give the values their meaning.
  enum EProperty : int {};

  QORVisInfiniteEnvironmentOverload(const QORVisInfiniteEnvironmentOverload&) = delete;
  QORVisInfiniteEnvironmentOverload& operator=(const QORVisInfiniteEnvironmentOverload&) = delete;

  virtual bool IsActivated() const { return _deactivations == 0; }
  virtual bool IsOverloaded(EProperty) const { return false; }
  // Pairs may nest.
  void DeActivate(int off);
  void SetModify() { _stacks.SetModify(); }

  // These do nothing while it is deactivated.
  void InitOverload(const QORVisAmbiance* ambiance, const QORVisInfiniteEnvironmentExtendedData& data);
  void ApplicateOverload(QORVisAmbiance& ambiance) const;
  void ApplicateOverload(QORVisPostEffects& effects) const;
  void ApplicateOverload(QORVisInfiniteEnvironmentExtendedData& data) const;

 protected:
  QORVisInfiniteEnvironmentOverload() = default;
  ~QORVisInfiniteEnvironmentOverload() override;

  virtual void Init(const QORVisAmbiance*, const QORVisInfiniteEnvironmentExtendedData&) {}
  virtual void Overload(QORVisPostEffects&) const {}
  virtual void Overload(QORVisAmbiance&) const {}
  virtual void Overload(QORVisInfiniteEnvironmentExtendedData&) const {}

  // Sets a member, and tells the stacks if that changed it.
  template <class T>
  void Change(T& member, const T& value) {
    if (member == value) return;
    member = value;
    SetModify();
  }

 private:
  friend class QORVisInfiniteEnvironmentStack;

  void Attach(QORVisInfiniteEnvironmentStack* stack) { _stacks.Attach(stack); }
  void Detach(QORVisInfiniteEnvironmentStack* stack) { _stacks.Detach(stack); }

  QORVisAttachedStacks _stacks;
  uint32_t _deactivations = 0;
};
