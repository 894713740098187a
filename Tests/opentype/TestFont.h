/*
 * Makes font files in memory, so that a test can choose the bytes of the tables it is about.
 * Static helpers turn numbers, points and lists into big-endian strings. Add collects codes,
 * outlines and advances under a common glyph number, and Build writes them as tables behind a
 * directory. What a test puts into tables goes along unchanged, except for those that Build writes
 * itself. Tables that name glyphs need the numbers from Add, so they are made after it, and Build
 * comes last.
 */
#pragma once

#include <map>
#include <string>
#include <vector>

// Puts a TrueType file together: 1000 units to the em, glyph 0 a square. It is complete enough to be shown.
class TestFont {
 public:
  struct Point {
    int x, y;
    bool isOnCurve = true;
  };
  // The flags are added to those that Compose sets, so they must not repeat them. The scales are
  // appended as they are and have to match the flags.
  struct Component {
    int glyph, dx, dy;
    int flags = 0;
    std::string scales = {};
  };

  TestFont() { Add(0, Draw({{{0, 0}, {0, 500}, {500, 500}, {500, 0}}})); }

  static std::string Numbers(std::initializer_list<int> values) {
    std::string bytes;
    // The high byte comes first and bits above the sixteenth are dropped: -1 becomes FF FF.
    for (const int value : values) bytes += {char(value >> 8), char(value)};
    return bytes;
  }
  static std::string Long(size_t value) { return Numbers({int(value >> 16), int(value & 0xFFFF)}); }

  static std::string Draw(const std::vector<std::vector<Point>>& contours) {
    std::string ends, flags, xs, ys;
    Point pen{0, 0};
    int count = 0, top = 0;
    for (const std::vector<Point>& contour : contours) {
      for (const Point& point : contour) {
        // A flag without further bits means that each coordinate takes two bytes. Coordinates are
        // differences from the point before, also across contours, so the pen is not set back.
        flags += char(point.isOnCurve);
        xs += Numbers({point.x - pen.x});
        ys += Numbers({point.y - pen.y});
        top = std::max(top, point.y);
        pen = point;
      }
      count += int(contour.size());
      // This is the last point's number, counted from 0 through all contours: 4 and 3 points give
      // 3 and 6.
      ends += Numbers({count - 1});
    }
    return Numbers({int(contours.size()), 0, 0, 0, top}) + ends + Numbers({0}) + flags + xs + ys;
  }
  static std::string Triangle() { return Draw({{{0, 0}, {0, 9}, {9, 0}}}); }
  static std::string Compose(const std::vector<Component>& components) {
    std::string bytes = Numbers({-1, 0, 0, 0, 0});
    for (const Component& component : components) {
      constexpr int wordOffsets = 3, more = 32;
      // All parts but the last carry the bit more; without it a reader would stop there.
      const int flags = wordOffsets + component.flags + (&component == &components.back() ? 0 : more);
      bytes += Numbers({flags, component.glyph, component.dx, component.dy}) + component.scales;
    }
    return bytes;
  }

  // A "GPOS" table for Latin letters, whose features have one subtable each.
  struct Feature {
    std::string tag;
    int lookupType;
    std::string subtable;
  };
  static std::string Positioning(const std::vector<Feature>& features) {
    const int count = int(features.size());
    std::string scripts = Numbers({1}) + "latn" + Numbers({8, 4, 0, 0, -1, count});
    std::string records = Numbers({count}), bodies, offsets = Numbers({count}), lookups;
    // A feature's record and its body have six bytes each, so with three features the bodies lie
    // at 20, 26 and 32. The number i is raised at its last use, and a lookup's place is taken
    // before its bytes are appended.
    for (int i = 0; const Feature& feature : features) {
      scripts += Numbers({i});
      records += feature.tag + Numbers({2 + 6 * (count + i)});
      bodies += Numbers({0, 1, i++});
      offsets += Numbers({2 + 2 * count + int(lookups.size())});
      lookups += Numbers({feature.lookupType, 0, 1, 8}) + feature.subtable;
    }
    // With three features the scripts take 24 bytes, so the features start at 34 and the lookups
    // at 72.
    const int featureList = 10 + int(scripts.size()), lookupList = featureList + 2 + 12 * count;
    return Numbers({1, 0, 10, featureList, lookupList}) + scripts + records + bodies + offsets + lookups;
  }

