/*
 * Edits, compares and saves line patterns, which are ordered lists of segments, and saves line
 * weights. Stream adds one named child to the parent, and UnStream takes the token of such a
 * child.
 */
#include "linetypes/QORCustomLineType.h"

#include <algorithm>

#include "json/QORJSONObject.h"
#include "json/QORJSONParser.h"

uint32_t QORCustomLineType::InsertSegment(const QORLinePatternSegment& segment, uint32_t position) {
  // A position equal to the size is valid and appends. Success answers at least 1, so 0 is
  // unambiguous.
  if (position > _segments.size()) return 0;
  _segments.insert(_segments.begin() + position, segment);
  return GetNumberOfSegments();
}

void QORCustomLineType::GetSegment(uint32_t index, QORLinePatternSegment& segment) const {
  if (index < _segments.size()) segment = _segments[index];
}

void QORCustomLineType::ModifySegment(uint32_t index, const QORLinePatternSegment& segment) {
  if (index < _segments.size()) _segments[index] = segment;
}

void QORCustomLineType::RemoveSegment(uint32_t index) {
  if (index < _segments.size()) _segments.erase(_segments.begin() + index);
}

bool QORCustomLineType::IsEqual(const QORCustomLineType& other) const {
  // Different numbers of segments are unequal at once; otherwise they are compared pairwise in
  // order.
  return std::ranges::equal(_segments, other._segments, &QORLinePatternSegment::IsEqual);
}

size_t QORCustomLineType::GetHash() const {
  size_t hash = 0;
  // Each step starts from the hash so far, so the order of the segments counts, as it does in
  // IsEqual.
  for (const QORLinePatternSegment& segment : _segments) hash = QORHashNumbers(hash, segment.GetHash());
  return hash;
}

HRESULT QORCustomLineType::Stream(QORJSONObject& parent, float version) const {
  QORJSONObject& object = parent.AddNewChild(MemberName);
  for (const QORLinePatternSegment& segment : _segments) {
    // Must be asked first, since Stream fails for a segment without a shape.
    if (segment.IsPlain())
      segment.StreamPlain(object);
    else if (FAILED(segment.Stream(object, version)))
      return E_FAIL;
  }
  return S_OK;
}

HRESULT QORCustomLineType::UnStream(const QORJSONParser& parser, uint32_t token, float version) {
  for (const uint32_t member : parser.GetChildren(token)) {
    const bool isPlain = parser.HasName(member, QORLinePatternSegment::PlainMemberName);
    // The name of the member tells which form was saved; members with other names are passed over.
    if (!isPlain && !parser.HasName(member, QORLinePatternSegment::MemberName)) continue;
    QORLinePatternSegment segment;
    if (FAILED(isPlain ? segment.UnStreamPlain(parser, member) : segment.UnStream(parser, member, version)))
      return E_FAIL;
    // Segments appended before a faulty one stay, so a caller should discard the line type on
    // failure.
    AddSegment(segment);
  }
  return S_OK;
}

HRESULT QORCustomLineWeight::Stream(QORJSONObject& parent, float) const {
  parent.AddNewChild(MemberName).AddInt("pixelWidth", _pixelWidth).AddFloat("printWidth", _printWidth);
  return S_OK;
}

HRESULT QORCustomLineWeight::UnStream(const QORJSONParser& parser, uint32_t token, float) {
  uint32_t pixelWidth;
  // The pixel width waits in a local until both reads succeed, and GetFloat leaves its output
  // alone on failure. So either both widths change or neither.
  if (FAILED(parser.GetInt(token, "pixelWidth", pixelWidth)) ||
      FAILED(parser.GetFloat(token, "printWidth", _printWidth)))
    return E_FAIL;
  _pixelWidth = static_cast<uint16_t>(pixelWidth);
  return S_OK;
}
