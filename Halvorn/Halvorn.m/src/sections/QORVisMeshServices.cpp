/*
 * Turns the triangles, fans and strips of a face into one plain list of triangles. One pass counts
 * them, so that the list can be allocated at its exact size, and a second one writes them. Both
 * must agree on how many triangles a run gives, or the writing overruns the list.
 */
#include "sections/QORVisMeshServices.h"

#include <algorithm>
#include <cstdlib>

#include "primitives/QOR3DFaceGP.h"

HRESULT QORVisMeshServices::TransformFaceIntoSimpleTriangles(const QOR3DFaceGP* face, unsigned& triangleCount,
                                                             unsigned*& triangles) {
  if (!face || triangles) return E_INVALIDARG;
  triangleCount = 0;
  int isOwned;
  const QORViz3DFace* const indices = face->GetVizPrimitive(isOwned);
  QORViz3DFaceView view;
  if (!indices || !indices->GetView(view)) return E_FAIL;

  size_t count = view.count[view.Triangles];
  for (const auto section : {view.Strips, view.Fans}) {
    // A run of n vertices gives n - 2 triangles. The lower bound of 2 keeps a shorter run from
    // wrapping below zero.
    for (unsigned i = 0; i < view.count[section]; ++i) count += std::max(view.lengths[section][i], 2u) - 2;
  }
  if (count == 0) return E_FAIL;
  triangles = static_cast<unsigned*>(std::malloc(3 * count * sizeof(unsigned)));
  if (!triangles) return E_OUTOFMEMORY;
  triangleCount = static_cast<unsigned>(count);

  unsigned* out = triangles;
  const auto add = [&](QORViz3DFaceView::Section section, auto... at) {
    ((*out++ = 3 * view.At(section, at)), ...);
  };
  for (unsigned i = 0; i < 3 * view.count[view.Triangles]; i += 3) add(view.Triangles, i, i + 1, i + 2);
  for (const auto section : {view.Fans, view.Strips}) {
    for (unsigned run = 0, start = 0; run < view.count[section]; start += view.lengths[section][run++]) {
      for (unsigned k = 0; k + 2 < view.lengths[section][run]; ++k) {
        // Strip triangles alternate in their turning, so the odd ones swap their first two places:
        // 0 1 2, then 2 1 3.
        const unsigned at = start + k, odd = k % 2;
        section == view.Fans ? add(section, start, at + 1, at + 2)
                             : add(section, at + odd, at + 1 - odd, at + 2);
      }
    }
  }
  return S_OK;
}
