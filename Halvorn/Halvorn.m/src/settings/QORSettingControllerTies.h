/*
 * Lets a class serve an interface without deriving from it: each adaptor derives from the
 * interface's tie and hands calls to the object behind Implementation. Arguments and results pass
 * through unchanged, so the class only needs methods that fit these calls.
 */
#pragma once

#include "System/QORISysSettingController.h"
#include "System/QORInstantiateComponent.h"
#include "System/QORTie.h"

// Adaptors that all setting controllers need.

template <class Controller>
class TIEQORISysSettingController final : public QORTie<QORISysSettingController, Controller> {
 public:
  using QORTie<QORISysSettingController, Controller>::QORTie;
  // The base depends on the template parameter, so its members are found only through this->.
  HRESULT Commit(int option) override { return this->Implementation()->Commit(option); }
  HRESULT ResetToAdminValues(const char* const* attributes, int count) override {
    return this->Implementation()->ResetToAdminValues(attributes, count);
  }
  HRESULT Rollback() override { return this->Implementation()->Rollback(); }
  HRESULT SaveRepository(const char* where) override { return this->Implementation()->SaveRepository(where); }
};

// The extension hands out the controller when the component is asked for.
template <class Extension>
class TIEQORICreateInstance final : public QORTie<QORICreateInstance, Extension> {
 public:
  using QORTie<QORICreateInstance, Extension>::QORTie;
  HRESULT CreateInstance(void** out) override { return this->Implementation()->CreateInstance(out); }
};
