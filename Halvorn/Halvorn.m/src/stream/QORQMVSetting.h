#pragma once

#include <cstdint>

// Version of the format to be written; 0 stands for the newest one.
using QORVizTargetQMV = int32_t;
// How a file is stored; there is one way.
using QORVizQMVAccessMode = int32_t;
inline constexpr QORVizQMVAccessMode QORQMVCompoundStorage = 32;
// What older readers and writers had to be told; it changes nothing.
using QORSettingQmv = int32_t;

enum class QORVizSemanticLevel : int32_t {
  Low = -1,
  LOD0 = 0,
  LOD1 = 1,
  LOD2 = 2,
  LOD3 = 3,
  LSGFaces = 4,
  LSG = 5,
  High = 6
};

// What a saved scene does without. The other flags ask for what every file holds.
class QORQMVSetting {
 public:
  enum Flag : uint32_t {
    Edges = 1 << 0,
    Textures = 1 << 1,
    Axes = 1 << 2,
    ShowAndNoShow = 1 << 3,
    No3DCustomReps = 1 << 4,
    LineicElements = 1 << 6,
    NoLODs = 1 << 7,
    NoIsoparametrics = 1 << 8,
    LineicElements2D = 1 << 9,
    ShowFree = 1 << 10,
    NoMaterials = 1 << 11,
    NoComposites = 1 << 12,
    TextMeshes = 1 << 13
  };
  static constexpr uint32_t Usual = Edges | Textures | Axes | LineicElements | LineicElements2D;

  explicit QORQMVSetting(uint32_t flags = Edges | Textures) : _flags(flags) {}

  bool Has(Flag flag) const { return (_flags & flag) != 0; }
  int GetNoMaterialFlag() const { return Has(NoMaterials); }

 private:
  uint32_t _flags;
};
