/*
 * Checks how draw information is stored, built, kept with its rep, replaced and rendered, down to
 * the layout of its buffers. Small fakes make this visible: Drawable counts its builds and adds an
 * assembly that counts calls to preserve it, and LoggingRender writes down each state change and
 * draw as text. A rep has to be marked observable before information can be kept with it, so tests
 * that rely on this call MarkRepAsObservableAndCreateDrawInfo first. A kept information is then
 * reused until the rep changes.
 */
#include <gtest/gtest.h>

#include "base/QORVisualizationScheduler.h"
#include "base/QORVizStaticCodeExtension.h"
#include "batching/VisREIntermediateBatchBufferFactory.h"
#include "drawables/vImplDrawable_LDHReps.h"
#include "drawinfo/vDrawableData.h"
#include "drawinfo/vIVertexAssembly.h"
#include "drawinfo/vImplDrawableUtils.h"
#include "geometry/QORAABox.h"
#include "render/QORRender.h"
#include "reps/QOR3DBagRep.h"
#include "strategies/vImplDrawable_CommonDef.h"
#include "strategies/vStrategyManager.h"
#include "support/EnginePrimitives.h"
#include "support/ReportCapture.h"
#include "support/Stage.h"

namespace {

using Stream = vIDrawInfoStream;
using Factory = VisREIntermediateBatchBufferFactory;

// Numbers the ranges on from first, so Ranges(10, 2) starts at 10 and 11 and a test can tell by
// the number where a range came from.
std::vector<vIndexBufferRange> Ranges(uint32_t first, uint32_t count) {
  std::vector<vIndexBufferRange> ranges(count);
  for (vIndexBufferRange& range : ranges) range.first = first++;
  return ranges;
}

// Has no streams and only counts. The counter is a reference, so its owner must still exist
// whenever PreserveGeometry is called.
struct WatchedAssembly : vIVertexAssembly {
  explicit WatchedAssembly(int& preserved) : preserved(preserved) {}
  Stream* GetVertexBuffer() const override { return nullptr; }
  Stream* GetIndexBuffer() const override { return nullptr; }
  Stream* GetNamedVertexBuffer(unsigned, QORUnicodeString&) const override { return nullptr; }
  void PreserveGeometry(vDrawInformation*, unsigned) override { ++preserved; }
  int& preserved;
};

// One assembly of the factory, one that is watched, and no draws.
struct Drawable : vExtIDrawable {
  HRESULT ComputeDrawInfoWithFactory(QORRep&, unsigned, vDrawInformation*& info, BufferFactory& factory,
                                     DrawInfoLifecycle, vDrawableData*) override {
    info = vDrawInformation::Create({}, true, false, false, true);
    // Assembly 0 comes from the factory and assembly 1 is the watched one; the tests below use
    // these positions.
    info->PushVertexAssembly(factory.CreateAssembly());
    info->PushVertexAssembly(new WatchedAssembly(preserved));
    ++builds;
    return S_OK;
  }
  int builds = 0, preserved = 0;
};

// Refuses what is hidden.
struct LoggingRender : QORRender {
  using QORRender::IsDrawable;
  using QORRender::QORRender;
  int IsDrawable(const QORGraphicAttributeSet& attributes) override {
    // The colour is kept for the log, so PushSimpleDraw shows the look that was last asked about.
    color = attributes.GetSecondWord();
    return !attributes.GetShowMode();
  }
  void PushSimpleDraw(const vIndexBufferRange& range) override {
    log += "draw" + std::to_string(range.first) + ":" + std::to_string(color) + " ";
  }
  void SetPolygonMode(int mode) override { log += "mode" + std::to_string(mode) + " "; }
  void InheritElementType(int type, int on) override { log += (on ? "+" : "-") + std::to_string(type) + " "; }
  void SetCurrentVisAttributeNumInstance(unsigned count) override {
    log += "x" + std::to_string(count) + " ";
  }

  std::string log;
  uint32_t color = 0;
};

}  // namespace

