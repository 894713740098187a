/*
 * Tests how a CustomPassManager keeps passes, render targets, skip flags, filters and cameras, and
 * how passes and filters report their own state. Passes are made with new and handed to a manager;
 * some tests go on changing them through the kept pointer to see whether the manager notices.
 * Where changes are tested, the marks are reset between steps, so that an expectation sees just
 * what came last.
 */
#include <algorithm>
#include <gtest/gtest.h>
#include <set>

#include "System/QORRunOnThreads.h"
#include "ambiance/QORVisInfiniteEnvironment.h"
#include "passes/CustomPassManager.h"
#include "passes/CustomPassPostProcessDesc.h"
#include "support/Stage.h"
#include "support/l_QORSupport.h"

namespace {

// The tests hand the result to AddCustomPass and do not delete it themselves.
CustomPassRenderSGDesc* MakePass(int priority, const std::vector<unsigned>& filters = {}) {
  auto* const pass = new CustomPassRenderSGDesc;
  pass->SetPriority(priority);
  for (const unsigned filter : filters) pass->PushCustomPassFilter(filter);
  return pass;
}

// Keeps the order in which the manager lists its passes, so a comparison with the result checks
// sorting as well as content.
std::vector<int> Priorities(const CustomPassManager& manager) {
  std::vector<int> priorities;
  for (const CustomPassDesc* pass : manager.GetPassesAtLocation(CustomPassDesc::DefaultLocation))
    priorities.push_back(pass->GetPriority());
  return priorities;
}

}  // namespace

TEST(CustomPassManager, AGroupTakesBackOnlyWhatIsStillItsOwn) {
  CustomPassManager manager;
  manager.BeginGroup("Outline");
  for (const int priority : {3, -1, 2}) manager.AddCustomPass(MakePass(priority));
  CustomRenderTargetDesc target;
  target.name = "Depth";
  EXPECT_EQ(manager.GenerateRenderTarget(target), 0u);
  target.width = 9;
  // The same name within the group finds target 0 again and brings it up to date, which is why the
  // width is 9 below.
  EXPECT_EQ(manager.GenerateRenderTarget(target), 0u);
  EXPECT_EQ(manager.GetRenderTarget(0)->name, "Outline_Depth");
  EXPECT_EQ(manager.GetRenderTarget(0)->width, 9u);
  EXPECT_EQ(manager.GetRenderTarget(manager.GenerateRenderTarget({}))->name, "Outline_CustomRendeTarget_1");
  manager.EnableSkipFlag(manager.GenerateSkipFlag(), true);
  manager.EndGroup();
  EXPECT_EQ(Priorities(manager), (std::vector{-1, 2, 3}));

  // Numbers follow the order of adding, so 1 is the pass with priority -1, although it is listed
  // first.
  EXPECT_EQ(manager.RemoveCustomPass(1), 0);
  EXPECT_EQ(Priorities(manager), (std::vector{2, 3})) << "no list keeps a deleted pass";
  EXPECT_EQ(manager.RemoveCustomPass(3), -1);
  // The freed number 1 is given out again, now to a pass added after EndGroup. Cleaning the group
  // must therefore spare it, even though the group once held a pass of that number.
  EXPECT_EQ(manager.AddCustomPass(MakePass(7)), 1u);
  CustomPassManager copy(manager);
  // The copy goes through the same steps, so it must know by itself what belongs to the group.
  for (CustomPassManager* each : {&manager, &copy}) {
    each->Clean("Outline");
    each->Prepare();
    EXPECT_EQ(Priorities(*each), std::vector{7});
    EXPECT_EQ(each->GetRenderTarget(0), nullptr);
    // All 32 flags are free again, including the one taken inside the group; the next request gets
    // 0.
    for (unsigned flag = 1; flag <= 32; ++flag) EXPECT_EQ(each->GenerateSkipFlag(), flag);
    EXPECT_EQ(each->GenerateSkipFlag(), 0u);
  }
  EXPECT_EQ(manager.GetSkipFlags(), 1);
  EXPECT_THROW(manager.EnableSkipFlag(33, true), std::out_of_range);
}

TEST(CustomPassManager, TellsTheEngineWhatChanged) {
  Stage stage;
  const auto manager = stage.GetSupport().GetLetter().GetCustomPassManager();
  auto* const blit = new CustomPassBlitDesc;
  CustomPassRenderSGDesc* const pass = MakePass(0, {7, 3});
  // The manager must hold these very objects, since the changes made below through blit and pass
  // have to reach it.
  for (CustomPassDesc* each : std::initializer_list<CustomPassDesc*>{blit, pass, MakePass(0, {3, 9})})
    manager->AddCustomPass(each);
  manager->UpdateCustomFiltersMap();
  // Filters are numbered in the order in which they first appear: 7, 3, then 9. The second 3 gets
  // no new number.
  EXPECT_EQ(manager->GetCustomFiltersMap(), (std::map<unsigned, unsigned>{{7, 0}, {3, 1}, {9, 2}}));
  for (const bool firstTime : {true, false}) {
    manager->ResetUpdate();
    // The second round sets the same colour again, which must not count as a change.
    pass->SetClearColor({1, 1, 1, 1});
    EXPECT_EQ(manager->NeedGenerate(), firstTime);
  }
  EXPECT_TRUE(CustomPassManager(*manager).NeedGenerate()) << "another engine has made none of them";
  blit->SetDestination(CustomPassDesc::NormalMapTarget, 0);
  EXPECT_FALSE(manager->IsNormalMapNeeded());
  // Writing to the normal map does not ask for one to be made; reading from it does.
  blit->SetSource(CustomPassDesc::NormalMapTarget, 0);
  EXPECT_TRUE(manager->IsNormalMapNeeded());

  const unsigned camera = manager->AddCamera(&stage.GetViewpoint(), {}, {});
  manager->ResetUpdateCamera();
  EXPECT_FALSE(manager->NeedUpdateCamera());
  // The zoom is changed on the viewpoint, not through the manager, which must notice it all the
  // same.
  stage.GetViewpoint().SetZoom(3);
  EXPECT_TRUE(manager->NeedUpdateCamera());
  const double in[16] = {5};
  double out[2][16] = {};
  // An unknown camera number is answered with 0, a known one with 1.
  EXPECT_EQ(manager->NotifyCameraPassThrough(camera + 1, in, in, out[0], out[1]), 0);
  EXPECT_EQ(manager->NotifyCameraPassThrough(camera, in, in, out[0], out[1]), 1);
  EXPECT_EQ(out[1][0], 5);
}

