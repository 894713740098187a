/*
 * Turns a graph of reps into the flat list of records that SceneGraphReader takes apart. Write
 * goes down recursively: it writes the record of a rep, then those of its children and levels, and
 * adds up their extents on the way back. A shared rep is written once and named by its number
 * afterwards, which works because _recordCount and the reader count in the same order.
 * GetSubstitute may put another rep into the record, while the children still come from the
 * original. An empty result travels up and ends the writing.
 */
#include "format/SceneGraphWriter.h"

#include <string_view>

#include "composites/QORCompStreamOptionsForRep.h"
#include "format/BodySource.h"
#include "format/FullBodies.h"
#include "format/HeldFile.h"
#include "format/QORProtocolDmuStream.h"
#include "format/QORQMVRep.h"
#include "format/RepSubstitutes.h"
#include "geometry/QORAABox.h"
#include "reps/QOR3DBagRep.h"
#include "reps/QOR3DCustomRep.h"
#include "reps/QOR3DFinalRep.h"
#include "reps/QOR3DLDHReps.h"
#include "reps/QORMapOnce.h"
#include "reps/QORPlainReps.h"
#include "reps/QORReplaceReps.h"
#include "scenegraph/QORVisActor.h"
#include "serialization/QORSGSerializationScope.h"
#include "stream/QORQMVSetting.h"
#include "stream/QmvCharges.h"
#include "surfacic/QORVizSurfacicRepProxy.h"
#include "twod/QOR2DBagRep.h"
#include "twod/QOR2DCustomRep.h"
#include "twod/QORSightsRep.h"

using namespace SceneGraphRecords;

SceneGraphWriter::SceneGraphWriter(QORQMVContainer& container, QORStreamer& streamer, FullBodies& bodies)
    : _container(container), _streamer(&streamer), _bodies(bodies) {}

SceneGraphWriter::~SceneGraphWriter() {
  // Just the reps made for writing are in this list. A body found by _bodies isn't, and must not
  // be destroyed here.
  for (QORRep* const rep : _substitutes) rep->Destroy();
  for (const auto& [meta, form] : _forms) {
    if (form.extension) form.extension->Release();
  }
}

bool SceneGraphWriter::Write(QORRep& root) {
  // A link alone would be lost with the file that it names, which may be the one that is written.
  if (auto* const file = QORSysDynamicCast<QORQMVRep>(&root)) file->SafeGetChildren();
  return Write(root, 0).has_value();
}

std::optional<Extent> SceneGraphWriter::Write(QORRep& rep, uint32_t depth, bool isLevel) {
  if (depth == MaxDepth) _streamer->ReportLoss("Files hold 1,000 levels: this scene can't be saved");
  if (depth == MaxDepth || _streamer->IsCorrupted()) return {};
  // A rep with one parent is reached again just below a shared one, whose number already ends the
  // way down, so it needs no entry.
  const bool isShared = !isLevel && rep.GetNbParents() > 1;
  if (const auto known = isShared ? _known.find(&rep) : _known.end(); known != _known.end()) {
    _streamer->WriteUChar(KnownRep);
    _streamer->WriteLong(static_cast<int>(known->second.number));
    return known->second.extent;
  }

  // Records don't cross streams, so the change comes before the code is written. Room for 64 MiB
  // lets a record that begins just under the limit of 32 MiB grow by as much again without a
  // larger buffer.
  if (_streamer->GetLength() > FullStream) {
    _streamer = &_container.CreateStreamer(GetStreamName(_streamCount++).c_str(), _streamer);
    _streamer->Reserve(2 * FullStream);
  }
  // Taken before the children are written, as the reader numbers a bag before what lies below it.
  // Left-out reps count too, since an empty bag stands for them.
  const uint32_t number = _recordCount++;
  const bool isActor = rep.GetMetaObject() == QORVisActor::MetaObject();
  bool isLeftOut = IsLeftOut(rep);
  if (!isLeftOut && !isActor && IsLeafWithoutForm(rep)) {
    _streamer->ReportLoss(
        "Files can't hold reps of this class, whose GetGeomElement answers nothing: they are left out",
        rep.IsA());
    isLeftOut = true;
  }
  const list<QORRep>* const children = isLeftOut ? nullptr : rep.GetChildren();
  const QORProtocolDmuStream* const form = isLeftOut ? nullptr : GetForm(rep).extension;
  const std::span<QOR3DRep*> levels = form ? form->GetLevels(rep) : std::span<QOR3DRep*>();
  const int firstLevel = children ? children->Size() : 0,
            childCount = firstLevel + static_cast<int>(levels.size());
  if (!isLeftOut) {
    QORMapBeforeReading(rep);
    rep.ComputeIfInvalid();
  }
  if (!(isLeftOut ? WriteEmptyBag(rep)
        : isActor ? WriteActor(static_cast<QORVisActor&>(rep), childCount)
                  : WriteRecord(rep, childCount)))
    return {};

  Extent extent;
  // Children first and levels last, the order by which Link in the reader tells them apart.
  for (int i = 0; i < childCount; ++i) {
    const std::optional<Extent> below =
        i < firstLevel ? Write(*(*children)[i], depth + 1) : Write(*levels[i - firstLevel], depth + 1, true);
    if (!below || !extent.AddChild(*below)) return {};
  }
  // Entered after the children, when the extent is complete. Later occurrences add this whole
  // extent to their bags: a shared bag with two leaves counts 3 each time.
  if (isShared) _known.emplace(&rep, Known{number, extent});
  return extent;
}

