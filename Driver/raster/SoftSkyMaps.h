#pragma once

#include <array>
#include <map>
#include <memory>
#include <mutex>
#include <span>
#include <string>

#include "SoftLanes.h"
#include "SoftMatrix.h"
#include "textures/IVisTexturePtr.h"
#include "textures/QOREnvironmentMap.h"

class QORString;
class QORTexturePixelImage;

// What a matrix does to directions.
struct SoftTurn {
  SoftTurn() = default;
  explicit SoftTurn(const SoftMatrix& matrix);
  SoftLanes::Floats operator()(SoftLanes::Floats v) const {
    return rows[0] * v[0] + rows[1] * v[1] + rows[2] * v[2];
  }

  SoftLanes::Floats rows[3] = {{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}};
};

// A picture of the surroundings, and the light that it gives. That is filtered when it is first asked for, by
// whichever thread.
class SoftSkyMap {
 public:
  explicit SoftSkyMap(QOREnvironmentMap picture) : _picture(std::move(picture)) {}
  // Stands in for pictures that are not installed: bright above, dim below, with two soft boxes.
  static SoftSkyMap& GetStudio();

  const QOREnvironmentMap& GetPicture() const { return _picture; }
  SoftLanes::Floats Look(SoftLanes::Floats direction) const;
  // Before the next two.
  void Filter();
  SoftLanes::Floats GetDiffuse(SoftLanes::Floats normal) const;
  SoftLanes::Floats GetReflection(SoftLanes::Floats direction, float roughness) const;

 private:
  QOREnvironmentMap _picture;
  std::once_flag _isFiltered;
  QOREnvironmentMap _diffuse;
  std::array<QOREnvironmentMap, 5> _blurred;  // by rising roughness, up to 1
};

// The maps that the frames of a support use. Each is null when it can't be read, and holds until the frame
// after the next. Supports share them, also one that comes soon after the last one has gone.
class SoftSkyMaps {
 public:
  void BeginFrame();
  // The texture, or without one the file.
  SoftSkyMap* Get(const IVisTexturePtr& texture, const QORString& file);
  // Top, bottom, front, back, right and left; the front is +x.
  SoftSkyMap* GetCube(const QORString (&files)[6]);
  SoftSkyMap* GetCube(const std::array<const QORTexturePixelImage*, 6>& faces);

 private:
  struct Shared;
  struct Store;
  struct Entry {
    std::shared_ptr<Shared> shared;
    bool isUsed = true;
  };

  static Store& GetStore();
  SoftSkyMap* Find(const std::string& key, auto&& read, std::span<const QORString> files = {});

  std::map<std::string, Entry> _entries;
};
