/*
 * Reads and writes the ray tracer's settings directly in their repository, with no copy in memory
 * that could fall behind. Getters go through Read, which brings the default along, and setters
 * through Write. Modes and switches are stored as unsigned numbers and turned into enumerators or
 * 0 and 1 when read. No setter commits or saves; a caller does that with the last two functions.
 */
#include "settings/QORManageCorvaneRepository.h"

#include "System/QORSettingRepository.h"

namespace {

// The parameter is both the default and the buffer: when nothing is read into it, it comes back as
// it was. It also fixes the type that is read, hence the unsigned literals in the getters.
template <class T>
T Read(const char* key, T absent) {
  QORManageCorvaneRepository::GetRepository()->ReadSetting(key, &absent);
  return absent;
}

// Setters of modes and switches name unsigned as T, since a deduced type would be the enum or
// unsigned char and not what the getter reads.
template <class T>
void Write(const char* key, const T& value) {
  QORManageCorvaneRepository::GetRepository()->WriteSetting(key, &value);
}

}  // namespace

QORSettingRepository* QORManageCorvaneRepository::GetRepository() {
  return QORSettingRepository::GetRepository("CorvanePreciseRepository");
}

QORManageCorvaneRepository::eHardwareMode QORManageCorvaneRepository::QORGetHardwareMode() {
  // Without a stored value this is SecondHardware, as is any number but 0.
  return Read("HardwareMode", 1u) ? SecondHardware : FirstHardware;
}
void QORManageCorvaneRepository::QORSetHardwareMode(eHardwareMode mode) {
  Write<unsigned>("HardwareMode", mode);
}

QORManageCorvaneRepository::eDynamicMode QORManageCorvaneRepository::QORGetDynamicMode() {
  return Read("DynamicMode", 0u) ? DynamicOn : DynamicOff;
}
void QORManageCorvaneRepository::QORSetDynamicMode(eDynamicMode mode) {
  Write<unsigned>("DynamicMode", mode);
}

unsigned QORManageCorvaneRepository::QORGetTransitionFrames() {
  return Read("TransitionFrames", 0u);
}
void QORManageCorvaneRepository::QORSetTransitionFrames(int frames) {
  Write("TransitionFrames", static_cast<unsigned>(frames));
}

unsigned char QORManageCorvaneRepository::QORGetDistributedRendering() {
  // Comparing with 0 keeps large values on: 256 gives 1, while narrowing it to unsigned char would
  // give 0.
  return Read("DistributedRendering", 0u) != 0;
}
void QORManageCorvaneRepository::QORSetDistributedRendering(unsigned char on) {
  Write<unsigned>("DistributedRendering", on);
}

QORUnicodeString QORManageCorvaneRepository::QORGetHostnameValue() {
  // An empty name tells the caller that none is stored.
  return Read("HostName", QORUnicodeString());
}
void QORManageCorvaneRepository::QORSetHostnameValue(QORUnicodeString name) {
  Write("HostName", name);
}

QORUnicodeString QORManageCorvaneRepository::QORGetLocalHostnameValue() {
  return Read("LocalHostName", QORUnicodeString());
}
void QORManageCorvaneRepository::QORSetLocalHostnameValue(QORUnicodeString name) {
  Write("LocalHostName", name);
}

unsigned QORManageCorvaneRepository::QORGetPortValue() {
  // 8080 holds until a port is stored.
  return Read("Port", 8080u);
}
void QORManageCorvaneRepository::QORSetPortValue(int port) {
  Write("Port", port);
}

unsigned char QORManageCorvaneRepository::QORGetEnableCompression() {
  return Read("EnableCompression", 0u) != 0;
}
void QORManageCorvaneRepository::QORSetEnableCompression(unsigned char on) {
  Write<unsigned>("EnableCompression", on);
}

unsigned QORManageCorvaneRepository::QORGetCompressionRatio() {
  return Read("CompressionRatio", 60u);
}
void QORManageCorvaneRepository::QORSetCompressionRatio(int ratio) {
  Write("CompressionRatio", static_cast<unsigned>(ratio));
}

unsigned char QORManageCorvaneRepository::QORGetDisableNoShowTranslation() {
  return Read("DisableNoShowTranslation", 0u) != 0;
}
void QORManageCorvaneRepository::QORSetDisableNoShowTranslation(unsigned char on) {
  Write<unsigned>("DisableNoShowTranslation", on);
}

void QORManageCorvaneRepository::QORSetEnablePersistencyMode(unsigned char on) {
  // Stored for the repository's sake only: the getter answers 1 without reading it.
  Write<unsigned>("EnablePersistency", on);
}

void QORManageCorvaneRepository::QORCommitCorvaneRepository() {
  GetRepository()->Commit();
}

void QORManageCorvaneRepository::QORSaveCorvaneRepository() {
  GetRepository()->SaveRepository();
}
