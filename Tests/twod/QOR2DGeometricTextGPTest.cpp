/*
 * Checks the corners, picking ranges, streaming and drawn extent of geometric texts, and their use
 * on several threads. Most tests go through Text, which fixes position, height and font and varies
 * only the string, path and angle. Streaming is tested by writing a text, altering or shortening
 * its bytes, and reading them into an empty one. The extent is tested with a renderer that draws
 * nothing and measures the points it receives. Missing fonts are followed through the callback
 * manager, whose callbacks must be removed before the objects they point to go away.
 */
#include <gmock/gmock.h>
#include <numeric>
#include <thread>

#include "fonts/QORFont.h"
#include "fonts/QORFontCallbackManager.h"
#include "render/QORRender.h"
#include "stream/QORStreamer.h"
#include "support/Held.h"
#include "support/QORFallbackSupport.h"
#include "support/ReportCapture.h"
#include "twod/QOR2DGeometricTextGP.h"

namespace {

using testing::Pointwise;

MATCHER(IsNear, "") {
  return std::abs(std::get<0>(arg) - std::get<1>(arg)) < 1e-3;
}

// Holds the one reference to the text and releases it once, which is why it can't be copied. A
// temporary lives to the end of its statement, long enough for a call such as Stream.
class Text {
 public:
  Text(const char* text, int path, float angle = 0) {
    const float position[] = {10, 20};
    _gp = new QOR2DGeometricTextGP(position, text, 6, 0, 3, 1, QORFont::sGetFont("SSS2.font", 0, false), path,
                                   angle, 0, 1, 0, 0, 0xFFFFFFFF);
  }
  ~Text() { _gp->Release(); }
  Text(const Text&) = delete;
  Text& operator=(const Text&) = delete;
  QOR2DGeometricTextGP* operator->() const { return _gp; }