TEST(vDrawDesc, ListsGoByViewModeAndLevel) {
  vDrawDesc desc;
  const unsigned counts[] = {3, 1, 2};
  // Three levels with 3, 1 and 2 draws, for view modes where the bits of 0x3 read 0x1.
  LODListHeader* const added = desc.AddDraws({0x3, 0x1}, 3, counts);
  added->GetLevels()[1].threshold = 0.1f;
  added->GetLevels()[2].threshold = 0.5f;
  EXPECT_EQ(added->GetLevels()[1].offset, 28u + 76);
  desc.AddDraw({0x2, 0x2}, 0);
  // Without levels there is no list, and null comes back.
  EXPECT_EQ(desc.AddDraws({}, 0, nullptr), nullptr);

  unsigned cursor = 0;
  // 0xFD & 0x3 is 0x1, so the first list fits. 0xFD & 0x2 is 0, so the second does not, and the
  // search ends with null.
  const LODListHeader* const lists = desc.NextDraw(cursor, 0xFD);
  ASSERT_TRUE(lists);
  EXPECT_FALSE(desc.NextDraw(cursor, 0xFD));
  // The thresholds are 0.1 and 0.5, and a level starts at its own threshold: 0.3 takes the second
  // and 0.5 already the third. A negative sag or NaN falls back to the first level.
  for (const auto& [sag, draws] : {std::pair(-1.f, 3u), {0.05f, 3}, {0.3f, 1}, {0.5f, 2}, {NAN, 3}})
    EXPECT_EQ(SelectDrawInfoLodBlock(lists, sag)->drawCount, draws) << sag;
  cursor = 0;
  // 0x3 fits only the second list, which has no draws; even a large sag must find its empty block.
  EXPECT_TRUE(SelectDrawInfoLodBlock(desc.NextDraw(cursor, 0x3), 9)->GetDraws().empty());
}

TEST(vDrawInformation, FindsRangesAsTheBuildDoes) {
  // Each map has plain ranges, their levels of detail, and a second pair of the same kind.
  // Semantic 12 is left empty on purpose, so that the greatest one with ranges is 9.
  const std::vector<GPIdxMap> maps = {{9, Ranges(10, 2), Ranges(20, 16), Ranges(40, 1), Ranges(50, 16)},
                                      {12, {}, {}, {}, {}},
                                      {4, Ranges(70, 1), {}, {}, {}}};
  vDrawInformation* const info = vDrawInformation::Create(maps, false, true, false, false);
  EXPECT_EQ(info->GetMaxSemantic(), 9u);
  const vIndexBufferRange *ranges, *second;
  // The same questions go to the finished information and to the maps it was made from, and both
  // must answer alike.
  for (const vDrawInfoAdapter& adapter : {vDrawInfoAdapter(*info), vDrawInfoAdapter(maps)}) {
    ASSERT_EQ(adapter.GetGPMap(9, ranges, second), 2u);
    EXPECT_EQ(std::pair(ranges[1].first, second[0].first), std::pair(11u, 40u));
    ASSERT_GE(adapter.GetLODGPMap(9, ranges, second), 15u);
    // The entry at 14 is 20 + 14 = 34 in the first list and 50 + 14 = 64 in the second.
    EXPECT_EQ(std::pair(ranges[14].first, second[14].first), std::pair(34u, 64u));
    ASSERT_EQ(adapter.GetGPMap(4, ranges, second), 1u);
    // A missing second list gives null, not an empty range.
    EXPECT_TRUE(ranges->first == 70 && !second);
    EXPECT_EQ(adapter.GetLODGPMap(4, ranges, second) + adapter.GetGPMap(12, ranges, second), 0u);
    EXPECT_FALSE(ranges);
  }
  ReportCapture reports;
  info->GetMaterialPool().emplace_back();
  // Created without this pool, the information reports the access and gives an empty one, while
  // the material pool it was created with takes an element.
  EXPECT_TRUE(info->GetGASPool().empty());
  EXPECT_EQ(reports.Texts(), std::vector<std::string>{"m_OffsetGASPool >= 0"});
  info->Destroy();
}

