/*
 * Ties classes to the forms that write and read their records. A form's Stream writes the object
 * it extends, while its UnStream makes a new object and hands it out through a pointer. Templates
 * cover the common cases: reps that stream themselves, leaves and groups stored under another
 * class, 2D reps of one primitive, and UV geometry. RegisterAll enters each form under its class
 * and a protocol, either that of all files or that of UVR files, and runs on the first call of
 * QORForceQmvLibraryLoading.
 */
#include "format/QORProtocolDmuStream.h"

#include <new>
#include <vector>

#include "base/QORVizBaseCodeExtensionID.h"
#include "clouds/QOR3DPointCloudRep.h"
#include "clouds/QOR3DUniformLatticeRep.h"
#include "format/PrimitiveGroupForm.h"
#include "format/QORDescribeQmv.h"
#include "format/QORQMVRep.h"
#include "format/QORQmvHeader.h"
#include "format/SurfacicRepForm.h"
#include "format/VertexBufferRepForm.h"
#include "graph/QORGPSlots.h"
#include "mesh/QORVizUVRStreamOptions.h"
#include "primitives/QORGraphicPrimitive.h"
#include "primitives/QORPrimitiveStream.h"
#include "reps/QOR3DArcEllipseRep.h"
#include "reps/QOR3DAxisRep.h"
#include "reps/QOR3DAxisSystemRep.h"
#include "reps/QOR3DBagRepWithToleranceScale.h"
#include "reps/QOR3DCloudOfPointsRep.h"
#include "reps/QOR3DCurveRep.h"
#include "reps/QOR3DCustomRep.h"
#include "reps/QOR3DFilterBagRep.h"
#include "reps/QOR3DLightSourceRep.h"
#include "reps/QOR3DLineRep.h"
#include "reps/QOR3DLodBagRep.h"
#include "reps/QOR3DLodRep.h"
#include "reps/QOR3DMirrorRep.h"
#include "reps/QOR3DPLMBagRep.h"
#include "reps/QOR3DPlanRep.h"
#include "reps/QOR3DPointRep.h"
#include "reps/QOR3DProjectionBagRep.h"
#include "reps/QOR3DReferencePlaneRep.h"
#include "reps/QOR3DScalePlaneRep.h"
#include "reps/QOR3DSemanticBagRep.h"
#include "reps/QOR3DVoxelVolumeRep.h"
#include "reps/QORGroundRep.h"
#include "reps/QORISO3DBagRep.h"
#include "reps/QORVizVoxelRep.h"
#include "reps/Vis3DBillboardRep.h"
#include "reps/Vis3DFixedSizeNodeGroupRep.h"
#include "serialization/QORSGSerializationScope.h"
#include "shapes/QOR3DCanonicalShapes.h"
#include "shapes/QOR3DCuboidRep.h"
#include "shapes/QOR3DCurvedPipeRep.h"
#include "shapes/QOR3DCylinderRep.h"
#include "stream/QORStreamer.h"
#include "surfacic/QORVizMonoWireRep.h"
#include "surfacic/QORVizUV3DRep.h"
#include "surfacic/QORVizUVRRep.h"
#include "twod/QOR2DCustomRep.h"
#include "twod/QOR2DLeafReps.h"
#include "twod/QOR2DScissorBagRep.h"
#include "twod/QOR2DTo3DRep.h"
#include "twod/Vis2DFixedSizeNodeGroupRep.h"
#include "twod/Vis2DPrimitiveGroupRep.h"

QORImplementClass(QORProtocolDmuStream, QORVizBaseCodeExtension);
QORImplementClass(QORProtocolUVRStream, QORProtocolDmuStream);

// This ID has no class and no factory and so stands for the protocol alone. It is made on the
// first call and never deleted; GetID finds the IDs of single classes.
QORVizBaseCodeExtensionID* QORProtocolDmuStream::GetProtocolID() {
  static QORVizBaseCodeExtensionID* const _QORProtocolDmuStreamID =
      new QORVizBaseCodeExtensionID(nullptr, nullptr, Protocol, nullptr);
  return _QORProtocolDmuStreamID;
}

