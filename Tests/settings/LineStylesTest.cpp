/*
 * Checks the tables of line types and thicknesses from their built-in values through changes,
 * saving and reloading to an administrator's lock and the copy held by a viewer's context. A
 * typical test sets values, saves both repositories, starts again and compares what the getters
 * return. Values set but not saved are lost at the new start, so the order of these calls carries
 * the meaning of the tests.
 */
#include <cstdlib>
#include <string>
#include <vector>

#include "StoredSettings.h"
#include "base/HalvornToVisuFConnectTool.h"
#include "base/QORVizDisplayContext.h"
#include "settings/QORLinetypeRepository.h"
#include "settings/QORThicknessRepository.h"

namespace {

class LineStyles : public StoredSettings {
 protected:
  LineStyles() { ReadAgain(); }
  // This runs before the destructor of StoredSettings. The root has to change before the
  // repositories are read, or they would keep what the last test stored for the next one.
  ~LineStyles() override {
    QORSetSettingRoot("");
    ReadAgain();
  }
  // Mode 0 takes what is stored into account, unlike mode 2 further down, which goes back to the
  // built-in values.
  static void ReadAgain() {
    QORInitializeLinetypeRepository(0);
    QORInitializeThicknessRepository(0);
  }
};

using Look = std::vector<unsigned short>;
// The three numbers come in the order in which QORSetLinetype takes them, the pattern first.
Look GetLook(int lineType, QORVizDisplayContext* context = nullptr) {
  Look look(3);
  QORGetLinetype(lineType, &look[0], &look[1], &look[2], context);
  return look;
}

std::vector<float> GetSegments(int lineType) {
  // Starts at a number that no line type has, so a getter that leaves the count alone is noticed.
  unsigned count = 99;
  float* const segments = QORGetLinetypeSegments(lineType, &count);
  // With a count of 0 the range is empty even if the pointer is null, and free accepts null as
  // well. The array belongs to the caller.
  const std::vector<float> copy(segments, segments + count);
  std::free(segments);
  return copy;
}

// A host whose current viewer has a display context.
class Host : public HalvornToVisuFConnectTool {
 public:
  explicit Host(QORVizDisplayContext& context) : _context(context) { SetNonVisuMode(false); }
  bool QORVizViewer_GetCurrentViewerImpl(QORVizViewer*& viewer) override {
    // This is just a pointer that isn't null. It must not be used as a viewer, and the method
    // below ignores it.
    viewer = reinterpret_cast<QORVizViewer*>(this);
    return true;
  }
  bool GetDisplayContextImpl(QORVizViewer*&, QORVizDisplayContext*& context) override {
    context = &_context;
    return true;
  }

 private:
  QORVizDisplayContext& _context;
};

}  // namespace

TEST_F(LineStyles, HaveBuiltInLooks) {
  EXPECT_EQ(GetLook(0), (Look{0xFFFF, 1, 1}));
  EXPECT_EQ(GetLook(4), (Look{0x0C3F, 2, 1}));
  EXPECT_EQ(GetLook(16), (Look{212, 1, 2}));
  // The last line type is 63. A number beyond it gets the same look as type 0.
  EXPECT_EQ(GetLook(64), (Look{0xFFFF, 1, 1}));
  EXPECT_EQ(GetSegments(1), std::vector<float>());
  EXPECT_EQ(GetSegments(3), (std::vector<float>{4, -1.5f}));
  EXPECT_EQ(GetSegments(64), std::vector<float>());

  // Pairs of a thickness and its pixels. Thickness 63 is the last with a value of its own, and 64
  // falls back to 1.
  const int thicknesses[][2] = {{0, 1}, {4, 4}, {8, 8}, {9, 1}, {55, 1}, {56, 1}, {60, 5}, {63, 8}, {64, 1}};
  for (const auto& [thickness, pixels] : thicknesses)
    EXPECT_EQ(QORGetPixelThickness(thickness, 0), pixels) << thickness;
  EXPECT_EQ(QORGetMMThickness(8, 0), 2.6f);
  EXPECT_EQ(QORGetMMThickness(70, 0), 0.13f);
}

TEST_F(LineStyles, AreRedefinedForGood) {
  const std::vector<float> segments(25, 2.f);
  // Line type 8 and thickness 56 are fixed, and attempts to change them are ignored. Their
  // neighbours 9 and 55 can be redefined, so the pairs test both sides of each limit.
  QORSetLinetype(8, 1, 2, 2);
  QORSetLinetype(9, 0x0F0F, 3, 1);
  QORSetLinetypeSegments(8, 1, segments.data());
  // A line type holds at most 20 segments, so the last five of these 25 are dropped.
  QORSetLinetypeSegments(63, 25, segments.data());
  QORSetPixelThickness(55, 12);
  QORSetPixelThickness(56, 12);
  QORSetMMThickness(55, 4.5f);
  QORSaveLinetypeRepository();
  QORSaveThicknessRepository();
  // These changes come after saving. They must be gone after the new start, which shows that the
  // values are read from the files.
  QORSetLinetype(9, 1, 1, 1);
  QORSetPixelThickness(55, 1);
  StartAgain();
  EXPECT_EQ(GetLook(8), (Look{0xFFFF, 1, 1}));
  EXPECT_EQ(GetLook(9), (Look{0x0F0F, 3, 1}));
  EXPECT_EQ(GetSegments(8), std::vector<float>());
  EXPECT_EQ(GetSegments(63), std::vector<float>(20, 2.f));
  EXPECT_EQ(QORGetPixelThickness(55, 0), 12);
  EXPECT_EQ(QORGetPixelThickness(56, 0), 1);
  EXPECT_EQ(QORGetMMThickness(55, 0), 4.5f);

  QORInitializeLinetypeRepository(2);
  QORInitializeThicknessRepository(2);
  EXPECT_EQ(GetLook(9), (Look{70, 1, 2}));
  EXPECT_EQ(QORGetPixelThickness(55, 0), 1);
  // Rolling back returns to the saved state, not to the one before the last call.
  QORRollbackLinetypeRepository();
  EXPECT_EQ(GetLook(9), (Look{0x0F0F, 3, 1}));
}

