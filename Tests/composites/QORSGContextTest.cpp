/*
 * Covers contexts and the services they own, and also a composite list and a byte buffer. A
 * context is looked up by number, with the default one as fallback, or created and counted by
 * references. Its services are made on request, can be replaced except for the factory, and are
 * found again by trait. Several tests run threads against one context, since requests for its
 * services may come at the same time.
 */
#include <gtest/gtest.h>
#include <thread>

#include "composites/QORCompClassicRep.h"
#include "composites/QORCompMesh.h"
#include "composites/QORCompModelIdentification.h"
#include "composites/QORCompPolyhedralFlags.h"
#include "composites/QORCompThreadLocalStorage.h"
#include "composites/QORCompositePtrList.h"
#include "composites/QORSGCompositeRingOVL.h"
#include "composites/QORSGCompositesFactory.h"
#include "composites/QORSGContext.h"
#include "composites/QORSGManager.h"
#include "composites/QORSGOptionManager.h"
#include "composites/QORSGPLMHelper.h"
#include "composites/QORSGProfiler.h"
#include "io/QORIOBuffer.h"
#include "io/QORSGResourcesManager.h"

namespace {

// Writes down how a context lets go of it.
class Manager : public QORSGCompositeHost1<QORSGManager, QORSGComposite> {
 public:
  // The log is a reference and must outlive the manager, whose destructor still writes to it.
  explicit Manager(std::vector<std::string>& log) : log(log) {}
  ~Manager() override { log.push_back("ended"); }
  void BeginContextRelease() override { log.push_back("begin"); }
  void AcquireMsgLoopJobs(QORSGMsgLoopJobs*&) override {}
  void ReturnMsgLoopJobs(QORSGMsgLoopJobs*) override {}
  void TakeContextComposite(QORCompositeTPtr<QORSGComposite>&) override { log.push_back("take"); }
  void EndContextRelease(QORSGContext&) override { log.push_back("end"); }

  std::vector<std::string>& log;
};

}  // namespace

TEST(QORSGContext, IsFoundByNumberAndByViewer) {
  QORSGContext& standard = QORSGContext::Get(0);
  EXPECT_NE(&QORSGContext::Get(-1), &QORSGContext::Get(1));
  // No context is set for 7, so the default one answers.
  EXPECT_EQ(&QORSGContext::Get(7), &standard);
  QORSGContext* const own = QORSGContext::Create();
  // A second reference beside the one from Create. Once both associations are undone, exactly
  // these two must be left, which the releases at the end check.
  own->AddRef();
  QORSGContext::SetAssociation(7, own);
  // The address of the standard context serves merely as a key here.
  QORSGContext::SetExternalAssociation(&standard, own);
  EXPECT_EQ(&QORSGContext::Get(7), own);
  EXPECT_EQ(&QORSGContext::Get(8), &standard);

  QORSGContext* found = nullptr;
  EXPECT_EQ(QORSGContext::GetExternalAssociation(&standard, found), S_OK);
  EXPECT_EQ(found, own);
  QORSGContext::RemoveExternalAssociation(&standard, &standard);  // has another one
  EXPECT_EQ(QORSGContext::GetExternalAssociation(&standard, found), S_OK);
  // Null as the second argument removes whatever is there; the failed lookup then clears found as
  // well.
  QORSGContext::RemoveExternalAssociation(&standard, nullptr);
  EXPECT_EQ(QORSGContext::GetExternalAssociation(&standard, found), E_FAIL);
  EXPECT_EQ(found, nullptr);
  // Points 7 back at the default context before own is released, so that no lookup meets a context
  // that is gone.
  QORSGContext::SetAssociation(7, &standard);
  EXPECT_EQ(&QORSGContext::Get(7), &standard);
  own->Release();
  EXPECT_EQ(own->Release(), 0u);
}

TEST(QORSGContext, SharedOneLivesWhileSomebodyHoldsIt) {
  QORSGContext* const context = QORSGContext::GetSharedLDHContext();
  EXPECT_EQ(QORSGContext::GetSharedLDHContext(), context);
  // Each of the two calls added a reference, so one is left.
  EXPECT_EQ(context->Release(), 1u);
  // A later context could get the same address, so a mark and not the pointer tells whether it is
  // a new one.
  context->GetSGProfiler()->SetStatValue("mark", 1);
  EXPECT_EQ(context->Release(), 0u);
  QORSGContext* const next = QORSGContext::GetSharedLDHContext();
  EXPECT_FALSE(next->GetSGProfiler()->DoesStatExist("mark"));
  next->Release();
}

