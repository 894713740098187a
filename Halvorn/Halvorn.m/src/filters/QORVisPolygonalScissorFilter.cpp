/*
 * Passes polygons, their plane and their graphic attributes on to a scissor letter, which holds
 * the data, and reads them back from it. The forms for a single polygon are shorthands: when
 * creating and setting they go through the general form with a count of one, and when reading they
 * use a form of the letter's own. Setting new data ends with a notice of the change, which reading
 * doesn't give.
 */
#include "filters/QORVisPolygonalScissorFilter.h"

#include "filters/l_QORVisScissorFilter.h"

namespace {

using Letter = l_QORVisScissorFilter;

}  // namespace

QORVisPolygonalScissorFilter* QORVisPolygonalScissorFilter::Create(
    int polygonCount, const int* counts, const float* points, const QORMathPointf& origin,
    const QORMathDirectionf& u, const QORMathDirectionf& v, const QORGraphicAttributeSet& attributes) {
  return new QORVisPolygonalScissorFilter(polygonCount, counts, points, origin, u, v, attributes);
}

QORVisPolygonalScissorFilter* QORVisPolygonalScissorFilter::Create(int pointCount, const float* points,
                                                                   const QORMathPointf& origin,
                                                                   const QORMathDirectionf& u,
                                                                   const QORMathDirectionf& v,
                                                                   const QORGraphicAttributeSet& attributes) {
  // The single count serves as an array of one: for a square, pointCount is 4 and the general form
  // sees one polygon with counts[0] equal to 4. The address is that of a parameter, so it holds
  // only until this call returns.
  return Create(1, &pointCount, points, origin, u, v, attributes);
}

// The base gets a letter of the very type that the setters and getters below ask for with
// GetLetterAs. Another type of letter here would break them all.
QORVisPolygonalScissorFilter::QORVisPolygonalScissorFilter(int polygonCount, const int* counts,
                                                           const float* points, const QORMathPointf& origin,
                                                           const QORMathDirectionf& u,
                                                           const QORMathDirectionf& v,
                                                           const QORGraphicAttributeSet& attributes)
    : QORVisScissorFilter(Letter::Create(polygonCount, counts, points, origin, u, v, attributes)) {}

QORVisPolygonalScissorFilter::~QORVisPolygonalScissorFilter() = default;

int QORVisPolygonalScissorFilter::IsATypeOfFilter(unsigned type) const {
  return type == GetFilterType() || QORVisFilter::IsATypeOfFilter(type);
}

void QORVisPolygonalScissorFilter::SetPolygonAndPlane(int polygonCount, const int* counts,
                                                      const float* points, const QORMathPointf& origin,
                                                      const QORMathDirectionf& u, const QORMathDirectionf& v,
                                                      const QORGraphicAttributeSet& attributes) {
  GetLetterAs<Letter>().SetData(polygonCount, counts, points, origin, u, v, attributes);
  // The notice must follow the new data, so that whoever reacts to it by reading the filter finds
  // the new polygons. It is sent on each call, even when the data are the same as before.
  NotifyChange();
}

void QORVisPolygonalScissorFilter::SetPolygonAndPlane(int pointCount, const float* points,
                                                      const QORMathPointf& origin, const QORMathDirectionf& u,
                                                      const QORMathDirectionf& v,
                                                      const QORGraphicAttributeSet& attributes) {
  // Leads to the other overload, as the second argument is a pointer to int, and so the notice is
  // sent once, from there.
  SetPolygonAndPlane(1, &pointCount, points, origin, u, v, attributes);
}

void QORVisPolygonalScissorFilter::GetPolygonAndPlane(int& polygonCount, float** counts, float** points,
                                                      QORMathPointf& origin, QORMathDirectionf& u,
                                                      QORMathDirectionf& v,
                                                      QORGraphicAttributeSet* attributes) const {
  GetLetterAs<Letter>().GetData(polygonCount, counts, points, origin, u, v, attributes);
}

void QORVisPolygonalScissorFilter::GetPolygonAndPlane(int* pointCount, float** points, QORMathPointf& origin,
                                                      QORMathDirectionf& u, QORMathDirectionf& v,
                                                      QORGraphicAttributeSet* attributes) const {
  // The letter has an overload for this form, chosen by the pointer to the count in first place.
  GetLetterAs<Letter>().GetData(pointCount, points, origin, u, v, attributes);
}
