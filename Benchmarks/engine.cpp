// A frame of 100,000 bodies, or of as many as given, while the camera moves:   bench_engine [PARTS]
// Each of them has ten faces; bags hold a thousand, in eight colours. Nothing is rasterised.
// And what it costs to build draw information and to fill its streams.
#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <ctime>
#include <string_view>
#include <vector>

#include "SoftSupport.h"
#include "composites/QORSGCompositeRingOVL.h"
#include "drawinfo/vDrawInformation.h"
#include "drawinfo/vIDrawInfoStream.h"
#include "drawinfo/vIVertexAssembly.h"
#include "drawinfo/vImplDrawableUtils.h"
#include "drawing/QORDrawRender.h"
#include "primitives/QOR3DFaceGP.h"
#include "reps/QOR3DBagRep.h"
#include "reps/QOR3DCustomRep.h"
#include "support/l_QORSupport.h"
#include "surfacic/QORSurfacicRep.h"
#include "viewpoint/QOR3DViewpoint.h"

namespace {

constexpr int BagSize = 1000, Faces = 10;

// Takes what the driver would draw.
class CountingRender : public QORDrawRender {
 public:
  // Keeps a reference to the counter of the Support that made it, so what is counted can still be
  // read when the render is gone.
  CountingRender(const SoftSupport& support, int& draws)
      : QORDrawRender(support), _engine(support.GetEngine()), _draws(draws) {
    SetCloneViewpointAtBeginDraw(false);
  }
  void Draw(list<QORViewpoint>& viewpoints, int stereoMode, float stereoValue) override {
    // Has to be a named variable: it lasts until the function returns and so spans the whole draw,
    // where a temporary would end with its own statement.
    const SoftEngine::Presentation presentation(_engine, viewpoints[0]);
    QORDrawRender::Draw(viewpoints, stereoMode, stereoValue);
  }
  using QORDrawRender::PushMatrix;
  // No render is made for the matrix: the same one goes on, and with it the same count. So
  // PopMatrix has nothing to undo.
  QORRender* PushMatrix(QOR4x4Matrix&) override { return this; }
  void PopMatrix(QORRender*) override {}
  // One for each call, however many triangles it has. Faces and index ranges go into the same sum,
  // which is the last column of the table.
  void Draw3DFace(QOR3DFaceGP&) override { ++_draws; }
  void PushSimpleDraw(const vIndexBufferRange&) override { ++_draws; }

 private:
  SoftEngine* _engine;
  int& _draws;
};

class Support : public SoftSupport {
 public:
  using SoftSupport::SoftSupport;
  QORDrawRender* CreateDrawingRender() override { return new CountingRender(*this, draws); }

