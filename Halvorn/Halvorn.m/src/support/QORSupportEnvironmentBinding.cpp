/*
 * Swaps a support's root environment for one made from an ambiance and remembers the root it
 * displaced, so that Apply can put it back.
 */
#include "support/QORSupportEnvironmentBinding.h"

#include "ambiance/QORVisAmbiance.h"
#include "ambiance/QORVisInfiniteEnvironment.h"
#include "support/QORSupport.h"
#include "support/l_QORSupport.h"

QORSupportEnvironmentBinding::QORSupportEnvironmentBinding(QORSupport& support,
                                                           QORVisInfiniteEnvironment* environment)
    : _support(support), _kept(environment) {}

QORSupportEnvironmentBinding::~QORSupportEnvironmentBinding() = default;

void QORSupportEnvironmentBinding::Show(QORVisAmbiance& ambiance) {
  auto* const root = const_cast<QORVisInfiniteEnvironment*>(_support.GetLetter().GetRootInfEnv());
  if (root == _shown && &ambiance == _ambiance) return;
  // A root equal to _shown was put there by an earlier Show; keeping it would lose the environment
  // that Apply has to give back.
  if (root != _shown) SetEnvironment(root);
  _ambiance = &ambiance;
  _shown =
      QORHandler<QORVisInfiniteEnvironment>::Adopt(QORVisInfiniteEnvironment::Create(&ambiance, nullptr));
  _support.SetInfiniteEnvironment(_shown.Get());
}

void QORSupportEnvironmentBinding::SetEnvironment(QORVisInfiniteEnvironment* environment) {
  _kept = environment;
}

void QORSupportEnvironmentBinding::Apply() const {
  _support.SetInfiniteEnvironment(_kept.Get());
}