TEST(CustomPassManager, TargetsAreAsExactAsTheFrames) {
  Stage stage;
  CustomPassManager manager;
  const QORHolder<QORVisInfiniteEnvironment> environment(QORVisInfiniteEnvironment::Create());
  stage.GetSupport().SetInfiniteEnvironment(environment.get());
  using Format = VKL::vTextureFormat;
  for (const auto& [range, format] :
       {std::pair(1, 14), {2, int(Format::RGBA16F)}, {3, int(Format::RGBA32F)}}) {
    environment->SetHDRMode(static_cast<QORVisHDRData::EMode>(range));
    // The formats are read from the environment, so this has to follow SetHDRMode. The flag, true
    // just for range 2, asks for a depth format with stencil.
    manager.UpdateDefaultFormats(stage.GetSupport(), range == 2);
    EXPECT_EQ(manager.GetDefaultColorFormat(), format);
    EXPECT_EQ(manager.GetDefaultDepthFormat(), range == 2 ? Format::Depth24Stencil8 : Format::Depth16);
  }
}

TEST(CustomPassManager, RepsKeepTheirFiltersAlive) {
  QORRep* const rep = QORRep::CreateRep();
  EXPECT_TRUE(CustomPassManager::GetRepCustomFilters(rep).empty());
  CustomPassManager::ApplyCustomPassInfoOnRep(rep, {UINT32_MAX, 0, UINT32_MAX});
  EXPECT_EQ(CustomPassManager::GetRepCustomFilters(rep).size(), 3u);
  // The rep carries three filters but two numbers are in use. The count is static, so a filter
  // left alive elsewhere would upset these exact values.
  EXPECT_EQ(CustomPassFilter::GetUsedFilterNumber(), 2u);
  CustomPassManager::ApplyCustomFilterOnRep(rep, CustomPassFilter::Generate());
  EXPECT_EQ(CustomPassManager::GetRepCustomFilters(rep).at(0).Value(), 1u);
  CustomPassManager::RemoveAllCustomFiltersOnRep(rep);
  EXPECT_EQ(CustomPassFilter::GetUsedFilterNumber(), 0u);
  rep->Destroy();
}

TEST(CustomPassFilter, ThoseOfAllThreadsDiffer) {
  constexpr size_t ThreadCount = 3, CountOfEach = 200;
  std::vector<CustomPassFilter> filters(ThreadCount * CountOfEach);
  QORForEachOnThreads(ThreadCount, ThreadCount, [&](size_t thread) {
    // Each thread fills its own block, thread 2 the places 400 to 599, so the vector needs no
    // lock. All filters stay alive until their numbers are compared.
    std::generate_n(&filters[thread * CountOfEach], CountOfEach, CustomPassFilter::Generate);
  });
  std::set<uint32_t> numbers;
  for (const CustomPassFilter& filter : filters) numbers.insert(filter.Value());
  EXPECT_EQ(numbers.size(), filters.size());
}

TEST(CustomPassPostProcessDesc, ParametersNeedLessThanOptionsAndSlots) {
  CustomPassPostProcessDesc pass;
  // Reads the mode and resets it, so each call answers for what was changed since the one before.
  const auto dirty = [&] {
    const auto mode = pass.GetDirtyMode();
    pass.ResetDirty();
    return mode;
  };
  EXPECT_EQ(pass.SetParamValue("radius", 0.5f, 0u), S_OK);
  EXPECT_EQ(dirty(), CustomPassDesc::ParametersChanged);
  EXPECT_EQ(pass.SetParamValue("radius", 0.5f, 0u), S_FALSE);
  pass.SetParamTexture("normals", 0);
  EXPECT_EQ(dirty(), CustomPassDesc::Clean);
  pass.SetParamShaderOption("blur", true, 1u);
  // A plain parameter set after the option must not lower the mode that the option has raised.
  pass.SetParamBool("soft", true, 0u);
  EXPECT_EQ(dirty(), CustomPassDesc::NeedsGeneration);
  pass.SetParamTexture("normals", CustomPassDesc::NormalMapTarget);
  // The clone must take over the texture slot, and with it the need for the normal map.
  EXPECT_TRUE(std::unique_ptr<CustomPassDesc>(pass.Clone())->IsNormalMapNeeded());
}
