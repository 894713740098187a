#include "reps/QOR3DLightSourceRep.h"

#include <utility>

#include "environment/QORVisLightSourceManager.h"
#include "occurrence/VisSGObservableStatus.h"
#include "primitives/QOR3DLightSourceGP.h"
#include "primitives/QORPrimitiveStream.h"
#include "render/QORRender.h"
#include "stream/QORStreamer.h"

QORImplementClass(QOR3DLightSourceRep, QOR3DRep);

QOR3DLightSourceRep::QOR3DLightSourceRep(Flag isRead)
    : _isRead(std::move(isRead)),
      _gp(new QOR3DLightSourceGP(QORDirectionalLight, QORLightSourceMode{}, QORMathPointf(),
                                 QORMathDirectionf(0, 0, 0), 180, 0, 1, 0, 0)) {
  constexpr float ambient[] = {0, 0, 0, 1}, diffuse[] = {0.5f, 0.5f, 0.5f, 1},
                  specular[] = {0.7f, 0.7f, 0.7f, 1};
  _gp->SetColor(ambient, diffuse, specular);
  SetShowFreeMode(1);
  QORVisLightSourceManager::Instanciate();
  _place = QORVisLightSourceManager::Get()->Add(this);
}

QOR3DLightSourceRep::~QOR3DLightSourceRep() {
  QORVisLightSourceManager::Get()->Remove(_place);
  QORVisLightSourceManager::Release();
}

QOR3DLightSourceRep* QOR3DLightSourceRep::CreateRep() {
  return Create(nullptr);
}

QOR3DLightSourceRep* QOR3DLightSourceRep::CreateRep(const QORStreamer& streamer) {
  return Create(streamer.GetEndFlag());
}

QOR3DLightSourceRep* QOR3DLightSourceRep::Create(Flag isRead) {
  QOR3DLightSourceRep* const light = new QOR3DLightSourceRep(std::move(isRead));
  if (light) VisSGObservableStatus::SetObservable(*light, 1);
  return light;
}

void QOR3DLightSourceRep::SetShadowFlag(unsigned char on) {
  if (std::exchange(_shadowFlag, on) != on) SetInvalid();
}

QORGraphicPrimitive* QOR3DLightSourceRep::GetGeomElement(int index) {
  return index == 0 ? _gp.get() : nullptr;
}

int QOR3DLightSourceRep::GetGeomIndex(const QORGraphicPrimitive* gp) {
  return gp == _gp.get() ? 0 : -1;
}

void QOR3DLightSourceRep::DrawShading(QORRender& render, int) {
  if (render.ViewMode(~0)) _gp->Draw(render);
}

void QOR3DLightSourceRep::Stream(QORStreamer& streamer, int writeTag) {
  QOR3DRep::Stream(streamer, writeTag);
  QORPrimitiveStream::Write(streamer, *_gp);
  streamer.WriteUChar(_shadowFlag);
}

void QOR3DLightSourceRep::UnStream(QORStreamer& streamer) {
  QOR3DRep::UnStream(streamer);
  QORHolder<QORGraphicPrimitive> gp(QORPrimitiveStream::Read(streamer));
  if (gp->GetMetaObject() != QOR3DLightSourceGP::MetaObject()) return streamer.SetCorrupted();
  _gp.reset(static_cast<QOR3DLightSourceGP*>(gp.release()));
  streamer.ReadUChar(_shadowFlag);
}
