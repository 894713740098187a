/*
 * Keeps the applications of a face in a list that runs from the bottom to the top, and the mapping
 * operator that belongs to the one that is drawn. Adding and removing compare what was on top and
 * what was drawn before and after the change, and fetch the operator anew from the drawn material
 * where that matters. The applications are heap copies owned by the list, so each way out of it
 * goes with a delete. Setters on a held copy don't sort the list again, which is why some steps
 * search all of it.
 */
#include "materials/QORVisAppliedMaterial.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "materials/QORGraphicMaterial.h"
#include "materials/QORMappingOperator.h"
#include "materials/QORMaterialApplication.h"
#include "materials/QORMaterialStack.h"
#include "materials/VisMaterialApplication.h"
#include "materials/VisMaterialMapping.h"
#include "stream/QORStreamer.h"

namespace {

// Each is compared with all others when it is read.
constexpr unsigned MaxStreamed = 1000;

bool AreSame(const QORMaterialApplication& a, const QORMaterialApplication& b) {
  return a.GetGraphicMaterial() == b.GetGraphicMaterial() && a.GetLayer() == b.GetLayer();
}

}  // namespace

QORVisAppliedMaterial::~QORVisAppliedMaterial() {
  SetMappingOperator(nullptr);
  RemoveAllMaterialApplication();
}

QORMaterialApplication* QORVisAppliedMaterial::Hold(const QORMaterialApplication& application) {
  // The copy keeps a plain pointer to this face for its reports, so it must not outlive the face;
  // the destructor deletes all copies.
  return new QORHeldApplication(
      application,
      [](void* holder, bool isOther) { static_cast<QORVisAppliedMaterial*>(holder)->TellHolder(isOther); },
      this);
}

unsigned char QORVisAppliedMaterial::AddMaterialApplication(const QORMaterialApplication& application) {
  const QORMaterialApplication* const top = GetMaterialApplication();
  // Noted before the list changes, to tell at the end whether another one is drawn.
  const VisMaterialApplication* const drawn = GetDrawn();
  const bool isOnTop = top && application.IsAbove(*top);
  const auto same = std::ranges::find_if(
      _applications, [&](const QORMaterialApplication* held) { return AreSame(*held, application); });
  // A material is held once per layer. Adding it again changes something only if the new
  // application belongs above the present top; the held copy then takes its inheritance and moves
  // up.
  if (same == _applications.end()) {
    // Goes in below the first one that lies above it. With layers 3 and 1 held, layer 2 passes 3,
    // stops at 1 and gives 3, 2, 1.
    int place = 0;
    while (place < _applications.Size() && !_applications[place]->IsAbove(application)) ++place;
    _applications.InsertItem(place, Hold(application));
  } else if (isOnTop) {
    (*same)->SetMaterialInheritance(application.GetMaterialInheritance());
    MoveToTop(*same);
  }
  // One below a decal may be drawn, too.
  return isOnTop || _applications.Size() == 1 || GetDrawn() != drawn ? TakeMappingOperator() : 0;
}

unsigned char QORVisAppliedMaterial::RemoveMaterialApplication(const QORMaterialApplication& application) {
  const auto same = std::ranges::find_if(
      _applications, [&](const QORMaterialApplication* held) { return AreSame(*held, application); });
  return same != _applications.end() ? RemoveMaterialApplication(*same) : 0;
}

unsigned char QORVisAppliedMaterial::RemoveMaterialApplication(QORMaterialApplication* removed) {
  // Only addresses are compared here, so a pointer that isn't held is turned away without being
  // read.
  if (std::ranges::find(_applications, removed) == _applications.end()) return 0;
  // Both have to be asked while the application is still in the list and alive.
  const bool wasOnTop = removed == GetMaterialApplication(), wasDrawn = removed->GetVisuImpl() == GetDrawn();
  _applications.RemoveItem(removed);
  delete removed;
  if (_applications.Size() == 0) return 0;
  if (!wasOnTop) return wasDrawn ? TakeMappingOperator() : 0;
  // The one that is last now needn't be the highest, since SetMaterialInheritance leaves the
  // order; so all are compared.
  QORMaterialApplication* best = _applications[0];
  for (QORMaterialApplication* const held : _applications) {
    if (held->IsAbove(*best)) best = held;
  }
  MoveToTop(best);
  return TakeMappingOperator();
}

void QORVisAppliedMaterial::RemoveAllMaterialApplication() {
  for (QORMaterialApplication* const application : _applications) delete application;
  _applications.Empty();
}

void QORVisAppliedMaterial::SetListOfMaterialApplication(const list<QORMaterialApplication>& applications) {
  // Its own list would be emptied before it could be copied.
  if (&applications == &_applications) return;
  RemoveAllMaterialApplication();
  for (int i = 0; const QORMaterialApplication* const application = applications[i]; ++i)
    AddMaterialApplication(*application);
}

void QORVisAppliedMaterial::MoveToTop(QORMaterialApplication* application) {
  // Takes only the pointer out of the list; the application lives on and goes back in at the end.
  _applications.RemoveItem(application);
  _applications.AppendItem(application);
}

QORMaterialApplication* QORVisAppliedMaterial::GetMaterialApplication() const {
  return _applications.Size() ? _applications[_applications.Size() - 1] : nullptr;
}

const VisMaterialApplication* QORVisAppliedMaterial::GetDrawn() const {
  return VisMaterialApplication::ChooseForRep(_applications);
}

bool QORVisAppliedMaterial::CoversFace() const {
  return GetDrawn() && GetDrawn()->GetGraphicMaterial();
}