 private:
  QOR2DGeometricTextGP* _gp;
};

// "H" is 38 units wide and 60 high, which a text of height 6 makes 3.8 by 6.
TEST(QOR2DGeometricTextGP, CornersFollowTheText) {
  struct {
    int path;
    float angle;
    // Four x and y pairs. At 90 degrees the far corner, 3.8 along and 6 up, turns into 6 to the
    // left and 3.8 up, so (4, 23.8). The other paths cover the same rectangle but start at another
    // corner or go round the other way.
    float corners[8];
  } const cases[] = {
      {0, 0, {10, 20, 13.8f, 20, 13.8f, 26, 10, 26}}, {0, 90, {10, 20, 10, 23.8f, 4, 23.8f, 4, 20}},
      {1, 0, {13.8f, 26, 13.8f, 20, 10, 20, 10, 26}}, {2, 0, {13.8f, 20, 10, 20, 10, 26, 13.8f, 26}},
      {3, 0, {10, 20, 10, 26, 13.8f, 26, 13.8f, 20}},
  };
  for (const auto& c : cases) {
    const Text text("H", c.path, c.angle);
    float corners[8];
    text->GetBoundingBox(corners);
    EXPECT_THAT(corners, Pointwise(IsNear(), c.corners)) << "path " << c.path << ", angle " << c.angle;
  }
}

TEST(QOR2DGeometricTextGP, PartsCanBePickedByCharacter) {
  const Text text("HHHHH", 0);
  EXPECT_FALSE(text->GetApplicativePickingRectangle());
  // The range goes far beyond the five characters and must be cut down to 0 to 4. The lines lie at
  // the text's own bottom and top, 20 and 20 + 6.
  text->SetApplicativePickingRectangle(0, 19, -3, 3);
  const auto* const rectangle = text->GetApplicativePickingRectangle();
  ASSERT_TRUE(rectangle);
  EXPECT_EQ(rectangle->first, 0);
  EXPECT_EQ(rectangle->last, 4);
  EXPECT_NEAR(rectangle->bottomLine[1], 20, 1e-4);
  EXPECT_NEAR(rectangle->topLine[1], 26, 1e-4);
  text->ResetApplicativePickingRectangle();
  EXPECT_FALSE(text->GetApplicativePickingRectangle());
}

TEST(QOR2DGeometricTextGP, ReadsBackWhatItWrote) {
  QORStreamer writer;
  Text("Grün", 0, 30)->Stream(writer, 0);
  const std::vector<char> bytes(writer.GetBuffer(), writer.GetBuffer() + writer.GetLength());

  // Reads the first bytes into an empty text, and gives back whether the stream was found
  // corrupted and the x of the second corner.
  const auto read = [&](size_t size) {
    QORStreamer reader(bytes.data(), static_cast<unsigned>(size), writer.GetCurrentVersion());
    const Text text("", 0);
    text->UnStream(reader);
    float corners[8];
    text->GetBoundingBox(corners);
    return std::pair(static_cast<bool>(reader.IsCorrupted()), corners[2]);
  };
  float corners[8];
  Text("Grün", 0, 30)->GetBoundingBox(corners);
  // Compared without tolerance, since writing and reading must not change a single bit of the
  // numbers that shape the text.
  EXPECT_EQ(read(bytes.size()), std::pair(false, corners[2]));
  // Nine bytes short, the stream ends in the middle of the text. That has to be reported as
  // corruption.
  EXPECT_TRUE(read(bytes.size() - 9).first);
}

TEST(QOR2DGeometricTextGP, KeepsTheNameOfAFontThatIsMissing) {
  constexpr std::string_view known = "SSS2.font", missing = "Gone.font";
  QORStreamer writer;
  Text("H", 0)->Stream(writer, 0);
  std::string bytes(writer.GetBuffer(), writer.GetLength());
  // Both names have nine characters, so every length and position in the stream stays right.
  bytes.replace(bytes.find(known), known.size(), missing);
  struct Listener {
    void OnEvent(const char*, void*, QORNotification*, void*, int) { ++count; }
    int count = 0;
  } listener;
  QORFontCallbackManager* const manager = QORFontCallbackManager::GetQORFontCallbackManager();
  const int id =
      AddCallback(&listener, manager, QORFontCallbackManager::FONT_NOT_FOUND(), &Listener::OnEvent);
  ReportCapture reports;
  QORStreamer reader(bytes.data(), static_cast<unsigned>(bytes.size()), writer.GetCurrentVersion());
  const Text text("", 0);
  text->UnStream(reader);
  // Removed before anything can fail, because the callback points to a local object.
  manager->RemoveCallback(id);
  EXPECT_EQ(listener.count, 1);
  EXPECT_THAT(reports.Texts(), testing::ElementsAre(testing::HasSubstr("font of a text")));
  QORStreamer again;
  text->Stream(again, 0);
  // The missing name must survive, so that writing the text again gives the same bytes although
  // another font may have stood in.
  EXPECT_EQ(std::string(again.GetBuffer(), again.GetLength()), bytes);
}

// Frames and clicks look no further.
TEST(QOR2DGeometricTextGP, ReachesAsFarAsItsLetters) {
  struct Letters : QORRender {
    Letters() : QORRender(QORFallbackSupport::GetInstance()) {}
    void ImmediateDraw2DPolyline(const float* points, int count, TessFlag) override {
      for (int i = 0; i < count; ++i) {
        const QORMathPoint2Df point(points[2 * i], points[2 * i + 1]);
        // Keeps the largest distance by which any point lies outside. With a reach up to 10, x =
        // 12 gives 2 and x = 9 gives -1, so a result of 0 or less means that all points are
        // inside.
        beyond = std::max(
            {beyond, reach.xmin - point.x, point.x - reach.xmax, reach.ymin - point.y, point.y - reach.ymax});
      }
    }
    void ImmediateDraw2DPolygon(const float* points, int, int, int count, const int*, const int* lengths,
                                const int* indices, TessFlag flag) override {
      // The lengths of the rings add up to the number of indices. These count from 1, hence the
      // subtraction, and each point is passed on singly to be measured.
      for (const int* const end = indices + std::accumulate(lengths, lengths + count, 0); indices < end;
           ++indices)
        ImmediateDraw2DPolyline(points + 2 * (*indices - 1), 1, flag);
    }
    QOR2DBoundingBox reach;
    float beyond = -INFINITY;
  };
  const float position[] = {10, 20};
  for (const char* const name : {"SSS2.font", "LiberationSans-Regular.ttf", "NimbusSans-Regular.pfb"})
    for (const int path : {0, 1, 2, 3})
      for (const float slant : {0, 20, 60})
        for (const float ratio : {1, -1, -4}) {
          SCOPED_TRACE(testing::Message() << name << " " << path << " " << slant << " " << ratio);
          const Held<QOR2DGeometricTextGP> gp(new QOR2DGeometricTextGP(
              position, "ÅÊgWide WALL, 1:50", 6, 1, 3, 1, QORFont::sGetFont(name, 0xFFFFFFFF, false), path,
              30, 0, ratio, slant, 0, 0xFFFFFFFF));
          Letters letters;
          letters.reach = gp->GetReach();
          gp->ShowLetters(letters, 100);
          // Still at its starting value, beyond would mean that no letter was drawn, and the next
          // check would pass for nothing.
          EXPECT_GT(letters.beyond, -INFINITY);
          EXPECT_LE(letters.beyond, 0);
        }
}

// Documents are read by several threads, others lay texts out, and a host that is told of a missing font may,
// too.
TEST(QOR2DGeometricTextGP, IsMadeAndMeasuredOnSeveralThreads) {
  // Loaded before the threads start. It is static because a local struct can't use the ordinary
  // variables of the function around it.
  static const QORFont* const font = QORFont::sGetFont("NimbusSans-Regular.pfb", 0xFFFFFFFF, false);
  ASSERT_TRUE(font);
  struct Host {
    static void Measure(const QORUnicodeString& text) {
      QOR2DGeomTextAttributeSet attributes;
      QOR2DGeomTextBoundingBox box;
      QORFont::sComputeTextGlobalMetrics(box, text, attributes, font);
    }
    // Measures a text from within the notification. A lock held meanwhile that measuring needs too
    // would block here.
    void OnEvent(const char*, void*, QORNotification*, void*, int) { Measure("Missing"); }
  } host;
  QORFontCallbackManager* const manager = QORFontCallbackManager::GetQORFontCallbackManager();
  const int id = AddCallback(&host, manager, QORFontCallbackManager::FONT_NOT_FOUND(), &Host::OnEvent);
  const float position[] = {0, 0};
  std::vector<std::jthread> threads;
  for (int thread = 0; thread < 4; ++thread) {
    threads.emplace_back([&, thread] {
      // The number is captured by value, as the loop goes on changing its own. Each thread begins
      // with a different letter, so no two threads ever lay out the same string.
      std::u16string codes(1, static_cast<char16_t>(u'A' + thread));
      // The string grows by one character in each round, up to 560, so every round has a new text
      // to lay out.
      for (char16_t code = u'!'; code < 0x250; ++code) {
        codes += code;
        QORUnicodeString text;
        text.BuildFromUCChar(codes.data(), static_cast<int>(codes.size()));
        // Odd threads only measure, while even ones make whole texts and release them, so both
        // ways run side by side.
        if (thread % 2) {
          Host::Measure(text);
        } else {
          (new QOR2DGeometricTextGP(position, text, 10, 0, 3, 1, font, 0, 0, 0, 1, 0, 0, 0xFFFFFFFF))
              ->Release();
        }
        QORFont::sGetFont("Gone.font", 0, false);
      }
    });
  }
  // Destroying the threads joins them. Only then may the callback be removed and the local objects
  // they use go away.
  threads.clear();
  manager->RemoveCallback(id);
}

}  // namespace
