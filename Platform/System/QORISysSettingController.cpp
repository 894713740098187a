/*
 * Defines the class data of the interface under its textual identifier.
 */
#include "System/QORISysSettingController.h"

QORImplementInterface(QORISysSettingController, "{5B1C7A64-0D0E-4E0B-9C62-3B0C6A4F7D12}");
