/*
 * Makes chosen allocations of the process fail and checks that reading, saving, converting,
 * editing and drawing then either refuse cleanly or finish whole, and work again once there is
 * memory. The replaced malloc, calloc and realloc ask IsDue, which looks at two process-wide
 * values: a countdown to one failing allocation and a limit on block size. FailAfter sets the
 * countdown for one piece of work and clears it, and most tests repeat the work with a later
 * failure until it finishes before reaching one. The others set the size limit themselves and must
 * restore it before large blocks are needed again.
 */
#include <algorithm>
#include <atomic>
#include <cerrno>
#include <functional>
#include <gtest/gtest.h>
#include <random>
#include <set>
#include <tbb/global_control.h>

#include "FileScene.h"
#include "Image/QORPixelImageIO.h"
#include "System/QORError.h"
#include "System/QORILockBytes2.h"
#include "System/QORMemoryGuard.h"
#include "builders/VisSolids.h"
#include "exchange/QORExportToStrov.h"
#include "exchange/QORStrovReader.h"
#include "format/GuardMemory.h"
#include "format/QORQMVRep.h"
#include "graph/QORRepPath.h"
#include "materials/QORGraphicMaterial.h"
#include "materials/QORMappingOperator.h"
#include "materials/QORMaterialApplication.h"
#include "materials/VisMaterial.h"
#include "materials/VisMaterialFactory.h"
#include "meshtools/OptimizeSceneGraph.h"
#include "occurrence/VisMatrixPool.h"
#include "reps/QOR3DBagRep.h"
#include "reps/QOR3DPLMBagRep.h"
#include "reps/QORVizBasePathElementRep.h"
#include "support/BoxBodies.h"
#include "support/Held.h"
#include "support/OwnProcess.h"
#include "support/ReportCapture.h"
#include "support/Stage.h"
#include "support/UVCylinder.h"
#include "support/l_QORSupport.h"
#include "surfacic/Bodies.h"
#include "surfacic/QORVizUVRepConversion.h"
#include "textures/VisTextureFactory.h"

// The checks of memory bring allocators of their own.
#if !defined(__SANITIZE_ADDRESS__) && !defined(__SANITIZE_THREAD__)

extern "C" {
// These are glibc's own entry points. The replacements below must forward to them, since a call to
// malloc from there would come back to itself. As free is not replaced, the blocks have to come
// from glibc's heap.
void* __libc_malloc(size_t size);
void* __libc_calloc(size_t count, size_t size);
void* __libc_realloc(void* block, size_t size);
}

namespace {

// How many allocations of the process come before the one that fails; -1 for none.
constinit std::atomic<long> untilFailure{-1};
// Larger ones fail, too.
constinit std::atomic<size_t> largest{SIZE_MAX};

// Decides whether an allocation fails. The size limit holds for as long as it is set and leaves
// the countdown alone, while the countdown fails a single allocation: from 2, two pass, the third
// finds 0 and fails, and the value rests at -1, so later ones pass again.
bool IsDue(size_t size) {
  if (size > largest) return true;
  long left = untilFailure.load(std::memory_order_relaxed);
  // Threads may allocate at once. A failed exchange reloads left, so each number is taken by one
  // thread and just one of them sees the 0.
  while (left >= 0 && !untilFailure.compare_exchange_weak(left, left - 1)) {
  }
  // Callers of malloc may read errno, so the failure looks like one of the system's.
  if (left == 0) errno = ENOMEM;
  return left == 0;
}

}  // namespace

// Default visibility lets the dynamic linker bind the calls of shared libraries to these
// definitions as well. The operator new of the standard library calls malloc, so a refusal there
// arrives as std::bad_alloc.
#define OVER_ALL_LIBRARIES extern "C" __attribute__((visibility("default")))
OVER_ALL_LIBRARIES void* malloc(size_t size) {
  return IsDue(size) ? nullptr : __libc_malloc(size);
}
OVER_ALL_LIBRARIES void* calloc(size_t count, size_t size) {
  // The limit applies to the whole block, so the product is judged and not the size of one
  // element.
  return IsDue(count * size) ? nullptr : __libc_calloc(count, size);
}
OVER_ALL_LIBRARIES void* realloc(void* block, size_t size) {
  return IsDue(size) ? nullptr : __libc_realloc(block, size);
}