TEST(QORSGContext, ServicesAreReplacedButTheFactory) {
  QORSGContext* const context = QORSGContext::Create();
  const QORCompositeTPtr<QORSGProfiler> profiler(new QORSGProfilerDefaultImpl);
  // Null removes a service, which fails while there is none; further down it succeeds.
  EXPECT_EQ(context->SetSGProfiler(nullptr), E_FAIL);
  EXPECT_EQ(context->SetSGProfiler(profiler), S_OK);
  EXPECT_EQ(context->GetSGProfiler(), profiler);  // not the one it would have made
  QOROnStackBorrowPtr<QORSGProfiler> found;
  EXPECT_EQ(context->GetExtraManager(QORSGProfiler::Trait(), found), S_OK);
  EXPECT_EQ(found.Ptr(), profiler.Get());
  EXPECT_EQ(context->SetSGProfiler(nullptr), S_OK);
  EXPECT_EQ(context->GetExtraManager(QORSGProfiler::Trait(), found), E_FAIL);
  // The factory cannot be exchanged, not even for itself.
  EXPECT_EQ(context->SetSGCompositesFactory(context->GetSGCompositesFactory()), E_FAIL);
  EXPECT_NE(context->GetSGCompositesFactory(), nullptr);

  std::vector<std::string> log;
  context->SetSGManager(new Manager(log));
  // Releases the only reference. The manager is told of the start, asked about composites and told
  // of the end before it is destroyed itself.
  context->Release();
  EXPECT_EQ(log, (std::vector<std::string>{"begin", "take", "end", "ended"}));
}

TEST(QORSGContext, ThreadsAskForDifferentServicesAtOnce) {
  // Repeated with a fresh context, as a clash between threads shows up only with some timings.
  for (int round = 0; round < 20; ++round) {
    QORSGContext* const context = QORSGContext::Create();
    {
      // The threads are joined when the inner block ends, so their requests are complete before
      // the services are looked up.
      const std::jthread askers[] = {std::jthread([&] { context->GetSGProfiler(); }),
                                     std::jthread([&] { context->GetSGOptionManager(); }),
                                     std::jthread([&] { context->GetSGResourcesManager(); })};
    }
    for (const QORTraitRawInfo& trait :
         {QORSGProfiler::Trait(), QORSGOptionManager::Trait(), QORSGResourcesManager::Trait()}) {
      QOROnStackBorrowPtr<QORSGComposite> found;
      EXPECT_EQ(context->GetExtraManager(trait, found), S_OK);
    }
    context->Release();
  }
}

TEST(QORSGContext, AServiceThatHearsOfAnotherMayAskForAny) {
  struct Curious : QORSGOptionManagerDefaultImpl {
    HRESULT OnRingEvt(const QORRingEvt&) override {
      // Asks for services from inside the event, while the context may be busy adding one. If it
      // could not be entered again, the test would hang or fail.
      hasAll &= context && context->GetSGProfiler() && context->GetSGResourcesManager();
      return S_OK;
    }
    QORSGContext* context = nullptr;
    bool hasAll = true;
  };
  QORSGContext* const context = QORSGContext::Create();
  const QORCompositeTPtr<Curious> curious(new Curious);
  // Must be set before the service is added: an event that met a null context would clear hasAll
  // for good.
  curious->context = context;
  context->SetSGOptionManager(curious);
  EXPECT_TRUE(context->GetSGProfiler());
  EXPECT_TRUE(curious->hasAll);
  // Taken out first, because its handler uses a plain pointer to a context that is about to go.
  context->SetSGOptionManager(nullptr);
  context->Release();
}

TEST(QORSGContext, ThreadsKeepTheirOwnData) {
  QORCompThreadLocalStorage& storage = *QORSGContext::Get(0).GetThreadLocalStorage();
  // Only the addresses matter; the values are not read.
  int mine, theirs;
  EXPECT_EQ(storage.GetData("name"), nullptr);
  storage.SetData("name", &mine);
  // Joined at once, so the two threads take turns and the test is about separate data, not about
  // timing.
  std::thread([&] {
    EXPECT_EQ(storage.GetData("name"), nullptr);
    storage.SetData("name", &theirs);
    EXPECT_EQ(storage.GetData("name"), &theirs);
  }).join();
  EXPECT_EQ(storage.GetData("name"), &mine);
}

