#pragma once

#include "Math/QORMathPoint.h"
#include "System/QORUnicodeString.h"
#include "primitives/QORPlainGP.h"

// An arrow in the model, with a label at its head. The head turns to the viewer. Lengths are model units:
// the arrow starts at the offset from its origin.
class QOR_EXPORT QOR3DArrowGP : public QOR3DDynamicGP {
  QORDeclareClass;

  QOR3DArrowGP() = default;
  QOR3DArrowGP(const QORMathPointf& origin, const QORMathDirectionf& direction, int length, int headLength,
               int offset);
  QOR3DArrowGP(const QOR3DArrowGP&) = default;

  // Null or an empty text removes the label.
  void AssociateText(const char* text);
  // The side vector is that of the last drawing. The label is a new one for the caller to free, and left
  // alone when there is none.
  void Get(QORMathPointf& origin, QORMathDirectionf& direction, QORMathVectorf& side, int& length,
           int& headLength, int& offset, char*& text) const;

  void Visit(QORIGPVisitor& visitor) const override;
  void Stream(QORStreamer& streamer, int writeTag) override;
  void UnStream(QORStreamer& streamer) override;
  void ImmediateDraw(QORRender& render, const QORViewpoint* viewpoint, const QORViewport* viewport) override;

 protected:
  ~QOR3DArrowGP() override;

 private:
  QORMathPointf _origin;
  QORMathDirectionf _direction;
  QORMathVectorf _side;
  int _headLength = 0;
  int _offset = 0;
  int _length = 0;
  QORUnicodeString _text;
};
