#include "graph/QORVizViewModes.h"

#include "System/QORString.h"
#include "base/HalvornToVisuFConnectTool.h"
#include "base/QORVisBaseEnv.h"
#include "support/QORSupport.h"
#include "support/l_QORSupport.h"

namespace {

constexpr uint32_t FilterMarker = 0x100;

struct Exclusion {
  uint32_t requested;
  uint32_t cleared;
  uint32_t clearedWithAppearance;  // where appearances can be shown in view modes
};
constexpr Exclusion exclusions[] = {{0x10014F80, 0x10, 0x10},          {0x6, 0x200, 0x200},
                                    {0x80, 0x214E68, 0x214E68},        {0x10000000, 0x14820, 0x14820},
                                    {0x100, 0x4E00, 0x4E00},           {0x40, 0x14680, 0x14280},
                                    {0x8, 0x146A0, 0x142A0},           {0x20, 0x10214688, 0x10214688},
                                    {0x10, 0x10017FAF, 0x10017FAF},    {0x200, 0x10007DEE, 0x10007DEE},
                                    {0x400, 0x14BE8, 0x14BA0},         {0x4000, 0x10200FED, 0x10200FED},
                                    {0x1, 0x14000, 0x14000},           {0x4, 0x14000, 0x4000},
                                    {0x10000, 0x10000CED, 0x10000CE9}, {0x800, 0x10214790, 0x10214790},
                                    {0x200000, 0x148A0, 0x148A0}};

uint32_t GetImpliedBits(uint32_t requested, uint32_t current, bool appearance) {
  const bool alone = requested & 0x40 && !(current & 0x10);
  uint32_t implied = 0;
  if (requested & 0x1F020 || alone) implied |= 0x2;
  if (requested & 0x102006A8 || alone) implied |= 0x1;
  if (requested & 0x20) implied |= 0x4;
  if (requested & 0x200000 && appearance) implied |= 0x8;
  return implied;
}

uint32_t SwitchOn(uint32_t requested, uint32_t current) {
  const bool appearance = QORVisBaseEnv::IsAppearanceViewModeActivated();
  uint32_t result = GetImpliedBits(requested, current, appearance) | requested | current;
  const auto clear = [&](uint32_t bits) { result &= ~bits, requested &= ~bits; };

  if (requested & 0x2000)
    clear(0x1200);
  else if (requested & 0x1000)
    clear(0x2200);
  if (requested & 0x102F || (requested & 0x2000 && !(result & 0x10))) {
    if (result & 0x40) result |= 0x3, requested |= 0x3;
    clear(0x10);
  }
  for (const Exclusion& rule : exclusions) {
    if (requested & rule.requested) clear(appearance ? rule.clearedWithAppearance : rule.cleared);
  }
  return result;
}

uint32_t SwitchOff(uint32_t bits, uint32_t current) {
  if (bits & 0x1) bits |= 0x102006E8;
  if (bits & 0x2) bits |= QORVisBaseEnv::IsAppearanceViewModeActivated() ? 0x1F060 : 0xFF060;
  if (bits & 0x4) bits |= 0x20;
  if (bits & 0x10 && current & 0x40) current |= 0x3;
  return current & ~bits;
}

QORSupport* GetSupport(QORVizViewer* viewer) {
  QORSupport* support = nullptr;
  if (viewer) HalvornToVisuFConnectTool::GetSupport(viewer, support);
  return support;
}

}  // namespace

int QORVizGetValidViewerViewMode(int bits, int on, int current) {
  return on ? SwitchOn(bits, current) : SwitchOff(bits, current);
}

int QORVizGetValidRepFilterViewMode(int bits, int on, int current) {
  if (!bits) return 0;
  if (!(bits & FilterMarker)) return QORVizGetValidViewerViewMode(bits, on, current);
  return QORVizGetValidViewerViewMode(bits & ~FilterMarker, on, current) | FilterMarker;
}

QORVizViewModesFeedback QORVizValidateRepFilterViewerViewMode(int viewerMode, int filterMode) {
  using Feedback = QORVizViewModesFeedback;
  const int viewer = QORVizGetValidViewerViewMode(viewerMode, 1, 0);
  if (viewerMode & ~viewer) return {Feedback::InvalidViewerMode, viewer};
  if (!filterMode) return {Feedback::Fits, 0};
  const int filter = QORVizGetValidRepFilterViewMode(filterMode, 1, 0);
  if (filterMode & ~filter) return {Feedback::InvalidRepFilterMode, filter};

  int needed = viewer & 0x800 ? 0 : 0x800;
  if (!(filter & FilterMarker) && filter & 0x4 && !(viewer & 0x4)) needed |= 0x4;
  if (!needed) return {Feedback::Fits, 0};
  int refused = 0;
  for (const int bit : {0x800, 0x4}) {
    if (needed & bit && !(QORVizGetValidViewerViewMode(bit, 1, viewer) & bit)) refused |= bit;
  }
  if (refused) return {Feedback::ViewerCannot, refused};
  return {Feedback::ViewerNeeds, needed};
}

void QORVizGetIncompatibleAndRemovedViewModes(int requested, int viewerMode, int& incompatible,
                                              int& removed) {
  incompatible = removed = 0;
  const uint32_t viewer = QORVizGetValidViewerViewMode(viewerMode, 1, 0);
  for (uint32_t bit = 1; bit; bit <<= 1) {
    if (!(viewer & bit)) continue;
    const uint32_t result = QORVizGetValidViewerViewMode(requested, 1, bit);
    if (!(result & requested))
      incompatible |= bit;
    else if (!(result & bit))
      removed |= bit;
  }
}

QORString GetViewModeWindowType(QORVizViewer* viewer) {
  QORString type;
  if (const QORSupport* const support = GetSupport(viewer)) support->GetLetter().GetViewModeWindowType(type);
  return type;
}

void SetViewModeWindowType(QORVizViewer* viewer, const QORString& type) {
  if (const QORSupport* const support = GetSupport(viewer)) support->GetLetter().SetViewModeWindowType(type);
}
