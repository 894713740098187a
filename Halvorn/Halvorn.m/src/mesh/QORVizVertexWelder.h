#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "System/QORUnicodeString.h"

class QORVizVertexBuffer;

// Makes one vertex buffer of many, in which vertices that are exactly equal stand once; NaN equals nothing.
// Normals count only for vertices that need them. Those with a priority come first, the highest ahead, then
// those that need a normal; the normals of the buffer end there.
//
// The vertices of all sources are numbered in a row. The sources must outlive the welder.
class QORVizVertexWelder {
 public:
  struct Rules {
    bool comparesTangents;
    // Extra sets of coordinates belong together by their place in the buffer, else by their name.
    bool matchesSetsByPlace;
  };
  explicit QORVizVertexWelder(Rules rules) : _rules(rules) {}

  // Answers the number of its first vertex.
  unsigned AddSource(const QORVizVertexBuffer& buffer);
  // The highest demand on a vertex holds.
  void Use(unsigned vertex, bool needsNormal, unsigned priority);

  // A new optimized buffer; null without memory.
  QORVizVertexBuffer* Weld();
  // What became of the vertices from this one on.
  const unsigned* GetNumbers(unsigned first) const { return _numbers.data() + first; }

 private:
  enum Attribute : size_t { Position, Normal, Texture, UV, Tangent, Binormal, FirstExtraSet };
  // What a source has of one attribute, or a vertex of it.
  struct Floats {
    const float* values = nullptr;
    unsigned dimension = 0, count = 0;
  };
  struct Source {
    unsigned first;
    std::vector<Floats> attributes;
  };
  struct Vertex {
    uint32_t source, priority = 0;
    bool needsNormal = false;
  };
  // The vertex that stands for all equal ones, with the demands on all.
  struct Welded {
    uint32_t vertex, priority;
    bool needsNormal;
  };

  static bool IsPlaceInTexture(size_t attribute) {
    return attribute == Texture || attribute >= FirstExtraSet;
  }
  void FillMissingSets();
  Floats Get(unsigned vertex, size_t attribute) const;
  int CompareAttributes(unsigned a, unsigned b) const;
  bool AreEqual(unsigned a, unsigned b) const;
  std::vector<Welded> FindEqualVertices();
  void WeldAtOnePosition(std::span<unsigned> vertices, std::vector<Welded>& welded);
  // Answers how many need normals.
  unsigned PutInOrder(std::vector<Welded>& welded);
  QORVizVertexBuffer* Build(const std::vector<Welded>& welded, unsigned normalCount) const;
  void Copy(const std::vector<Welded>& welded, size_t attribute, float* target, size_t dimension,
            size_t count) const;

  const Rules _rules;
  std::vector<Source> _sources;
  std::vector<Vertex> _vertices;
  std::vector<unsigned> _dimensions = std::vector<unsigned>(FirstExtraSet);  // the largest of each attribute
  std::vector<QORUnicodeString> _setNames;
  std::vector<unsigned> _numbers;
};
