/*
 * Passes each canonical rep that it is given to a topology iterator, together with the cache
 * behaviour set at construction.
 */
#include "shapes/QORVizPrimitiveCacheRender.h"

#include "shapes/QOR3DCanonicalTopologyIterator.h"

QORImplementClass(QORVizPrimitiveCacheRender, QORRepRender);

QORVizPrimitiveCacheRender::QORVizPrimitiveCacheRender(const QORSupport& support,
                                                       VizPrimitiveCacheBehavior behavior)
    : QORRepRender(support) {
  SetPrimitiveCacheBehavior(behavior);
}

void QORVizPrimitiveCacheRender::Draw3DCanonicalRep(QOR3DCanonicalRep& rep) {
  // Making the iterator does the work; nothing steps through it.
  const QOR3DCanonicalTopologyIterator fillsTheCache(rep, GetPrimitiveCacheBehavior());
}