// The lookup goes by the name of the class, so GetExtendedClass must return the same name as when
// the form was registered.
QORVizBaseCodeExtensionID* QORProtocolDmuStream::GetID() const {
  return QORVizBaseCodeExtensionID::RetrieveID(GetExtendedClass(), Protocol);
}

QORVizBaseCodeExtensionID* QORProtocolUVRStream::GetProtocolID() {
  static QORVizBaseCodeExtensionID* const _QORProtocolUVRStreamID =
      new QORVizBaseCodeExtensionID(nullptr, nullptr, Protocol, nullptr);
  return _QORProtocolUVRStreamID;
}

QORVizBaseCodeExtensionID* QORProtocolUVRStream::GetID() const {
  return QORVizBaseCodeExtensionID::RetrieveID(GetExtendedClass(), Protocol);
}

namespace {

// The way to create a rep is chosen at compile time: QOR2DTo3DRep needs a placement, a class whose
// CreateRep accepts the streamer gets it, and others are made without arguments. Branches that
// don't apply aren't instantiated, so a class needs to offer only one of these.
template <class Rep>
Rep* Create(const QORStreamer& streamer) {
  Rep* rep;
  if constexpr (std::is_same_v<Rep, QOR2DTo3DRep>) {
    rep = Rep::CreateRep(nullptr, QORMathPointf(), QORMathDirectionf(1, 0, 0), QORMathDirectionf(0, 1, 0), 0);
  } else if constexpr (requires { Rep::CreateRep(streamer); }) {
    rep = Rep::CreateRep(streamer);
  } else {
    rep = Rep::CreateRep();
  }
  // Callers use the rep at once, so a null must not get past here.
  if (!rep) throw std::bad_alloc();
  return rep;
}

template <class Rep>
class FormOf : public QORProtocolDmuStream {
 public:
  const char* GetExtendedClass() const override { return Rep::ClassName(); }

