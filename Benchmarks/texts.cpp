// A frame of 1000 short texts of each kind.
#include <benchmark/benchmark.h>

#include "drawing/QORGraphicsDriver.h"
#include "fonts/QORFont.h"
#include "primitives/QORFreeTypeTextGP.h"
#include "support/QORSupport.h"
#include "texturefonts/QORFreeTypeFontManager.h"
#include "texturefonts/QORFreeTypeTextFormat.h"
#include "twod/QOR2DAnnotationTextGP.h"
#include "twod/QOR2DCustomRep.h"
#include "twod/QOR2DGeometricTextGP.h"
#include "viewpoint/QOR2DViewpoint.h"

namespace {

// Ten columns by a hundred rows make the 1000 texts, each with a cell of 160 by 10.
constexpr int Width = 1600, Height = 1000, Columns = 10, Rows = 100;
constexpr char Text[] = "Diameter 12.3";

// The values serve as the benchmark's argument, so they must stay consecutive for the range at the
// end.
enum Kind { Annotation, Geometric, Texture, Distances };

QORGraphicPrimitive* MakeText(int kind, float x, float y) {
  const float at[] = {x, y};
  if (kind == Annotation) return new QOR2DAnnotationTextGP(QORMathPoint2Df(x, y), Text, BASELEFT, 0, 0);
  if (kind == Geometric)
    return new QOR2DGeometricTextGP(at, Text, 10, 0, 3, 1, QORFont::sGetFont("DejaVuSans.ttf", 21000, false),
                                    0, 0, 0, 1, 0, 0, 21000);
  using namespace QORFreeType;
  QORFreeTypeTextFormat* format = nullptr;
  // The last two kinds share font, size and text and differ only in this hint, so their times
  // compare the two ways of drawing.
  QORFreeTypeFontManager::Get().GetTextFormat("DejaVu Sans", 14, FontWeightNormal, FontStyleUpright,
                                              kind == Texture ? FormatHint2D : FormatHint3DAlphaTested,
                                              &format);
  QORGraphicPrimitive* const gp = new QORFreeTypeTextGP(QORMathPointf(x, y, 0), Text, format);
  // Gives back the reference from GetTextFormat, after the primitive has been made with the
  // format.
  format->Release();
  return gp;
}

void Frame(benchmark::State& state) {
  QORSupport* const description = new QORSupport(Width, Height, nullptr);
  QORSupport* const support = createSupport(description, nullptr, nullptr, 1);
  description->Release();
  QOR2DCustomRep* const rep = QOR2DCustomRep::CreateRep();
  // Fills row by row in whole numbers: i = 123 is column 3 of row 12 and lands at x = 480, y =
  // 120.
  for (int i = 0; i < Columns * Rows; ++i)
    rep->AddGP(MakeText(static_cast<int>(state.range(0)), static_cast<float>(i % Columns * Width / Columns),
                        static_cast<float>(i / Columns * Height / Rows)),
               QORGraphicAttributeSet());
  // Covers the whole area by hand, and the view is framed on the same box, so all texts are in
  // sight.
  rep->SetBoundingElement(QOR2DBoundingBox(0, Width, 0, Height));
  QOR2DViewpoint* const viewpoint = new QOR2DViewpoint;
  viewpoint->AddRep(rep);
  viewpoint->ReframeOn(QOR2DBoundingBox(0, Width, 0, Height), Width, Height, support->GetMMInSupportUnit(),
                       support->GetRatioWH());
  support->AddViewpoint(viewpoint, 1);
  // A first frame outside the loop takes the cost of whatever is set up on first use, so the loop
  // times repeated frames.
  support->Draw();
  for (auto _ : state) support->Draw();
  support->Release();
}
// Both ends of the range are included, which gives four runs, one for each kind.
BENCHMARK(Frame)->ArgName("kind")->DenseRange(Annotation, Distances)->Unit(benchmark::kMillisecond);

}  // namespace

BENCHMARK_MAIN();
