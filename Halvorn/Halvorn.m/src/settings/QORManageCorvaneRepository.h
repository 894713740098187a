/*
 * Offers the ray tracer's settings through static functions alone, with no state in the class. The
 * values live in the repository that GetRepository returns: getters read it, setters change it,
 * and commit and save act on it as a whole. Two getters answer with a constant and ignore the
 * repository.
 */
#pragma once

#include "System/QORUnicodeString.h"

// Only pointers to it are passed here, so users of the class need not include its header.
class QORSettingRepository;

// The settings of the ray tracer that a viewer may use: where it runs and how it sends its pictures.
class QOR_EXPORT QORManageCorvaneRepository {
 public:
  // The enumerators of these two modes are stored as numbers, so changing their values would
  // change the meaning of settings already saved.
  enum eDynamicMode { DynamicOff = 0, DynamicOn = 1 };
  enum eHardwareMode { FirstHardware = 0, SecondHardware = 1 };
  enum eDistributedMode { NotDistributed = 0 };

  QORManageCorvaneRepository() = delete;

  static eHardwareMode QORGetHardwareMode();
  static void QORSetHardwareMode(eHardwareMode mode);
  static eDynamicMode QORGetDynamicMode();
  static void QORSetDynamicMode(eDynamicMode mode);
  static unsigned QORGetTransitionFrames();
  static void QORSetTransitionFrames(int frames);

  // Another machine may trace the rays.
  static eDistributedMode QORGetDistributedRenderingMode() { return NotDistributed; }
  // Tells the stored switch, and can be 1 although QORGetDistributedRenderingMode answers
  // NotDistributed.
  static unsigned char QORGetDistributedRendering();
  static void QORSetDistributedRendering(unsigned char on);
  static QORUnicodeString QORGetHostnameValue();
  static void QORSetHostnameValue(QORUnicodeString name);
  static QORUnicodeString QORGetLocalHostnameValue();
  static void QORSetLocalHostnameValue(QORUnicodeString name);
  static unsigned QORGetPortValue();
  static void QORSetPortValue(int port);
  static unsigned char QORGetEnableCompression();
  static void QORSetEnableCompression(unsigned char on);
  static unsigned QORGetCompressionRatio();
  static void QORSetCompressionRatio(int ratio);

  static unsigned char QORGetDisableNoShowTranslation();
  static void QORSetDisableNoShowTranslation(unsigned char on);
  // Always on, whatever is stored.
  static unsigned char QORGetEnablePersistencyMode() { return 1; }
  static void QORSetEnablePersistencyMode(unsigned char on);

  static void QORCommitCorvaneRepository();
  static void QORSaveCorvaneRepository();
  static QORSettingRepository* GetRepository();
};
