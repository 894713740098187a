#pragma once

#include <memory>

#include "System/QORUnicodeString.h"
#include "fonts/QOR2DGeomText.h"
#include "primitives/QORDynamicGP.h"

class QORFont;
class QORMutex;

// Held while a text is measured, and while it is shown and its shapes are used: they are the same for all
// fonts. It comes before the font lock.
extern QOR_EXPORT QORMutex s_MutexForQORFont;

// A text in 2D that scales with the model and is drawn with the fonts of the registry: filled letters, or the
// lines of a stroke font. Without a font the registry's default one serves, also for a text from a file whose
// font this machine lacks, which keeps the font's name for the next file. That one has Latin, Greek and
// Cyrillic letters; characters that a font lacks come from another one. It is one line: tabs and line breaks
// show as missing characters. All its letters are made anew in each frame, also those beside the view.
// Small texts, from 3 to 10 pixels high, show letters of the default stroke font, also bold ones: filled
// letters would lose their thin parts.
class QOR_EXPORT QOR2DGeometricTextGP : public QORDynamicGP {
  QORDeclareClass;

  // Without text, to be read from a stream.
  QOR2DGeometricTextGP() = default;
  // The arguments are the fields of QOR2DGeomTextAttributeSet, with its enumerators. The letters of stroke
  // fonts touch without a spacing of about 0.2. The version is that of GetTextVersion.
  QOR2DGeometricTextGP(const float* position, QORUnicodeString text, float height, int horizontalAnchor,
                       int verticalAnchor, int pitchMode, const QORFont* font, int textPath, float angle,
                       float spacing, float ratio, float slantAngle, int kerning, unsigned version);
  // What depends on the font is computed again.
  QOR2DGeometricTextGP(QORUnicodeString text, QOR2DGeomTextAttributeSet attributes, const QORFont* font);

  // Nothing is copied.
  virtual void Get(int& length, const char16_t*& text, QORFont*& font, QOR2DGeomTextAttributeSet*& attributes,
                   QOR2DGeomTextBoundingBox*& box);
  // The same text in the default stroke font, for when it is too small to be filled.
  void GetStroke(int& length, const char16_t*& text, QORFont*& font, QOR2DGeomTextAttributeSet*& attributes,
                 QOR2DGeomTextBoundingBox*& box);

  // The text as lines or triangles, which hold until the next text is shown; E_FAIL without font or text.
  HRESULT Show(QOR2DGeomTextPolylineList*& lines, QOR2DGeomTextTriPrimitiveList*& triangles);
  // Hands the render the letters of a text that is so many pixels high. Where strokes stand for filled
  // letters, they come as lines, or as one area if they have a width: clicks find that once.
  void ShowLetters(QORRender& render, float pixels, float strokeWidth = 0);
  // Around all that they cover.
  QOR2DBoundingBox GetReach(float strokeWidth = 0) const;

  // Four corners (x, y) of the text's box, from the start of the text along its line. It stands upright
  // there: slanted letters lean out of it.
  void GetBoundingBox(float corners[8]);
  static void sComputeBoundingBox(QOR2DGeomTextAttributeSet& attributes, QOR2DGeomTextBoundingBox& box,
                                  float* corners);
  // The version of texts that don't name one. It follows a recorded session.
  static unsigned GetTextVersion();

  // Makes a part of the text pickable by character: from one point of its line to another, and between two
  // offsets from the middle of the characters.
  void SetApplicativePickingRectangle(float start, float end, float lower, float upper);
  void ResetApplicativePickingRectangle() { _pickingRectangle.reset(); }
  struct PickingRectangle {
    PickingRectangle() = default;
    PickingRectangle(const PickingRectangle&) = delete;
    PickingRectangle& operator=(const PickingRectangle&) = delete;
    ~PickingRectangle();

    int first = 0, last = 0;  // characters
    // Borders of their cells: last - first + 2 points each.
    float *bottomLine = nullptr, *topLine = nullptr;
  };
  const PickingRectangle* GetApplicativePickingRectangle() const { return _pickingRectangle.get(); }

  void Draw(QORRender& render) override;
  void Visit(QORIGPVisitor& visitor) const override;
  const QORVizMetaClass& MetaClass() const override;
  void Stream(QORStreamer& streamer, int writeTag) override;
  void UnStream(QORStreamer& streamer) override;
  void ImmediateDraw(QORRender& render, const QORViewpoint* viewpoint, const QORViewport* viewport) override;

 protected:
  ~QOR2DGeometricTextGP() override;

 private:
  // What a font makes of the text.
  struct Shape {
    // The attributes hold the wishes; what follows from the font is added.
    void Compute(const QORUnicodeString& text, const QORFont* wanted, float spacing);

    QORFont* font = nullptr;
    QOR2DGeomTextAttributeSet attributes;
    QOR2DGeomTextBoundingBox box;
  };

  HRESULT Show(int fillMode, QOR2DGeomTextPolylineList*& lines, QOR2DGeomTextTriPrimitiveList*& triangles);

  QORUnicodeString _text;
  float _spacing = 0;  // as it was asked for
  QORUnicodeString _missingFont;
  Shape _shape;
  std::unique_ptr<Shape> _stroke;
  std::unique_ptr<PickingRectangle> _pickingRectangle;
};
