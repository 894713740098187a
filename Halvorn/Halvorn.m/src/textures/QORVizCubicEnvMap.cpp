/*
 * Keeps the faces of a cube map in a list, where Add leaves at most one for each orientation, and
 * creates the empty maps and blank faces of the matching class. Callers reach Add through AddFace,
 * and GetFace searches the list, whose positions begin at 1. The class with levels of detail
 * admits only faces with levels, and its unchecked casts rest on that.
 */
#include "textures/QORVizCubicEnvMap.h"

QORImplementClass(QORVizCubicEnvMap, QORTexturePixelImage);
QORImplementClass(QORVizCubicEnvMapWithMipMap, QORVizCubicEnvMap);

void QORVizCubicEnvMap::Add(QORVizFacePixelImage* face) {
  if (!Fits(face)) return;
  // RemoveAt may drop the last reference to this same face, so one is held until Append is done.
  // The exchange also moves the orientation to the end of the list.
  face->AddRef();  // it may be in the list already
  for (unsigned i = 1; i <= GetCount(); ++i) {
    if (Find(i)->GetOrientation() != face->GetOrientation()) continue;
    RemoveAt(i);
    break;
  }
  Append(face);
  face->Release();
}

QORVizFacePixelImage* QORVizCubicEnvMap::GetFace(QORViz_CubeMap orientation) const {
  // The cast turns a negative value into a large one, so one comparison rejects both ends.
  if (static_cast<unsigned>(orientation) > QORVizNegativeZ) return nullptr;
  for (unsigned i = 1; i <= GetCount(); ++i)
    if (Find(i)->GetOrientation() == orientation) return Find(i);
  return nullptr;
}

QORVizCubicEnvMap* QORVizCubicEnvMap::CreateEmpty(QORPixelImageFormat format) const {
  return CreateLike<QORVizCubicEnvMap>(format);
}

QORVizFacePixelImage* QORVizCubicEnvMap::CreateImage() const {
  return new QORVizFacePixelImage(0, 0, QORVizPositiveX, GetFormat());
}

void QORVizCubicEnvMapWithMipMap::Add(QORVizFacePixelImage* face) {
  if (QORSysDynamicCast<QORVizFaceWithMipMap>(face)) QORVizCubicEnvMap::Add(face);
}

QORVizFaceWithMipMap* QORVizCubicEnvMapWithMipMap::GetFace(QORViz_CubeMap orientation) const {
  return static_cast<QORVizFaceWithMipMap*>(QORVizCubicEnvMap::GetFace(orientation));
}

unsigned QORVizCubicEnvMapWithMipMap::GetMipMapCount() const {
  return GetCount() > 0 ? static_cast<QORVizFaceWithMipMap*>(Find(1))->GetMipMapCount() : 0;
}

QORVizCubicEnvMapWithMipMap* QORVizCubicEnvMapWithMipMap::CreateEmpty(QORPixelImageFormat format) const {
  return CreateLike<QORVizCubicEnvMapWithMipMap>(format);
}

QORVizFacePixelImage* QORVizCubicEnvMapWithMipMap::CreateImage() const {
  return new QORVizFaceWithMipMap(0, 0, QORVizPositiveX, GetFormat());
}

bool QORVizCubicEnvMapWithMipMap::HasInnerCount(const QORVizFacePixelImage* face, unsigned, unsigned,
                                                unsigned count) const {
  return static_cast<const QORVizFaceWithMipMap*>(face)->GetMipMapCount() == count;
}
