#pragma once

#include <functional>
#include <span>

#include "composites/QORCompDrawInformations.h"
#include "drawinfo/vDrawDesc.h"
#include "drawinfo/vGfxAttrib.h"
#include "graph/QORRepWeakRef.h"

class QOR3DRep;
class QORCullingRender;
class QORRender;
class QORSGCompositeRing;

// Connects a rep with its draw information. Nothing that is handed out carries a reference: it is valid as
// long as the rep keeps it.
class QOR_EXPORT vImplDrawableUtils {
 public:
  using CompositeBorrow = QOROnStackBorrowPtr<QORCompDrawInformations>;

  // Gives the rep an empty place for draw information, and lets observers see it.
  static void MarkRepAsObservableAndCreateDrawInfo(QORRep& rep);

  // Observable custom reps and bodies come in millions, so they get their place only when it is first wanted.
  // Null for other reps without one.
  static QORCompDrawInformations* NeedComposite(QORRep& rep);
  // Computed by the drawable of the rep's class when it is missing, for one rep at a time; null without one.
  static vDrawInformation* NeedDrawInformation(QORRep& rep);
  // That of bodies that any thread may read, computed on all processors. They may come more than once.
  static void NeedDrawInformations(std::span<QOR3DRep* const> bodies);

  // Null where the rep has none.
  static QORCompDrawInformations* GetComposite(const QORRep& rep);
  static vDrawInformation* GetRepDrawInformation(const QORRep& rep, unsigned lod);
  static vDrawableData* GetRepDrawableData(const QORRep& rep);
  // Both answer whether the rep has such a place. Null pointers ask for nothing. The ring is always written,
  // the rest only with the answer true.
  static bool GetRepDrawInfoBorrowPtr(CompositeBorrow& composite, const QORRep& rep,
                                      QORSGCompositeRing** ring = nullptr);
  static bool GetRepDrawInfoPointers(QORSGCompositeRing** ring, CompositeBorrow* composite,
                                     vDrawInformation** info, vDrawableData** data, const QORRep& rep,
                                     unsigned lod);

  // Null unless the render culls and may record draw information.
  static QORCullingRender* AsRecorder(QORRender& render);
  static bool DriverDrawsRanges(const QORRender& render);
  // By the quality of the render's support.
  static bool IsCompiledPathForced(const QORRender& render);
  // By the environment, for custom reps.
  static bool IsDrawInformationForced();

  struct Look {
    QORGraphicAttributeSet attributes;
    const VisMaterialApplication* material = nullptr;
    const vGfxAttribPoint* point = nullptr;
    const vGfxAttribSGXa* extras = nullptr;
    std::span<const QORHandler<VisMaterialApplication>> decals = {};
  };
  // The fallback is for a draw that names none.
  static Look GetLook(const vDrawInformation& info, const DrawRecord& draw,
                      const QORGraphicAttributeSet& fallback);
  // Those that have an assembly, of the lists that fit the view mode, at the level that the sag allows.
  static void ForEachRecord(const vDrawInformation& info, int viewMode, float sag,
                            const std::function<void(const DrawRecord&)>& action);
  // Each with its look. A draw without one has the default attributes.
  using DrawAction = std::function<void(const DrawRecord&, Look&)>;
  static void ForEachDraw(const vDrawInformation& info, int viewMode, float sag, const DrawAction& action);
  // The same in the view mode of a render, into which the action pushes them.
  static void ForEachDraw(QORRender& render, const vDrawInformation& info, float sag,
                          const DrawAction& action);
  // With the symbol, the material and the buffers of its look, whose attributes are current already.
  static void PushDraw(QORRender& render, const vDrawInformation& info, const DrawRecord& draw,
                       const Look& look);
  // The finest level of all lists that fit the render's view mode, each draw with its look.
  static void RenderDrawInformation(QORRender& render, QORRep& rep);
};

// For creation functions: a new rep, or null, after MarkRepAsObservableAndCreateDrawInfo.
template <class Rep>
Rep* QORWithDrawInfo(Rep* rep) {
  if (rep) vImplDrawableUtils::MarkRepAsObservableAndCreateDrawInfo(*rep);
  return rep;
}

// How the objects of drawables refer to the rep that owns them.
class vCycleBreakerWeakRefPointer : public QORRep_WR {
 public:
  vCycleBreakerWeakRefPointer(QORRep* rep = nullptr) : QORRep_WR(rep) {}
  void Set(QORRep* rep) { QORRep_WR::operator=(rep); }
};