 protected:
  // The cast isn't checked at run time, so a form may be registered only for Rep itself or for a
  // class derived from it.
  Rep& GetRep() const { return static_cast<Rep&>(*static_cast<QORBaseUnknown*>(GetImpl())); }
};

// Classes that write and read all by themselves.
template <class Rep>
class RepForm : public FormOf<Rep> {
 public:
  void Stream(QORStreamer& streamer) override { this->GetRep().Stream(streamer, 0); }
  // Makes a new rep and leaves the extended object alone. The rep is handed out before its record
  // is read, so the caller holds it even if reading breaks off. It goes through the void pointer
  // as a QORRep*, and has to be cast back to just that type.
  void UnStream(QORStreamer& streamer, void** object) const override {
    Rep* const rep = Create<Rep>(streamer);
    *object = static_cast<QORRep*>(rep);
    rep->UnStream(streamer);
  }
};

// Adds the levels of detail to what RepForm does.
template <class Rep>
class LodForm : public RepForm<Rep> {
 public:
  // The rep must be of class Rep, as the cast doesn't check it. The span owns nothing and is good
  // only while the rep keeps its levels.
  std::span<QOR3DRep*> GetLevels(QORRep& rep) const override {
    return static_cast<Rep&>(rep).GetLevels().GetReps();
  }
};

// Pairs the primitives with the attributes they are shown with, in the order in which LeafForm
// writes them.
std::vector<QORGPSlot> GetShownElements(QORRep& rep) {
  std::vector<QORGPSlot> shown;
  if (const auto* const cuboid = QORSysDynamicCast<QOR3DCuboidRep>(&rep)) {
    // Relies on the cuboid listing its sides before its lines. With 6 sides, the entries 0 to 5
    // get the attributes of the rep, and those from 6 on the look of lines.
    const size_t sideCount = cuboid->GetNumberOfElt(QOR3DCuboidRep::Faces);
    for (QORGraphicPrimitive* const gp : cuboid->GetShownElements())
      shown.push_back({gp, shown.size() < sideCount ? rep.GetRepGAS() : cuboid->GetLookOfLines()});
    return shown;
  }
  // The first null ends the list, so a rep without primitives gives an empty one.
  for (int i = 0; QORGraphicPrimitive* const gp = rep.GetGeomElement(i); ++i)
    shown.push_back({gp, rep.GetRepGAS()});
  return shown;
}

// Leaves of all other classes become custom reps with what they show.
template <class Rep, class CustomRep>
class LeafForm : public RepForm<Rep> {
 public:
  // The record goes by the name of the custom rep, so that a reader creates that class instead of
  // the one that was written.
  const char* GetStreamedClass() const override { return CustomRep::ClassName(); }
  void Stream(QORStreamer& streamer) override {
    Rep& rep = this->GetRep();
    // The qualified name switches off the virtual call. The Stream of a derived class could add
    // fields that don't belong in the record of a custom rep.
    rep.Rep::Stream(streamer, 0);
    QORPrimitiveStream::Write(streamer, GetShownElements(rep));
  }
};

// Whether a group has more than the record of a bag holds.
bool HasSettings(const Vis3DNodeGroupRep& group) {
  // The overload is picked by the class that the form is made for, not by the class of the object
  // at run time.
  return group.GetVisAttribute();
}
// A scale factor of 1 without an invariant point or attributes leaves nothing to report.
bool HasSettings(const Vis3DFixedSizeNodeGroupRep& group) {
  return group.GetVisAttribute() || group.GetScaleFactor() != 1 || group.GetInvariantPoint();
}
bool HasSettings(const Vis3DBillboardRep& group) {
  return group.GetBillboardType() != Vis3DBillboardType_Cylindrical;
}
// Holds for any object of this class, because its form stores it as a plain QOR2DBagRep.
bool HasSettings(const Vis2DFixedSizeNodeGroupRep&) {
  return true;
}

// The bounds depend on those settings, so the reader must compute its own.
template <class Group, class Stored = Group>
class NodeGroupForm : public RepForm<Group> {
 public:
  const char* GetStreamedClass() const override { return Stored::ClassName(); }
  void Stream(QORStreamer& streamer) override {
    // Without settings the group is written like any other rep, with no report and with the usual
    // bounds.
    if (!HasSettings(this->GetRep())) return RepForm<Group>::Stream(streamer);
    streamer.ReportLoss("Files keep node groups without their settings", Group::ClassName());
    // Has to stand before the call that writes the group and to live through it, as it works by
    // its scope.
    const QORSGSerializationScope::NewBounds bounds;
    RepForm<Group>::Stream(streamer);
  }
};

class Group2DForm : public LeafForm<QOR2DRep, QOR2DCustomRep> {
 public:
  // Without this, the form would carry the name of QOR2DRep, which has a LeafForm of its own in
  // RegisterAll.
  const char* GetExtendedClass() const override { return Vis2DPrimitiveGroupRep::ClassName(); }
  void Stream(QORStreamer& streamer) override {
    streamer.ReportLoss("Files keep 2D primitive groups without their primitives", GetExtendedClass());
    LeafForm::Stream(streamer);
  }
};

// 2D reps of one primitive.
template <class Rep>
class SinglePrimitiveForm : public FormOf<Rep> {
 public:
  // The primitive goes before the rep's own record, because the reader needs it to create the rep
  // at all. The rep must have its element 0.
  void Stream(QORStreamer& streamer) override {
    QORPrimitiveStream::Write(streamer, *this->GetRep().GetGeomElement(0));
    this->GetRep().Stream(streamer, 0);
  }
  void UnStream(QORStreamer& streamer, void** object) const override {
    QORGraphicPrimitive* const gp = QORPrimitiveStream::Read(streamer);
    QOR2DLeafRep* const rep = QOR2DLeafRep::CreateRep(gp);
    if (!rep) {
      // No rep has taken the primitive over, so it is destroyed here, and no object is handed out.
      QORGraphicPrimitive::Destroy(gp);
      return streamer.SetCorrupted();
    }
    *object = static_cast<QORRep*>(rep);
    // CreateRep gets only the primitive, not the class that the record stands for. If a record of
    // a QOR2DLineRep brings a primitive that makes another rep, the stream is marked as corrupted,
    // but the rep is still handed out and reads its part.
    if (rep->GetMetaObject() != Rep::MetaObject()) streamer.SetCorrupted();
    rep->UnStream(streamer);
  }
};

// Only in files that code UV geometry, which a library of its own does.
template <class Rep>
class UVForm : public FormOf<Rep> {
 public:
  void Stream(QORStreamer& streamer) override {
    // The order of the conditions matters: GetUVR may be null, and Codes rules that out before it
    // is used.
    if (!Codes(streamer) || FAILED(streamer.GetUVR()->WriteUVBody(streamer, &this->GetRep(), 0, 0)))
      streamer.SetCorrupted();
  }
  void UnStream(QORStreamer& streamer, void** object) const override {
    QORRep* rep = nullptr;
    // A failure marks the stream, and the object becomes what the call has left in the rep, which
    // is null if it was never set.
    if (!Codes(streamer) || FAILED(streamer.GetUVR()->ReadUVBody(streamer, rep))) streamer.SetCorrupted();
    *object = rep;
  }