QORGraphicMaterial* QORVisAppliedMaterial::GetGraphicMaterial() const {
  const QORMaterialApplication* const top = GetMaterialApplication();
  return top ? top->GetGraphicMaterial() : nullptr;
}

unsigned QORVisAppliedMaterial::GetMaterialInheritance() const {
  const QORMaterialApplication* const top = GetMaterialApplication();
  // A face without applications answers 1, which SetGraphicMaterial then gives to the application
  // that it adds.
  return top ? top->GetMaterialInheritance() : 1;
}

void QORVisAppliedMaterial::SetMaterialInheritance(unsigned inheritance) {
  if (QORMaterialApplication* const top = GetMaterialApplication())
    top->SetMaterialInheritance(inheritance);
  else
    AddMaterialApplication(QORMaterialApplication(nullptr, inheritance, VisMaterialApplication::NoLayer));
}

void QORVisAppliedMaterial::SetGraphicMaterial(QORGraphicMaterial* material) {
  // Built before the loop, because the inheritance comes from the top application, which the loop
  // may delete.
  const QORMaterialApplication plain(material, GetMaterialInheritance(), VisMaterialApplication::NoLayer);
  // Runs backwards, so that a removal doesn't shift those still to be visited.
  for (int i = _applications.Size(); i-- > 0;) {
    if (_applications[i]->GetGraphicMaterial() == material) continue;
    delete _applications[i];
    _applications.RemoveAt(i);
  }
  if (_applications.Size() == 0) AddMaterialApplication(plain);
}

QORMappingOperator* QORVisAppliedMaterial::GetMappingOperator() const {
  const VisMaterialApplication* const drawn = GetDrawn();
  QORMappingOperator* const placed =
      drawn ? drawn->GetExplicitMappingOperator(VisMaterialEnum::eUVSlot_Default) : nullptr;
  return placed ? placed : _mapping;
}

// Operator and set are replaced independently. A face with nothing but decals can bring an
// operator that was set on it and still keep the set of ofReps.
QORVisAppliedMaterial::Mapping QORVisAppliedMaterial::ChooseMapping(const QORVisAppliedMaterial* own,
                                                                    const Mapping& ofReps) {
  Mapping chosen = ofReps;
  if (const QORMappingOperator* const mapping = own ? own->GetMappingOperator() : nullptr)
    chosen.mapping = mapping;
  if (own && own->CoversFace())
    chosen.set = &QORMaterialStackEntry{own->GetDrawn()->_GetMapping().GetExplicitMappings()}.FindMappedSet();
  return chosen;
}

uint32_t QORVisAppliedMaterial::GetMappingState() const {
  const QORMappingOperator* const mapping = GetMappingOperator();
  // No operator counts as state 0, the value that _mappedAs starts with, so a new face without one
  // is taken as mapped.
  return mapping ? mapping->GetState() : 0;
}

void QORVisAppliedMaterial::SetMappingOperator(QORMappingOperator* mapping) {
  // The new one is counted first: if it is also the old one, releasing first could destroy it.
  if (mapping) mapping->AddRef();
  if (QORMappingOperator* const old = std::exchange(_mapping, mapping)) old->Release();
}

unsigned char QORVisAppliedMaterial::TakeMappingOperator() {
  const QORGraphicMaterial* const material = CoversFace() ? GetDrawn()->GetGraphicMaterial() : nullptr;
  const bool hadOne = _mapping != nullptr;
  SetMappingOperator(material ? material->GetMappingOperator() : nullptr);
  // Answers 0 only if there was no operator before and there is none now. The same operator set
  // again still answers 1.
  return hadOne || _mapping;
}

void QORVisAppliedMaterial::Stream(QORStreamer& streamer, uint32_t settings) const {
  std::vector<const QORMaterialApplication*> written;
  for (const QORMaterialApplication* const application : _applications) {
    if (application->GetVisuImpl()->GetDecalProjector())
      streamer.ReportLoss("Files don't hold decals");
    else if (application->GetVisuImpl()->HasStreamableMaterial(streamer))
      written.push_back(application);
  }
  if (written.size() > MaxStreamed) {
    streamer.ReportLoss("Files hold 1,000 materials of a face: those at the bottom are left out");
    // The bottom is at the front: of 1,200 the first 200 go, and the top stays.
    written.erase(written.begin(), written.end() - MaxStreamed);
  }
  // Counted after the omissions, so that the number matches the records behind it.
  streamer.WriteUInt(static_cast<unsigned>(written.size()));
  for (const QORMaterialApplication* const application : written) application->Stream(streamer, settings);
}

// They keep their order: a setter may have changed what once decided it.
void QORVisAppliedMaterial::Unstream(QORStreamer& streamer, uint32_t settings) {
  unsigned count;
  streamer.ReadUInt(count);
  if (count > MaxStreamed || !streamer.CheckCount(count, 1)) return streamer.SetCorrupted();
  // Read aside first, so that a face keeps its present materials when the file turns out to be
  // corrupt.
  std::vector<QORMaterialApplication> read(count);
  for (QORMaterialApplication& application : read) application.Unstream(streamer, settings);
  if (streamer.IsCorrupted()) return;
  RemoveAllMaterialApplication();
  for (const QORMaterialApplication& application : read) {
    const auto isSame = [&](const QORMaterialApplication* held) { return AreSame(*held, application); };
    // Of two with the same material and layer the earlier, lower one stays.
    if (std::ranges::none_of(_applications, isSame)) _applications.AppendItem(Hold(application));
  }
  TakeMappingOperator();
}