QORRep& SceneGraphWriter::GetSubstitute(QORRep& original, int childCount) {
  QORRep *rep = &original, *made = nullptr;
  // The root of a file is a plain bag again, so that files don't get deeper each time they are saved.
  const auto* const file = _recordCount == 1 ? QORSysDynamicCast<QORQMVRep>(rep) : nullptr;
  // Write has already counted the root, so a count of 1 means that this is its record. A link
  // keeps its class.
  if (file && !file->IsLink()) {
    made = QOR3DBagRep::CreateRep();
    if (made) QORCopySettings(original, *made);
  } else if (childCount == 0) {
    bool isLost = false;
    auto* const proxy = QORSysDynamicCast<QORVizSurfacicRepProxy>(rep);
    if (QORRep* const body = proxy ? _bodies.Find(*proxy, isLost) : nullptr) {
      // The body replaces the proxy in the file, so textures computed for the proxy have to move
      // first.
      RepSubstitutes::TakeComputedTextures(*body, *proxy, *_streamer);
      rep = body;
    }
    if (isLost)
      _streamer->ReportLoss(
          "The file that a body came from is gone or has changed: its light form is written, without "
          "graphic primitives",
          proxy->GetSource()->GetFile().GetPath());
    made = RepSubstitutes::ForWriting(*rep, *_streamer);
  }
  if (made) rep = _substitutes.emplace_back(made);
  return *rep;
}

bool SceneGraphWriter::WriteRecord(QORRep& original, int childCount) {
  QORRep& rep = GetSubstitute(original, childCount);
  const Form& form = GetForm(rep);
  if (!form.extension || form.code == QORStreamerClassNames::Undefined) return false;
  if (QORAABox box; form.isOnDemand && static_cast<QOR3DLDHBagRep&>(rep).GetBoundingBox(box) == S_OK)
    _streamer->ReportLoss("Bags whose content comes on demand become product bags, without their box");
  _streamer->Charge(QmvCharges::Rep);
  // FindRecord reads the same order: code, number of children, part. The number is that of the
  // original, whose children Write adds next, even if the substitute has none.
  _streamer->WriteUChar(form.code);
  _streamer->WriteUInt(static_cast<unsigned>(childCount));
  const int part = _streamer->BeginPart();
  form.extension->Bind(&rep);
  std::optional<QORSGSerializationScope::Original> owner;
  if (&rep != &original) owner.emplace(original);
  form.extension->Stream(*_streamer);
  _streamer->EndPart(part);
  return true;
}

