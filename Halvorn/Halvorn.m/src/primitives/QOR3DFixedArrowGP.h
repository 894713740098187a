#pragma once

#include "Math/QORMathPoint.h"
#include "System/QORUnicodeString.h"
#include "primitives/QORPlainGP.h"

// An arrow that keeps its size on the screen, with a label at its head. Lengths are millimetres of the
// screen; the arrow starts at the offset from its anchor, and its length includes the head.
class QOR_EXPORT QOR3DFixedArrowGP : public QOR3DDynamicGP {
  QORDeclareClass;

  QOR3DFixedArrowGP() = default;
  // The head takes a fifth of the length.
  QOR3DFixedArrowGP(const QORMathPointf& anchor, const QORMathDirectionf& direction,
                    const QORMathDirectionf& unused, int length);
  QOR3DFixedArrowGP(const QORMathPointf& anchor, const QORMathDirectionf& direction, int length,
                    int headLength, int offset);
  QOR3DFixedArrowGP(const QOR3DFixedArrowGP&) = default;

  void SetLengthInMM(int length) { _length = length; }
  // An empty text removes the label.
  void AssociateText(const char* text) { _text = QORUnicodeString(text); }
  void AssociateUCText(const QORUnicodeString& text) { _text = text; }
  virtual void ModifyDirection(QORMathDirectionf direction);
  // The perpendicular is that of the last drawing.
  virtual void Get(QORMathPointf& anchor, QORMathDirectionf& direction, QORMathVectorf& perpendicular) const;
  // The label is a new one for the caller to free, or null.
  void Get(QORMathPointf& anchor, QORMathDirectionf& direction, QORMathVectorf& perpendicular, int& length,
           int& headLength, int& offset, char*& text) const;
  // The text is left alone when there is no label.
  void Get(QORMathPointf& anchor, QORMathDirectionf& direction, QORMathVectorf& perpendicular, int& length,
           int& headLength, int& offset, QORUnicodeString& text) const;

  void Visit(QORIGPVisitor& visitor) const override;
  void Stream(QORStreamer& streamer, int writeTag) override;
  void UnStream(QORStreamer& streamer) override;
  void ImmediateDraw(QORRender& render, const QORViewpoint* viewpoint, const QORViewport* viewport) override;

 protected:
  ~QOR3DFixedArrowGP() override;

 private:
  QORMathPointf _anchor;
  QORMathDirectionf _direction;
  QORMathVectorf _perpendicular;
  int _length = 0;
  int _headLength = 0;
  int _offset = 0;
  QORUnicodeString _text;
};
