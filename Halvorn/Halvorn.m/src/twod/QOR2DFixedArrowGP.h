#pragma once

#include "Math/QORMathPoint.h"
#include "System/QORUnicodeString.h"
#include "primitives/QORPlainGP.h"

// An arrow on the sheet that keeps its size on the screen, with a label at its head. Lengths are millimetres
// of the screen; the arrow starts at the offset from its anchor, and its length includes the head.
class QOR_EXPORT QOR2DFixedArrowGP : public QOR2DDynamicGP {
  QORDeclareClass;

  QOR2DFixedArrowGP() = default;
  QOR2DFixedArrowGP(const QORMathPoint2Df& anchor, const QORMathDirection2Df& direction, int length,
                    int headLength, int offset);
  QOR2DFixedArrowGP(const QOR2DFixedArrowGP&) = default;

  void SetLengthInMM(int length) { _length = length; }
  // An empty text removes the label.
  void AssociateUCText(const QORUnicodeString& text) { _text = text; }
  // The label is a new one for the caller to free, or null.
  void Get(QORMathPoint2Df& anchor, QORMathDirection2Df& direction, int& length, int& headLength, int& offset,
           char*& text) const;

  void Stream(QORStreamer& streamer, int writeTag) override;
  void UnStream(QORStreamer& streamer) override;
  void ImmediateDraw(QORRender& render, const QORViewpoint* viewpoint, const QORViewport* viewport) override;

 protected:
  ~QOR2DFixedArrowGP() override;

 private:
  QORMathPoint2Df _anchor;
  QORMathDirection2Df _direction;
  int _length = 0;
  int _headLength = 0;
  int _offset = 0;
  QORUnicodeString _text;
};
