/*
 * Gives an application an implementation that passes each modification on to the holder through a
 * plain function pointer, until the application is destroyed.
 */
#include "materials/QORHeldApplication.h"

#include <tuple>
#include <utility>

#include "materials/VisMaterialApplication.h"

struct QORHeldApplication::Implementation final : VisMaterialApplication {
  Implementation(const VisMaterialApplication& source, Tell tell, void* holder)
      : VisMaterialApplication(source), tell(tell), holder(holder), rank(GetRank()) {}

  void MaterialApplicationModified(QORMaterialNotificationType type) override {
    VisMaterialApplication::MaterialApplicationModified(type);
    // Compares the rank before the edit with the present one, and keeps the latter for next time:
    // a layer that goes from 2 to 1 gives true, a new UV scale false.
    const bool isOther = std::exchange(rank, GetRank()) != GetRank();
    if (tell) tell(holder, isOther);
  }

  // All that decides between it and others.
  using Rank = std::tuple<const QORGraphicMaterial*, const QORDecalProjector*, bool, uint32_t, uint32_t>;
  Rank GetRank() const {
    return {GetGraphicMaterial(), GetDecalProjector(), IsDecalApplied(), GetLayer(), GetInheritance()};
  }

  Tell tell;
  void* const holder;
  Rank rank;
};

QORHeldApplication::QORHeldApplication(const QORMaterialApplication& source, Tell tell, void* holder)
    : QORMaterialApplication(new Implementation(*source.GetVisuImpl(), tell, holder)) {}

// Observers may keep the implementation.
QORHeldApplication::~QORHeldApplication() {
  // The base destructor only releases its reference, so the implementation can outlive the holder;
  // without `tell` it stays silent.
  static_cast<Implementation*>(GetVisuImpl())->tell = nullptr;
}
