/*
 * Checks the life of counted objects: creation with one reference, destruction by the last
 * Release, and what weak references, extensions and handlers see before and after it. Part writes
 * its deaths into a counter owned by the test, so the counter must outlive the object. Objects on
 * the stack die at the end of their block without a last Release, and weak references must notice
 * that too.
 */
#include <atomic>
#include <gtest/gtest.h>
#include <map>
#include <memory>
#include <thread>
#include <vector>

#include "System/QORBaseUnknown.h"
#include "System/QORSysWeakRef.h"

namespace {

class Part : public QORBaseUnknown {
  QORDeclareClass;

  explicit Part(int* deaths = nullptr) : m_deaths(deaths) {}
  ~Part() override {
    if (!m_deaths) return;
    ++*m_deaths;
    countAtDeath = m_cRef;
    // What a handler of a "destroyed" event may do.
    AddRef();
    // The count goes from 1 back to 0 inside the destructor, which must not start a second
    // destruction.
    Release();
  }
  // Starts at a value that cannot be mistaken for the expected 0.
  static inline uint32_t countAtDeath = 99;

 private:
  int* m_deaths;
};
QORImplementClass(Part, QORBaseUnknown);

class Bolt : public Part {
  QORDeclareClass;
};
QORImplementClass(Bolt, Part);

TEST(QORBaseUnknown, LastReleaseDestroysOnceWithTheCountAtZero) {
  int deaths = 0;
  auto* const part = new Part(&deaths);
  EXPECT_EQ(part->AddRef(), 2u);
  EXPECT_EQ(part->Release(), 1u);
  EXPECT_EQ(deaths, 0);
  EXPECT_EQ(part->Release(), 0u);
  EXPECT_EQ(deaths, 1);
  EXPECT_EQ(Part::countAtDeath, 0u);
}

TEST(QORBaseUnknown, CopiesShareNothingOfTheRoot) {
  Part part;
  part.AddRef();
  const QORBaseUnknown_WR watched(&part);
  // The copy starts with one reference of its own, whatever the count of the source, so AddRef
  // gives 2. Assignment leaves that count alone, and the next AddRef gives 3.
  Part copy(part);
  EXPECT_EQ(copy.AddRef(), 2u);
  copy = part;
  EXPECT_EQ(copy.AddRef(), 3u);
  EXPECT_EQ(watched.Get(), &part);
  EXPECT_FALSE(part.IsEqual(&copy));
}

TEST(QORBaseUnknown, AnswersTheIdentifiersOfItsClasses) {
  Bolt bolt;
  void* out = nullptr;
  EXPECT_EQ(bolt.QueryInterface(QORBaseUnknown::ClassId(), &out), S_OK);
  EXPECT_EQ(out, &bolt);
  // A successful query added a reference, which is given back here.
  EXPECT_EQ(bolt.Release(), 1u);
  // Set beforehand so that the null below proves that a refused query clears the pointer.
  out = &bolt;
  EXPECT_EQ(bolt.QueryInterface(QORMakeGuid("{326B6BFD-0000-0000-0000-000000000000}"), &out), E_NOINTERFACE);
  EXPECT_EQ(out, nullptr);
  EXPECT_EQ(bolt.QueryInterface(QORBaseUnknown::ClassId(), nullptr), E_INVALIDARG);
}

TEST(QORBaseUnknown, DynamicCastFollowsTheClassAndTheExtendedObject) {
  Bolt bolt;
  Part part;
  EXPECT_EQ(QORSysDynamicCast(&bolt, "Part"), &bolt);
  EXPECT_EQ(QORSysDynamicCast(&part, "Bolt"), nullptr);
  EXPECT_EQ(QORSysDynamicCast(nullptr, "Part"), nullptr);
  QORBaseUnknown extension(&bolt);
  EXPECT_EQ(QORSysDynamicCast<Part>(&extension), &bolt);
  EXPECT_TRUE(extension.IsEqual(&bolt));
}

TEST(QORBaseUnknown, ExtensionOutlivesItsObject) {
  auto* const part = new Part;
  QORBaseUnknown extension;
  extension.SetImpl(part);
  EXPECT_EQ(extension.GetImpl(), part);
  // The extension holds no counted reference, so this Release is the last. Afterwards the
  // extension answers with itself.
  EXPECT_EQ(part->Release(), 0u);
  EXPECT_EQ(extension.GetImpl(), &extension);
}

TEST(QORSysWeakRef, AnswersNullAfterDeath) {
  auto* const part = new Part;
  QORSysWeakRef* const ref = part->GetComponentWeakRef();
  const QORBaseUnknown_WR handle(part);
  EXPECT_EQ(ref->GetComponent(), part);
  // GetComponent handed out a counted reference, so one Release still leaves the object alive.
  EXPECT_EQ(part->Release(), 1u);
  part->Release();
  EXPECT_EQ(ref->GetComponent(), nullptr);
  EXPECT_EQ(handle.Get(), nullptr);
  EXPECT_FALSE(handle.Lock());
  // The weak reference has a count of its own and is released separately, even after its object
  // has died.
  ref->Release();
  {
    const Part onStack;
    const_cast<QORBaseUnknown_WR&>(handle) = &onStack;
    EXPECT_EQ(handle.Get(), &onStack);
  }
  EXPECT_EQ(handle.Get(), nullptr);
}

// A weak reference must never hand out an object whose last reference another thread is giving back.
TEST(QORSysWeakRef, ResolvingAndTheLastReleaseExcludeEachOther) {
  for (int round = 0; round < 500; ++round) {
    int deaths = 0;
    auto* const part = new Part(&deaths);
    const QORBaseUnknown_WR weak(part);
    std::atomic<int> ready{0};
    const auto resolve = [&] {
      ++ready;
      // All three threads wait until the count reaches 3, so that resolving and the last Release
      // overlap as often as possible.
      while (ready < 3) {
      }
      for (int i = 0; i < 50; ++i) {
        // Lock gives null or a reference that keeps the part alive for this pass, so the part may
        // also die in one of these threads.
        const QORBaseUnknown_var held = weak.Lock();
        ASSERT_TRUE(!held || held->IsAKindOf("Part"));
      }
    };
    std::thread first(resolve), second(resolve);
    ++ready;
    while (ready < 3) {
    }
    part->Release();
    first.join();
    second.join();
    // Read only after both joins, when no thread can touch the counter any more.
    ASSERT_EQ(deaths, 1);
  }
}

TEST(QORHandler, KeepsItsObjectAndServesAsKey) {
  int deaths = 0;
  std::map<QORBaseUnknown_var, int> byObject;
  // Adopt takes over the reference from new without adding one. With an extra reference the death
  // at the end would not come.
  byObject[QORBaseUnknown_var::Adopt(new Part(&deaths))] = 1;
  EXPECT_FALSE(byObject.contains(QORBaseUnknown_var()));
  EXPECT_EQ(deaths, 0);
  // The object is a Part and no Bolt, so the handler stays empty.
  const QORHandler<Bolt> wrongClass(byObject.begin()->first);
  EXPECT_FALSE(wrongClass);
  const QORHandler<Part> rightClass(byObject.begin()->first);
  EXPECT_TRUE(rightClass);
  byObject.clear();
  EXPECT_EQ(deaths, 0);
  // The map has let go already, so this handler gives back the last reference.
  const_cast<QORHandler<Part>&>(rightClass) = nullptr;
  EXPECT_EQ(deaths, 1);
}

}  // namespace