// Without the pool each rep is an allocation.
void ExpectWithoutPool(auto&& check) {
  ExpectNoFailureWith("SG_UseTBB_Alloc", "0", [&] {
    // oneTBB ends the process when a thread of its own gets no memory.
    const tbb::global_control alone(tbb::global_control::max_allowed_parallelism, 1);
    check();
  });
}

// Whether the work came as far as the allocation that is to fail.
bool FailAfter(long allocations, auto&& work) {
  // The work has to catch its own exceptions, or the reset below is skipped. With 5, work that
  // allocates six times meets its failure and gives true; work that allocates five times leaves 0
  // and gives false, which ends the callers' loops. Starting at -1 nothing fails, yet the result
  // is true, so a loop can begin with an undisturbed round.
  untilFailure = allocations;
  work();
  return untilFailure.exchange(-1) < 0;
}

// Every third allocation fails once: nothing comes then, or all.
void ExpectRefusals(auto&& prepare, auto&& read) {
  // Takes what prepare makes, reads it once undisturbed as the measure, then reads it again with
  // ever later failures. If a reading takes ten allocations, first runs through 0, 3, 6 and 9, and
  // at 12 the countdown is not used up and the loop ends.
  ExpectWithoutPool([&] {
    const auto file = prepare();
    // Two results are compared by their saved form. The root is destroyed here, so each one may be
    // taken only once.
    const auto take = [](QORRep* root) {
      const std::string saved = Save(*root);
      root->Destroy();
      return saved;
    };
    const std::string whole = take(read(file));
    const ReportCapture reports;
    int refused = 0;
    for (long first = 0, hasFailed = 1; hasFailed; first += 3) {
      QORRep* root = nullptr;
      hasFailed = FailAfter(first, [&] { root = read(file); });
      refused += !root;
      // The saving allocates too, so it stays outside FailAfter and is neither counted nor
      // disturbed.
      if (root) {
        EXPECT_TRUE(take(root) == whole) << first;
      }
    }
    // Guards against a test that passes because hardly any failure reached the reading.
    EXPECT_GT(refused, 100);
  });
}

TEST(Memory, FilesAreRefusedWhereverItRunsOut) {
  ExpectRefusals([] { return Save(*FileScene().root); },
                 [](const std::string& file) { return Load(file).root; });
}

TEST(Memory, BodiesAreConvertedWholeOrNotAtAll) {
  ExpectRefusals([] { return Root(UVCylinder::MakeCylinder()); },
                 [](const Root& body) {
                   QORRep* made = nullptr;
                   float sag;
                   // The comma makes the lambda return 0 whatever the conversion gives. If that is
                   // left by an exception, made is still null and counts as refused.
                   GuardMemory([&] { return made = QORVizConvertUVRepToStdRep(*body, sag), 0; });
                   return made;
                 });
}