  // A "CFF " table: header, names, dictionary with the place of the glyphs, texts, subroutines, glyphs.
  static std::string Programs(const std::vector<std::string>& subroutines,
                              const std::vector<std::string>& glyphs) {
    const auto makeList = [](const std::vector<std::string>& items) {
      std::string offsets = Numbers({1}), data;
      // Places count from 1, and one more tells the end: items of 1 and 3 bytes give 1, 2, 5. The
      // list needs an item, since an empty one is written as the count 0 alone.
      for (const std::string& item : items) offsets += Numbers({int((data += item).size()) + 1});
      return Numbers({int(items.size())}) + "\2" + offsets + data;
    };
    const std::string start = std::string("\1\0\4\2", 4) + makeList({"F"});
    const std::string rest = Numbers({0}) + makeList(subroutines);
    // The glyphs lie behind the list that holds this dictionary, which has 11 bytes: 2 for the
    // count, 1 for the size of a place, 4 for two places and 4 for the dictionary.
    const std::string dictionary = "\x1C" + Numbers({int(start.size() + rest.size()) + 11}) + "\x11";
    return start + makeList({dictionary}) + rest + makeList(glyphs);
  }

  // The family as Windows or the Macintosh would name it.
  void SetFamily(const std::string& name, bool isForWindows = true) {
    std::string text;
    for (const char c : name) text += isForWindows ? Numbers({c}) : std::string(1, c);
    tables["name"] = Numbers({0, 1, 18}) + (isForWindows ? Numbers({3, 1, 0x409}) : Numbers({1, 0, 0})) +
                     Numbers({1, int(text.size()), 0}) + text;
  }

  // Answers the glyph's number.
  int Add(char16_t code, std::string glyph, int advance = 600) {
    // A code added twice belongs to the later glyph.
    _codes[code] = int(_glyphs.size());
    // Filled up to a multiple of four, 9 bytes to 12. An empty outline stays empty, and its two
    // neighbouring places in "loca" are then equal.
    glyph.resize((glyph.size() + 3) / 4 * 4);
    _glyphs.push_back(std::move(glyph));
    _metrics += Numbers({advance, 0});
    return int(_glyphs.size()) - 1;
  }

  // The file, or what stands at an offset in a collection.
  std::string Build(size_t offset = 0) {
    std::string glyphs, locations = Long(0);
    for (const std::string& glyph : _glyphs) {
      glyphs += glyph;
      locations += Long(glyphs.size());
    }
    std::string ends, starts, deltas, offsets;
    for (const auto& [code, glyph] : _codes) {
      // Each code is a segment of its own, and the map keeps them in the rising order that the
      // format needs. 'a', 97, as glyph 1 gets the delta -96. A segment for 0xFFFF closes the
      // list.
      ends += Numbers({code}), starts += Numbers({code});
      deltas += Numbers({glyph - code}), offsets += Numbers({0});
    }
    const int segments = int(_codes.size()) + 1;
    tables["cmap"] = Numbers({0, 1, 3, encoding}) + Long(12) +
                     Numbers({4, 16 + 8 * segments, 0, 2 * segments, 0, 0, 0}) + ends + Numbers({-1, 0}) +
                     starts + Numbers({-1}) + deltas + Numbers({1}) + offsets + Numbers({0});
    tables["glyf"] = glyphs;
    tables["head"] = std::string(18, '\0') + Numbers({1000}) + std::string(30, '\0') + Numbers({1, 0});
    tables["hhea"] = std::string(34, '\0') + Numbers({int(_glyphs.size())});
    // Leaves a table alone that a test has set, even an empty one.
    tables.emplace("hmtx", _metrics);
    tables["loca"] = locations;
    tables["maxp"] = Long(0x10000) + Numbers({int(_glyphs.size())});
    tables["OS/2"] = Numbers({0, 0, weight}) + std::string(68, '\0') + Numbers({800, 200});

    std::string directory = Long(0x10000) + Numbers({int(tables.size()), 0, 0, 0}), content;
    // Places count from the start of the file, also within a collection. It is computed while the
    // directory still has its first 12 bytes: with the eight tables made here, the first lies at
    // 12 + 128 = 140.
    const size_t start = offset + directory.size() + 16 * tables.size();
    for (const auto& [tag, bytes] : tables) {
      directory += tag + Long(0) + Long(start + content.size()) + Long(bytes.size());
      content += bytes;
    }
    return directory + content;
  }

  static std::string BuildCollection(std::vector<TestFont> fonts) {
    std::string header = "ttcf" + Long(0x10000) + Long(fonts.size()), content;
    for (TestFont& font : fonts) {
      const size_t offset = 12 + 4 * fonts.size() + content.size();
      header += Long(offset);
      content += font.Build(offset);
    }
    return header + content;
  }

  int weight = 400;
  std::map<std::string, std::string> tables;  // further ones
  int encoding = 1;                           // 0 for symbols

 private:
  std::map<char16_t, int> _codes;
  std::vector<std::string> _glyphs;
  std::string _metrics;
};
