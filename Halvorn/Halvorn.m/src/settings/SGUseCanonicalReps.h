#pragma once

#include <utility>

#include "System/QORExport.h"

// Whether analytic shapes are created, written, read and measured as themselves or as meshes. Each switch
// starts from the variable SGUseCanonicalReps_ plus its name. Each thread has its own, which also hold for
// those that help it to read files.
class QOR_EXPORT SGUseCanonicalReps {
 public:
  static bool VisBasicCreation() { return NewOverride().m_VisBasicCreation; }
  static bool Stream_ConvertToCanonical() { return NewOverride().m_Stream_ConvertToCanonical; }
  static int Stream_ConvertToSurfacic() { return NewOverride().m_Stream_ConvertToSurfacic; }
  static bool UnStream_ConvertToCanonical() { return NewOverride().m_UnStream_ConvertToCanonical; }
  static int UnStream_ConvertToSurfacic() { return NewOverride().m_UnStream_ConvertToSurfacic; }
  static bool ForceMeshInUnstream() { return NewOverride().m_ForceMeshInUnstream; }
  static bool ForceMeshInGetSize() { return NewOverride().m_ForceMeshInGetSize; }

  // All of this thread.
  static const SGUseCanonicalReps& Get() { return NewOverride(); }
  // Reached through a QOR3DCanonicalRepSettings.
  void Set_VisBasicCreation(bool value) { m_VisBasicCreation = value; }
  void Set_Stream_ConvertToCanonical(bool value) { m_Stream_ConvertToCanonical = value; }
  void Set_Stream_ConvertToSurfacic(int value) { m_Stream_ConvertToSurfacic = value; }
  void Set_UnStream_ConvertToCanonical(bool value) { m_UnStream_ConvertToCanonical = value; }
  void Set_UnStream_ConvertToSurfacic(int value) { m_UnStream_ConvertToSurfacic = value; }
  void Set_ForceMeshInUnstream(bool value) { m_ForceMeshInUnstream = value; }
  void Set_ForceMeshInGetSize(bool value) { m_ForceMeshInGetSize = value; }

 private:
  friend class QOR3DCanonicalRepSettings;
  friend class QORCanonicalRepSettingsScope;

  SGUseCanonicalReps();
  static const SGUseCanonicalReps& GetDefaults();
  static SGUseCanonicalReps& NewOverride();
  static void ResetOverride(SGUseCanonicalReps& switches) { switches = GetDefaults(); }

  bool m_VisBasicCreation;
  bool m_Stream_ConvertToCanonical;
  int m_Stream_ConvertToSurfacic;
  bool m_UnStream_ConvertToCanonical;
  int m_UnStream_ConvertToSurfacic;
  bool m_ForceMeshInUnstream;
  bool m_ForceMeshInGetSize;
};

// Changes the switches for a while. Its end resets them all, so these objects don't nest.
class QOR3DCanonicalRepSettings {
 public:
  QOR3DCanonicalRepSettings() = default;
  QOR3DCanonicalRepSettings(const QOR3DCanonicalRepSettings&) = delete;
  ~QOR3DCanonicalRepSettings() { SGUseCanonicalReps::ResetOverride(switches); }

  SGUseCanonicalReps& switches = SGUseCanonicalReps::NewOverride();
};

// For a thread that works for another one: it has the switches of that one for a while.
class QORCanonicalRepSettingsScope {
 public:
  explicit QORCanonicalRepSettingsScope(const SGUseCanonicalReps& switches)
      : _former(std::exchange(SGUseCanonicalReps::NewOverride(), switches)) {}
  QORCanonicalRepSettingsScope(const QORCanonicalRepSettingsScope&) = delete;
  ~QORCanonicalRepSettingsScope() { SGUseCanonicalReps::NewOverride() = _former; }

 private:
  const SGUseCanonicalReps _former;
};
