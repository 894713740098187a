// Flies over a landscape of 200 million points, of which memory holds a few, and lands. Prints what the
// flight took.   pointcloud [PICTURE.png]
#include <chrono>
#include <cstdio>
#include <memory>
#include <sys/resource.h>

#include "CloudHost.h"
#include "CloudPicker.h"
#include "Image/QORPixelImage.h"
#include "System/QORString.h"
#include "TerrainEngine.h"
#include "clouds/QOR3DPointCloudRep.h"
#include "drawing/QORGraphicsDriver.h"
#include "picking/QORPickPathList.h"
#include "picking/QORPickingRender.h"
#include "support/QORSupport.h"
#include "viewpoint/QOR3DViewpoint.h"

namespace {

constexpr int Width = 1200, Height = 800;

double GetPeakMegabytes() {
  rusage usage;
  getrusage(RUSAGE_SELF, &usage);
  // Linux gives ru_maxrss in kilobytes. It is the highest value so far, so it doesn't fall when
  // memory is freed.
  return static_cast<double>(usage.ru_maxrss) / 1024;
}

QORSupport* CreateCanvas(QOR3DViewpoint* viewpoint) {
  QORSupport* const description = new QORSupport(Width, Height, nullptr);
  QORSupport* const canvas = createSupport(description, nullptr, nullptr);
  // The description is needed only for the call above. Releasing it before the test covers the
  // failure as well.
  description->Release();
  if (!canvas) return nullptr;
  viewpoint->SetMain3DViewpoint(1);
  canvas->AddViewpoint(viewpoint, QORSupport::BeforeEquals);
  canvas->SetBackgroundColor(0.75f, 0.85f, 0.95f);
  return canvas;
}

// Turns the middle pixel, 600, 400, into a line through the model and aims the picker along it
// before the picking render draws. The point is then read from the picker; hits is there for the
// render and isn't read.
void Pick(QORSupport& support, QOR3DViewpoint& viewpoint, QOR3DPointCloudRep& cloud, CloudPicker& picker) {
  constexpr float X = Width / 2.0f, Y = Height / 2.0f;
  QORMathPoint from, to;
  viewpoint.ComputeModelFromPixel(X, Y, from, to, Width, Height, support.GetMMInSupportUnit(),
                                  support.GetRatioWH());
  picker.Aim(from, to);
  QORPickPathList hits;
  QORPickingRender render(support, X, Y, 4, 4, hits);
  render.Draw(support.GetListOfViewpoint(), 0, 0);
  // Without a picked frustum the picker has no point to report, so nothing is printed.
  if (cloud.GetFrustumType() != QOR3DPointCloudRep::PickedFrustum) return;
  const QORMathPoint& point = picker.GetPoint();
  std::printf("in the middle of the picture lies the point %.2f, %.2f, %.2f\n", point.x, point.y, point.z);
}

}  // namespace

int main(int argc, char** argv) {
  TerrainEngine engine({{0, 0, 0}, 4000, 7, 110});
  QOR3DViewpoint* const viewpoint =
      new QOR3DViewpoint(QORMathPointf(0, 0, 2600), QORMathDirectionf(1, 1, -0.6f),
                         QORMathDirectionf(0, 0, 1), 1, 10000, QORProjectionPerspective, 1000);
  QORSupport* const support = CreateCanvas(viewpoint);
  if (!support) return std::fprintf(stderr, "pointcloud: there is no graphics driver\n"), 1;

  auto* const picker = new CloudPicker(engine);
  // Declared outside the block because Pick needs the cloud after the host is gone.
  QOR3DPointCloudRep* cloud;
  const auto start = std::chrono::steady_clock::now();
  {
    // The host refers to the support, so its block ends before the support is released.
    CloudHost host(*support);
    cloud = QOR3DPointCloudRep::CreateRep(engine, true);
    cloud->SetOOCPCPickingHelper(picker);
    cloud->SetRenderingEffect(QOR3DPointCloudRep::ColorRendering, nullptr, oocpc::visu::TypeNative);
    viewpoint->AddRep(cloud);
    host.Add(*cloud);
    constexpr int Steps = 100;
    for (int i = 0; i < Steps; ++i) {
      // Runs from 0 to 1485 in steps of 15, while the height falls from 2600 to 2154.5. The
      // direction of view stays the same.
      const double way = 1500.0 * i / Steps;
      viewpoint->Set(QORMathPoint(way, way, 2600 - 0.3 * way), QORMathDirectionf(1, 1, -0.6f),
                     QORMathDirectionf(0, 0, 1));
      host.Draw();
    }
    host.Settle();
    // The time runs from before the rep is made until after Settle, so it covers more than the
    // frames of the loop.
    std::printf("%d frames of %.0f million points in %.1f s, with %.0f MB\n", host.GetFrameCount(),
                static_cast<double>(engine.CountPoints()) / 1e6,
                std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count(),
                GetPeakMegabytes());
  }
  Pick(*support, *viewpoint, *cloud, *picker);
  // Stays true when no picture is asked for, so that the exit status reports only a failed write.
  bool isSaved = true;
  if (argc > 1) {
    QORPixelImage* const picture = support->GrabPixelImage(0, 0, Width, Height, nullptr, 0);
    isSaved = picture->WriteToFile("PNG", QORString(argv[1])) == 0;
    picture->Release();
  }
  // Comes last, since both the picking and the picture need the support.
  support->Release();
  return isSaved ? 0 : 1;
}
