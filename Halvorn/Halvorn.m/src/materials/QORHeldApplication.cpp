#include "materials/QORHeldApplication.h"

#include <utility>

#include "materials/VisMaterialApplication.h"

struct QORHeldApplication::Implementation final : VisMaterialApplication {
  Implementation(const VisMaterialApplication& source, Tell tell, void* holder)
      : VisMaterialApplication(source), tell(tell), holder(holder), material(GetGraphicMaterial()) {}

  void MaterialApplicationModified(QORMaterialNotificationType type) override {
    VisMaterialApplication::MaterialApplicationModified(type);
    const bool isOther = std::exchange(material, GetGraphicMaterial()) != GetGraphicMaterial();
    if (tell) tell(holder, isOther);
  }

  Tell tell;
  void* const holder;
  const QORGraphicMaterial* material;
};

QORHeldApplication::QORHeldApplication(const QORMaterialApplication& source, Tell tell, void* holder)
    : QORMaterialApplication(new Implementation(*source.GetVisuImpl(), tell, holder)) {}

// Observers may keep the implementation.
QORHeldApplication::~QORHeldApplication() {
  static_cast<Implementation*>(GetVisuImpl())->tell = nullptr;
}
