/*
 * Maintains the list of walls that a vertex lies on, and converts such lists to and from two
 * parallel lists of numbers. Adding passes over a wall that is already there, while the setters
 * replace the whole list.
 */
#include "sections/QORVisPolyhedronVertex.h"

HRESULT QORVisSplitSectionIds(const QORVisSectionIds& ids, QORRawCollint& geoms, QORRawCollint& sections) {
  geoms.RemoveAll();
  sections.RemoveAll();
  for (const QORVisSectionId id : ids) {
    geoms.Append(id.geom);
    sections.Append(id.section);
  }
  return S_OK;
}

HRESULT QORVisJoinSectionIds(const QORRawCollint& geoms, const QORRawCollint& sections,
                             QORVisSectionIds& ids) {
  // Checked before clearing, so that a mismatch leaves the ids as they were.
  if (geoms.Size() != sections.Size()) return E_FAIL;
  ids.clear();
  // These collections count from 1.
  for (int i = 1; i <= geoms.Size(); ++i) ids.emplace_back(geoms[i], sections[i]);
  return S_OK;
}

HRESULT QORVisPolyhedronVertex::AddGeomAndSectionNum(int geom, int section) {
  if (!IsInsideSection(geom, section)) _sections.emplace_back(geom, section);
  return S_OK;
}

HRESULT QORVisPolyhedronVertex::AddGeomAndSectionNum(const QORVisPolyhedronVertex* other) {
  if (!other) return E_FAIL;
  for (const QORVisSectionId id : other->_sections) AddGeomAndSectionNum(id.geom, id.section);
  return S_OK;
}

HRESULT QORVisPolyhedronVertex::SetGeomAndSectionNum(int geom, int section) {
  _sections.assign(1, {geom, section});
  return S_OK;
}

HRESULT QORVisPolyhedronVertex::SetCommunGeomAndSectionNum(const QORVisPolyhedronVertex* a,
                                                           const QORVisPolyhedronVertex* b) {
  if (!a || !b) return E_FAIL;
  // The result is built in a copy, so this vertex may itself be a or b.
  QORVisSectionIds common = a->_sections;
  std::erase_if(common, [&](QORVisSectionId id) { return !b->IsInsideSection(id); });
  _sections = std::move(common);
  return S_OK;
}

HRESULT QORVisCompareTriangleVertices(const QORVisPolyhedronVertex* const a[3],
                                      const QORVisPolyhedronVertex* const b[3]) {
  // A permutation alone would accept repeated vertices, such as x, x, y against x, y, x. Checking
  // a is enough, because b then has the same three.
  return a[0] != a[1] && a[1] != a[2] && a[0] != a[2] && std::is_permutation(a, a + 3, b) ? S_OK : E_FAIL;
}
