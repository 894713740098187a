#pragma once

#include "linetypes/QORHashNumbers.h"
#include "linetypes/QORLinePatternSegment.h"

// A line pattern of a drawing. The library keeps and saves it; those who draw drafting content lay it out.
class QOR_EXPORT QORCustomLineType {
 public:
  static constexpr char MemberName[] = "CustomLineType";

  virtual ~QORCustomLineType() = default;

  // Both answer the new number of segments; 0 for a position beyond the end.
  uint32_t AddSegment(const QORLinePatternSegment& segment) {
    return InsertSegment(segment, GetNumberOfSegments());
  }
  uint32_t InsertSegment(const QORLinePatternSegment& segment, uint32_t position);
  // These three ignore an index that is none.
  void GetSegment(uint32_t index, QORLinePatternSegment& segment) const;
  void ModifySegment(uint32_t index, const QORLinePatternSegment& segment);
  void RemoveSegment(uint32_t index);
  void EmptySegments() { _segments.clear(); }
  uint32_t GetNumberOfSegments() const { return static_cast<uint32_t>(_segments.size()); }

  bool IsEqual(const QORCustomLineType& other) const;
  size_t GetHash() const;

  // Segments that are read are appended.
  virtual HRESULT Stream(QORJSONObject& parent, float version) const;
  virtual HRESULT UnStream(const QORJSONParser& parser, uint32_t token, float version);

 private:
  std::vector<QORLinePatternSegment> _segments;
};

// How wide a line of a drawing is, on the screen and on paper.
class QOR_EXPORT QORCustomLineWeight {
 public:
  static constexpr char MemberName[] = "CustomLineWeight";

  virtual ~QORCustomLineWeight() = default;

  uint16_t GetPixelWidth() const { return _pixelWidth; }
  void SetPixelWidth(uint16_t width) { _pixelWidth = width; }
  float GetPrintWidth() const { return _printWidth; }
  void SetPrintWidth(float width) { _printWidth = width; }

  bool IsEqual(const QORCustomLineWeight& other) const {
    return _pixelWidth == other._pixelWidth && _printWidth == other._printWidth;
  }
  size_t GetHash() const { return QORHashNumbers(0, _pixelWidth, _printWidth); }

  virtual HRESULT Stream(QORJSONObject& parent, float version) const;
  virtual HRESULT UnStream(const QORJSONParser& parser, uint32_t token, float version);

 private:
  uint16_t _pixelWidth = 0;
  float _printWidth = 0;
};
