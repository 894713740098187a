#pragma once

#include "Math/QORMathPoint.h"
#include "System/QORUnicodeString.h"
#include "primitives/QORGPTypes.h"
#include "primitives/QORPlainGP.h"

// A text at a point of the sheet, in a screen font. Its height in the model chooses the size; with height 0
// it has the default size at every zoom. It is one line, without tabs.
class QOR_EXPORT QOR2DAnnotationTextGP : public QOR2DDynamicGP {
  QORDeclareClass;

  QOR2DAnnotationTextGP() = default;
  // The option goes to the render as it is.
  QOR2DAnnotationTextGP(const QORMathPoint2Df& position, const QORUnicodeString& text, QORAnchorPoint anchor,
                        float height, int option);
  QOR2DAnnotationTextGP(const QOR2DAnnotationTextGP&) = default;

  void Get(const float** position, const char** text, QORAnchorPoint* anchor, float* height,
           int* option) const;
  const QORUnicodeString& GetText() const { return _text; }
  // Of QORCharacterFont: a style from 0 to 4, and a size from 1 to 7 that replaces the height, or 0.
  void GetAnnotationTextFont(int& font, int& height) const;
  void SetAnnotationTextFont(int font, int height);

  void Visit(QORIGPVisitor& visitor) const override;
  void Stream(QORStreamer& streamer, int writeTag) override;
  void UnStream(QORStreamer& streamer) override;
  void ImmediateDraw(QORRender& render, const QORViewpoint* viewpoint, const QORViewport* viewport) override;

 protected:
  ~QOR2DAnnotationTextGP() override;

 private:
  QORMathPoint2Df _position;
  float _height = 0;
  int _option = 0;
  QORAnchorPoint _anchor = BOTTOMLEFT;
  int _font = 0;
  int _fontHeight = 0;
  QORUnicodeString _text;
};

// A text in the default size that starts at its position.
class QOR_EXPORT QOR2DTextGP : public QOR2DDynamicGP {
  QORDeclareClass;

  QOR2DTextGP() = default;
  QOR2DTextGP(const QORMathPoint2Df& position, const QORUnicodeString& text);
  QOR2DTextGP(const QOR2DTextGP&) = default;

  void Get(const float** position, const char** text) const;

  void Stream(QORStreamer& streamer, int writeTag) override;
  void UnStream(QORStreamer& streamer) override;
  void ImmediateDraw(QORRender& render, const QORViewpoint* viewpoint, const QORViewport* viewport) override;

 protected:
  ~QOR2DTextGP() override;

 private:
  QORMathPoint2Df _position;
  QORUnicodeString _text;
};
