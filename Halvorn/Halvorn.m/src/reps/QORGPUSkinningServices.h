#pragma once

#include "System/QORSysTypes.h"

class VisPrimitiveGroupRep;
class VisRawBuffer;

// Gives a group of primitives a skeleton and an animation, as composites on its ring, which hold references
// on the buffers. composites/QORCompSkeleton.h tells what they hold, and that only drivers of a host's own
// bend the skin. After a change the group is prepared anew; E_FAIL leaves everything as it was.
class QOR_EXPORT QORGPUSkinningServices {
 public:
  // Both buffers have one size.
  HRESULT AddSkeleton(VisPrimitiveGroupRep* rep, VisRawBuffer* first, VisRawBuffer* second);
  // A second count above 1 needs its buffer; without one an earlier one stays.
  HRESULT AddAnimation(VisPrimitiveGroupRep* rep, VisRawBuffer* first, unsigned firstCount,
                       VisRawBuffer* second, unsigned secondCount);
  HRESULT RemoveSkeleton(VisPrimitiveGroupRep* rep);
  HRESULT RemoveAnimation(VisPrimitiveGroupRep* rep);
};
