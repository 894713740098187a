/*
 * Judges a primitive by sending a fresh visitor through it; the visits can only clear the verdict,
 * so one refusal stands until Reset.
 */
#include "drawinfo/vGPSetSupportVisitor.h"

#include "primitives/QOR3DFaceGP.h"
#include "primitives/QOR3DLineGP.h"
#include "shapes/QOR3DCylinderGP.h"

bool vGPSetSupportVisitor::Supports(const QORGraphicPrimitive& gp) {
  vGPSetSupportVisitor visitor;
  gp.Visit(visitor);
  return visitor.IsSupported();
}

void vGPSetSupportVisitor::Visit3DCylinderGP(const QOR3DCylinderGP& gp) {
  // The exact class is required, so a derived cylinder is refused.
  _isSupported &= gp.GetMetaObject() == QOR3DCylinderGP::MetaObject();
}

void vGPSetSupportVisitor::Visit3DFaceGP(const QOR3DFaceGP& gp) {
  constexpr int NeedsAllArrays = 0x40;
  const int mode = gp.GetAllocMode();
  // Without the 0x40 bit only arrays that exist must be copied: a face with vertices and normals
  // but no textures needs just those two bits.
  const int needed = mode & NeedsAllArrays ? int{QORCopyArrays}
                                           : (gp.HasVertices() ? QORCopyPositions : 0) |
                                                 (gp.HasNormals() ? QORCopyNormals : 0) |
                                                 (gp.HasTextures() ? QORCopyTextureCoordinates : 0);
  _isSupported &= (mode & needed) == needed;
}

void vGPSetSupportVisitor::Visit3DLineGP(const QOR3DLineGP& gp) {
  _isSupported &= gp.GetAllocMode() && !gp.IsMarked();
}
