/*
 * Spells the interface's identifier twice, as numbers and text; both must agree.
 */
#include "System/QORIASettingController.h"

constinit const IID IID_QORIASettingController = {
    0x7C0E3F52, 0x9A41, 0x4D6B, {0x8E, 0x15, 0x62, 0xB7, 0x0C, 0xD9, 0x3A, 0x84}};

QORImplementInterface(QORIASettingController, "{7C0E3F52-9A41-4D6B-8E15-62B70CD93A84}");
