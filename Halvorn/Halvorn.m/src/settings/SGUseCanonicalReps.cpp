/*
 * Reads the switches from the environment once, as defaults for the whole process, and gives each
 * thread its own copy to change. The accessors read that copy, and a reset assigns the defaults to
 * it again.
 */
#include "settings/SGUseCanonicalReps.h"

#include <cstdlib>
#include <string_view>

#include "System/QORGetEnv.h"

namespace {

// Just these three spellings mean on. Any other text, such as "True", means off, even for a switch
// whose standard is true.
bool ReadFlag(const char* name, bool standard = false) {
  const char* const value = QORGetEnv(name);
  if (!value) return standard;
  const std::string_view word = value;
  return word == "1" || word == "true" || word == "TRUE";
}

int ReadNumber(const char* name) {
  const char* const value = QORGetEnv(name);
  return value ? std::atoi(value) : 0;
}

}  // namespace

SGUseCanonicalReps::SGUseCanonicalReps()
    : m_VisBasicCreation(ReadFlag("SGUseCanonicalReps_VisBasicCreation", true)),
      m_Stream_ConvertToCanonical(ReadFlag("SGUseCanonicalReps_Stream_ConvertToCanonical")),
      m_Stream_ConvertToSurfacic(ReadNumber("SGUseCanonicalReps_Stream_ConvertToSurfacic")),
      m_UnStream_ConvertToCanonical(ReadFlag("SGUseCanonicalReps_UnStream_ConvertToCanonical")),
      m_UnStream_ConvertToSurfacic(ReadNumber("SGUseCanonicalReps_UnStream_ConvertToSurfacic")),
      m_ForceMeshInUnstream(ReadFlag("SGUseCanonicalReps_ForceMeshInUnstream")),
      m_ForceMeshInGetSize(ReadFlag("SGUseCanonicalReps_ForceMeshInGetSize")) {}

const SGUseCanonicalReps& SGUseCanonicalReps::GetDefaults() {
  static const SGUseCanonicalReps defaults;
  return defaults;
}

SGUseCanonicalReps& SGUseCanonicalReps::NewOverride() {
  // Copied at the first call in each thread, so changes need no lock and don't reach other
  // threads.
  static thread_local SGUseCanonicalReps s_override = GetDefaults();
  return s_override;
}