TEST_F(LineStyles, OfTheAdministratorStayUnderHisLock) {
  const float own[] = {5, -5}, his[] = {3, -1};
  const auto change = [](int pixels, unsigned short pattern, const float* segments) {
    QORSetPixelThickness(5, pixels);
    QORSetMMThickness(5, static_cast<float>(pixels));
    QORSetLinetype(12, pattern, 1, 1);
    QORSetLinetypeSegments(12, 2, segments);
  };
  const auto save = [] {
    QORSaveLinetypeRepository();
    QORSaveThicknessRepository();
  };
  // The user's values are saved first, so that the administrator's have something to override. The
  // root then moves to the administrator's directory, where other values are saved together with
  // the locks.
  change(9, 0x0F0F, own);
  save();
  QORSetSettingRoot(administrator.Path().c_str());
  change(6, 0x3333, his);
  EXPECT_EQ(QORSetLockLinetype(1), 0);
  EXPECT_EQ(QORSetLockThickness(1), 0);
  save();
  StartAgain();
  for (const char* const when : {"after a start", "after an attempt"}) {
    EXPECT_EQ(QORGetPixelThickness(5, 0), 6) << when;
    EXPECT_EQ(QORGetMMThickness(5, 0), 6) << when;
    EXPECT_EQ(GetLook(12), (Look{0x3333, 1, 1})) << when;
    EXPECT_EQ(GetSegments(12), (std::vector{3.f, -1.f})) << when;
    // In the first pass this tries to change the locked values, and the second pass finds the
    // administrator's 6 pixels again instead of 20.
    change(20, 0x0101, own);
  }
}

TEST_F(LineStyles, StoredNumbersAreChecked) {
  std::string counts = "NbSeg\tint\t63", patterns = "Pattern\tint\t62";
  // The stored lists start with type 1, so index 9 belongs to type 10. Its count of 1000 is cut to
  // 20, and the segments without stored lengths are 0.
  for (int i = 0; i < 63; ++i) counts += i == 9 ? "\t1000" : "\t0";
  // A list of 62 patterns instead of 63 is rejected as a whole, so type 2 keeps its built-in
  // pattern and doesn't get 7.
  for (int i = 0; i < 62; ++i) patterns += "\t7";
  user.Write("LinetypeRepository.set", counts + "\n" + patterns + "\n");
  StartAgain();
  ReadAgain();
  EXPECT_EQ(GetSegments(10), std::vector<float>(20, 0.f));
  EXPECT_EQ(GetLook(2), (Look{0x3333, 4, 1}));
}

TEST_F(LineStyles, OfAViewerComeFromItsContext) {
  const float segment = 3;
  QORSetLinetype(20, 0xAAAA, 5, 1);
  QORSetLinetypeSegments(20, 1, &segment);
  QORSetMMThickness(3, 0.8f);
  QORVizDisplayContext context;
  EXPECT_EQ(context.GetThicknessInPixel(4), 1);
  // Copies the current tables into the context. Before that it answers 1 for thickness 4,
  // afterwards 4.
  QORFillDisplayContext(context);
  EXPECT_EQ(GetLook(20, &context), (Look{0xAAAA, 5, 1}));
  EXPECT_EQ(context.GetThicknessInPixel(4), 4);

  // The context isn't filled again, so it must keep the values from before these changes.
  QORSetPixelThickness(4, 9);
  QORSetLinetypeSegments(20, 0, nullptr);
  // While the host exists, the getters find this context through it. A second argument of 1 asks
  // the viewer and gives 4, and 0 asks the repository and gives 9.
  Host host(context);
  EXPECT_EQ(QORGetPixelThickness(4, 0), 9);
  EXPECT_EQ(QORGetPixelThickness(4, 1), 4);
  EXPECT_EQ(QORGetMMThickness(3, 1), 0.8f);
  EXPECT_EQ(GetSegments(20), std::vector<float>{3});
}

TEST(QORVizDisplayContext, DeletesItsTemporaryFontOnly) {
  const TemporaryDirectory temporary, installed;
  for (const TemporaryDirectory* const directory : {&temporary, &installed}) {
    directory->Write("first.font", "");
    directory->Write("second.font", "");
  }
  // Copied into a string, because setenv may invalidate the pointer that getenv returned.
  const std::string former = getenv("QORTemp") ? getenv("QORTemp") : "";
  setenv("QORTemp", temporary.Path().c_str(), 1);
  for (const TemporaryDirectory* const directory : {&temporary, &installed}) {
    QORVizDisplayContext context;
    context.SetLineTypeFontName("first.font", directory->Path().c_str());
    context.SetLineTypeFontName("second.font", directory->Path().c_str());
    // Setting the second font deletes the first one if it lies in the temporary directory. The
    // second goes with the context at the end of the pass, so it is checked after the loop.
    EXPECT_EQ(std::filesystem::exists(directory->Path("first.font")), directory == &installed);
    EXPECT_TRUE(std::filesystem::exists(directory->Path("second.font")));
  }
  EXPECT_FALSE(std::filesystem::exists(temporary.Path("second.font")));
  EXPECT_TRUE(std::filesystem::exists(installed.Path("second.font")));
  setenv("QORTemp", former.c_str(), 1);
}
