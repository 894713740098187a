// The driver is chosen once for a process, partly while the library loads: checks run in new ones.

#include <cstdlib>
#include <gtest/gtest.h>
#include <sys/resource.h>

#include "drawing/QORGraphicsDriver.h"
#include "support/OwnProcess.h"
#include "support/QORSupport.h"
#include "support/ReportCapture.h"

namespace {

// Tells whether a driver is at work: the first support only describes the size, and createSupport
// returns null when nothing can draw.
bool Draws() {
  QORSupport* const description = new QORSupport(10, 10, nullptr);
  QORSupport* const support = createSupport(description, nullptr, nullptr);
  description->Release();
  if (support) support->Release();
  return support != nullptr;
}

}  // namespace

TEST(QORGraphicsDriver, AnswersWhatTheDriverAnswersOrElseNothing) {
  ForceLoadOpenGL();
  EXPECT_TRUE(Draws());
  EXPECT_STREQ(GetVendor(), "Software");
  EXPECT_EQ(InitializeRenderEngine(), S_OK);
  unsigned size = 0;
  GetMaxTextureSize(&size);
  EXPECT_EQ(size, 16384u);

  // It has no entries for these.
  EXPECT_EQ(GetLinkedGPUState(), -1);
  EXPECT_EQ(DrawMenb(0), 0);
  EXPECT_EQ(IsDepthPeelingPossible(), 0);
  // Starting from 5 shows that the zeros were written by the call.
  int width = 5, height = 5;
  GetMaxPBufferSize(width, height);
  EXPECT_EQ(width + height, 0);
  EXPECT_EQ(createSupport(nullptr, static_cast<QORPixelImage*>(nullptr)), nullptr);

  ReportCapture reports;
  GetGPUMemoryInformation(&size, nullptr);
  EXPECT_EQ(reports.Texts(), std::vector<std::string>{"oCurMemoryAvailable"});
  // The call was refused for its null argument and left the size from GetMaxTextureSize as it was.
  EXPECT_EQ(size, 16384u);
}

TEST(QORGraphicsDriver, IsFoundAfterTheProcessWasShortOfFiles) {
  ExpectInOwnProcess([] {
    rlimit limit;
    getrlimit(RLIMIT_NOFILE, &limit);
    // Only the soft limit drops to zero, so no file can be opened; the hard limit stays, which
    // lets the process raise the soft one again.
    const rlimit none{0, limit.rlim_max};
    setrlimit(RLIMIT_NOFILE, &none);
    const bool wasFound = GetVendor() || Draws();
    setrlimit(RLIMIT_NOFILE, &limit);
    // The driver has to be missing at first and present afterwards, so an early failure must not
    // be remembered for good.
    return !wasFound && Draws() && GetVendor();
  });
}

TEST(QORGraphicsDriver, TheEnvironmentChoosesTheLibrary) {
  const auto hasNoDriver = [] { return !Draws() && !GetVendor() && InitializeRenderEngine() == E_FAIL; };
  ExpectWith("QORDLGBOUCHON", "OUI", hasNoDriver);
  // Another value than OUI leaves the driver in place.
  ExpectWith("QORDLGBOUCHON", "no", Draws);
  ExpectWith("QORDetectGraphicNeeded", "0", hasNoDriver);
  ExpectWith("QORVisHeadlessAPI", "1", [] {
    char *vendor = nullptr, *renderer = nullptr;
    GetOpenGLVendorAndRenderer(&vendor, &renderer);
    return Draws() && vendor && std::string(vendor) == "headless";
  });
}