 private:
  static bool Codes(const QORStreamer& streamer) {
    return streamer.GetUVR() && streamer.GetUVR()->GetStreamingFormat() == QORVizUVRFormatUVGeometry;
  }
};

class HeaderForm : public QORProtocolDmuStream {
 public:
  const char* GetExtendedClass() const override { return "QORQmvHeader"; }
  // Writes nothing; this form serves for reading only.
  void Stream(QORStreamer&) override {}
  // The void pointer holds a QORQmvHeader here and not a QORRep, so the caller has to know the
  // class before casting it back.
  void UnStream(QORStreamer& streamer, void** object) const override {
    QORQmvHeader* const header = new QORQmvHeader;
    *object = header;
    header->UnStream(streamer);
  }
};

class DescriptionForm : public QORProtocolDmuStream {
 public:
  const char* GetExtendedClass() const override { return "QORDescribeQmv"; }
  // The record is written by the static QORDescribeQmv::Stream, not through this form.
  void Stream(QORStreamer&) override {}
  // The new object only shows that the record was there: the static UnStream reads the fields and
  // keeps none of them.
  void UnStream(QORStreamer& streamer, void** object) const override {
    *object = new QORDescribeQmv;
    QORDescribeQmv::UnStream(streamer);
  }
};

// A temporary form supplies the name of the class, so GetExtendedClass has to work on a form that
// extends nothing. The lambda captures nothing and makes a new form at each call.
template <class Form>
void Register(const char* name, const char* protocol = QORProtocolDmuStream::Protocol) {
  // Lives as long as the process: something may be saved at its very end.
  new QORVizBaseCodeExtensionID(name, Form().GetExtendedClass(), protocol,
                                []() -> QORVizBaseCodeExtension* { return new Form; });
}

// The form of all files, under the protocol of UVR files.
template <class Form>
class UVRForm : public Form {
 public:
  // Registering under the other protocol isn't enough: the GetID of QORProtocolDmuStream would
  // still look under the protocol of all files and find the wrong ID.
  QORVizBaseCodeExtensionID* GetID() const override {
    return QORVizBaseCodeExtensionID::RetrieveID(this->GetExtendedClass(), QORProtocolUVRStream::Protocol);
  }
};

template <class Form>
void RegisterForUVR(const char* name) {
  Register<UVRForm<Form>>(name, QORProtocolUVRStream::Protocol);
}

// The string names the extension; the class comes from the form. "QOR3DLineRepDmuStream", for
// example, belongs to RepForm<QOR3DLineRep>, which returns the name of QOR3DLineRep.
bool RegisterAll() {
  // Serves the 3D leaves that have no line of their own below.
  Register<LeafForm<QOR3DRep, QOR3DCustomRep>>("QOR3DRepDmuStream");
  Register<RepForm<QOR3DCustomRep>>("QOR3DCustomRepDmuStream");
  Register<RepForm<QOR3DBagRep>>("QOR3DBagRepDmuStream");
  Register<RepForm<QOR3DBagRepWithToleranceScale>>("QOR3DBagRepWithToleranceScaleDmuStream");
  Register<RepForm<QOR3DFilterBagRep>>("QOR3DFilterBagRepDmuStream");
  Register<RepForm<QOR3DPLMBagRep>>("QOR3DPLMBagRepDmuStream");
  Register<RepForm<QOR3DFilterBagRepWithToleranceScale>>("QOR3DFilterBagRepWithToleranceScaleDmuStream");
  Register<RepForm<QORISO3DBagRep>>("QORISO3DBagRepDmuStream");
  Register<LodForm<QOR3DLodRep>>("QOR3DLodRepDmuStream");
  Register<LodForm<QOR3DLodBagRep>>("QOR3DLodBagRepDmuStream");
  Register<RepForm<QOR3DLightSourceRep>>("QOR3DLightSourceRepDmuStream");
  Register<RepForm<QOR3DArcCircleRep>>("QOR3DArcCircleRepDmuStream");
  Register<RepForm<QOR3DArcEllipseRep>>("QOR3DArcEllipseRepDmuStream");
  Register<RepForm<QOR3DAxisRep>>("QOR3DAxisRepDmuStream");
  Register<RepForm<QOR3DAxisSystemRep>>("QOR3DAxisSystemRepDmuStream");
  Register<RepForm<QOR3DCloudOfPointsRep>>("QOR3DCloudOfPointsRepDmuStream");
  Register<RepForm<QOR3DCurveRep>>("QOR3DCurveRepDmuStream");
  Register<RepForm<QOR3DLineRep>>("QOR3DLineRepDmuStream");
  Register<RepForm<QOR3DMirrorRep>>("QOR3DMirrorRepDmuStream");
  Register<RepForm<QOR3DPlanRep>>("QOR3DPlanRepDmuStream");
  Register<RepForm<QOR3DPointRep>>("QOR3DPointRepDmuStream");
  Register<RepForm<QOR3DProjectionBagRep>>("QOR3DProjectionBagRepDmuStream");
  Register<RepForm<QOR3DReferencePlaneRep>>("QOR3DReferencePlaneRepDmuStream");
  Register<RepForm<QOR3DScalePlaneRep>>("QOR3DScalePlaneRepDmuStream");
  Register<RepForm<QORGroundRep>>("QORGroundRepDmuStream");
  Register<RepForm<QOR3DPointCloudRep>>("QOR3DPointCloudRepDmuStream");
  Register<RepForm<QOR3DUniformLatticeRep>>("QOR3DUniformLatticeRepDmuStream");
  Register<NodeGroupForm<Vis3DNodeGroupRep>>("Vis3DNodeGroupRepDmuStream");
  Register<NodeGroupForm<Vis3DBillboardRep>>("Vis3DBillboardRepDmuStream");
  Register<NodeGroupForm<Vis3DFixedSizeNodeGroupRep>>("Vis3DFixedSizeNodeGroupRepDmuStream");
  // The second class is the one that the file names, so this group comes back as a QOR2DBagRep.
  Register<NodeGroupForm<Vis2DFixedSizeNodeGroupRep, QOR2DBagRep>>("Vis2DFixedSizeNodeGroupRepDmuStream");
  Register<Group2DForm>("Vis2DPrimitiveGroupRepDmuStream");
  Register<PrimitiveGroupForm>("VisPrimitiveGroupRepDmuStream");
  Register<RepForm<QORQMVRep>>("QORQMVRepDmuStream");
  Register<SurfacicRepForm>("QORSurfacicRepDmuStream");
  Register<MonoWireRepForm>("QORMonoWireRepDmuStream");
  Register<RepForm<QOR3DSemanticBagRep>>("QOR3DSemanticBagRepDmuStream");
  Register<RepForm<QOR3DVoxelVolumeRep>>("QOR3DVoxelVolumeRepDmuStream");
  Register<RepForm<QORVizVoxelRep>>("QORVizVoxelRepDmuStream");
  Register<VertexBufferRepForm>("QORVizVertexBufferRepDmuStream");
  Register<ProxyForm>("QORVizSurfacicRepProxyDmuStream");
  Register<UVForm<QORVizUV3DRep>>("QORVizUV3DRepDmuStream");
  Register<UVForm<QORVizMonoWireRep>>("QORVizMonoWireRepDmuStream");
  Register<RepForm<QORVizUVRRep>>("QORVizUVRRepDmuStream");
  Register<RepForm<QOR3DCylinderRep>>("QOR3DCylinderRepDmuStream");
  Register<RepForm<QOR3DCurvedPipeRep>>("QOR3DCurvedPipeRepDmuStream");
  Register<RepForm<QOR3DCanonicalConeRep>>("QOR3DCanonicalConeRepDmuStream");
  Register<RepForm<QOR3DCanonicalCuboidRep>>("QOR3DCanonicalCuboidRepDmuStream");
  Register<RepForm<QOR3DCanonicalCurvedPipeRep>>("QOR3DCanonicalCurvedPipeRepDmuStream");
  Register<RepForm<QOR3DCanonicalCylinderRep>>("QOR3DCanonicalCylinderRepDmuStream");
  Register<RepForm<QOR3DCanonicalPartialSphereRep>>("QOR3DCanonicalPartialSphereRepDmuStream");
  Register<RepForm<QOR3DCanonicalPartialTorusRep>>("QOR3DCanonicalPartialTorusRepDmuStream");
  Register<RepForm<QOR3DCanonicalSphereRep>>("QOR3DCanonicalSphereRepDmuStream");
  Register<RepForm<QOR3DCanonicalTorusRep>>("QOR3DCanonicalTorusRepDmuStream");
  Register<RepForm<QOR2DTo3DRep>>("QOR2DTo3DRepDmuStream");
  Register<LeafForm<QOR2DRep, QOR2DCustomRep>>("QOR2DRepDmuStream");
  Register<RepForm<QOR2DCustomRep>>("QOR2DCustomRepDmuStream");
  Register<RepForm<QOR2DBagRep>>("QOR2DBagRepDmuStream");
  Register<RepForm<QOR2DScissorBagRep>>("QOR2DScissorBagRepDmuStream");
  Register<SinglePrimitiveForm<QOR2DPointRep>>("QOR2DPointRepDmuStream");
  Register<SinglePrimitiveForm<QOR2DLineRep>>("QOR2DLineRepDmuStream");
  Register<SinglePrimitiveForm<QOR2DArcCircleRep>>("QOR2DArcCircleRepDmuStream");
  Register<SinglePrimitiveForm<QOR2DArcEllipseRep>>("QOR2DArcEllipseRepDmuStream");
  Register<SinglePrimitiveForm<QOR2DPolygonRep>>("QOR2DPolygonRepDmuStream");
  Register<DescriptionForm>("QORDescribeQmvDmuStream");
  Register<HeaderForm>("QORQmvHeaderDmuStream");
  // The classes from here on also have a form above. They get a second ID, with the same code for
  // the record, so that they are found under the UVR protocol as well.
  RegisterForUVR<MonoWireRepForm>("QORUVRStreamMonoWireRep");
  RegisterForUVR<PrimitiveGroupForm>("QORUVRStreamPrimitiveGroupRep");
  RegisterForUVR<SurfacicRepForm>("QORUVRStreamSurfacicRep");
  RegisterForUVR<ProxyForm>("QORUVRStreamVizSurfacicRepProxy");
  RegisterForUVR<UVForm<QORVizUV3DRep>>("QORUVRStreamUV3DRep");
  RegisterForUVR<VertexBufferRepForm>("QORUVRStreamVBRep");
  RegisterForUVR<UVForm<QORVizMonoWireRep>>("QORUVRStreamVizMonoWireRep");
  return true;
}

}  // namespace

void QORForceQmvLibraryLoading(int) {
  // The initializer of a static runs once, even if several threads arrive together, so later calls
  // register nothing again. The result of RegisterAll is there only to make this possible.
  static const bool isRegistered = RegisterAll();
  static_cast<void>(isRegistered);
}
