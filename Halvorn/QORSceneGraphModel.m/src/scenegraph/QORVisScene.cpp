/*
 * Answers questions about a scene by passing them to the QORVisSceneImpl that it creates and
 * deletes with itself. The lists are copies, so one taken earlier doesn't follow later changes to
 * the scene.
 */
#include "scenegraph/QORVisScene.h"

#include "scenegraph/QORVisSceneImpl.h"

// The set is sorted, and this keeps its order: the identifiers come out rising.
static std::vector<uint32_t> ToList(const std::set<uint32_t>& ids) {
  return {ids.begin(), ids.end()};
}

QORVisScene::QORVisScene() : _impl(new QORVisSceneImpl) {}

QORVisScene::~QORVisScene() {
  delete _impl;
}

uint32_t QORVisScene::GetActiveCameraID() const {
  return _impl->GetActiveCamera();
}

uint32_t QORVisScene::GetActiveAmbianceID() const {
  return _impl->GetActiveAmbiance();
}

std::vector<uint32_t> QORVisScene::GetActorIDs() const {
  return ToList(_impl->GetActorIDs());
}

std::vector<uint32_t> QORVisScene::GetCameraIDs() const {
  return ToList(_impl->GetCameraIDs());
}

std::vector<uint32_t> QORVisScene::GetLightIDs() const {
  return ToList(_impl->GetLightIDs());
}

std::vector<uint32_t> QORVisScene::GetAmbianceIDs() const {
  return ToList(_impl->GetAmbianceIDs());
}

std::vector<uint32_t> QORVisScene::GetMapIDs() const {
  return ToList(_impl->GetMapIDs());
}