bool SceneGraphWriter::WriteActor(QORVisActor& actor, int childCount) {
  _streamer->ReportLoss("Files hold no scene: an actor becomes a bag in its place", actor.IsA());
  QOR3DBagRep* const bag = QOR3DBagRep::CreateRep();
  if (!bag) return false;
  bag->QOR3DRep::operator=(actor);
  bag->SetMatrix(actor.GetGlobalTransform());
  bag->SetBoundingElement(actor.GetBoundingElement());
  const bool isWritten = WriteRecord(*bag, childCount);
  bag->Destroy();
  return isWritten;
}

// It keeps the place: other files count children. The bags above hold what is left out in their bounds, so
// the reader must compute its own.
bool SceneGraphWriter::WriteEmptyBag(QORRep& leftOut) {
  QORRep* const bag =
      leftOut.IsA3DRep() ? static_cast<QORRep*>(QOR3DBagRep::CreateRep()) : QOR2DBagRep::CreateRep();
  if (!bag) return false;
  bag->SetInvalid();
  const bool isWritten = WriteRecord(*bag, 0);
  bag->Destroy();
  return isWritten;
}

SceneGraphWriter::Form& SceneGraphWriter::GetForm(const QORRep& rep) {
  // Found once per class and kept. A class without a form leaves the entry empty, and WriteRecord
  // fails on it.
  Form& form = _forms[rep.GetMetaObject()];
  if (!form.extension) {
    QORVizBaseCodeExtension* found = nullptr;
    if (_streamer->GetUVR())
      found = QORVizBaseCodeExtension::GetExt(QORProtocolUVRStream::GetProtocolID(), rep.IsA());
    if (!found) {
      found =
          QORVizBaseCodeExtension::GetExt(QORProtocolDmuStream::GetProtocolID(), const_cast<QORRep*>(&rep));
    }
    form.extension = static_cast<QORProtocolDmuStream*>(found);
    if (!form.extension) return form;
    const std::string_view streamed = form.extension->GetStreamedClass();
    form.code = QORStreamerClassNames::GetCode(streamed.data());
    form.isOnDemand = rep.GetMetaObject()->IsAKindOf(QOR3DLDHBagRep::MetaObject());
    // True for a class that isn't a custom rep itself but is written as one, so its content
    // depends on what GetGeomElement gives.
    form.isOfPrimitives =
        streamed != form.extension->GetExtendedClass() &&
        (streamed == QOR3DCustomRep::ClassName() || streamed == QOR2DCustomRep::ClassName());
  }
  return form;
}

// A rep stays out if the streamer refuses it, its own options forbid it, or the settings exclude
// custom reps, heirs included.
bool SceneGraphWriter::IsLeftOut(QORRep& rep) const {
  if (!_streamer->RepToSave(&rep)) return true;
  QORCompositeTPtr<QORCompStreamOptionsForRep> options;
  if (rep.GetCompositeRing()) GetStreamOptionsForRepFromRep(&rep, options, false);
  if (options && !options->GetAllowStreamingInQMV()) return true;
  const QORQMVSetting* const settings = _streamer->GetQMVSettings();
  return settings && settings->Has(QORQMVSetting::No3DCustomReps) &&
         rep.GetMetaObject()->IsAKindOf(QOR3DCustomRep::MetaObject());
}

// Leaves of other classes are saved as custom reps of their primitives; this one has none. The bare bases
// have nothing to lose, unlike heirs that draw by themselves.
bool SceneGraphWriter::IsLeafWithoutForm(QORRep& rep) {
  if (QORIsExactly<QOR3DRep>(rep) || QORIsExactly<QOR3DFinalRep>(rep) || QORIsExactly<QOR3DLDHGeomRep>(rep) ||
      QORIsExactly<QOR2DRep>(rep))
    return false;
  // A null first element means that there are no primitives to write.
  return QORIsExactly<QORSightsRep>(rep) || (GetForm(rep).isOfPrimitives && !rep.GetGeomElement(0));
}
