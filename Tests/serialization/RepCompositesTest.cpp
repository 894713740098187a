// Reps and their composites as streams side by side.
#include <gtest/gtest.h>

#include "composites/QORCompPolyhedralFlags.h"
#include "format/QORStreamer.h"
#include "reps/QOR3DCustomRep.h"
#include "serialization/CompositeStreams.h"
#include "serialization/QORSGSerializationScope.h"

using namespace CompositeStreams;

namespace {

struct RepComposites : testing::Test {
  RepComposites() {
    QORCompositeTPtr<QORCompPolyhedralFlags> flags;
    GetPolyhedralFlagsFromRep(rep, flags, true);
    flags->SetTopologyFlag(5);
  }
  ~RepComposites() override {
    rep->Destroy();
    read->Destroy();
  }

  static Context MakeQMVContext(const QORCompStream::Ptr& stream) {
    Context context;
    Factory()->GetSerializationContextForQMV(stream, context);
    return context;
  }
  static int GetTopology(QORRep* rep) {
    QORCompositeTPtr<QORCompPolyhedralFlags> flags;
    unsigned char value;
    if (FAILED(GetPolyhedralFlagsFromRep(rep, flags, false)) || !flags) return -1;
    flags->GetTopologyFlag(value);
    return value;
  }
  // Both streams of a scene of one rep.
  void Write(QORStreamer& reps) {
    const Context context = MakeQMVContext(composites);
    EXPECT_EQ(context->StreamHeaderInfo(), S_OK);
    const QORSGSerializationScope scope(context);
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
    ASSERT_TRUE(!areCompositesFirst || context->FlushUnStream(all) == S_OK);
    QOR3DCustomRep* const target = QOR3DCustomRep::CreateRep();
    {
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
    const QORSGSerializationScope outer(MakeQMVContext(composites));
    const QORSGSerializationScope none(nullptr);
    rep->QOR3DRep::Stream(without, 0);
  }
  EXPECT_FALSE(QORSGSerializationScope::GetContext());
  Write(with);
  EXPECT_EQ(without.GetLength() + 6, with.GetLength());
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
  ASSERT_TRUE(SUCCEEDED(context->UnStreamHeaderInfo()) && SUCCEEDED(context->FlushUnStream(all)));
  const QORSGSerializationScope scope(context);
  QOR3DCustomRep* const second = QOR3DCustomRep::CreateRep();
  QORStreamer reader(written.GetBuffer(), written.GetLength(), written.GetCurrentVersion());
  QORStreamer again(written.GetBuffer(), written.GetLength(), written.GetCurrentVersion());
  read->QOR3DRep::UnStream(reader);
  second->QOR3DRep::UnStream(again);
  EXPECT_FALSE(reader.IsCorrupted());
  EXPECT_TRUE(again.IsCorrupted());
  EXPECT_EQ(GetTopology(read), 5);
  second->Destroy();
}