TEST(QORSGContext, OptionsFallBackOnThoseOfTheDefaultContext) {
  QORSGContext* const context = QORSGContext::Create();
  QORSGOptionManager &own = *context->GetSGOptionManager(),
                     &standard = *QORSGContext::Get(0).GetSGOptionManager();
  float value = 0;
  // A value comes back although the option is not in this context, and asking does not create it.
  EXPECT_EQ(own.GetOptionValue(LDH_ENDAFTER, value), S_OK);
  EXPECT_EQ(value, -1);
  EXPECT_FALSE(own.DoesOptionExist(LDH_ENDAFTER));
  // An option can be named by text or by constant. Set to 30 in the default context it shows
  // through in this one, until an own value of 40 covers it.
  EXPECT_EQ(standard.SetOptionValue("LDH_ENDAFTER", 30), S_OK);
  EXPECT_EQ(GetSGOptionValueFromContext(context, LDH_ENDAFTER, value), S_OK);
  EXPECT_EQ(value, 30);
  own.SetOptionValue(LDH_ENDAFTER, 40);
  EXPECT_EQ(own.GetOptionValue("LDH_ENDAFTER", value), S_OK);
  EXPECT_EQ(value, 40);
  EXPECT_EQ(own.GetOptionValue("unknown", value), E_FAIL);
  // The count itself is no valid option, just like the unknown name, and both failures leave value
  // at 40.
  EXPECT_EQ(own.GetOptionValue(QORSGStaticOptionCount, value), E_FAIL);
  EXPECT_EQ(value, 40);
  // Fills in the options that are missing, so the total becomes the full count.
  static_cast<QORSGOptionManagerDefaultImpl&>(own).InitWithDefaultLDHOptions();
  QORSGOptionManager::Options options;
  own.GetAllOptions(options);
  EXPECT_EQ(options.size(), size_t{QORSGStaticOptionCount});
  EXPECT_EQ(own.GetOptionValue(LDH_ENDAFTER, value), S_OK);
  EXPECT_EQ(value, 40);  // what was set stays
  // The default context lives on after this test, so the option goes back to the value read at the
  // start.
  standard.SetOptionValue(LDH_ENDAFTER, -1);
  context->Release();
}

TEST(QORSGContext, FactoryMakesTheKindsItKnows) {
  QORSGCompositesFactory& factory = *QORSGContext::Get(0).GetSGCompositesFactory();
  for (const int tag : {1, 5, 6, 7, 11, 12})
    EXPECT_TRUE(factory.GetCompByTag(tag, nullptr)->IsTraitSupported(tag));
  // Tags the factory has nothing for give null.
  for (const int tag : {-1, 0, 4, 17, 22}) EXPECT_EQ(factory.GetCompByTag(tag, nullptr), nullptr);
  const QORTraitRawInfo traits[] = {QORCompModelIdentification::Trait(), QORSGCompositeRing::Trait(),
                                    QORSGProfiler::Trait(), QORSGOptionManager::Trait(),
                                    QORCompPolyhedralFlags::Trait()};
  for (const QORTraitRawInfo& trait : traits) {
    const auto composite = factory.GetCompByGUID(trait.GetTraitGUID(), &QORSGContext::Get(1));
    ASSERT_TRUE(composite);
    EXPECT_TRUE(composite->IsTraitSupported(trait.GetTraitGUID()));
  }
  const GUID mesh = QORCompMesh::Trait().GetTraitGUID();
  // The GUID decides here, as the tag 99 does no harm. The mode must fit too: asked for as a
  // manager, the mesh gives null.
  EXPECT_NE(factory.GetComp({mesh, 99, QORTraitRawInfo::Single}, nullptr), nullptr);
  EXPECT_EQ(factory.GetComp({mesh, 7, QORTraitRawInfo::Manager}, nullptr), nullptr);
  EXPECT_EQ(factory.GetTraitByGUID(QORSGComposite::Trait().GetTraitGUID()).GetCompositeMode(),
            QORTraitRawInfo::Common);
  // The common trait is known to the factory, but nothing can be made from it.
  EXPECT_EQ(factory.GetCompByGUID(QORSGComposite::Trait().GetTraitGUID(), nullptr), nullptr);
}

TEST(QORSGContext, ComesBackAfterTheEndOfAll) {
  QORSGContext::SetAssociation(7, QORSGContext::Create());
  QORSGContext::Get(0).GetSGProfiler()->SetStatValue("mark", 1);
  QORSGContext::TerminateAllContexts();
  // Context 7 had one of its own before; now it falls back on a new default context, without the
  // mark.
  EXPECT_FALSE(QORSGContext::Get(7).GetSGProfiler()->DoesStatExist("mark"));
  EXPECT_TRUE(QORSGContext::Get(7).IsDefault());
}