// Each allocation fails once. One of the bodies has two places.
TEST(Memory, LinkedBodiesAreReadCoarselyAndFullyOrLater) {
  ExpectWithoutPool([] {
    const Root model(QOR3DBagRep::CreateRep());
    QORSurfacicRep* const shared = BoxBodies::MakeSurfacicBody();
    for (int i = 0; i < 2; ++i) {
      QOR3DBagRep* const bag = MakeBag(QOR4x4Matrix(), shared);
      bag->AddChild(BoxBodies::MakeSurfacicBody());
      static_cast<QOR3DBagRep&>(*model).AddChild(bag);
    }
    const std::string file = Save(*model);
    const Held<QORILockBytes2> store(QORCreateMemoryLockBytes({file.begin(), file.end()}));
    const ReportCapture reports;
    for (long first = 0, hasFailed = 1; hasFailed; ++first) {
      // A new link for each round, so that nothing loaded in an earlier round hides an allocation.
      const Held<QORQMVRep> link(QORQMVRep::CreateRep(store.get()));
      hasFailed = FailAfter(first, [&] {
        link->SwitchTo(QORVizSemanticLevel::LSG);
        link->SwitchToFull();
      });
      // Memory is there again, so the same link must now complete what the failure interrupted.
      EXPECT_EQ(link->SwitchToFull(), S_OK) << first;
      std::set<const QORRep*> bodies;
      for (QORRep* const bag : *Child(*link, 0).GetChildren())
        bodies.insert(bag->GetChildren()->begin(), bag->GetChildren()->end());
      // The two bags hold four children, but the shared body must come back as one object in both:
      // one shared and two single ones make three.
      EXPECT_EQ(bodies.size(), 3) << first;
      for (const QORRep* const body : bodies)
        EXPECT_EQ(body->GetMetaObject(), QORSurfacicRep::MetaObject()) << first;
    }
  });
}

// Each allocation fails once.
TEST(Memory, ScenesAreTidiedWithAllTheirFaces) {
  ExpectWithoutPool([] {
    std::vector<uint32_t> picture;
    for (long first = -1, hasFailed = 1; hasFailed; ++first) {  // none fails the first time
      // The tidying changes the scene, so each round builds its own. The picture to compare with
      // is drawn from the first scene before it is tidied.
      QORSurfacicRep* const body = QORSurfacicRep::CreateRep();
      for (const float left : {-1.f, 0.f})
        body->AddGeomFace(MakeFace(left), QORAllocateAttributes(FaceLook(left < 0 ? Red : Green)));
      const Root scene(MakeBag(QOR4x4Matrix(), body));
      if (picture.empty()) picture = Draw(*scene);
      hasFailed = FailAfter(first, [&] {
        try {
          OptimizeSceneGraph(scene.get());
        } catch (const std::bad_alloc&) {
        } catch (const QORError_var&) {
        }
      });
      // Whether the tidying finished or stopped halfway, both the red and the green face must
      // still be seen.
      EXPECT_TRUE(Draw(*scene) == picture) << first;
    }
  });
}

TEST(Memory, PackagesAreRefusedWhereverItRunsOut) {
  const auto prepare = [] {
    char* stream = nullptr;
    uint64_t size = 0;
    EXPECT_EQ(S_OK, QORExportToStrov().Export(&*FileScene().root, nullptr, {}, stream, size));
    QORRep* root = nullptr;  // what the process makes once is there afterwards
    EXPECT_TRUE(QORStrovReader().Open(stream, size, root));
    root->Destroy();
    return std::string_view(stream, size);
  };
  ExpectRefusals(prepare, [](std::string_view stream) {
    QORRep* root = nullptr;
    // The result of Open decides, not root alone: a reading that reports failure counts as refused
    // whatever it left in root.
    return QORStrovReader().Open(stream.data(), stream.size(), root) ? root : nullptr;
  });
}

TEST(Memory, FilesAreRefusedWhenAPictureFindsNone) {
  const VisMaterialFactory factory;
  const Held<QORPixelImage> image(new QORPixelImage(512, 512, RGBA));
  const Held<VisMaterial> material(factory.CreateMaterial(factory.GetKVPBRModel_Latest()));
  material->SetParameterTexture(material->GetParameterIndex("albedo"),
                                VisTextureFactory::CreateTexture(image.get(), true, true));
  const Held<QORGraphicMaterial> wrapper(factory.CreateGraphicMaterialWrapper(material.get()));
  const Held<QOR3DBagRep> root(QOR3DBagRep::CreateRep());
  root->AddMaterialApplication(QORMaterialApplication(wrapper.get(), 1, 1));
  const ReportCapture reports;
  // Without a limit the same scene can be saved, so the empty result below comes from the limit.
  EXPECT_FALSE(Save(*root).empty());
  // The picture has 512 * 512 = 262144 pixels, at four bytes each 1048576 bytes. The limit of
  // 524288 refuses a block for all of it but lets smaller ones pass.
  largest = 1 << 19;
  const std::string file = Save(*root);
  largest = SIZE_MAX;
  EXPECT_TRUE(file.empty());
}

