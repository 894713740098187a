/*
 * Implements the material record of a draw, which answers with neutral values while it has no
 * material application.
 */
#include "drawinfo/vGfxAttrib.h"

#include "materials/VisMaterialApplication.h"

vGfxAttribMat::vGfxAttribMat(const QORGraphicAttributeSet& set, VisMaterialApplication* application)
    : gas(set), _application(application) {}
// These are defined here because the header only declares VisMaterialApplication, while this file
// includes it.
vGfxAttribMat::vGfxAttribMat(const vGfxAttribMat&) = default;
vGfxAttribMat& vGfxAttribMat::operator=(const vGfxAttribMat&) = default;
vGfxAttribMat::~vGfxAttribMat() = default;

void vGfxAttribMat::SetMaterialApplication(VisMaterialApplication* application) {
  _application = application;
}

unsigned vGfxAttribMat::GetInheritance() const {
  constexpr unsigned InheritanceBits = 3;
  // Keeps the two low bits, so that 6 becomes 2.
  return _application ? _application->GetInheritance() & InheritanceBits : 0;
}

unsigned vGfxAttribMat::GetLayer() const {
  return _application ? _application->GetLayer() : VisMaterialApplication::NoLayer;
}
