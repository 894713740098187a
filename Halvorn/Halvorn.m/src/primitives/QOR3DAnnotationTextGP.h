#pragma once

#include "Math/QORMathPoint.h"
#include "System/QORUnicodeString.h"
#include "primitives/QORGPTypes.h"
#include "primitives/QORPlainGP.h"

// A text at a point of the model that faces the screen. Its height in the model chooses one of the screen
// fonts, with capitals of at most 15 pixels; with height 0 it has the default size at every zoom. Without
// depth test it is for the type QORTypeOverlay, and lies over everything. It is one line, without tabs.
class QOR_EXPORT QOR3DAnnotationTextGP : public QOR3DDynamicGP {
  QORDeclareClass;

  QOR3DAnnotationTextGP() = default;
  // The option goes to the render as it is.
  QOR3DAnnotationTextGP(const QORMathPointf& position, const QORUnicodeString& text, QORAnchorPoint anchor,
                        float height, int option, unsigned char depthTest);
  QOR3DAnnotationTextGP(const QOR3DAnnotationTextGP&) = default;
  IVisSG3DPrimitive* GetIVisSG3DPirmitive() const { return GetIVisSG3DPrimitive(); }

  // The text is left alone when there is none.
  void Get(const float** position, const char** text, QORAnchorPoint* anchor, float* height,
           int* option) const;
  const QORUnicodeString& GetText() const { return _text; }
  const QORMathPointf& GetPosition() const { return _position; }
  // Of QORCharacterFont: a style from 0 to 4, and a size from 1 to 7 that replaces the height, or 0.
  void SetAnnotationTextFont(int font, int height);
  void GetAnnotationTextFont(int& font, int& height) const;
  int IsDepthTestEnabled() const { return _depthTest; }

  void Draw(QORRender& render) override;
  void Visit(QORIGPVisitor& visitor) const override;
  void Stream(QORStreamer& streamer, int writeTag) override;
  void UnStream(QORStreamer& streamer) override;
  void ImmediateDraw(QORRender& render, const QORViewpoint* viewpoint, const QORViewport* viewport) override;

 protected:
  ~QOR3DAnnotationTextGP() override;

 private:
  QORMathPointf _position;
  float _height = 0;
  int _option = 0;
  QORAnchorPoint _anchor = BOTTOMLEFT;
  QORUnicodeString _text;
  unsigned char _depthTest = 0;
  int _font = 0;
  int _fontHeight = 0;
};