TEST(Memory, APictureIsRefusedWhenItsFileFindsNone) {
  constexpr int Size = 800;
  const Held<QORPixelImage> noise(new QORPixelImage(Size, Size, L));
  std::minstd_rand random;
  std::generate_n(noise->GetPixelsToModify(), Size * Size, std::ref(random));
  unsigned char* bytes;
  int size;
  // Noise hardly compresses, so at quality 100 the file outgrows 640000 bytes. The picture has its
  // pixels already and is not touched by the limit.
  largest = Size * Size;
  const int result = WriteToMemoryJPEGPixelImage(*noise, bytes, size, 100);
  largest = SIZE_MAX;
  // A failure must be told by the result and also leave a null pointer, so that a caller has
  // nothing to release.
  EXPECT_TRUE(result != 0 && !bytes);
}

TEST(Memory, APictureIsReadOrNoMemoryIsTold) {
  const Held<QORPixelImage> image(new QORPixelImage(64, 64, RGB));
  unsigned char *png, *jpeg;
  int pngSize, jpegSize;
  ASSERT_EQ(WriteToMemoryPNGPixelImage(*image, png, pngSize), 0);
  ASSERT_EQ(WriteToMemoryJPEGPixelImage(*image, jpeg, jpegSize, 80), 0);
  const QORMemoryGuard guard;
  for (const auto& [bytes, size] : {std::pair(png, pngSize), std::pair(jpeg, jpegSize)}) {
    for (long first = 0, hasFailed = 1; hasFailed; ++first) {
      // Stays false if the reader returns null without throwing, which is the one outcome not
      // accepted: a caller could not tell it from a damaged picture.
      bool isTold = false;
      hasFailed = FailAfter(first, [&] {
        try {
          isTold = Held<QORPixelImage>(ReadMemGenericPixelImage(bytes, size)).get();
        } catch (const std::bad_alloc&) {
          isTold = true;
        }
      });
      EXPECT_TRUE(isTold) << first;
    }
    ::operator delete(bytes);
  }
}

TEST(Memory, AListThatFindsNoneStaysAsItIs) {
  constexpr int Count = 1024;
  int items[Count + 1];
  list<int> numbers;
  for (int i = 0; i < Count; ++i) numbers.AppendItem(&items[i]);
  // With pointers of 8 bytes the limit is 8191. Copying 1024 entries takes 8192 bytes, one too
  // many, and growing for one more entry takes more still.
  largest = Count * sizeof(void*) - 1;
  EXPECT_THROW(numbers.AppendItem(&items[Count]), std::bad_alloc);
  EXPECT_THROW(list<int>{numbers}, std::bad_alloc);
  // The removal frees a place in the present block, so the next append must succeed although the
  // limit still holds.
  numbers.RemoveAt(0);
  numbers.AppendItem(&items[Count]);  // in the place of the first one
  largest = SIZE_MAX;
  ASSERT_EQ(numbers.Size(), Count);
  // After the removal everything has moved down by one: the first entry is items[1] and the last
  // is items[1024]. A failed append that had left a trace would shift or lengthen this.
  for (int i = 0; i < Count; ++i) EXPECT_EQ(numbers[i], &items[i + 1]);
}

TEST(Memory, ABagThatFindsNoneDoesNotTakeAChild) {
  constexpr int Count = 1024;
  const Held<QOR3DBagRep> bag(QOR3DBagRep::CreateRep());
  for (int i = 0; i < Count; ++i) bag->AddChild(*QOR3DBagRep::CreateRep());
  const Held<QOR3DBagRep> child(QOR3DBagRep::CreateRep());
  // A block for the present 1024 children would just pass, but one for 1025 would not, so it is
  // the growth that fails.
  largest = Count * sizeof(void*);
  EXPECT_THROW(bag->AddChild(*child), std::bad_alloc);
  largest = SIZE_MAX;
  // The child must not keep a link to a bag that did not take it.
  EXPECT_EQ(child->GetNbParents(), 0);
}

