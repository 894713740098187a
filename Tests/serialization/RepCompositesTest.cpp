// Reps and their composites as streams side by side, and in one file.
#include <cstdlib>
#include <gtest/gtest.h>
#include <string>

#include "composites/QORCompPolyhedralFlags.h"
#include "composites/QORSGCompositeRingOVL.h"
#include "format/QORReadWriteQmv.h"
#include "reps/QOR3DBagRep.h"
#include "reps/QOR3DCustomRep.h"
#include "serialization/CompositeStreams.h"
#include "serialization/QORSGSerializationScope.h"
#include "serialization/QORSGSerializationSurrogates.h"
#include "stream/QORStreamer.h"

using namespace CompositeStreams;

namespace {

// -1 without flags.
int GetTopology(QORRep* rep) {
  QORCompositeTPtr<QORCompPolyhedralFlags> flags;
  unsigned char value;
  // Passing false looks for the flags without adding them, so asking about a rep leaves it as it
  // was and a missing composite shows up as -1.
  if (FAILED(GetPolyhedralFlagsFromRep(rep, flags, false)) || !flags) return -1;
  flags->GetTopologyFlag(value);
  return value;
}

// Passing true adds the flags where the rep has none, which is why the pointer is used here
// without a check.
void SetTopology(QORRep* rep, unsigned char value) {
  QORCompositeTPtr<QORCompPolyhedralFlags> flags;
  GetPolyhedralFlagsFromRep(rep, flags, true);
  flags->SetTopologyFlag(value);
}

// The rep to be written carries topology 5, while the one to read into starts without flags, so a
// 5 found there can only come from the streams. The composite stream is a member because the
// writer's context and the reader's contexts have to work on the same bytes.
struct RepComposites : testing::Test {
  RepComposites() { SetTopology(rep, 5); }
  ~RepComposites() override {
    rep->Destroy();
    read->Destroy();
  }

  static Context MakeQMVContext(const QORCompStream::Ptr& stream) {
    Context context;
    Factory()->GetSerializationContextForQMV(stream, context);
    return context;
  }
  // Both streams of a scene of one rep.
  void Write(QORStreamer& reps) {
    // The order matters. The header goes first, the scope must be open while the rep is streamed
    // so that the rep finds the context, and the flush comes after the rep has handed over its
    // composites. Rewinding at the end lets a reader start at the header.
    const Context context = MakeQMVContext(composites);
    EXPECT_EQ(context->StreamHeaderInfo(), S_OK);
    const QORSGSerializationScope scope(context);
    // The qualified name bypasses virtual dispatch, so just the part of QOR3DRep is written.
    // Readers have to call QOR3DRep::UnStream in the same way.
    rep->QOR3DRep::Stream(reps, 0);
    EXPECT_EQ(context->FlushStream(), S_OK);
    composites->SetCurrentPosition(0);
  }

  QOR3DCustomRep* const rep = QOR3DCustomRep::CreateRep();
  QOR3DCustomRep* const read = QOR3DCustomRep::CreateRep();
  const QORCompStream::Ptr composites = MakeStream();
};

}  // namespace

TEST_F(RepComposites, AreFoundWhicheverStreamIsReadFirst) {
  QORStreamer written;
  Write(written);
  for (const bool areCompositesFirst : {true, false}) {
    composites->SetCurrentPosition(0);
    const Context context = MakeQMVContext(composites);
    QORCompSerializationContext::Composites all;
    ASSERT_EQ(context->UnStreamHeaderInfo(), S_OK);
    // The short circuit flushes here in the first pass only, and the opposite condition further
    // down flushes in the second. So the composites are unpacked once in each pass, either before
    // the rep asks for them or after it.
    ASSERT_TRUE(!areCompositesFirst || context->FlushUnStream(all) == S_OK);
    QOR3DCustomRep* const target = QOR3DCustomRep::CreateRep();
    {
      // The scope ends before the late flush, so in the second pass the flags must reach the rep
      // without a current context.
      const QORSGSerializationScope scope(context);
      QORStreamer reader(written.GetBuffer(), written.GetLength(), written.GetCurrentVersion());
      target->QOR3DRep::UnStream(reader);
      EXPECT_FALSE(reader.IsCorrupted());
      EXPECT_EQ(reader.GetRemaining(), 0u);
    }
    ASSERT_TRUE(areCompositesFirst || context->FlushUnStream(all) == S_OK);
    EXPECT_EQ(GetTopology(target), 5);
    target->Destroy();
  }
}

TEST_F(RepComposites, StayAwayWhereNobodyCarriesThem) {
  QORStreamer without, with;
  {
    // The inner scope with null hides the outer one, so the rep is written as if there were no
    // context at all. Once both have ended, none may be left.
    const QORSGSerializationScope outer(MakeQMVContext(composites));
    const QORSGSerializationScope none(nullptr);
    rep->QOR3DRep::Stream(without, 0);
  }
  EXPECT_FALSE(QORSGSerializationScope::GetContext());
  Write(with);
  // The rep's own stream grows by just six bytes under a context, because the flags themselves go
  // to the other stream.
  EXPECT_EQ(without.GetLength() + 6, with.GetLength());
  // Neither stream is read under a scope here. The longer one must still be read to its proper
  // end, with its additional bytes passed over and no flags attached.
  for (const QORStreamer* const written : {&without, &with}) {
    QORStreamer reader(written->GetBuffer(), written->GetLength(), written->GetCurrentVersion());
    read->QOR3DRep::UnStream(reader);
    EXPECT_FALSE(reader.IsCorrupted());
    EXPECT_EQ(GetTopology(read), -1);
  }
}