  int draws = 0;
};

// A stack of unit squares, 0.1 apart in z from 0 to 0.9, all in the one colour.
QORSurfacicRep* MakePart(uint32_t color) {
  QORSurfacicRep* const part = QORSurfacicRep::CreateRep();
  for (int face = 0; face < Faces; ++face) {
    const float z = 0.1f * static_cast<float>(face);
    const float vertices[] = {0, 0, z, 1, 0, z, 1, 1, z, 0, 1, z}, normal[] = {0, 0, 1};
    // Offsets into the floats, three to a vertex: 6 is the third corner. Both triangles share the
    // diagonal from 0 to 6.
    const int triangles[] = {0, 3, 6, 0, 6, 9};
    part->AddGeomFace(new QOR3DFaceGP(vertices, 12, normal, 3, triangles, 2, nullptr, 0, nullptr, nullptr, 0,
                                      nullptr, nullptr, 0, 5, nullptr, nullptr),
                      QORAllocateAttributes({0xFF040430, color}));
  }
  // The corner farthest from this centre is at the origin, √0.75 or about 0.87 away, so 0.9 covers
  // the whole stack.
  part->SetBoundingElement(QOR3DBoundingSphere(QORMathPointf(0.5f, 0.5f, 0.5f), 0.9f));
  return part;
}

// Side by side, 2 units apart.
QOR3DBagRep* MakeScene(int parts, int side) {
  // Colours change from each part to the next, so a full bag mixes all eight, with 125 parts of
  // each.
  constexpr uint32_t Colors[] = {0xFF0000FF, 0x00FF00FF, 0x0000FFFF, 0xFFFF00FF,
                                 0xFF00FFFF, 0x00FFFFFF, 0xFFFFFFFF, 0x808080FF};
  QOR3DBagRep* const scene = QOR3DBagRep::CreateRep();
  QOR3DBagRep* bag = nullptr;
  for (int i = 0; i < parts; ++i) {
    // A new bag at every thousandth part; the last may hold fewer. 2500 parts make bags of 1000,
    // 1000 and 500.
    if (i % BagSize == 0) scene->AddChild(*(bag = QOR3DBagRep::CreateRep()));
    QOR3DBagRep* const place = QOR3DBagRep::CreateRep();
    place->AddChild(*MakePart(Colors[i % std::size(Colors)]));
    // Column and row in a square of the given side. With a side of 317, part 318 is in column 1 of
    // row 1 and moves to (2, 2, 0).
    place->SetMatrix(
        QOR4x4Matrix(QORMathVectorf(2 * static_cast<float>(i % side), 2 * static_cast<float>(i / side), 0)));
    bag->AddChild(*place);
  }
  return scene;
}

// In milliseconds of the processor: the first frame, and the best of those that follow.
std::pair<double, double> TimeFrames(Support& support, QOR3DViewpoint& viewpoint) {
  // The first frame is kept apart, since it may have to build what later frames reuse. The best
  // starts above any likely time and takes in the other 19.
  double first = 0, best = 1e9;
  for (int frame = 0; frame < 20; ++frame) {
    QORMathPointf origin = viewpoint.GetOrigin();
    // Half a unit back on even frames and forth on odd ones, so no frame has the camera of the one
    // before. After 20 frames it is where it began.
    origin.x += frame % 2 ? 0.5f : -0.5f;
    viewpoint.SetOrigin(origin);
    // Cleared for each frame, so what main prints is the count of the last frame alone.
    support.draws = 0;
    const std::clock_t start = std::clock();
    support.Draw();
    const double time = 1e3 * static_cast<double>(std::clock() - start) / CLOCKS_PER_SEC;
    (frame == 0 ? first : best) = frame == 0 ? time : std::min(best, time);
  }
  return {first, best};
}

// In seconds.
template <class Step>
double Time(Step step) {
  // Processor time, as for the frames, but of a single run: the step is not repeated.
  const std::clock_t start = std::clock();
  step();
  return static_cast<double>(std::clock() - start) / CLOCKS_PER_SEC;
}

// A flat square of (side + 1)² vertices and 2 · side² triangles, all with the same normal. A side
// of 1 gives the two triangles that MeasureLooks uses.
QOR3DFaceGP* MakeGrid(int side) {
  std::vector<float> vertices, normals;
  std::vector<int> triangles;
  for (int i = 0; i <= side; ++i) {
    for (int j = 0; j <= side; ++j) {
      vertices.insert(vertices.end(), {static_cast<float>(i), static_cast<float>(j), 0});
      normals.insert(normals.end(), {0, 0, 1});
    }
  }
  for (int i = 0; i < side; ++i) {
    for (int j = 0; j < side; ++j) {
      // a is the float offset of vertex (i, j), b that of (i + 1, j). For a side of 2 and the cell
      // (1, 0), a is 9 and b is 18, which gives the triangles 9, 18, 21 and 9, 21, 12.
      const int a = 3 * (i * (side + 1) + j), b = a + 3 * (side + 1);
      triangles.insert(triangles.end(), {a, b, b + 3, a, b + 3, a + 3});
    }
  }
  return new QOR3DFaceGP(vertices.data(), static_cast<int>(vertices.size()), normals.data(),
                         static_cast<int>(normals.size()), triangles.data(), 2 * side * side, nullptr, 0,
                         nullptr, nullptr, 0, nullptr, nullptr, 0, 5, nullptr, nullptr);
}

void MeasureStreams() {
  // Gives 1,002,528 triangles on 502,681 vertices.
  constexpr int Side = 708;
  QORSurfacicRep* const rep = QORSurfacicRep::CreateRep();
  rep->AddGeomFace(MakeGrid(Side), QORAllocateAttributes({0xFF040430, 0xFFFFFFFF}));
  std::vector<std::vector<char>> filled, copies;
  std::vector<vIDrawInfoStream*> streams;
  size_t size = 0;
  const double build = Time([&] {
    const vDrawInformation& info = *vImplDrawableUtils::NeedDrawInformation(*rep);
    // Each draw replaces the streams of the one before, so those of the last draw remain. The rep
    // has a single face.
    vImplDrawableUtils::ForEachDraw(info, QORViewFaces, 0, [&](const DrawRecord& draw, const auto&) {
      const vIVertexAssembly& assembly = *info.GetVertexAssembly(draw.range.assembly);
      streams = {assembly.GetVertexBuffer(), assembly.GetIndexBuffer()};
    });
  });
  for (const vIDrawInfoStream* const stream : streams) {
    // Room for every element, in bytes. The vector also writes zeros to it, so its memory is
    // already touched when the timed fill begins.
    filled.emplace_back(stream->GetCount() * stream->GetVBDesc().GetStride());
    size += filled.back().size();
  }
  const double fill = Time([&] {
    for (size_t i = 0; i < streams.size(); ++i)
      streams[i]->CopyBufferData(filled[i].data(), 0, filled[i].size(), 0, nullptr);
  });
  // Assigned ahead of the timing, so that memcpy too writes to memory that is already there.
  // Otherwise the copy would look slower and the streams better than they are.
  copies = filled;
  const double copy = Time([&] {
    for (size_t i = 0; i < filled.size(); ++i)
      std::memcpy(copies[i].data(), filled[i].data(), filled[i].size());
  });
  std::printf("%d triangles: %.1f MB of streams built in %.1f ms and filled in %.1f ms, %.1f times a copy\n",
              2 * Side * Side, 1e-6 * static_cast<double>(size), 1e3 * build, 1e3 * fill,
              (build + fill) / copy);
  rep->Destroy();
}

// Each primitive of a rep has a colour of its own. All reps stay, so that none finds memory that is warm.
void MeasureLooks() {
  // Both rounds build the same total, as 100 reps of 1000 primitives or as one of 100,000. A
  // difference in the time of each thus comes from the size of the rep.
  constexpr int Primitives = 100000;
  for (const int count : {1000, Primitives}) {
    std::vector<QOR3DCustomRep*> reps;
    for (int built = 0; built < Primitives; built += count) {
      QOR3DCustomRep* const rep = reps.emplace_back(QOR3DCustomRep::CreateRep());
      // The number goes above the low byte, which stays 255: primitive 1000 gets 0x0003E8FF. All
      // numbers stay below 2^24, so no two colours are alike.
      for (int i = 0; i < count; ++i)
        rep->AddGP(MakeGrid(1), {0xFF040430, static_cast<uint32_t>(i) << 8 | 255});
    }
    const double time = Time([&] {
      for (QOR3DCustomRep* const rep : reps) vImplDrawableUtils::NeedDrawInformation(*rep);
    });
    std::printf("%6d primitives, each of its own look: %.2f us each\n", count, 1e6 * time / Primitives);
    for (QOR3DCustomRep* const rep : reps) rep->Destroy();
  }
}

}  // namespace

