#pragma once

#include <cstdint>

#include "System/QORUnicodeString.h"

// Describes one parameter of a material model.
class QOR_EXPORT VisMaterialParameter {
 public:
  enum Type : int32_t {
    eInvalid = 0,
    eFloat = 1,
    eFloatParam = 2,  // floats, or a texture in their place
    eTexture = 3,
    eInt = 4
  };

  // A valid parameter has at least one element: 0 stands for 1.
  VisMaterialParameter(const QORUnicodeString& name = {}, Type type = eInvalid, int elementCount = 0,
                       unsigned char gammaCorrection = 0, unsigned char madSupported = 0);
  VisMaterialParameter(const VisMaterialParameter&) = default;
  VisMaterialParameter& operator=(const VisMaterialParameter&) = default;
  virtual ~VisMaterialParameter() = default;

  const QORUnicodeString& GetName() const { return _name; }
  Type GetType() const { return Type{_type}; }
  int GetNumberOfElements() const { return _elementCount; }
  unsigned char IsTexturable() const { return _type == eFloatParam || _type == eTexture; }
  // A colour that is converted on its way into a performance material.
  unsigned char IsGammaCorrection() const { return _gammaCorrection; }
  void SetGammaCorrection(unsigned char on) { _gammaCorrection = on & 1; }
  // A material may multiply the value or the texels, and add to them.
  unsigned char IsMADSupported() const { return _madSupported; }

  // Leaves out whether modifiers are supported.
  bool operator==(const VisMaterialParameter& other) const;

  // The names of the types in documents; eInvalid and an empty text for what is none.
  static Type Convert(const char* iStr);
  static const char* Convert(Type type);

 private:
  QORUnicodeString _name;
  int32_t _elementCount;
  uint8_t _type;
  bool _gammaCorrection;
  bool _madSupported;
};
