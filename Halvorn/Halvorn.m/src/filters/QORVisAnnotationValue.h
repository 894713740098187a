#pragma once

#include <cstdint>
#include <memory>

#include "System/QORSysTypes.h"

class QORGraphicMaterial;
class QORMaterialApplication;

// How the rep at the end of an annotated path, and all below it, differs from what it is elsewhere. A value
// counts only for the properties that are overloaded; at first none is. While materials are shown, what wears
// one takes its colour and alpha from there: only another material (PropMaterial) changes them.
class QOR_EXPORT QORVisAnnotationValue {
 public:
  enum fAnnProp : uint32_t {
    PropInvisibility = 0x1,
    PropNoPick = 0x2,
    PropRGB = 0x4,
    PropAlpha = 0x8,
    PropViewMode = 0x10,
    PropMaterial = 0x20,
    PropUncut = 0x1000
  };
  enum fAnnValueViewMode : uint32_t {
    ViewMesh = 0x40,
    ViewEdge = 0x80,
    ViewWithoutWires = 0x100,
    ViewWithoutAxis = 0x200,
    ViewWithoutPoints = 0x400,
    ViewWithoutOutline = 0x800
  };
  enum fAnnValueUncut : uint32_t { ValueUncut = 0x2000 };
  // Masks of the colour, which has red in its highest byte.
  enum fAnnValueRGBA : uint32_t {
    ValueRed = 0xFF000000,
    ValueGreen = 0xFF0000,
    ValueBlue = 0xFF00,
    ValueAlpha = 0xFF,
    ValueRGB = 0xFFFFFF00,
    ValueRGBA = 0xFFFFFFFF
  };
  enum fAnnInheritanceProp : uint32_t {
    InheritRGB = PropRGB,
    InheritAlpha = PropAlpha,
    InheritViewMode = PropViewMode,
    InheritMaterial = PropMaterial,
    InheritUncut = PropUncut
  };
  // What becomes of a property that an annotation further up overloads as well.
  enum fAnnInheritanceMode : int {
    Yields = 0,     // the upper one holds
    Overrules = 1,  // this one holds
    Cancels = 2     // neither: the reps look as they do without annotations
  };

  QORVisAnnotationValue();
  QORVisAnnotationValue(const QORVisAnnotationValue& other);
  QORVisAnnotationValue& operator=(const QORVisAnnotationValue& other);
  ~QORVisAnnotationValue();
  // Each value has a material application of its own, which equals no other.
  bool operator==(const QORVisAnnotationValue& other) const;

  void OverloadProperty(fAnnProp property) { _properties |= property; }
  void DisableOverloadedProperty(fAnnProp property) { _properties &= ~property; }
  int IsPropertyOverloaded(fAnnProp property) const { return Has(property); }

  void SetPropertyValue(fAnnValueViewMode which, int on) { Set(_properties, which, on); }
  int GetPropertyValue(fAnnValueViewMode which) const { return Has(which); }
  void SetPropertyValue(fAnnValueUncut which, int on) { Set(_properties, which, on); }
  int GetPropertyValue(fAnnValueUncut which) const { return Has(which); }
  // The bytes stay where they are in the word.
  void SetPropertyValue(fAnnValueRGBA mask, unsigned rgba) { _rgba = (_rgba & ~mask) | (rgba & mask); }
  unsigned GetPropertyValue(fAnnValueRGBA mask) const { return _rgba & mask; }

  void SetInheritance(fAnnInheritanceProp property, fAnnInheritanceMode mode) {
    Set(_yielding, property, mode == Yields);
    Set(_overruling, property, mode == Overrules);
  }
  fAnnInheritanceMode GetInheritance(fAnnInheritanceProp property) const {
    return _overruling & property ? Overrules : _yielding & property ? Yields : Cancels;
  }

  // The value holds a reference; the getter adds none.
  void SetMaterial(QORGraphicMaterial* material);
  QORGraphicMaterial* GetMaterial() const { return _material; }
  // Keeps a copy. E_FAIL while there is a plain material; S_FALSE when there was none and this one is empty.
  HRESULT SetMaterialApplication(const QORMaterialApplication& application);
  // E_FAIL, or null, without one that has a material.
  HRESULT GetMaterialApplication(QORMaterialApplication& application) const;
  const QORMaterialApplication* FindMaterialApplication() const;

 private:
  static void Set(uint32_t& word, uint32_t bits, bool on) { word = on ? word | bits : word & ~bits; }
  int Has(uint32_t bits) const { return (_properties & bits) != 0; }
  bool IsMaterialAppEqual(const QORMaterialApplication* other) const;

  uint32_t _properties = ViewMesh;
  uint32_t _yielding = InheritRGB | InheritAlpha | InheritViewMode | InheritMaterial | InheritUncut;
  uint32_t _overruling = 0;
  uint32_t _rgba = ValueAlpha;
  QORGraphicMaterial* _material = nullptr;
  std::unique_ptr<QORMaterialApplication> _application;
};