TEST(vDrawInformation, AFrameFinishesWithTheOldLists) {
  Stage stage;
  vDrawInformation* const info = vDrawInformation::Create({}, false, false, false, false);
  vDrawDesc next;
  next.AddDraw({}, 1);
  QORVisualizationScheduler::LockCachedDestructions();
  info->ReplaceDrawDesc(next);
  // The new lists have left next, but the information still shows its old, empty ones. They come
  // in when the lock is lifted.
  EXPECT_TRUE(info->GetDrawDescPool().empty() && next.GetDrawDescPool().empty());
  QORVisualizationScheduler::UnlockCachedDestructions();
  EXPECT_EQ(info->GetDrawDescPool().size(), 8u);
  info->Destroy();
}

TEST(vIDrawInfoStream, ALayoutMayHaveSeveralBuffers) {
  Stream::VBDesc layout;
  layout.AddAttrib({Stream::ePosition, Stream::eFloat, 3, 0});
  for (const auto role : {Stream::eNormal, Stream::eTangent, Stream::eBiNormal})
    layout.AddAttrib({role, Stream::eFloat, 3, 1});
  layout.AddAttrib({Stream::eUV, Stream::eFloat, 2, 1});
  layout.ComputeOffsetsAndStrides();
  layout.vertexCount = 7;
  // Offsets count within a buffer: three vectors of 12 bytes lie before the UV, 36 in all. With
  // its 8 bytes buffer 1 has a stride of 44, buffer 2 has no attributes and 0, and all together
  // have 12 + 44 = 56.
  EXPECT_EQ(layout.Find(Stream::eUV)->offset, 36u);
  EXPECT_EQ(std::tuple(layout.GetStride(1), layout.GetStride(2), layout.GetStride()),
            std::tuple(44u, 0u, 56u));
  const std::unique_ptr<Stream> stream(Factory({}, false).CreateVertexBuffer(layout));
  EXPECT_EQ(stream->GetCount(), 7u);
  // The description of one buffer lists only the attributes in it.
  EXPECT_TRUE(stream->GetVBDesc(1).hasUV() && !stream->GetVBDesc(1).hasPosition());
}

TEST(VisREIntermediateBatchBufferFactory, InterleavesRawBuffersAndBakesThem) {
  const auto make = [](bool bake) {
    // The position starts at byte 4 and repeats every 16, so each leading 9 is skipped: 1, 2, 3
    // and then 4, 5, 6. These handles end with the lambda, before the stream is read, so the
    // stream cannot depend on them.
    const auto positions = MakeRawBuffer<float>({9, 1, 2, 3, 9, 4, 5, 6});
    const auto normals = MakeRawBuffer<float>({0, 1, 0});  // the second one is missing
    Stream::VBDesc layout;
    layout.AddAttrib({Stream::ePosition, Stream::eFloat, 3, 4, 16, positions.get()});
    layout.AddAttrib({Stream::eNormal, Stream::eFloat, 3, 0, 0, normals.get()});
    layout.vertexCount = 2;
    const VKL::vTMatrix44<double> mirror(-1, 0, 0, 0, 0, 2, 0, 0, 0, 0, 1, 0, 0, 0, 10, 1);
    return std::unique_ptr<Stream>(Factory(mirror, bake).CreateVertexBuffer(layout));
  };
  std::vector<float> out(12, 7);
  const auto plain = make(false);
  EXPECT_TRUE(plain->FillVertexStream(out.data(), 0, 2, plain->GetDataStrategy()));
  // Where the raw buffer ends too early, the normal is filled with zeros instead of what lies
  // behind it.
  EXPECT_EQ(out, (std::vector<float>{1, 2, 3, 0, 1, 0, 4, 5, 6, 0, 0, 0}));
  // Behind another stream, with room for one vertex.
  out.assign(18, 7);
  // Writing starts at byte 24 and must stop at 48, room for one vertex of six floats, so the
  // second vertex is left out and the sevens around stay.
  EXPECT_TRUE(make(true)->CopyBufferData(out.data(), 24, 48, 0, nullptr));
  // The matrix takes 1, 2, 3 to -1, 2 * 2 = 4 and 3 + 10 = 13. It mirrors, so the baked normal
  // points the other way, and it keeps its length although y is doubled.
  EXPECT_EQ(out, (std::vector<float>{7, 7, 7, 7, 7, 7, -1, 4, 13, 0, -1, 0, 7, 7, 7, 7, 7, 7}));

  // Six bytes are three indices, so the 3 at the end is not used although there would be room for
  // it.
  const std::unique_ptr<Stream> indices(Factory({}, true).CreateIndexBuffer(
      6, Stream::eUShort, MakeRawBuffer<uint16_t>({1, 0xFFFF, 2, 3}).get()));
  std::vector<uint16_t> written(5, 7);
  EXPECT_TRUE(indices->CopyBufferData(written.data(), 2, 10, 1000, nullptr));
  // The base is added to 1 and 2, but a restart must stay 0xFFFF or the strips would run together.
  EXPECT_EQ(written, (std::vector<uint16_t>{7, 1001, 0xFFFF, 1002, 7}));
}

