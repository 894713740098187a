#pragma once

#include <array>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "System/QORHandler.h"
#include "geometry/QOR4x4Matrix.h"
#include "materials/QORGraphicMaterial.h"

// What the import keeps of a file. Reps are made of it only when the whole file has been read, since textures
// may come after their polygons, and a damaged file must change nothing.
// It is a few flat arrays: small blocks among those of the XML parser would double the time of an import.
struct CityGMLDocument {
  static constexpr size_t None = -1;

  struct Range {
    size_t first = None, count = 0;
  };
  // The outer ring of a polygon, without its closing point.
  struct Ring {
    Range id, coordinates;
    size_t previous;  // in the same element
  };
  using Point = std::array<double, 3>;
  // What the file has once and shows in several places, such as all trees of a kind.
  struct Shape {
    size_t lastRing = None;  // none, if the file only refers to it
    Point origin{};
  };
  // Where an element shows a shape.
  struct Placement {
    size_t shape = None;
    QOR4x4Matrix matrix;
  };
  // An element of the namespace of buildings, a place of a shape, or the model as a whole.
  struct Element {
    Range tag, id;
    QORHandler<QORGraphicMaterial> material;
    size_t placement = None;
    size_t lastRing = None;
    size_t afterLastRing = None;  // the element that follows it, or the shape
    size_t end = 0;               // the element after its descendants
  };

  bool IsEmpty(size_t element) const {
    return elements[element].end == element + 1 && !HasFaces(elements[element]);
  }
  bool HasFaces(const Element& element) const {
    return element.lastRing != None || (element.placement != None && FindRings(element.placement) != None);
  }
  size_t FindRings(size_t placement) const { return shapes[placements[placement].shape].lastRing; }
  std::string_view GetText(Range range) const {
    return std::string_view(texts).substr(range.first, range.count);
  }

  std::vector<Element> elements{1};  // in the order of the file, the model first
  std::vector<Placement> placements;
  std::vector<Shape> shapes;
  std::vector<Ring> rings;
  std::string texts;
  std::vector<float> coordinates;  // from the origin of the model, or of their shape
  // The first point, as floats would lose walls far away from it.
  Point origin{};
  bool hasTextures = false;
  // Two a point, by the identifier of their polygon.
  std::unordered_map<std::string, std::vector<float>> textureCoordinates;
  std::string leftOut;  // how many surfaces of which kinds
};
