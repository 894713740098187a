/*
 * Reports the use of the retired material and puts default materials in its place.
 */
#include "materials/QORVisFrontBackMaterial.h"

#include "System/QORCheck.h"
#include "System/QORHolder.h"
#include "stream/QORStreamer.h"

void QORVisFrontBackMaterial::Report() {
  CheckFailure__(
      "QORVisFrontBackMaterial class has been deprecated. Use CGFX/PKFVX effects to get front back materials "
      "instead.",
      __FILE__, __LINE__);
}

QORGraphicMaterial& QORVisFrontBackMaterial::GetDefault() {
  // Created at the first call and shared by all objects of the class.
  static QORGraphicMaterial* const material = new QORGraphicMaterial;
  return *material;
}

void QORVisFrontBackMaterial::Stream(QORStreamer& streamer, int unused) {
  Report();
  if (!GetStreamable()) return;
  streamer.ReportLoss("A front/back material is written as a default material");
  // A fresh one, as the shared default may have been changed through GetFrontMaterial.
  QORHolder<QORGraphicMaterial>(new QORGraphicMaterial)->Stream(streamer, unused);
}
