/*
 * Checks the light building blocks: reference counting, the tree of meta classes and the memory
 * pools. The allocator tests fill blocks with known bytes and give them back on another thread, so
 * shared or lost memory shows up as wrong content. The lifecycle check is a global setting, and
 * the test that changes it puts it back to 1.
 */
#include <algorithm>
#include <cstring>
#include <gtest/gtest.h>
#include <thread>
#include <vector>

#include "base/QORVisBaseEnv.h"
#include "base/QORVizAllocator.h"
#include "base/QORVizBaseIUnknown.h"
#include "base/QORVizMetaClass.h"

TEST(QORVizBaseIUnknown, CountsFromOne) {
  struct Light : QORVizBaseIUnknown {
    explicit Light(bool& alive) : alive(alive) { alive = true; }
    ~Light() override { alive = false; }
    // Refers to a flag outside the object, which can still be read once the object is gone.
    bool& alive;
  };
  bool alive;
  Light* const light = new Light(alive);
  void* out = light;
  // The base class offers no interfaces, not even its own, and clears the pointer it was given.
  // The count is still 1 afterwards, as AddRef shows.
  EXPECT_EQ(light->QueryInterface(QORVizBaseIUnknown::ClassId(), &out), E_FAIL);
  EXPECT_EQ(out, nullptr);
  EXPECT_EQ(light->AddRef(), 2u);
  EXPECT_EQ(light->Release(), 1u);
  EXPECT_TRUE(alive);
  EXPECT_EQ(light->Release(), 0u);
  EXPECT_FALSE(alive);
}

TEST(QORVizBaseIUnknown, LifecycleCheckDecidesAboutHeldObjects) {
  // Destroys an object on the stack while its count is 2. Only check 1 turns that into an
  // assertion; 0 and 2 let it pass.
  const auto destroyHeld = [](int check) {
    QORVisBaseEnv::SetCheckLifecycle(check);
    QORVizBaseIUnknown object;
    object.AddRef();
  };
  EXPECT_DEATH(destroyHeld(1), "AssertionFailed:m_cRef == 1");
  destroyHeld(0);
  destroyHeld(2);
  QORVisBaseEnv::SetCheckLifecycle(1);
}

TEST(QORVizMetaClass, KindsFormATree) {
  EXPECT_TRUE(QORVizMetaFace.IsAKindOf(QORVizMeta3DPrimitive));
  EXPECT_FALSE(QORVizMeta3DPrimitive.IsAKindOf(QORVizMetaFace));
  EXPECT_TRUE(QORVizMetaIteratorSurfaceGraphicProperties.IsAKindOf(QORVizMetaUnknown));
  const QORVizMetaClassList wires = QORVizMetaEdge | QORVizMetaPoint;
  EXPECT_TRUE(QORVizMetaEdge.IsAKindOf(wires));
  EXPECT_TRUE(QORVizMetaPoint.IsAKindOf(wires));
  EXPECT_FALSE(QORVizMetaFace.IsAKindOf(wires));
  // Reading past the two entries gives null, which marks the end of the list.
  EXPECT_EQ(wires[2], nullptr);
}

// They fill several pages, outlive the allocation, and go in another order on another thread.
TEST(QORVizAllocator, BlocksOfABulkStayUntilTheyAreGivenBack) {
  constexpr size_t Size = 100001;
  std::vector<char*> blocks;
  {
    const QORVizBulkAllocation bulk;
    for (char i = 0; i < 70; ++i)
      blocks.push_back(static_cast<char*>(std::memset(QORVizAllocator::PermanentAllocate(Size), i, Size)));
  }
  // Grown after the bulk has ended; its first 100001 bytes must move along, as the count below
  // checks.
  blocks[0] = static_cast<char*>(QORVizAllocator::PermanentReallocate(Size, 2 * Size, blocks[0]));
  std::thread([&] {
    // Gives back the odd blocks first, then the even ones. Each must still be full of its own
    // number, so no two may overlap and none may be reused early.
    for (const size_t first : {1, 0}) {
      for (size_t i = first; i < blocks.size(); i += 2) {
        EXPECT_EQ(std::count(blocks[i], blocks[i] + Size, static_cast<char>(i)), ptrdiff_t{Size});
        QORVizAllocator::PermanentDeallocate(blocks[i]);
      }
    }
  }).join();
}

TEST(QORVizAllocator, BlocksGoBackAnywhereAndWithAnySize) {
  // The last block comes from malloc and not from the allocator, which has to accept it all the
  // same. The block of 3000 is passed on as one of 40, so only the first 40 bytes need to survive.
  for (void* block :
       {QORVizAllocator::PermanentAllocate(40), QORVizAllocator::PermanentAllocate(3000), std::malloc(40)}) {
    static_cast<char*>(block)[39] = 5;
    block = QORVizAllocator::PermanentReallocate(40, 400, block);
    EXPECT_EQ(static_cast<char*>(block)[39], 5);
    // A size of 0 must do, so the allocator can't depend on the caller to know how large the block
    // is.
    std::thread([block] { QORVizAllocator::PermanentDeallocate(block, 0); }).join();
  }
  EXPECT_EQ(QORVizArrayPool::AllocateArray(0), nullptr);
  char* array = static_cast<char*>(QORVizArrayPool::AllocateVolatileArray(200));
  array[199] = 7;
  array = static_cast<char*>(QORVizArrayPool::ReallocateVolatileArray(200, 400, array));
  EXPECT_EQ(array[199], 7);
  QORVizArrayPool::FreeVolatileArray(400, array);
}