// Each allocation fails once.
TEST(Memory, MatricesOfOccurrencesStayTheirOwnAndLeaveWithoutAny) {
  const QORHolder<VisMatrixPool> pool(new VisMatrixPool);
  std::vector<uint32_t> ids;
  for (int x = 0; x < 200; ++x) {
    uint32_t id = 0;
    // An id of 0 stands for a failed attempt. The failure moves back by one allocation until the
    // matrix is added, so each matrix may follow several broken attempts.
    for (long first = 0; id == 0; ++first) {
      FailAfter(first, [&] {
        try {
          id = pool->AddMatrix(QOR4x4Matrix(QORMathVectorf(static_cast<float>(x), 0, 0)));
        } catch (const std::bad_alloc&) {
        }
      });
    }
    ids.push_back(id);
  }
  // Matrix x moves the origin to x, so a place that was given out twice or overwritten after a
  // failure shows as a wrong coordinate.
  for (int x = 0; x < 200; ++x) EXPECT_EQ((pool->GetMatrix(ids[x]) * QORMathPointf()).x, x);
  // The very first allocation would fail and nothing here catches it, so the removal has to manage
  // without memory.
  FailAfter(0, [&] {
    for (const uint32_t id : ids) pool->RemoveMatrix(id);
  });
}

// Two boxes in a main view.
void ExpectInView(auto&& check) {
  ExpectWithoutPool([&] {
    Stage stage;
    stage.GetViewpoint().SetMain3DViewpoint(1);
    QOR3DBagRep* const bag = QOR3DPLMBagRep::CreateRep();
    for (const double x : {-1, 1})
      bag->AddChild(*CreateVis3DCuboid({x, 0, 0}, {0.5, 0, 0}, {0, 0.5, 0}, {0, 0, 0.5}));
    stage.Add(bag);
    check(stage, *bag);
  });
}

// Each allocation fails once.
TEST(Memory, AFrameThatFindsNoneIsDrawnLater) {
  ExpectInView([](Stage& stage, QOR3DBagRep& bag) {
    l_QORSupport& letter = stage.GetSupport().GetLetter();
    QORRep& box = *(*bag.GetChildren())[0];
    box.SetColorRGBA(255, 255, 255, 255);
    letter.ForceActivateOptimizedRendering(true);
    for (int i = 0; i < 2; ++i) stage.Draw();
    const std::vector<uint32_t> picture = stage.GetPixels();
    // The number of parents of the viewpoint's bag shows whether an interrupted frame left it
    // hanging in a structure of its own.
    const QORRep& shown = *stage.GetViewpoint().GetBag();
    const int parents = shown.GetNbParents();
    // The first pass updates optimized rendering that is already running. The second switches it
    // off for a frame and on again, so the failing frame is the one that starts it.
    for (const bool isFirst : {false, true}) {
      int refused = 0;
      for (long first = 0, hasFailed = 1; hasFailed; ++first) {
        // Going to black and back to white makes a real change, yet ends with the colour of the
        // reference picture.
        for (const unsigned color : {0u, 255u}) box.SetColorRGBA(color, color, color, 255);
        bag.SetInvalid();
        if (isFirst) {
          letter.ForceActivateOptimizedRendering(false);
          stage.Draw();
          letter.ForceActivateOptimizedRendering(true);
        }
        hasFailed = FailAfter(first, [&] {
          try {
            stage.GetSupport().Draw();
          } catch (const std::bad_alloc&) {
            ++refused;
          }
        });
        EXPECT_EQ(shown.GetNbParents(), parents) << first;
        stage.Draw();
        EXPECT_EQ(stage.GetPixels(), picture) << first;
      }
      // The exceptions must reach the caller in a fair number of rounds, or the failures were not
      // met in the drawing at all.
      EXPECT_GT(refused, 10);
    }
  });
}

