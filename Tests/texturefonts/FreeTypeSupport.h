#pragma once

#include "opentype/TestFont.h"
#include "support/Held.h"
#include "texturefonts/QORFreeTypeFace.h"
#include "texturefonts/QORFreeTypeFactory.h"
#include "texturefonts/QORFreeTypeFontFile.h"

// A font whose letters are easy to count with, 1000 units to the em: "o" a square of 500 units, "i" an
// upright of 100 by 700, "g" a square that hangs below the base line. All are 600 wide.
inline TestFont MakeLetters() {
  const auto box = [](int left, int bottom, int right, int top) {
    return TestFont::Draw({{{left, bottom}, {left, top}, {right, top}, {right, bottom}}});
  };
  TestFont letters;
  letters.Add(u' ', TestFont::Draw({}));
  letters.Add(u'g', box(0, -200, 500, 300));
  letters.Add(u'i', box(200, 0, 300, 700));
  letters.Add(u'o', box(0, 0, 500, 500));
  return letters;
}

inline Held<QORFreeTypeFace> OpenFace(TestFont font, int pixelSize,
                                      QORFreeType::RenderMode mode = QORFreeType::RenderUnhinted) {
  const std::string bytes = font.Build();
  const Held<QORFreeTypeFactory> factory(new QORFreeTypeFactory);
  const Held<QORFreeTypeFontFile> file(new QORFreeTypeFontFile("letters"));
  file->SetFontData(reinterpret_cast<const unsigned char*>(bytes.data()),
                    static_cast<unsigned>(bytes.size()));
  QORFreeTypeFace* face = nullptr;
  factory->CreateFace(file.get(), 0, &face);
  if (face) {
    face->SetRenderMode(mode);
    face->SetPixelSize(pixelSize);
  }
  return Held<QORFreeTypeFace>(face);
}
