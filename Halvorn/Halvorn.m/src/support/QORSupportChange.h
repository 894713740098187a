#pragma once

#include <cstdint>

// What a host has set anew of the look of a support. Whoever sets it calls l_QORSupport::TellChange
// afterwards, which knows who keeps something that is made of it.
enum class QORSupportChange : uint8_t {
  Drawing,  // modes and tables that only frames read
  Background,
  AmbientLight,
  Materials,  // of reps that have none of their own
};