TEST(vExtIDrawable, BuildsOnceUntilTheGeometryChanges) {
  Stage stage;
  QOR3DCustomRep* const rep = MakeSquare(0, 0, 0, 1, 0xFF);
  stage.Add(rep);
  Drawable drawable;
  vDrawInformation *info = nullptr, *again = nullptr;
  vImplDrawableUtils::MarkRepAsObservableAndCreateDrawInfo(*rep);
  // The rep has one geometry, so index 1 is refused, and without a build, as the count at the end
  // shows.
  EXPECT_EQ(drawable.ComputeDrawInfo(*rep, 1, info), E_FAIL);
  for (const bool drawn : {false, true}) {
    ASSERT_EQ(drawable.ComputeDrawInfo(*rep, 0, info), S_OK);
    drawable.ComputeDrawInfo(*rep, 0, again);
    EXPECT_TRUE(info == again && info == rep->GetDrawInformation() && info->GetVertexAssembly(0));
    // Setting the assembly in a render marks it as drawn. Only then must a change of the rep
    // preserve its geometry.
    if (drawn) LoggingRender(stage.GetSupport()).SetVertexAssembly(info->GetVertexAssembly(1));
    // The colour is 0 in the first round and 1 in the second, so each round really changes the
    // look and drops the information.
    rep->SetAttribut(0, FaceLook(drawn));
    EXPECT_EQ(vImplDrawableUtils::GetRepDrawInformation(*rep, 0), nullptr);
    EXPECT_EQ(drawable.preserved, drawn);
  }
  EXPECT_EQ(drawable.builds, 2);
  QOR3DCustomRepDrawableData::RetrieveOrCreate(*rep)->SetCompilable(false);
  EXPECT_EQ(drawable.ComputeDrawInfo(*rep, 0, info), E_FAIL);
}

TEST(vExtIDrawable, OnlyCallersThatKeepItGetGeometryOfAnyRep) {
  QOR3DBagRep* const rep = QOR3DBagRep::CreateRep();
  std::shared_ptr<vIDrawable> registered;
  RetrievevIDrawable(registered, rep);
  EXPECT_TRUE(registered);

  Drawable drawable;
  unsigned count;
  const QOR4x4Matrix* matrices;
  const QOR3DBoundingSphere* spheres;
  vDrawableData* data;
  // A rep that is not marked yet has nowhere to keep the data, so only a caller that keeps it gets
  // an answer.
  EXPECT_EQ(drawable.GetNumberOfGeometries(*rep, vIDrawable::KeptByRep, count, matrices, spheres, data),
            E_FAIL);
  ASSERT_EQ(drawable.GetNumberOfGeometries(*rep, vIDrawable::KeptByCaller, count, matrices, spheres, data),
            S_OK);
  EXPECT_TRUE(count == 1 && matrices->IsIdentity() && spheres == &rep->GetBoundingElement());
  // Under KeptByCaller the data belongs to the test, which has to destroy it.
  data->Destroy();

  vImplDrawable_QOR3DLDHBagRep onDemand;
  const QORAABox box(QORMathPointf(1, 2, 3), QORMathVectorf(4, 5, 6));
  QORAABox kept;
  EXPECT_EQ(onDemand.SetBoundingBox(*rep, box), E_FAIL);
  vImplDrawableUtils::MarkRepAsObservableAndCreateDrawInfo(*rep);
  EXPECT_EQ(drawable.GetNumberOfGeometries(*rep, vIDrawable::KeptByRep, count, matrices, spheres, data),
            S_OK);
  // S_FALSE tells that the rep can hold a box but has not been given one, unlike the E_FAIL before
  // it was marked.
  EXPECT_EQ(onDemand.GetBoundingBox(*rep, kept), S_FALSE);
  onDemand.SetBoundingBox(*rep, box);
  EXPECT_TRUE(onDemand.GetBoundingBox(*rep, kept) == S_OK && kept.IsSimilar(box));
  rep->Destroy();
}

