#pragma once

#include <atomic>

#include "System/QORSysTypes.h"
#include "System/list.h"
#include "materials/QORHeldApplication.h"

class QORGraphicMaterial;
class QORMappingOperator;
class QORStreamer;
class QORUnicodeString;
class VisMaterialApplication;

// The materials of one face: copies of applications, of which the last one is on top. A lower layer lies
// above a higher one, and within a layer the higher inheritance does. The last one that isn't a decal is
// drawn, and above it the decals of its layer and of lower ones.
class QOR_EXPORT QORVisAppliedMaterial {
 public:
  QORVisAppliedMaterial() = default;
  QORVisAppliedMaterial(const QORVisAppliedMaterial&) = delete;
  QORVisAppliedMaterial& operator=(const QORVisAppliedMaterial&) = delete;
  virtual ~QORVisAppliedMaterial();

  // Who hears of edits: `tell` gets the holder.
  void SetHolder(QORHeldApplication::Tell tell, void* holder) { _tell = tell, _holder = holder; }
  void TellHolder(bool isOther) {
    if (_tell) _tell(_holder, isOther);
  }

  // Applications are told apart by material and layer. Both answer whether texture coordinates have to be
  // computed anew.
  unsigned char AddMaterialApplication(const QORMaterialApplication& application);
  unsigned char RemoveMaterialApplication(const QORMaterialApplication& application);
  // The very object, of those that it holds.
  unsigned char RemoveMaterialApplication(QORMaterialApplication* application);
  void RemoveAllMaterialApplication();
  void SetListOfMaterialApplication(const list<QORMaterialApplication>& applications);
  const list<QORMaterialApplication>& GetListOfMaterialApplication() const { return _applications; }
  unsigned GetNumberOfMaterialApplication() const { return static_cast<unsigned>(_applications.Size()); }

  // Of the one on top; null without any.
  QORMaterialApplication* GetMaterialApplication() const;
  QORGraphicMaterial* GetGraphicMaterial() const;
  unsigned GetMaterialInheritance() const;
  // Leaves the order. Without an application it adds one without material.
  void SetMaterialInheritance(unsigned inheritance);
  // Drops the applications of other materials.
  void SetGraphicMaterial(QORGraphicMaterial* material);
  // Whether one of them covers the face, which decals alone don't.
  bool CoversFace() const;
  // That of the application that is drawn, or else the one that was set, which follows its material.
  QORMappingOperator* GetMappingOperator() const;
  void SetMappingOperator(QORMappingOperator* mapping);
  // What computes the coordinates of a face that may have materials of its own, and the set for them, which
  // the material that shows names. `own` and operators may be null.
  struct Mapping {
    const QORMappingOperator* mapping;
    const QORUnicodeString* set;
  };
  static Mapping ChooseMapping(const QORVisAppliedMaterial* own, const Mapping& ofReps);
  // Whether the face got its coordinates since the last change of its operator.
  bool IsMapped() const { return _mappedAs == GetMappingState(); }
  void SetMapped() { _mappedAs = GetMappingState(); }

  // The applications with a material that the streamer takes, behind their number; the reader adds them.
  void Stream(QORStreamer& streamer, uint32_t settings) const;
  void Unstream(QORStreamer& streamer, uint32_t settings);

 private:
  const VisMaterialApplication* GetDrawn() const;
  QORMaterialApplication* Hold(const QORMaterialApplication& application);
  void MoveToTop(QORMaterialApplication* application);
  unsigned char TakeMappingOperator();
  uint32_t GetMappingState() const;

  list<QORMaterialApplication> _applications;  // owned
  QORMappingOperator* _mapping = nullptr;      // counted
  std::atomic<uint32_t> _mappedAs{0};
  QORHeldApplication::Tell _tell = nullptr;
  void* _holder = nullptr;
};