// Of a part that has no outlines yet, beside a selected one and a dialog, in a picture of another size than
// the last one.
TEST(Memory, ADrawingThatFindsNoneIsDrawnLater) {
  ExpectInView([](Stage& stage, QOR3DBagRep& bag) {
    QORSupport& support = stage.GetSupport();
    support.SetViewMode(QORViewHiddenLines, 1);
    const Held<QORRepPath> path(new QORRepPath);
    path->AddRep(bag, 0);
    path->AddRep(*(*bag.GetChildren())[0], 0);
    auto* const mark = new QORVizBasePathElementRep(path.get(), 1);
    mark->SetHighlightMode(1, 0);
    stage.GetViewpoint().AddRepForHighlight(mark);
    stage.GetViewpoint().SetAddToDialogFlag(1);
    stage.Add(CreateVis3DCuboid({0, -1, 0}, {0.2, 0, 0}, {0, 0.2, 0}, {0, 0, 0.2}));
    stage.GetViewpoint().SetAddToDialogFlag(0);
    std::vector<uint32_t> picture;
    for (long first = -1, hasFailed = 1; hasFailed; ++first) {  // none fails the first time
      // A drawing at half size comes between, so the one under test has to adapt to the full size
      // again.
      support.SetWidthAndHeight(Stage::Width / 2, Stage::Height / 2);
      support.Draw();
      support.SetWidthAndHeight(Stage::Width, Stage::Height);
      QOR3DRep* const box = CreateVis3DCuboid({0, 1, 0}, {0.5, 0, 0}, {0, 0.5, 0}, {0, 0, 0.5});
      // The flag is set by hand so that the next check can tell that adding the box clears it.
      support.GetLetter().SetUpToDateFlag(QORSupportUpdateWatcher::Shadows);
      bag.AddChild(*box);
      EXPECT_FALSE(support.GetLetter().GetUpToDateFlag(QORSupportUpdateWatcher::Shadows)) << first;
      hasFailed = FailAfter(first, [&] {
        try {
          support.Draw();
        } catch (const std::bad_alloc&) {
        } catch (const QORError_var&) {
        }
      });
      stage.Draw();
      if (picture.empty()) picture = stage.GetPixels();
      EXPECT_EQ(stage.GetPixels(), picture) << first;
      // The box leaves the bag before the next round, which then starts from the same scene with a
      // new box.
      box->Destroy();
    }
    mark->Destroy();
  });
}

TEST(Memory, PackagesAreWrittenWithTheirEnvironmentOrNotAtAll) {
  ExpectInView([](Stage& stage, QOR3DBagRep& bag) {
    const auto getSize = [&] {
      // Both start empty, so an export that gives up early yields size 0, and deleting a null
      // stream does nothing.
      char* stream = nullptr;
      uint64_t size = 0;
      QORExportToStrov().Export(&bag, &stage.GetSupport(), {}, stream, size);
      ::operator delete(stream);
      return size;
    };
    const ReportCapture reports;
    const uint64_t whole = getSize();
    for (long first = 0, hasFailed = 1; hasFailed; ++first) {
      uint64_t size = 0;
      hasFailed = FailAfter(first, [&] { size = getSize(); });
      // Any other size would be a package that lacks a part, such as the environment, without the
      // caller being told.
      EXPECT_TRUE(size == 0 || size == whole) << first;
    }
  });
}