TEST(vImplDrawableUtils, EachDrawHasItsLookAndLeavesNoState) {
  Stage stage;
  QOR3DCustomRep* const rep = MakeSquare(0, 0, 0, 1, 0xFF);
  stage.Add(rep);
  rep->SetGraphicAttributeSet(FaceLook(5));
  vImplDrawableUtils::MarkRepAsObservableAndCreateDrawInfo(*rep);
  vDrawInformation* info = nullptr;
  Drawable drawable;
  ASSERT_EQ(drawable.ComputeDrawInfo(*rep, 0, info), S_OK);
  // So many looks that the last index, 69999, does not fit into 16 bits. A record that cut it
  // short would draw in another colour.
  for (uint32_t color = 0; color < 70000; ++color) info->GetGASPool().push_back({FaceLook(color)});
  info->GetGASPool()[0].gas.SetShowMode(1);
  info->GetSGXaAttribPool().push_back({.gas = FaceLook(8), .instanceCount = 4});

  using Semantic = vDrawableSemantic;
  // Puts each record into a list of its own that fits any view mode, so the log follows the order
  // of these calls. The attribute is set last because the assignment before it replaces the whole
  // record.
  const auto add = [&](uint32_t id, uint32_t assembly, DrawRecord::Pool pool, uint32_t index, uint8_t kind,
                       uint8_t flags) {
    DrawRecord& draw = info->AddDraw({}, 1)->GetDraws()[0] = {{id, 3, assembly}, 0, kind, flags};
    draw.SetAttribute(pool, index);
  };
  // There are only assemblies 0 and 1, so this draw is skipped and leaves nothing in the log.
  add(0, 2, DrawRecord::NoPool, 0, Semantic::kFace, 0);
  add(1, 0, DrawRecord::GASPool, 69999, Semantic::kFace, DrawRecord::AsEdges);
  // Entry 0 is the hidden look: the polygon mode is set and put back, but nothing is drawn
  // between.
  add(2, 0, DrawRecord::GASPool, 0, Semantic::kFace, DrawRecord::Filled);
  // The information was created without a material pool, so the draw falls back to the look of the
  // rep, colour 5.
  add(3, 0, DrawRecord::MaterialPool, 0, Semantic::kWireEdge, DrawRecord::HiddenEdges);
  add(4, 0, DrawRecord::SGXaPool, 0, Semantic::kPoint, 0);
  info->AddDraw({QORViewEdges, QORViewEdges}, 1);

  LoggingRender render(stage.GetSupport());
  render.SetViewMode(QORViewEdges, 0);
  vImplDrawableUtils::RenderDrawInformation(render, *rep);
  // Each state that a draw sets is undone before the next one, in reverse order where there are
  // two, and the instance count goes back to 0.
  EXPECT_EQ(render.log,
            "mode1 +9 draw1:69999 mode0 -9 "
            "mode0 mode0 "
            "+9 +10 draw3:5 -10 -9 "
            "x4 draw4:8 x0 ");
}

TEST(vStrategyManager, StripsNeedRestartUnlessForced) {
  using M = vStrategyManager;
  const M::Layouts lists{M::TriList, M::EdgeLineList, M::LineList};
  EXPECT_EQ(M::GetLayouts(false, nullptr), lists);
  EXPECT_EQ(M::GetLayouts(true, nullptr), (M::Layouts{M::TriList, M::EdgeLineStrip, M::LineListAndStrip}));
  // A forced text overrides the flag in both directions. These three give plain lists even where
  // restart is available, while 7 gives strips without it.
  for (const char* forced : {"0", "16", "abc"}) EXPECT_EQ(M::GetLayouts(true, forced), lists);
  EXPECT_EQ(M::GetLayouts(false, "7"), (M::Layouts{M::DegenTriStrip, M::EdgeLineStrip, M::LineList}));
}