TEST(QORCompositePtrList, ReadersSeeWhatWasPublished) {
  const QORCompositeTPtr<QORSGComposite> a(new QORCompMeshDefaultImpl), b(new QORCompMeshDefaultImpl);
  QORCompositePtrList list, empty;
  list.InsertAt(2, a);
  // Changes wait for Switch, so readers still see an empty list.
  EXPECT_TRUE(list.SameContent(empty));
  list.Switch();
  using Entries = std::vector<QORCompositeTPtr<QORSGComposite>>;
  EXPECT_EQ(Entries(list.begin(), list.end()), (Entries{nullptr, nullptr, a}));
  // Starting from null, null, a: b takes place 2 and a moves to 3. The next a fills place 0,
  // giving a, null, b, a. The swap makes that null, a, b, a, and Remove drops the first a and
  // closes up.
  list.InsertAt(2, b);  // moves the other one to the end
  list.InsertAt(0, a);  // fills a gap
  list.Swap(0, 1);
  list.Remove(a);
  list.Switch();
  EXPECT_EQ(Entries(list.begin(), list.end()), (Entries{nullptr, b, a}));
  // The comparison has a direction: the empty list passes against the full one, but not the other
  // way round.
  EXPECT_TRUE(empty.SameContent(list));
  EXPECT_FALSE(list.SameContent(empty));
}

TEST(QORIOBuffer, GrowsShrinksAndRefuses) {
  const QORCompositeTPtr<QORIOBuffer> buffer(new QORIOBufferDefaultImpl);
  // Built from both ends of the range, so zero bytes count as part of the text.
  const auto text = [&] { return std::string(buffer->GetData(), buffer->GetData() + buffer->GetLength()); };
  EXPECT_EQ(buffer->Append("abcd", 4), S_OK);
  EXPECT_EQ(buffer->Remove(1, 2), S_OK);
  EXPECT_EQ(text(), "ad");
  EXPECT_EQ(buffer->SetLength(5), S_OK);
  EXPECT_EQ(text(), std::string("ad\0\0\0", 5));
  // Sums beyond 32 bits.
  EXPECT_EQ(buffer->Remove(4, 0xFFFFFFFD), E_INVALIDARG);
  // In 32 bits 5 + 0xFFFFFFFE would wrap to 3, and 4 + 0xFFFFFFFD above to 1, which would both
  // look like lengths that fit.
  EXPECT_EQ(buffer->Append("", 0xFFFFFFFE), E_INVALIDARG);
  char out[4];
  unsigned copied = 0;
  // Five bytes do not fit in four; the copy is refused and not cut short.
  EXPECT_EQ(buffer->CopyTo(out, 4, copied), E_INVALIDARG);
  // Attaching null with length 0 empties the buffer.
  EXPECT_EQ(buffer->Attach(nullptr, 0), S_OK);
  EXPECT_EQ(buffer->GetLength(), 0u);
  EXPECT_EQ(buffer->GetSizeInBytes(0), 0u);
}

TEST(QORSGContext, ManyThreadsKeepCountersAndOptionsInTheSameOne) {
  constexpr int Rounds = 500;
  QORSGContext* const context = QORSGContext::Create();
  const auto& counters = context->GetSGProfiler();
  const auto& options = context->GetSGOptionManager();
  float value = 0;
  {
    const auto work = [&](const char* name) {
      float known;
      for (int i = 0; i < Rounds; ++i) {
        // Names differ by thread and round, a0 to a499 and b0 to b499, while both threads count up
        // the same "parts".
        const QORUnicodeString own = (name + std::to_string(i)).c_str();
        counters->IncrementStatValue("parts");
        counters->SetStatValue(own, 1);
        options->SetOptionValue(own, 1);
        options->GetOptionValue(LDH_TARGET_FPS, known);
      }
    };
    // Joined at the end of the block, before the totals are read.
    const std::jthread one(work, "a"), other(work, "b");
  }
  EXPECT_EQ(counters->GetStatValue("parts", value), S_OK);
  // Exactly 1000, unless an increment was lost.
  EXPECT_EQ(value, 2 * Rounds);
  QORSGOptionManager::Options all;
  options->GetAllOptions(all);
  // The option that was only read is not listed, so this is 1000 too.
  EXPECT_EQ(all.size(), 2 * Rounds);
  context->Release();
}