// Texts, sheets, cuts and all else: what the driver and the primitives keep is whole.
TEST(Memory, AFrameOfAnythingThatFindsNoneIsDrawnLater) {
  ExpectWithoutPool([] {
    std::vector<uint32_t> picture;
    // Steps of 41 keep the number of rounds down, since each one builds the scene and the stage
    // anew and draws twice.
    for (long first = -1, hasFailed = 1; hasFailed; first += 41) {  // none fails the first time
      const FileScene scene;
      auto* const root = static_cast<QOR3DRep*>(scene.root.get());
      Stage stage;
      stage.Add(root);
      hasFailed = FailAfter(first, [&] {
        try {
          stage.GetSupport().Draw();
        } catch (const std::bad_alloc&) {
        } catch (const QORError_var&) {
        }
      });
      stage.Draw();
      if (picture.empty()) picture = stage.GetPixels();
      EXPECT_EQ(stage.GetPixels(), picture) << first;
      // The scene owns the root and outlives the stage, so the root is taken out of the view
      // before the stage goes.
      stage.GetViewpoint().RemoveRep(root);
    }
  });
}

// Each allocation fails once. A part also stands in a hidden bag, which has two places and a mapping
// operator.
TEST(Memory, PartsAreEditedAndLeaveTheirPlacesWithoutAny) {
  ExpectInView([](Stage& stage, QOR3DBagRep& bag) {
    auto& part = static_cast<QOR3DRep&>(Child(bag, 0));
    QOR3DBagRep* const hidden = MakeBag(QOR4x4Matrix(), &part);
    hidden->SetShowMode(1, 0);
    QORMaterialApplication application(Held<QORGraphicMaterial>(new QORGraphicMaterial).get(), 1, 0);
    application.SetMappingOperator(Held<QORMappingOperator>(new QORMappingOperator).get());
    hidden->AddMaterialApplication(application);
    for (int i = 0; i < 2; ++i) stage.Add(MakeBag(QOR4x4Matrix(), hidden));
    l_QORSupport& letter = stage.GetSupport().GetLetter();
    constexpr int Product = QORSupportUpdateWatcher::RayTracingGeometry;
    for (long first = 0, hasFailed = 1; hasFailed; ++first) {
      stage.Draw();
      letter.SetUpToDateFlag(Product);
      // The remainder alternates between 0 and 1, so each round brings a colour that differs from
      // the last. Nothing is caught here: the edit may not throw, and must mark the product as out
      // of date even when its allocation fails.
      hasFailed = FailAfter(first, [&] { part.SetColorRGBA(first % 2, 0, 0, 255); });
      EXPECT_FALSE(letter.GetUpToDateFlag(Product)) << first;
      letter.SetUpToDateFlag(Product);
      // The loop goes on while either the edit or the removal still reaches its failure. The part
      // is put back afterwards with memory at hand.
      hasFailed |= FailAfter(first, [&] { hidden->RemoveChild(part); });
      hidden->AddChild(part);
    }
  });
}

TEST(Memory, PartsComeWholeOrNotAtAllAndLeaveWithoutAny) {
  ExpectInView([](Stage& stage, QOR3DBagRep& bag) {
    stage.Draw();
    const std::vector<uint32_t> picture = stage.GetPixels();
    for (const bool isOptimized : {false, true}) {
      stage.GetSupport().GetLetter().ForceActivateOptimizedRendering(isOptimized);
      for (long first = -1, hasFailed = 1; hasFailed; ++first) {  // none fails the first time
        QOR3DRep* const box = CreateVis3DCuboid({0, 1, 0}, {0.5, 0, 0}, {0, 0.5, 0}, {0, 0, 0.5});
        hasFailed = FailAfter(first, [&] {
          try {
            bag.AddChild(*box);
          } catch (const std::bad_alloc&) {
            untilFailure = -1;
            // A refused child must have no parent before it is offered again; the second attempt
            // runs with no failure pending.
            EXPECT_EQ(box->GetNbParents(), 0);
            bag.AddChild(*box);
          }
        });
        stage.Draw();
        EXPECT_NE(stage.GetPixels(), picture);
        // Destroying the box also has to take it out of the bag. As nothing is caught, a failed
        // allocation may not surface, and the picture must be the one from before the box came.
        hasFailed |= FailAfter(first, [&] { box->Destroy(); });
        stage.Draw();
        EXPECT_EQ(stage.GetPixels(), picture) << first;
      }
    }
  });
}

#endif
