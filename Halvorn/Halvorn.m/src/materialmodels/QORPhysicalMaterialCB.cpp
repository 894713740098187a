/*
 * Turns wrap and filter enums into the upper-case words of exchange documents, and joins a
 * minification and a mipmap filter into one word.
 */
#include "materialmodels/QORPhysicalMaterialCB.h"

std::string QORPhysicalMaterialWriteCB::ToString(KLT::Wrapping::Mode wrap) const {
  // The order has to follow the enum's values, since the mode is the index.
  constexpr const char* Words[KLT::Count<KLT::Wrapping::Mode>] = {
      "REPEAT", "CLAMP_TO_EDGE", "CLAMP_TO_BORDER", "MIRRORED_REPEAT", "MIRRORED_ONCE"};
  return KLT::IsValid(wrap) ? Words[wrap] : "";
}

std::string QORPhysicalMaterialWriteCB::ToString(KLT::Filtering::Type filter) const {
  return filter == KLT::Filtering::eNearest ? "NEAREST" : filter == KLT::Filtering::eLinear ? "LINEAR" : "";
}

std::string QORPhysicalMaterialWriteCB::ToString(KLT::Filtering::Type minFilter,
                                                 KLT::Filtering::Type mipFilter) const {
  const std::string within = ToString(minFilter), between = ToString(mipFilter);
  // eLinear with eNearest gives "LINEAR_MIPMAP_NEAREST"; without a mipmap word the first filter
  // stands alone.
  return within.empty() || between.empty() ? within : within + "_MIPMAP_" + between;
}
