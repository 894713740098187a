/*
 * Renders one small model again and again, each time under another lighting environment, and
 * collects the labelled frames in a single sheet. One canvas and its support serve all the frames:
 * the loop in DrawEnvironments sets the environment, draws, grabs the pixels and inserts them, so
 * these steps must keep their order. The names are gathered first, because their number sets the
 * size of the sheet. The last cell shows an ambiance, whose sky is computed here.
 */
#include "Environments.h"

#include <algorithm>
#include <cmath>

#include "Canvas.h"
#include "Image/QORPixelImage.h"
#include "Solid.h"
#include "System/QORHolder.h"
#include "ambiance/QORVisAmbiance.h"
#include "ambiance/QORVisInfiniteEnvironment.h"
#include "environment/QORVisInfiniteEnvironmentFactory.h"
#include "reps/QOR3DBagRep.h"
#include "support/QORSupport.h"
#include "support/l_QORSupport.h"
#include "textures/IVisTexture.h"
#include "textures/QOREnvironmentMap.h"
#include "textures/VisTextureFactory.h"
#include "viewpoint/QOR3DViewpoint.h"

namespace {

constexpr int Width = 200, Height = 150, LabelHeight = 18, Columns = 8;

QOR3DViewpoint* MakeView() {
  Solid base, knob;
  base.AddBox(3, 3, 0.5f);
  Solid::Curve ball;
  // The last angle is 0.4 + 24 * 0.1142 = 3.1408, just short of pi, so the sine stays positive and
  // the ball closes near the axis without a negative radius.
  for (int i = 0; i <= 24; ++i)
    ball.push_back({0.9f * std::sin(0.4f + i * 0.1142f), 2 - 0.9f * std::cos(0.4f + i * 0.1142f)});
  knob.AddRevolved({{{0.6f, 0.5f}, ball.front()}, ball});
  auto* const viewpoint =
      new QOR3DViewpoint(QORMathPointf(8, -6, 4), QORMathDirectionf(-8, 6, -2.7f),
                         QORMathDirectionf(-0.21f, 0.157f, 0.965f), 1, 100, QORProjectionPerspective, 10);
  viewpoint->SetAngle(19);
  viewpoint->SetMain3DViewpoint(1);
  viewpoint->AddRep(base.CreateRep(0x9AA8B8FF));
  viewpoint->AddRep(knob.CreateRep(0xD8803CFF));
  return viewpoint;
}

// Dusk over a plain.
IVisTexturePtr MakeSky() {
  // Above the horizon the glow fades with height and is strongest towards -x: at z = 0 and x = -1
  // it is 1.5, which makes red 1.75. Such values above 1 need the floating-point pixels of the
  // image below.
  const QOREnvironmentMap map(128, [](const QORMathVectorf& to) -> QOREnvironmentMap::Color {
    if (to.z < 0) return {0.1f, 0.12f, 0.06f, 1};
    const float glow = std::exp(-6 * to.z) * (1 - 0.5f * to.x);
    return {0.25f + glow, 0.4f + 0.3f * glow, 0.9f - 0.4f * glow, 1};
  });
  const QORHolder<QORPixelImage> image(new QORPixelImage(map.GetWidth(), map.GetHeight(), RGBA_f));
  float* pixels = image->GetFloatingPixelsToModify();
  for (const auto& texel : map.GetTexels()) pixels = std::ranges::copy(texel, pixels).out;
  return VisTextureFactory::CreateTexture(image.get(), false, true);
}

void ShowAmbiance(QORSupport& support) {
  QORVisAmbiance::Background::LatLong background;
  QORVisAmbiance::EnvironmentLight light;
  background.image = light.image = MakeSky();
  light.type = QORVisAmbiance::EnvironmentLight::eLatLong;
  light.value = 1.5f;
  const QORHolder<QORVisAmbiance> ambiance(QORVisAmbiance::Create("Dusk"));
  ambiance->SetBackground(background);
  ambiance->SetEnvironmentLight(light);
  support.GetLetter().SetAmbiance(ambiance.get(), nullptr);
}

// All with a look of their own, and some that stand for the many photographs.
std::vector<QORString> GetNames() {
  using Factory = QORVisInfiniteEnvironmentFactory;
  std::vector<QORString> names;
  for (const QORString& name : Factory::GetPredefinedList("All")) {
    const bool isPhotograph = std::string_view(name.CastToCharPtr()).starts_with("OVL_");
    // A name for which the factory gives nothing is skipped. The holder releases the environment,
    // which is made only for this test.
    if (!isPhotograph && QORHolder<QORVisInfiniteEnvironment>(Factory::Create(name))) names.push_back(name);
  }
  for (const char* const name : {"DarkBlueForTKZ", "Heat", "OutdoorOVL", "WhiteExperience", "DefaultGrid",
                                 "Neutral", "OVL_exterior_parking", "OVL_exterior_scenic_2",
                                 "OVL_interior_hall_1", "OVL_studio_blue_large_panel"})
    names.push_back(name);
  return names;
}

}  // namespace

QORPixelImage* DrawEnvironments(
    const std::function<void(QORPixelImage&, int, int, const QORString&)>& label) {
  Canvas canvas(Width, Height);
  canvas.Add(MakeView(), 0, 0, Width, Height);
  QORSupport* const support = canvas.GetSupport();
  if (!support) return nullptr;
  const std::vector<QORString> names = GetNames();
  // One more than the names, for the ambiance. The rows are rounded up: 9 pictures give (9 + 7) /
  // 8 = 2.
  const int count = static_cast<int>(names.size()) + 1, rows = (count + Columns - 1) / Columns;
  auto* const sheet = new QORPixelImage(Columns * Width, rows * (Height + LabelHeight), RGB);
  for (int i = 0; i < count; ++i) {
    const bool isAmbiance = i == count - 1;
    isAmbiance ? ShowAmbiance(*support) : support->SetInfiniteEnvironment(names[i]);
    support->Draw();
    // The first row gets the highest y: with 3 rows it starts at 2 * 168 = 336. The lowest 18
    // pixels of a cell are for the label.
    const int x = i % Columns * Width, y = (rows - 1 - i / Columns) * (Height + LabelHeight);
    sheet->InsertPixelImage(
        x, y + LabelHeight,
        QORHolder<QORPixelImage>(support->GrabPixelImage(0, 0, Width, Height, nullptr, 0)).get());
    label(*sheet, x + 4, y + 5, isAmbiance ? QORString("An ambiance") : names[i]);
  }
  return sheet;
}
