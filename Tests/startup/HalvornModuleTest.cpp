/*
 * Checks that the module's dictionary leads from interfaces and component names to working
 * objects. Small templates each test one kind of entry and return a bool, and since they take no
 * arguments, their instances fit into one table of function pointers that the test runs through.
 * References that come back go into Held, so a check leaves none behind.
 */
#include <gtest/gtest.h>

#include "Engine/QORIVisView.h"
#include "Image/QORIPixelImageStreaming.h"
#include "Image/QORPixelImage.h"
#include "System/QORISysSettingController.h"
#include "System/QORInstantiateComponent.h"
#include "System/QOROMModule.h"
#include "environment/QORIVisAddOns.h"
#include "format/QORIQMV.h"
#include "materials/QORIGraphicMaterial.h"
#include "materials/QORIMaterialUnstreamRequestHandler.h"
#include "reps/QOR3DLDHReps.h"
#include "reps/QORLDHEventSubscriberPriv.h"
#include "settings/QORIVizSmartLoadingSettingAtt.h"
#include "settings/QORIVizVisualizationSettingAtt.h"
#include "settings/QORVizSmartLoadingSettingCtrl.h"
#include "settings/QORVizVisualizationSettingCtrl.h"
#include "silhouettes/QORIHLR.h"
#include "support/Held.h"
#include "viewpoint/QOR2DViewpoint.h"
#include "viewpoint/QOR3DViewpoint.h"

namespace {

// A success code alone is not enough: the pointer must be set too. S_OK is asked for exactly, so
// other codes that mean success, such as S_FALSE, do not pass.
template <class Interface>
bool Answers(QORBaseUnknown* object) {
  void* found = nullptr;
  const HRESULT result = object->QueryInterface(Interface::ClassId(), &found);
  const Held<Interface> held(static_cast<Interface*>(found));
  return result == S_OK && held;
}

template <class Interface, class Class>
bool IsAnswered() {
  const Held<Class> object(new Class);
  return Answers<Interface>(object.get());
}

template <class Interface>
bool IsAnsweredByBag() {
  // The bag comes from its own CreateRep instead of new, which is why it does not go through
  // IsAnswered.
  const Held<QOR3DLDHBagRep> bag(QOR3DLDHBagRep::CreateRep());
  return Answers<Interface>(bag.get());
}

// The component of a setting controller, which exists once.
template <class Interface, class Controller>
bool IsMade() {
  void* found = nullptr;
  const HRESULT result = QORInstantiateComponent(Controller::ClassName(), Interface::ClassId(), &found);
  const Held<Interface> held(static_cast<Interface*>(found));
  // Compares the implementation behind the interface with the controller that Get returns, so a
  // second controller made by the dictionary would fail.
  return result == S_OK && held && held->GetImpl() == &Controller::Get();
}

// Goes from the identifier to its name and back again. Both tables must know the interface and
// agree on it, but no object is made, so this also suits interfaces without a class here.
template <class Interface>
bool IsDeclared() {
  IID iid;
  const char* const name = QueryDicoIIDNameByIID(Interface::ClassId());
  return name && QueryDicoIIDByName(name, iid) == S_OK && iid == Interface::ClassId();
}

// It is known, but only an application can make its objects.
template <const char* component>
bool IsAbsent() {
  const Held<QORICreateInstance> creator(
      static_cast<QORICreateInstance*>(QORQueryDictionary(component, QORICreateInstance::ClassId())));
  // Starts out as an address that is not null, so that !made below proves that CreateInstance
  // cleared it. Starting from null would prove nothing.
  void* made = &made;
  // The order counts, as && stops at the first failure: the creator is checked before it is
  // called, and made is read after that call and before the next one writes to it.
  return creator && creator->CreateInstance(&made) == E_NOTIMPL && !made &&
         FAILED(QORInstantiateComponent(component, QORBaseUnknown::ClassId(), &made));
}

// These are named arrays because a template argument of pointer type cannot be a string literal;
// it needs an object with static storage.
constexpr char CommentPage[] = "Xo_Model_CommentPage", Look[] = "Xo_Model_LnF", Kwo[] = "Xu_Kwo",
               Lmv[] = "XoXu_Lmv", Voxels[] = "Voxels";
using SmartLoading = QORVizSmartLoadingSettingCtrl;
using Visualization = QORVizVisualizationSettingCtrl;

TEST(HalvornModule, EachEntryAnswers) {
  // The two setting controllers are asked in opposite orders, one first through the general
  // interface and the other first through its own, so neither order may matter.
  constexpr bool (*entries[])() = {
      IsAnswered<QORIVisView, QOR2DViewpoint>,
      IsAnswered<QORIVisRootNode, QOR2DViewpoint>,
      IsAnswered<QORIVisView, QOR3DViewpoint>,
      IsAnswered<QORIVisRootNode, QOR3DViewpoint>,
      IsAbsent<CommentPage>,
      IsAbsent<Look>,
      IsAbsent<Kwo>,
      IsAbsent<Lmv>,
      IsAbsent<Voxels>,
      IsDeclared<QORIGraphicMaterial>,  // applications have the classes that it extends
      IsAnswered<QORIPixelImageStreaming, QORPixelImage>,
      IsDeclared<QORIQMVContainer>,
      IsDeclared<QORIQMVDocument>,
      IsDeclared<QORIQMVErrorReporter>,
      IsDeclared<QORIQMVModel>,
      IsDeclared<QORIQMVResourceProvider>,
      IsDeclared<QORIDmuStream>,
      IsDeclared<QORIHLRExact>,
      IsDeclared<QORIHLRPlaneView>,
      IsDeclared<QORILDHEventSubscriber>,
      IsDeclared<QORIMaterialUnstreamRequestHandler>,
      IsDeclared<QORIUVRContainerUnstream>,
      IsDeclared<QORIVisMoreAmbiances>,
      IsDeclared<QORIVisRayTracerFactory>,
      IsDeclared<QORIVisRayTracingWarningPanelFactory>,
      IsDeclared<QORIVizSmartLoadingSettingAtt>,
      IsDeclared<QORIVizVisualizationSettingAtt>,
      IsAnsweredByBag<QORILDHEventSubscriber>,
      IsMade<QORISysSettingController, SmartLoading>,
      IsMade<QORIVizSmartLoadingSettingAtt, SmartLoading>,
      IsMade<QORIVizVisualizationSettingAtt, Visualization>,
      IsMade<QORISysSettingController, Visualization>,
  };
  // The index is written on failure, as a function pointer does not tell which entry it is. EXPECT
  // lets the remaining entries run after one has failed.
  for (size_t i = 0; i < std::size(entries); ++i) EXPECT_TRUE(entries[i]()) << i;
}

}  // namespace
