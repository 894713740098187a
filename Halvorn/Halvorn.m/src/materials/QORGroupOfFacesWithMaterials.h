#pragma once

#include <unordered_map>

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
  }
  void RemoveMaterialApplication(const QORMaterialApplication& application) {
    _materials.RemoveMaterialApplication(application);
  }
  void SetListOfMaterialApplication(const list<QORMaterialApplication>& applications) {
    _materials.SetListOfMaterialApplication(applications);
  }
  const list<QORMaterialApplication>& GetListOfMaterialApplication() const {
    return _materials.GetListOfMaterialApplication();
  }
  unsigned GetNumberOfMaterialApplication() const { return _materials.GetNumberOfMaterialApplication(); }
  QORMaterialApplication* GetMaterialApplication() const { return _materials.GetMaterialApplication(); }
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

// Which materials the groups of a rep give its faces: of several groups with a face, those on top.
class QOR_EXPORT QORMaterialsOfGroups {
 public:
  // Later changes of the group's list of faces don't count.
  void Add(QORGroupOfFacesWithMaterials& group);
  void Clear() { _ofFace.clear(); }
  bool IsEmpty() const { return _ofFace.empty(); }
  // What a face shows, which may have materials of its own. Both may be null.
  QORVisAppliedMaterial* Find(int face, QORVisAppliedMaterial* own) const;

 private:
  std::unordered_map<int, QORVisAppliedMaterial*> _ofFace;
};
