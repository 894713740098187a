#pragma once

#include <memory>
#include <unordered_map>
#include <vector>

#include "System/QORRawColl.h"
#include "System/QORUnicodeString.h"
#include "materials/QORVisAppliedMaterial.h"

// Some faces of a rep, by their indices, with a name and with the materials that lie on just these.
class QOR_EXPORT QORGroupOfFacesWithMaterials {
 public:
  QORGroupOfFacesWithMaterials() = default;
  explicit QORGroupOfFacesWithMaterials(const QORUnicodeString& name) : _name(name) {}
  virtual ~QORGroupOfFacesWithMaterials() = default;

  QORUnicodeString GetName() const { return _name; }
  void SetName(const QORUnicodeString& name) { _name = name; }

  void AddFace(int face) { _faces.Append(face); }
  void RemoveFace(int face) { _faces.RemoveValue(face); }
  void SetListOfFaces(const QORRawCollint& faces) { _faces = faces; }
  const QORRawCollint& GetListOfFaces() const { return _faces; }
  int GetNumberOfFaces() const { return _faces.Size(); }

  // As those of a single face, see QORVisAppliedMaterial.
  void AddMaterialApplication(const QORMaterialApplication& application) {
    _materials.AddMaterialApplication(application);
    _materials.TellHolder(true);
  }
  void RemoveMaterialApplication(const QORMaterialApplication& application) {
    _materials.RemoveMaterialApplication(application);
    _materials.TellHolder(true);
  }
  void SetListOfMaterialApplication(const list<QORMaterialApplication>& applications) {
    _materials.SetListOfMaterialApplication(applications);
    _materials.TellHolder(true);
  }
  const list<QORMaterialApplication>& GetListOfMaterialApplication() const {
    return _materials.GetListOfMaterialApplication();
  }
  unsigned GetNumberOfMaterialApplication() const { return _materials.GetNumberOfMaterialApplication(); }
  QORMaterialApplication* GetMaterialApplication() const { return _materials.GetMaterialApplication(); }
  // Whoever edits them by this calls their TellHolder, so that the rep shows it.
  QORVisAppliedMaterial& GetMaterials() { return _materials; }

  // The owner's, which may note a subscription here.
  void SetMaterialCallback(const int& callback) { _materialCallback = callback; }
  int GetMaterialCallback() const { return _materialCallback; }

  // With applications: whether any material is. Without: whether it has faces or a name.
  bool GetStreamable() const;
  void Stream(QORStreamer& streamer) const;
  void Unstream(QORStreamer& streamer);

 private:
  QORRawCollint _faces;
  QORVisAppliedMaterial _materials;
  QORUnicodeString _name;
  int _materialCallback = 0;
};

// The groups of a rep, and what they give its faces: of several groups with a face, the materials on top.
class QOR_EXPORT QORGroupsOfFaces {
 public:
  // Later changes of the group's list of faces don't count.
  QORGroupOfFacesWithMaterials& Add(std::unique_ptr<QORGroupOfFacesWithMaterials> group);
  void Clear();
  unsigned GetSize() const { return static_cast<unsigned>(_groups.size()); }
  // Null beyond the last.
  QORGroupOfFacesWithMaterials* Get(unsigned index) const {
    return index < _groups.size() ? _groups[index].get() : nullptr;
  }
  const std::vector<std::unique_ptr<QORGroupOfFacesWithMaterials>>& GetAll() const { return _groups; }

  bool HaveMaterials() const;
  // What a face shows, which may have materials of its own. Both may be null.
  QORVisAppliedMaterial* Find(int face, QORVisAppliedMaterial* own) const;

 private:
  std::vector<std::unique_ptr<QORGroupOfFacesWithMaterials>> _groups;
  std::unordered_map<int, std::vector<QORVisAppliedMaterial*>> _ofFace;
};
