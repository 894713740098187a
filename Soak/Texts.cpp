// Texts, and sheets in space.

#include "Scene.h"
#include "fonts/QORFont.h"
#include "primitives/QOR3DAnnotationTextGP.h"
#include "primitives/QORFreeTypeTextGP.h"
#include "support/TextFormat.h"
#include "twod/QOR2DBagRep.h"
#include "twod/QOR2DCustomRep.h"
#include "twod/QOR2DGeometricTextGP.h"
#include "twod/QOR2DLineGP.h"
#include "twod/QOR2DPolygonGP.h"
#include "twod/QOR2DRectangleGP.h"
#include "twod/QOR2DScissorBagRep.h"
#include "twod/QOR2DTo3DRep.h"

namespace {

// Gives the scenes three kinds of part with text or flat drawings, each made by a function that
// takes its variations from the dice. Text stands in space as an annotation or as letters shrunk
// by a matrix, while the sheet collects 2D primitives in one rep and turns it into a 3D one at the
// end. The scissor bag serves the sheet alone.
QOR2DBagRep* MakeScissor() {
  const float polygon[] = {1, 4, -0.5f, -0.6f, 0.8f, -0.4f, 0.5f, 0.6f, -0.6f, 0.5f};
  QOR2DScissorBagRep* const bag = QOR2DScissorBagRep::CreateRep();
  bag->SetScissorPolygon(polygon);
  return bag;
}

const Parts parts = {
    {"label",
     [](Dice& dice) -> QOR3DRep* {
       return MakeRep(new QOR3DAnnotationTextGP({0, 0, 0}, "Größe", BASECENTER, 0, 0, 0),
                      LineLook(dice.Color("color")));
     }},
    {"letters",
     [](Dice& dice) -> QOR3DRep* {
       const auto format =
           GetTextFormat("DejaVu Serif", 24, QORFreeType::FontWeightBold, QORFreeType::FormatHint3D);
       auto* const text = new QORFreeTypeTextGP(QORMathPointf(-20, -10, 0), "Maß", format.get());
       QOR3DCustomRep* const rep = MakeRep(text, LineLook(dice.Color("color")));
       // The bounds are in the text's own units, before the matrix of the bag: a radius of 45
       // becomes 45 * 0.03 = 1.35 outside of it.
       rep->SetBoundingElement({{0, 0, 0}, 45});
       constexpr float Scale = 0.03f;
       return MakeBag(QOR4x4Matrix(QORMathVectorf(Scale, 0, 0), QORMathVectorf(0, Scale, 0),
                                   QORMathVectorf(0, 0, Scale), QORMathVectorf()),
                      rep);
     }},
    {"sheet",
     [](Dice& dice) -> QOR3DRep* {
       const float area[] = {-0.7f, -0.5f, 0.7f, -0.5f, 0, 0.6f}, line[] = {-0.6f, 0.5f, 0.6f, 0.4f},
                   at[] = {-0.4f, -0.3f};
       const QORGraphicAttributeSet look = FaceLook(dice.Color("color"));
       // The line is there whatever the dice say, so the drawing is never empty.
       QOR2DCustomRep* const drawing = QOR2DCustomRep::CreateRep(new QOR2DLineGP(line, 2, 1, 1), look);
       drawing->SetBoundingElement(QOR2DBoundingBox(-0.8f, 0.8f, -0.8f, 0.8f));
       if (dice.Chance("area", 2))
         drawing->AddGP(new QOR2DPolygonGP(area, 3, 1, 1, nullptr, nullptr, nullptr), look);
       if (dice.Chance("text", 2))
         drawing->AddGP(
             new QOR2DGeometricTextGP(at, "H", 1, 0, 0.5f, 0.3f, QORFont::sGetFont("SSS2.font", 0, false), 0,
                                      10, 0, 1, 0, 0, 0xFFFFFFFF),
             look);
       if (dice.Chance("border", 4))
         drawing->AddGP(new QOR2DRectangleGP(QOROutlined, -0.75f, -0.7f, 0.75f, 0.7f), look);
       // The corners of the filled area again, joined back to the first; they are copied because
       // the array ends with this function.
       if (dice.Chance("closed", 4))
         drawing->AddGP(new QOR2DLineGP(area, 3, QORCopyPoints, QORLineClosed), look);
       // Either bag takes the drawing the same way. The cut goes no lower than -0.6, so the
       // border's lower edge at -0.7 falls outside of it.
       QOR2DBagRep* const sheet = dice.Chance("scissor", 4) ? MakeScissor() : QOR2DBagRep::CreateRep();
       sheet->AddChild(drawing);
       return QOR2DTo3DRep::CreateRep(sheet, {}, {1, 0, 0}, {0, 1, 0}, 1);
     }},
};

}  // namespace