TEST_F(RepComposites, BelongToOneRep) {
  QORStreamer written;
  Write(written);
  const Context context = MakeQMVContext(composites);
  QORCompSerializationContext::Composites all;
  // The composites are unpacked first, so they are waiting in the context when the first rep is
  // read.
  ASSERT_TRUE(SUCCEEDED(context->UnStreamHeaderInfo()) && SUCCEEDED(context->FlushUnStream(all)));
  const QORSGSerializationScope scope(context);
  QOR3DCustomRep* const second = QOR3DCustomRep::CreateRep();
  QORStreamer reader(written.GetBuffer(), written.GetLength(), written.GetCurrentVersion());
  QORStreamer again(written.GetBuffer(), written.GetLength(), written.GetCurrentVersion());
  read->QOR3DRep::UnStream(reader);
  // These are the same bytes as before, but the first rep has already taken the flags. A second
  // claim on them counts as corruption, since two reps must not share one composite.
  second->QOR3DRep::UnStream(again);
  EXPECT_FALSE(reader.IsCorrupted());
  EXPECT_TRUE(again.IsCorrupted());
  EXPECT_EQ(GetTopology(read), 5);
  second->Destroy();
}

// Files.

namespace {

struct FileWithComposites : testing::Test {
  static constexpr int RepCount = 20000;  // enough for several threads

  // Every third rep has no flags; some were drawn before, which must not matter.
  FileWithComposites() {
    // For example, rep 1 gets a render ring and flags, rep 2 only flags, rep 3 only a render ring
    // and rep 6 neither. The cast keeps the low byte, so rep 257 gets the value 1.
    for (int i = 0; i < RepCount; ++i) {
      QOR3DCustomRep* const rep = QOR3DCustomRep::CreateRep();
      if (i % 2) QORSGGetRenderRing(rep, true);
      if (i % 3) SetTopology(rep, static_cast<unsigned char>(i));
      root->AddChild(*rep);
    }
  }
  ~FileWithComposites() override { root->Destroy(); }

  std::string Save(uint32_t flags = QORQMVSetting::Usual) {
    char* buffer = nullptr;
    unsigned size = 0;
    QORQMVSetting settings(flags);
    EXPECT_EQ(QmvWriteMain(root, QORQMVCompoundStorage, 0, buffer, size, settings, nullptr, nullptr, nullptr),
              0);
    // The size is given because the file is binary and may contain zero bytes. The buffer belongs
    // to the caller and is freed after the copy.
    const std::string file(buffer, size);
    std::free(buffer);
    return file;
  }
  static qmvFileStatus Load(const std::string& file, int threads) {
    return QmvReadMain(QORQMVCompoundStorage, 0, nullptr, file.data(), static_cast<unsigned>(file.size()),
                       nullptr, nullptr, threads, nullptr);
  }

  QOR3DBagRep* const root = QOR3DBagRep::CreateRep();
};

}  // namespace

TEST_F(FileWithComposites, BringsThemBack) {
  const std::string file = Save();
  // One thread and eight must give the same children in the same order, as the checks go by index.
  for (const int threads : {1, 8}) {
    const qmvFileStatus read = Load(file, threads);
    ASSERT_EQ(read.status, 0);
    for (int i = 0; i < RepCount; ++i) {
      QORRep* const rep = (*read.root->GetChildren())[i];
      // Rep 259 is expected to have 259 - 256 = 3, and rep 258, a multiple of three, has -1.
      ASSERT_EQ(GetTopology(rep), i % 3 ? i % 256 : -1);
      ASSERT_EQ(rep->GetCompositeRing() != nullptr, i % 3 != 0);
    }
    read.root->Destroy();
  }
  // Child 1 was given flags, so -1 here means that the setting kept them out of the file.
  const qmvFileStatus without = Load(Save(QORQMVSetting::Usual | QORQMVSetting::NoComposites), 1);
  ASSERT_EQ(without.status, 0);
  EXPECT_EQ(GetTopology((*without.root->GetChildren())[1]), -1);
  without.root->Destroy();
}

TEST_F(FileWithComposites, IsRefusedWhenTheyAreDamaged) {
  const std::string file = Save();
  const GUID& last = QORSGSerializationSurrogatePolyhedralFlags::Id;
  // The raw bytes of this identifier mark a place in the header of the composites, and the damage
  // starts there.
  const size_t header = file.find(std::string(reinterpret_cast<const char*>(&last), sizeof(last)));
  ASSERT_NE(header, file.npos);
  for (size_t i = 0; i < 3000; i += 37) {
    std::string damaged = file;
    // The mask flips four bits, so the byte differs from the former one whatever it was. The
    // offsets run from 0 to 2997 in steps of 37.
    damaged[header + i] ^= 0x55;
    const qmvFileStatus read = Load(damaged, 8);
    EXPECT_EQ(read.status, 4) << i;
    // A failure on any of the threads has to discard the whole tree, so no partly read root is
    // handed out.
    ASSERT_FALSE(read.root);
  }
}
