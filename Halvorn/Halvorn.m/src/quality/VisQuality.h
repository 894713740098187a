#pragma once

// The enumerations of visual quality.
struct VisQuality {
  // A support keeps a quality for each of these: a still view, a moving one, and their ray-traced forms.
  enum RenderMode : int {
    NoMode = 0,
    Static = 1,
    Dynamic = 2,
    VirtualReality = 3,
    GIStatic = 4,
    GIDynamic = 5,
    GIBatch = 6,
    GIVirtualReality = 7
  };
  // Where a quality came from.
  enum PresetID : int { Invalid = 0, Low = 1, Medium = 2, High = 3, Ultra = 4, Modified = 18, Init = 22 };
  enum ReflectionMode : int { NoReflection = 0, Mirror = 1, SSR = 2 };
};
