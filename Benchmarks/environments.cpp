// What environments add to a frame of 1,000,000 leaves, or of the number given, in a picture of 1920 by 1080
// pixels:   bench_environments [LEAVES]
#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <ctime>

#include "LeafScene.h"
#include "System/QORString.h"
#include "drawing/QORGraphicsDriver.h"
#include "support/QORSupport.h"
#include "viewpoint/QOR3DViewpoint.h"

int main(int argc, char** argv) {
  // Only needed to create the other support, and released before the result is checked, so that a
  // failure lets go of it too.
  QORSupport* const description = new QORSupport(1920, 1080, nullptr);
  QORSupport* const support = createSupport(description, nullptr, nullptr);
  description->Release();
  if (!support) return 1;
  const LeafScene scene(argc > 1 ? std::max(std::atoi(argv[1]), 1) : 1000000);
  const auto side = static_cast<float>(scene.side);
  // Looks along (0, 4, -3), of length 5, so a distance of 5 * side ends at (side, side, 0). The up
  // direction is at right angles to it: 4 · 3 - 3 · 4 = 0.
  auto* const viewpoint =
      new QOR3DViewpoint(QORMathPointf(side, -3 * side, 3 * side), QORMathDirectionf(0, 4, -3),
                         QORMathDirectionf(0, 3, 4), side, 10 * side, QORProjectionPerspective, 5 * side);
  viewpoint->SetMain3DViewpoint(1);
  viewpoint->AddRep(scene.root);
  support->AddViewpoint(viewpoint, 0);
  support->SetCullingPrecision(0);

  double plain = 0;
  // "None" has to come first, since its time becomes the divisor for the rest.
  for (const char* const name : {"None", "LightBlue", "Shiny", "Road"}) {
    support->SetInfiniteEnvironment(name);
    double best = 1e9;
    // The best of four, so that a first pass slowed by setting up the environment does not count.
    for (int pass = 0; pass < 4; ++pass) {
      const std::clock_t start = std::clock();
      support->Draw();
      best = std::min(best, 1e3 * static_cast<double>(std::clock() - start) / CLOCKS_PER_SEC);
    }
    if (plain == 0) plain = best;
    std::printf("%-10s %8.1f ms %6.2f x\n", name, best, best / plain);
  }
  support->Release();
}
