/*
 * Generates, from a setting's type and name, the operations that three levels share: pure virtual
 * functions for the interface, overrides for the adaptor, and the info and lock functions for the
 * controller. A call on the interface lands in the adaptor, which hands the same arguments to its
 * implementation and returns that HRESULT unchanged. The levels have to agree in names and
 * signatures, so a change to one macro needs its counterpart in the others. The controller gets no
 * value accessors from here and has to bring its own Get and Set.
 */
#pragma once

#include "System/QORSettingInfo.h"

// What setting controllers and their interfaces write for each attribute: Get<Name>, Set<Name>,
// Get<Name>Info, which also says how to lock the setting, and Set<Name>Lock.

// In the interface.
#define QORDeclareSettingInfo(Name)                          \
  virtual HRESULT Get##Name##Info(QORSettingInfo* info) = 0; \
  virtual HRESULT Set##Name##Lock(bool lock) = 0;
// The trailing arguments swallow the rest of a row, such as key, group and default, so a whole row
// can be passed: Value(bool, Gravity, "Gravity", Navigation, 0) becomes GetGravity(bool&),
// SetGravity(bool), GetGravityInfo and SetGravityLock.
#define QORDeclareSetting(Type, Name, ...)    \
  virtual HRESULT Get##Name(Type& value) = 0; \
  virtual HRESULT Set##Name(Type value) = 0;  \
  QORDeclareSettingInfo(Name)
#define QORDeclareColorSetting(Name, ...)                                        \
  virtual HRESULT Get##Name(uint32_t& red, uint32_t& green, uint32_t& blue) = 0; \
  virtual HRESULT Set##Name(uint32_t red, uint32_t green, uint32_t blue) = 0;    \
  QORDeclareSettingInfo(Name)

// In the adaptor that forwards the interface to the controller.
#define QORForwardSettingInfo(Name)                        \
  HRESULT Get##Name##Info(QORSettingInfo* info) override { \
    return this->Implementation()->Get##Name##Info(info);  \
  }                                                        \
  HRESULT Set##Name##Lock(bool lock) override {            \
    return this->Implementation()->Set##Name##Lock(lock);  \
  }
// The explicit this-> delays the lookup of Implementation() until instantiation, which an adaptor
// template needs if the function comes from a base that depends on its parameters.
#define QORForwardSetting(Type, Name, ...)           \
  HRESULT Get##Name(Type& value) override {          \
    return this->Implementation()->Get##Name(value); \
  }                                                  \
  HRESULT Set##Name(Type value) override {           \
    return this->Implementation()->Set##Name(value); \
  }                                                  \
  QORForwardSettingInfo(Name)
#define QORForwardColorSetting(Name, ...)                                      \
  HRESULT Get##Name(uint32_t& red, uint32_t& green, uint32_t& blue) override { \
    return this->Implementation()->Get##Name(red, green, blue);                \
  }                                                                            \
  HRESULT Set##Name(uint32_t red, uint32_t green, uint32_t blue) override {    \
    return this->Implementation()->Set##Name(red, green, blue);                \
  }                                                                            \
  QORForwardSettingInfo(Name)

// In the controller.
#define QORDefineSettingInfo(Controller, Name, key)                                           \
  HRESULT Get##Name##Info(QORSettingInfo* info) {                                             \
    const HRESULT result = GetInfo(key, info);                                                \
    if (SUCCEEDED(result))                                                                    \
      info->SetFunc(&Controller::Get##Name##Info, &Controller::Set##Name##Lock, this, #Name); \
    return result;                                                                            \
  }                                                                                           \
  HRESULT Set##Name##Lock(bool lock) {                                                        \
    return lock ? Lock(key) : Unlock(key);                                                    \
  }
