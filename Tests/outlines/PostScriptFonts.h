#pragma once

#include <functional>
#include <string>
#include <vector>

// Small PostScript fonts. Charstrings are written as in a listing: "0 500 hsbw 100 0 rmoveto endchar".
std::string AssembleCharString(const std::string& text);

struct TestGlyph {
  std::string name, charString;
  std::string code = AssembleCharString(charString);
};

// The file that belongs to a "pfb" or "pfa" font, and its metrics.
struct TestType1Font {
  std::vector<TestGlyph> glyphs;
  std::vector<std::string> subroutines;
  std::string header =
      "/FullName (Test Sans Bold) def\n/FamilyName (Test Sans) def\n/FontName /TestSans-Bold def\n"
      "/Weight (Bold) def\n/FontBBox {-10 -20 600 700} readonly def\n"
      "/FontMatrix [0.001 0 0 0.001 0 0] readonly def\n/Encoding StandardEncoding def\n";
  std::string privateValues = "/BlueValues [-15 0 500 510] def\n/OtherBlues [-210 -200] def\n";

  // Changes the private part before it is encrypted.
  std::function<void(std::string&)> damage = [](std::string&) {};

  std::string MakeSegments() const;
  std::string MakePlainText() const;
  std::string MakeMetrics() const;

 private:
  std::string MakePrivateText() const;
};

// A CID-keyed font; the number of a glyph is its place.
struct TestCIDFont {
  struct Part {
    std::string matrix = "0.001 0 0 0.001 0 0";
    std::vector<std::string> subroutines;
  };
  std::vector<Part> parts{1};
  std::vector<std::pair<int, std::string>> glyphs;  // part and charstring

  std::string Make() const;
};
