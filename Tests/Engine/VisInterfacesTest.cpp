/*
 * Checks what callers of several engine interfaces rely on: reference counts that balance, clones
 * that are complete, a serialised form that reads back, and log messages that arrive. Part
 * supplies counted objects that live on the stack and start with one reference, so the count tells
 * how many others still hold them. Objects made by Clone are given back with Release, the
 * marshalled buffer with free.
 */
#include <cstdlib>
#include <gtest/gtest.h>

#include "Engine/IVisSG.h"
#include "Engine/VKLKernel.h"
#include "Engine/VisInterfaces.h"
#include "Engine/VisSceneGraphFactory.h"
#include "System/QOROMModule.h"
#include "support/ReportCapture.h"

namespace {

struct Part : QORBaseUnknown {
  uint32_t GetCount() const { return m_cRef; }
};

TEST(QORPathElement, HoldsItsElementsAndWalksThem) {
  Part product, part;
  {
    QORPathElement path;
    path.AddChildElement(&product);
    path.AddChildElement(&part);
    path.Flag = 1;
    EXPECT_EQ(path.NextChildElement(), &product);
    QORPathElement* const copy = path.Clone();
    // One reference from the start, one from path and one from copy; NextChildElement added none.
    EXPECT_EQ(product.GetCount(), 3u);
    EXPECT_EQ(copy->Flag, 1);
    EXPECT_TRUE(*copy == path);
    // Empties path only, since copy has a list of its own.
    path = QORPathElement();
    EXPECT_FALSE(*copy == path);
    // path had already moved past product when it was cloned, so the walk is set back to the
    // start.
    copy->InitToTopElement();
    EXPECT_EQ(copy->NextChildElement(), &product);
    EXPECT_EQ(copy->NextChildElement(), &part);
    EXPECT_EQ(copy->NextChildElement(), nullptr);
    copy->Release();
  }
  // By now path has ended with its block and copy with Release, and both must have given back
  // their references.
  EXPECT_EQ(product.GetCount(), 1u);
  EXPECT_EQ(part.GetCount(), 1u);
}

TEST(QORModelEvents, ClonesAreWhole) {
  Part sender;
  QORPathElement path;
  path.AddChildElement(&sender);
  const QORModifyAttribut event(&sender, &sender, QORIVisView::ClassId(), 3, path);
  QORModelNotification* const clone = event.Clone();
  // Has to stop the test on a mismatch, because the static_cast below relies on the actual type of
  // the clone.
  ASSERT_STREQ(clone->IsA(), "QORModifyAttribut");
  EXPECT_TRUE(clone->IsAKindOf("QORModelNotification"));
  const auto& copy = static_cast<const QORModifyAttribut&>(*clone);
  EXPECT_EQ(copy.GetSender(), &sender);
  EXPECT_EQ(copy.GetInterfaceIdentifier(), QORIVisView::ClassId());
  EXPECT_EQ(copy.GetType(), 3);
  EXPECT_TRUE(copy.GetPath() == path);
  clone->Release();
}

TEST(QOR3DReferencePlaneRenderingProperties, MarshalledFormReadsBack) {
  QOR3DReferencePlaneRenderingProperties written, read;
  written.SetWireframeMode(1);
  written.SetLabelVisibility(0);
  written.SetFrontColor({1, 2, 3});
  written.SetBackColor({4, 5, 6});
  written.SetOpacity(200);
  void* buffer = nullptr;
  unsigned size = 0;
  ASSERT_TRUE(written.Marshal(buffer, size));
  EXPECT_FALSE(read.UnMarshal(buffer, size - 1));
  // The shortened buffer was refused without filling in some of the values.
  EXPECT_EQ(read, QOR3DReferencePlaneRenderingProperties());
  EXPECT_TRUE(read.UnMarshal(buffer, size));
  EXPECT_EQ(read, written);
  // The first byte tells the version, and 2 is not the one that Marshal wrote.
  static_cast<uint8_t*>(buffer)[0] = 2;
  EXPECT_FALSE(read.UnMarshal(buffer, size)) << "of another version";
  std::free(buffer);
}

TEST(VKLKernel, LogsReachTheReportSink) {
  ReportCapture reports;
  VKL::LogDefault(VKL::vLogLevel_Error, "%s: failed", "reading");
  VKL::LogKvfx(VKL::vLogLevel_Information, "hidden");
  VKL::SetInformationLogged(true);
  VKL::LogKvfx(VKL::vLogLevel_Information, "%d batches", 3);
  // The switch outlasts this test, so it is set back for those that run later.
  VKL::SetInformationLogged(false);
  EXPECT_EQ(reports.Texts(), (std::vector<std::string>{"reading: failed", "3 batches"}));
}

// Makers of further scene-graph objects are found by the names of the interfaces.
TEST(VisSceneGraphFactory, MakesTheInterfacesKnownByName) {
  // The stubs only make the class one that can be instantiated; no call below asks it for an
  // object.
  struct Factory : VisSceneGraphFactory {
    HRESULT CreatePrimitiveDescription(VisSGPrimitiveDescription**) override { return E_NOTIMPL; }
    HRESULT Create3DNodeGroup(IVisSGObject**) override { return E_NOTIMPL; }
    HRESULT Create3DFixedSizeNodeGroup(IVisSGObject**) override { return E_NOTIMPL; }
    HRESULT Create3DBillboard(IVisSGObject**) override { return E_NOTIMPL; }
    HRESULT Create3DPrimitiveGroup(IVisSGObject**) override { return E_NOTIMPL; }
    HRESULT CreatePrimitive(VisSGPrimitiveDescription*, IVisSGObject**) override { return E_NOTIMPL; }
    HRESULT CreateGPGPUPrimitive(VisSGPrimitiveDescription*, IVisSGObject**) override { return E_NOTIMPL; }
    HRESULT Create2DNodeGroup(IVisSGObject**) override { return E_NOTIMPL; }
    HRESULT Create2DPrimitiveGroup(IVisSGObject**) override { return E_NOTIMPL; }
    HRESULT CreateObject(const IID&, void*, IVisSGObject**) override { return E_NOTIMPL; }
  } factory;
  EXPECT_STREQ(QueryDicoIIDNameByIID(IID_IVisSG3DBillboard), "IVisSG3DBillboard");
  EXPECT_STREQ(QueryDicoIIDNameByIID(IID_IVisSGLayerFilter), "IVisSGLayerFilter");
  VisSceneGraphFactory* found = nullptr;
  EXPECT_EQ(VisSceneGraphFactory::GetSceneGraphFactory(found), S_OK);
}

}  // namespace
