/*
 * Gives the library's holder a short name for the helpers.
 */
#pragma once

#include "System/QORHolder.h"

template <class T>
using Held = QORHolder<T>;
