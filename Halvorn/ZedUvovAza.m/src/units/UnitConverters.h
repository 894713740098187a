#pragma once

#include "Math/QORMathPoint.h"
#include "System/QORHolder.h"
#include "units/UnitExportContext.h"

class QORTexturePixelImage;

// Cameras, lights and ambiances to their records, and back. What is made is the caller's to release.
namespace vis::unit {

// The matrix of a camera or light holds three axes and a position, row after row.
enum FrameRow { RightRow, UpRow, AxisRow, PositionRow };
inline constexpr Matrix4 IdentityFrame{1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1};

template <class Point, class Number = decltype(Point::x)>
std::array<Number, 16> MakeFrame(const QORMathDirectionf& r, const QORMathDirectionf& u,
                                 const QORMathDirectionf& z, const Point& p) {
  return {r.x, r.y, r.z, 0, u.x, u.y, u.z, 0, z.x, z.y, z.z, 0, p.x, p.y, p.z, 1};
}

template <class Triple = QORMathDirectionf>
Triple RowOf(const auto& frame, FrameRow row, float factor = 1) {
  const auto at = [&](int column) {
    return static_cast<decltype(Triple::x)>(factor * frame[4 * row + column]);
  };
  return Triple(at(0), at(1), at(2));
}

Camera2D ConvertCamera2D(const QOR2DViewpoint& viewpoint);
// The support gives the aspect ratio and the post effects.
Camera ConvertCamera(QOR3DViewpoint& viewpoint, const QORSupport& support, ExportContext& context);
void DeserializeCamera2D(const Camera2D& record, QOR2DViewpoint& viewpoint);
// Lengths are multiplied by the scale.
void DeserializeCamera(const Camera& record, QOR3DViewpoint& viewpoint, float scale);

// Nothing for a kind that documents don't have. The instance's index is left to the caller.
std::optional<std::pair<LightInstance, Light>> ConvertLightSource(const QOR3DLightSourceRep& rep,
                                                                  ExportContext& context);
// Textures as the profiles of lights. Any number of lights share one.
class ProfileImages {
 public:
  explicit ProfileImages(const std::vector<IVisTexturePtr>& textures);
  ~ProfileImages();
  // Null when there is none.
  QORTexturePixelImage* Get(std::optional<Index> texture);

 private:
  const std::vector<IVisTexturePtr>& _textures;
  std::vector<QORHolder<QORTexturePixelImage>> _images;
};

// Null for the lights that only an ambiance has. Sizes are divided by the scale.
QOR3DLightSourceRep* DeserializeLight(const Light& light, const LightInstance& instance,
                                      ProfileImages& profiles, float scale);

Ambiance ConvertAmbiance(const QORVisAmbiance& ambiance, std::vector<Light>& lights, ExportContext& context);
QORVisAmbiance* DeserializeAmbiance(const Ambiance& record, const std::vector<Light>& lights,
                                    const std::vector<IVisTexturePtr>& textures);

}  // namespace vis::unit
