/*
 * Holds the sampling settings of a driver texture as a plain value that can be copied and
 * compared. QORVisuTexture keeps one and uses IsEqual to decide whether new settings need to be
 * applied. Only two wrapping modes are stored for the four coordinates.
 */
#pragma once

#include "System/QORExport.h"

// The texture coordinates.
enum QORComposanteName : int {
  QORComposanteS = 0,
  QORComposanteT = 1,
  QORComposanteR = 2,
  QORComposanteQ = 3
};
// Within a level, and between levels.
enum QORTextureFilter : int {
  QORTextureNearest = 0,
  QORTextureLinear = 1,
  QORTextureNearestMipMapNearest = 2,
  QORTextureNearestMipMapLinear = 3,
  QORTextureLinearMipMapNearest = 4,
  QORTextureLinearMipMapLinear = 5
};
enum QORTextureWrapping : int {
  QORTextureClamp = 0,
  QORTextureRepeat = 1,
  QORTextureClampToBorder = 2,
  QORTextureClampToEdge = 3,
  QORTextureMirror = 4
};

// How a driver's texture is sampled.
class QOR_EXPORT QORVisuTextureParameters {
 public:
  // Has to be spelled out, because declaring a copy constructor suppresses the implicit default
  // one.
  QORVisuTextureParameters() = default;
  QORVisuTextureParameters(const QORVisuTextureParameters&) = default;
  QORVisuTextureParameters& operator=(const QORVisuTextureParameters&) = default;
  virtual ~QORVisuTextureParameters() = default;

  void GetTextureFilter(QORTextureFilter& first, QORTextureFilter& second) const {
    first = m_firstFilter, second = m_secondFilter;
  }
  void SetTextureFilter(QORTextureFilter first, QORTextureFilter second) {
    m_firstFilter = first, m_secondFilter = second;
  }
  // All but S count as T.
  QORTextureWrapping GetTextureWrapping(QORComposanteName component) const {
    return component == QORComposanteS ? m_wrappingS : m_wrappingT;
  }
  // Setting R or Q overwrites the mode of T: after Repeat for Q, asking for T gives Repeat too.
  void SetTextureWrapping(QORComposanteName component, QORTextureWrapping wrapping) {
    (component == QORComposanteS ? m_wrappingS : m_wrappingT) = wrapping;
  }
  int GetAutoMipMapGeneration() const { return m_generatesLevels; }
  // Any nonzero value is stored as true, so the getter answers only 0 or 1.
  void SetAutoMipMapGeneration(int isOn) { m_generatesLevels = isOn != 0; }

  // Leaves out the first filter and the generation of levels.
  int IsEqual(const QORVisuTextureParameters& other) const {
    // Two wrapping comparisons cover all four coordinates, as T, R and Q share a field.
    return m_wrappingS == other.m_wrappingS && m_wrappingT == other.m_wrappingT &&
           m_secondFilter == other.m_secondFilter;
  }

 private:
  // The empty braces give the enumerators of value 0: fresh parameters clamp in both directions
  // and use the nearest filter twice.
  QORTextureWrapping m_wrappingS{}, m_wrappingT{};
  QORTextureFilter m_firstFilter{}, m_secondFilter{};
  bool m_generatesLevels = false;
};