int main(int argc, char** argv) {
  // atoi gives 0 for what is not a number, which becomes 1 here.
  const int parts = argc > 1 ? std::max(std::atoi(argv[1]), 1) : 100000;
  // The smallest square that holds all the parts: 317 for 100,000, as 316² is only 99,856.
  int side = 1;
  while (side * side < parts) ++side;
  const float size = 2 * static_cast<float>(side);
  QORSupport* const description = new QORSupport(64, 64, nullptr);
  Support* const support = new Support(*description, 64, 64);
  support->SetCullingPrecision(0);
  QOR3DViewpoint* const viewpoint =
      new QOR3DViewpoint(QORMathPointf(size / 2, size / 2, 4 * size), QORMathDirectionf(0, 0, -1),
                         QORMathDirectionf(0, 1, 0), size, 8 * size, QORProjectionPerspective, 4 * size);
  support->AddViewpoint(viewpoint, 0);
  QOR3DBagRep* const scene = MakeScene(parts, side);
  viewpoint->AddRep(scene);

  // Zero until the first road is measured, then its frame time. It is both the divisor for the
  // ratios and the sign to switch the engine on.
  double lists = 0;
  std::printf("%-16s %10s %10s %8s %9s\n", "", "first ms", "frame ms", "of lists", "draws");
  // The order matters. The first road sets the time that the others are divided by, and the
  // batches come last because their composites stay on the bags.
  for (const char* const road : {"display lists", "engine", "engine, batches"}) {
    // Compares the text; two char pointers would compare addresses.
    if (road == std::string_view("engine, batches")) {
      for (QORRep* const bag : *scene->GetChildren())
        QORSGGetRenderRing(bag, true)->AddComposite(
            QORSGCompositeRing::CompositePtr(new QORCompDrawInformationsImpl), QORRingAnnounce);
    }
    // Each engine starts anew.
    for (const bool on : {false, lists != 0}) {
      // Later roads switch the engine off, draw one frame without it and switch it on again. On
      // the first road both values are false, so it stays off and two frames go by before the
      // timing.
      support->GetLetter().ForceActivateOptimizedRendering(on);
      if (!on) support->Draw();
    }
    const auto [first, frame] = TimeFrames(*support, *viewpoint);
    if (lists == 0) lists = frame;
    std::printf("%-16s %10.1f %10.2f %8.3f %9d\n", road, first, frame, frame / lists, support->draws);
  }
  MeasureStreams();
  MeasureLooks();
}
