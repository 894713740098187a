/*
 * Registers classes and interfaces with the component dictionary. The functions in the table come
 * from three templates: Answer ties an interface to a class and to the function that creates the
 * object for it, Declare makes an interface known by itself, and KnowAbsent is an Answer for
 * components that can't be created. GetModule hands the table to a single module when the library
 * is loaded, and the entries return that same module when they run.
 */
#include "Engine/QORIVisView.h"
#include "System/QORISysSettingController.h"
#include "System/QORInstantiateComponent.h"
#include "System/QOROMModule.h"
#include "environment/QORIVisAddOns.h"
#include "format/QORExtIPixelImageStreaming.h"
#include "format/QORIQMV.h"
#include "materials/QORExtIGraphicMaterial.h"
#include "materials/QORIMaterialUnstreamRequestHandler.h"
#include "reps/QORLDHEventSubscriberPriv.h"
#include "settings/QORIGeomVisuTessParamAccess.h"
#include "settings/QORIVizSmartLoadingSettingAtt.h"
#include "settings/QORIVizVisualizationSettingAtt.h"
#include "settings/QORSettingControllerTies.h"
#include "settings/QORVizSmartLoadingSettingCtrl.h"
#include "settings/QORVizVisualizationSettingCtrl.h"
#include "settings/QORVizVisualizationSettingCtrlExt.h"
#include "silhouettes/QORIHLR.h"
#include "startup/QORAbsentComponents.h"
#include "viewpoint/QOR2DViewpoint.h"
#include "viewpoint/QOR3DViewpoint.h"
#include "viewpoint/QORViewpointTies.h"

// This library's part of the dictionary: which of its classes answers which interface.

namespace {

// Declared ahead because the templates return it, while its definition needs the table that is
// made from them.
QOROMModule* GetModule();

// The creation function is a template argument, so each combination becomes a function without
// parameters that fits in the table. A class with two interfaces needs two entries, as
// QOR2DViewpoint has for QORIVisView and QORIVisRootNode.
template <class Interface, class Class, QORInterfaceCreation create>
QOROMModule* Answer() {
  QORFillDictionary(Class::MetaObject(), Interface::MetaObject(), create);
  return GetModule();
}

template <class Interface>
QOROMModule* Declare() {
  QORFillDictionary(Interface::ClassId(), CLSID_QORMetaClass, Interface::MetaObject());
  return GetModule();
}

// Asking such a component for QORICreateInstance leads to the extension, whose CreateInstance
// answers with E_NOTIMPL.
template <class Extension>
QOROMModule* KnowAbsent() {
  return Answer<QORICreateInstance, Extension, QORCreateTie<TIEQORICreateInstance<Extension>>>();
}

// New entries belong between the two nulls: GetModule leaves out whatever stands last.
[[gnu::section("zmoom")]] const QORRegistration table[] = {
    nullptr,
    Answer<QORIVisView, QOR2DViewpoint, CreateTIEQORIVisViewQOR2DViewpoint>,
    Answer<QORIVisRootNode, QOR2DViewpoint, CreateTIEQORIVisRootNodeQOR2DViewpoint>,
    Answer<QORIVisView, QOR3DViewpoint, CreateTIEQORIVisViewQOR3DViewpoint>,
    Answer<QORIVisRootNode, QOR3DViewpoint, CreateTIEQORIVisRootNodeQOR3DViewpoint>,
    KnowAbsent<Xo_Model_CommentPageCodeExt>,
    KnowAbsent<Xo_Model_LnFCodeExt>,
    KnowAbsent<Xu_KwoCodeExt>,
    KnowAbsent<XoXu_LmvCodeExt>,
    KnowAbsent<VoxelsCodeExt>,
    Answer<QORIGraphicMaterial, QORExtIGraphicMaterial, CreateTIEQORIGraphicMaterialQORExtIGraphicMaterial>,
    Answer<QORIPixelImageStreaming, QORExtIPixelImageStreaming,
           CreateBOAQORIPixelImageStreamingQORExtIPixelImageStreaming>,
    Declare<QORIQMVContainer>,
    Declare<QORIQMVDocument>,
    Declare<QORIQMVErrorReporter>,
    Declare<QORIQMVModel>,
    Declare<QORIQMVResourceProvider>,
    Declare<QORIDmuStream>,
    Declare<QORIHLRExact>,
    Declare<QORIHLRPlaneView>,
    Declare<QORILDHEventSubscriber>,
    Declare<QORIMaterialUnstreamRequestHandler>,
    Declare<QORIUVRContainerUnstream>,
    Declare<QORIVisMoreAmbiances>,
    Declare<QORIVisRayTracerFactory>,
    Declare<QORIVisRayTracingWarningPanelFactory>,
    Declare<QORIVizSmartLoadingSettingAtt>,
    Declare<QORIVizVisualizationSettingAtt>,
    Answer<QORILDHEventSubscriber, QORLDHEventSubscriberPriv,
           CreateBOAQORILDHEventSubscriberQORLDHEventSubscriberPriv>,
    Answer<QORICreateInstance, QORVizSmartLoadingSettingCtrlExt,
           CreateTIEQORICreateInstanceQORVizSmartLoadingSettingCtrlExt>,
    Answer<QORISysSettingController, QORVizSmartLoadingSettingCtrl,
           CreateTIEQORISysSettingControllerQORVizSmartLoadingSettingCtrl>,
    Answer<QORIVizSmartLoadingSettingAtt, QORVizSmartLoadingSettingCtrl,
           CreateTIEQORIVizSmartLoadingSettingAttQORVizSmartLoadingSettingCtrl>,
    Answer<QORIVizVisualizationSettingAtt, QORVizVisualizationSettingCtrl,
           CreateTIEQORIVizVisualizationSettingAttQORVizVisualizationSettingCtrl>,
    Answer<QORICreateInstance, QORVizVisualizationSettingCtrlExt,
           CreateTIEQORICreateInstanceQORVizVisualizationSettingCtrlExt>,
    Answer<QORISysSettingController, QORVizVisualizationSettingCtrl,
           CreateTIEQORISysSettingControllerQORVizVisualizationSettingCtrl>,
    Declare<QORIGeomVisuTessParamAccess>,
    nullptr};

// The entries are made at the first question to the dictionary.
[[gnu::constructor]] QOROMModule* GetModule() {
  // The local static is built at the first call, whether that comes from loading the library or
  // from an entry, and later calls get the same module. The range stops one short of the end, so
  // the closing null isn't part of it, but the opening one is.
  static QOROMModule module({std::begin(table), std::end(table) - 1});
  return &module;
}

}  // namespace
