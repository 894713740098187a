#pragma once

#include <map>
#include <string>
#include <tuple>
#include <unordered_map>

#include "System/QORExport.h"

class VisMaterialApplication;

// Applications that show the same material in the same way and win against the same others, whoever made
// them: the first one stands for all.
class QOR_EXPORT QORMaterialsByLook {
 public:
  const VisMaterialApplication& Unify(const VisMaterialApplication& application);

 private:
  std::unordered_map<const VisMaterialApplication*, const VisMaterialApplication*> _known;
  std::map<std::tuple<std::string, uint32_t, uint32_t>, const VisMaterialApplication*> _first;
};
