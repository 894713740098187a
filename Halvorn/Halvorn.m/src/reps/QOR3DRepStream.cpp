/*
 * Saves what a 3D rep itself holds and restores it from the same bytes. Stream and UnStream go
 * through one sequence of pieces under the same version tests, and the helpers come in pairs of
 * writer and reader, so a change on one side needs its twin on the other or all later reads are
 * out of step. What the target version or the format can't hold is left out and told through
 * ReportLoss. Readers mark the streamer corrupted when a count or a ring can't be right. The
 * composite ring goes through the context of the serialization scope, and the rep's stream holds
 * only a reference to it.
 */
#include "reps/QOR3DRepStream.h"

#include <algorithm>
#include <mutex>
#include <optional>
#include <vector>

#include "Engine/VisSGTypes.h"
#include "System/QORMutex.h"
#include "composites/QORCompCustomPassFilter.h"
#include "composites/QORCompSkeleton.h"
#include "composites/QORSGCompositeRing.h"
#include "composites/QORSGRingsOfReps.h"
#include "materials/QORMaterialApplicationOperations.h"
#include "materials/VisMaterialApplication.h"
#include "reps/QOR3DRep.h"
#include "serialization/QORSGSerializationScope.h"
#include "stream/QORSGPlayRepData.h"
#include "stream/QORStreamer.h"

namespace {

// First versions with the identifier and the layer, the naming context, further material applications, a
// composite, boxes that primitives are quantised in, and the flags of a rep.
constexpr int IdVersion = 1100800;
constexpr int NamingContextVersion = 1101020;
constexpr int ExtensionVersion = 210041800;
constexpr int CompositeVersion = 210041910;
constexpr int BoxVersion = 210042410;
constexpr int PositionsVersion = 210042415;
constexpr int FlagsVersion = 210042540;

// The main application stands in two pieces, of which old streams have the first.
constexpr uint32_t MainSettings = QORStreamMaterial | QORStreamInheritanceAsInt;
constexpr uint32_t ExtensionSettings = QORStreamLayerAsLong | QORStreamPlacement;
// With the main application this makes the 255 that the message in WriteMaterials speaks of;
// ReadMaterials takes a higher count for damage.
constexpr unsigned MaxFurtherApplications = 254;

// Whether a box of the rep stands in the stream: something will be written relative to it.
bool HasBox(const QORStreamer& streamer) {
  using Data = QORSGPlayRepData;
  // Writer and reader both ask this to decide whether six floats follow, so the play data must be
  // activated alike on both sides. Quantised positions count only from their own version on: with
  // nothing else activated, version 210042412 has no box, though it has the bit before it.
  const Data* const data = streamer.GetPlayRepData();
  if (!data) return false;
  return data->IsActivated(Data::QuantisedBounds) || data->IsActivated(Data::NoBounds) ||
         (streamer.GetCurrentVersion() >= PositionsVersion && data->IsActivated(Data::QuantisedPositions));
}

void WriteBox(QORStreamer& streamer, QOR3DRep& rep) {
  // The bit is written in any case, the corners only if something needs them. The streamer is told
  // the box either way, with zeros for corners that were not computed, so that no box of an
  // earlier rep stays in force.
  const int isPacked = streamer.IsBBOXCompressionAllowed(rep);
  float min[3] = {}, max[3] = {};
  streamer.WriteBit(isPacked);
  if (isPacked && HasBox(streamer)) {
    QORStreamer::ComputeCurrentRepBoundingBox(rep, min, max);
    streamer.WriteFloat(min, 3);
    streamer.WriteFloat(max, 3);
  }
  streamer.SetCurrentRepBoundingBox(min, max, isPacked, 1);
}

// The other streamers of the container belong to other threads, and don't get it.
void ReadBox(QORStreamer& streamer) {
  // Takes the bit first, then the corners under the same condition as WriteBox. When they are
  // absent, the streamer gets zeros.
  const int isPacked = streamer.ReadBit();
  float min[3] = {}, max[3] = {};
  if (isPacked && HasBox(streamer)) {
    streamer.ReadFloat(min, 3);
    streamer.ReadFloat(max, 3);
  }
  streamer.SetCurrentRepBoundingBox(min, max, isPacked);
}

bool HasDecal(const QOR3DRep& rep) {
  return std::ranges::any_of(rep.GetListOfMaterialApplication(), [](const QORMaterialApplication* each) {
    return each->GetVisuImpl()->GetDecalProjector() != nullptr;
  });
}

// Files don't hold decals. The bounds may, and then the reader must compute its own.
void WriteBounds(QORStreamer& streamer, const QOR3DRep& rep) {
  // A copy, so that marking it invalid for the file leaves the bounds of the rep alone.
  QOR3DBoundingSphere bounds = rep.GetBoundingElement();
  if (HasDecal(rep) || QORSGSerializationScope::NewBounds::AreWanted()) bounds.SetInvalid();
  bounds.Stream(streamer, 0);
  bounds.StreamBox(streamer);
}

// Both the main application and the further ones must pass this, so a decal gets into neither
// place.
bool IsSaved(const QORMaterialApplication& application, const QORStreamer& streamer) {
  const VisMaterialApplication& impl = *application.GetVisuImpl();
  return impl.HasStreamableMaterial(streamer) && !impl.GetDecalProjector();
}

// The one on top, or the best one below a decal; null when that is not saved.
const QORMaterialApplication* FindMainApplication(const QOR3DRep& rep, const QORStreamer& streamer) {
  // Only a decal on top makes the search go on below it. If the top one is unsaved for another
  // reason, the answer is null, and the saveable ones below still go out as further applications.
  const QORMaterialApplication* const top = rep.GetMaterialApplication();
  if (!QORMaterialApplicationOperations::GetDecalProjector(top))
    return top && IsSaved(*top, streamer) ? top : nullptr;
  const QORMaterialApplication* best = nullptr;
  for (const QORMaterialApplication* const application : rep.GetListOfMaterialApplication()) {
    if (IsSaved(*application, streamer) && (!best || application->IsAbove(*best))) best = application;
  }
  return best;
}

void WriteMaterials(QORStreamer& streamer, const QOR3DRep& rep) {
  const QORMaterialApplication* const main = FindMainApplication(rep, streamer);
  const list<QORMaterialApplication>& all = rep.GetListOfMaterialApplication();
  if (HasDecal(rep)) streamer.ReportLoss("Files don't hold decals");
  streamer.WriteBoolean(main != nullptr);
  if (main) main->Stream(streamer, MainSettings);
  // Old readers expect nothing after the first piece, so writing must end here.
  if (streamer.GetCurrentVersion() < ExtensionVersion) {
    if (all.Size() > 1) streamer.ReportLoss("Only files of newer versions hold several materials of a rep");
    return;
  }
  // ReadMaterials reads this as the sign that the second piece and the count follow.
  streamer.WriteBoolean(1);
  // Without a main application a default one fills the second piece, which keeps the layout the
  // same for all reps. It is made once, on first use, and kept for good.
  static const QORMaterialApplication* const none = new QORMaterialApplication;
  (main ? main : none)->Stream(streamer, ExtensionSettings);

  // From the top down: a reader puts each below its equals.
  std::vector<const QORMaterialApplication*> further;
  // Runs from the last index down to 0: for three applications 2, 1, 0. The main one is skipped,
  // as both its pieces are already written.
  for (int i = all.Size(); i-- > 0;)
    if (all[i] != main && IsSaved(*all[i], streamer)) further.push_back(all[i]);
  // As the order is from the top down, cutting the end drops the lowest: of 300 the first 254 stay
  // and 46 go.
  if (further.size() > MaxFurtherApplications) {
    streamer.ReportLoss("Files hold 255 materials of a rep: those at the bottom are left out");
    further.resize(MaxFurtherApplications);
  }
  streamer.WriteUInt(static_cast<unsigned>(further.size()));
  for (const QORMaterialApplication* const application : further) application->Stream(streamer, QORStreamAll);
}

// Most reps have none, and still its second piece stands in the stream. One from the heap would go through
// the scheduler, where all threads that read wait for each other.
struct DroppedApplication final : VisMaterialApplication {};

void ReadMaterials(QORStreamer& streamer, QOR3DRep& rep) {
  const bool hasMain = streamer.ReadBoolean();
  std::optional<QORMaterialApplication> main;
  // The application is kept local until its second piece is read, too: the rep stores a copy,
  // which later reads would not reach.
  if (hasMain) main.emplace().Unstream(streamer, MainSettings);
  const bool isExtended = streamer.GetCurrentVersion() >= ExtensionVersion && streamer.ReadBoolean();
  if (isExtended) {
    // The piece must be read even without a main application, or the count after it would be taken
    // from the wrong place.
    main ? main->Unstream(streamer, ExtensionSettings)
         : DroppedApplication().Unstream(streamer, ExtensionSettings);
  }
  // Added before the further ones, so that those of equal priority come to lie below it, as they
  // did when written.
  if (main) rep.AddMaterialApplication(*main);

  unsigned count = 0;
  if (isExtended) streamer.ReadUInt(count);
  // A count above the limit ends the reading before the first application. The loop asks again
  // each time, so that a stream that breaks off doesn't run through the rest of the count.
  if (count > MaxFurtherApplications) streamer.SetCorrupted();
  for (; count > 0 && !streamer.IsCorrupted(); --count) {
    QORMaterialApplication further;
    further.Unstream(streamer, QORStreamAll);
    rep.AddMaterialApplication(further);
  }
}

// A bit for each flag that differs from that of a new rep, behind two for the look.
enum Flags : unsigned char { Filtered = 4, Sprite = 8, NotWorldScalable = 16, NotIn3DBackground = 32 };

int GetFlags(const QORRep& rep) {
  // The look takes the two lowest bits and must stay within 0 to 3. A filtered sprite with look 1
  // that is otherwise like a new rep gives 1 + 4 + 8 = 13.
  return rep.GetDefaultLookIdx() | (rep.IsFiltered() ? Filtered : 0) | (rep.IsASprite() ? Sprite : 0) |
         (rep.IsWorldScalable() ? 0 : NotWorldScalable) | (rep.IsIn3DBackground() ? 0 : NotIn3DBackground);
}

void WriteFlags(QORStreamer& streamer, const QORRep& rep) {
  const int flags = GetFlags(rep);
  if (streamer.GetCurrentVersion() >= FlagsVersion)
    streamer.WriteUChar(static_cast<unsigned char>(flags));
  else if (flags != 0)
    streamer.ReportLoss("Only files of newer versions hold which reps are filtered, sprites or not scaled");
}

void ReadFlags(QORStreamer& streamer, QORRep& rep) {
  unsigned char flags = 0;
  if (streamer.GetCurrentVersion() >= FlagsVersion) streamer.ReadUChar(flags);
  // Older streams leave the 0 from above, and the rep keeps the flags it has. For 13 the look
  // becomes 13 & 3 = 1, filtered and sprite are set, and the two inverted flags turn their
  // settings on.
  if (flags == 0) return;
  rep.SetDefaultLookIdx(flags & 3);
  rep.SetFiltered(flags & Filtered);
  rep.SetAsSprite((flags & Sprite) != 0);
  rep.SetWorldScalable(!(flags & NotWorldScalable));
  rep.SetIn3DBackground(!(flags & NotIn3DBackground));
}

// What applications keep beside the draw information.
void ReportLostComposites(const QORRep& rep, QORStreamer& streamer) {
  const QORSGCompositeRing::Ptr ring = QORSGGetRingOfRep(rep, QORSGContext::RenderEngine);
  if (!ring) return;
  if (ring->GetViewFromTag(QORCompSkeleton::Trait().GetTraitTag()))
    streamer.ReportLoss("Files hold skins in their rest pose");
  const QORSGCompositeRing::CompositePtr filters =
      ring->GetViewFromTag(QORCompCustomPassFilter::Trait().GetTraitTag());
  if (filters && !static_cast<QORCompCustomPassFilter&>(*filters).GetFilters().empty())
    streamer.ReportLoss("Files hold reps without their filters of custom passes");
}

// Composites lie in a stream of their own; the rep only names its ring there.
void StreamRing(const QORRep& rep, QORStreamer& streamer) {
  const QORCompositeTPtr<QORSGComposite> ring(rep.GetCompositeRing());
  const auto context = ring ? QORSGSerializationScope::GetContext() : nullptr;
  QORSGRef ref;
  // Without a ring or a context, or when the context fails or gives a null reference, a single 0
  // is written and no reference follows.
  const bool isStreamed = context && SUCCEEDED(context->Stream(ring, ref)) && !context->IsANullRef(ref);
  streamer.WriteUChar(isStreamed);
  if (!isStreamed) return;
  streamer.WriteUShort(ref.channel);
  streamer.WriteLong(static_cast<int>(ref.index));
}

// Each ring is for one rep: several threads may read, and a damaged file may give it to two.
void UnStreamRing(QOR3DRep& rep, QORStreamer& streamer) {
  // Shared by all reading threads: the test for an association and the setting of it must be one
  // step, or two reps could both find the same ring free.
  static constinit QORMutex mutex;
  unsigned char isStreamed;
  QORSGRef ref;
  streamer.ReadUChar(isStreamed);
  if (!isStreamed) return;
  streamer.ReadUShort(ref.channel);
  streamer.ReadULong(ref.index);
  const auto context = QORSGSerializationScope::GetContext();
  // Comes after both halves of the reference are read, so that a rep read without a context goes
  // on at the right place, just without its ring.
  if (!context || streamer.IsCorrupted()) return;

  const std::lock_guard lock(mutex);
  QORCompositeTPtr<QORSGComposite> composite;
  // The trait is checked before the cast below, since a damaged reference may lead to a composite
  // of another kind.
  if (FAILED(context->UnStream(ref, composite)) || !composite ||
      !composite->IsTraitSupported(QORSGCompositeRing::Trait().GetTraitGUID()))
    return streamer.SetCorrupted();
  auto& ring = static_cast<QORSGCompositeRing&>(*composite);
  // A ring that already has a rep was named twice in the file.
  if (ring.GetAssociation() || FAILED(ring.SetAssociation(&rep, QORAssociateChain))) streamer.SetCorrupted();
}

}  // namespace

bool QORHasStreamedSettings(QOR3DRep& rep) {
  // The defaults come from a new rep, not from constants, so the answer follows when those of the
  // class change.
  QOR3DRep* const plain = QOR3DRep::CreateRep();
  const bool differs = rep.GetRepGAS() != plain->GetRepGAS() || rep.GetZRWId() != plain->GetZRWId() ||
                       rep.GetLayerNumber() != plain->GetLayerNumber() ||
                       rep.GetInheritanceMode() != plain->GetInheritanceMode() ||
                       GetFlags(rep) != GetFlags(*plain) || rep.HasOwnLook();
  plain->Destroy();
  return differs;
}

void QOR3DRep::Stream(QORStreamer& streamer, int) {
  // WriteBounds sees the rep as const and takes the bounds as they are, so outgrown ones must pass
  // through the computing form first.
  if (_sphere.IsOutgrown()) GetBoundingElement();
  // Each piece added later has its own threshold. Version 210042000, for instance, gets the
  // identifier, naming context, further materials and ring, but neither box nor flags.
  const int version = streamer.GetCurrentVersion();
  streamer.WriteUInt(GetInheritanceMode());
  streamer.WriteAttribute(GetRepGAS());
  WriteBounds(streamer, *this);
  if (version >= BoxVersion) WriteBox(streamer, *this);
  if (version >= IdVersion) {
    streamer.WriteLong(static_cast<int>(_zrwId));
    streamer.WriteUShort(static_cast<unsigned short>(_layer));
  }
  if (version >= NamingContextVersion) streamer.WriteUChar(static_cast<unsigned char>(_namingContext));
  WriteMaterials(streamer, *this);
  const QORRep* const original = QORSGSerializationScope::Original::Get();
  // When the scope names another rep, the ring and the losses about composites are taken from that
  // one, while all other settings come from this.
  const QORRep& owner = original ? *original : *this;
  if (version >= CompositeVersion) StreamRing(owner, streamer);
  WriteFlags(streamer, *this);
  ReportLostComposites(owner, streamer);
  // Only the three pick bits of the word count here; the marks for bounds and texture coordinates
  // that share it are no loss.
  if (_viewModeIndex || _modes & PickModes)
    streamer.ReportLoss("Files hold reps without their own view and pick modes");
}

void QOR3DRep::UnStream(QORStreamer& streamer) {
  const int version = streamer.GetCurrentVersion();
  unsigned mode;
  streamer.ReadUInt(mode);
  SetAttribute(VisAttributeID_RepValue, VisDataType_UInt32, &mode);
  QORGraphicAttributeSet attributes;
  streamer.ReadAttribute(attributes);
  SetGraphicAttributeSet(attributes);
  _sphere.UnStream(streamer);
  _sphere.UnStreamBox(streamer);
  if (version >= BoxVersion) ReadBox(streamer);
  // For older streams the identifier and the layer stay as they are, in a new rep 0 and NoLayer.
  if (version >= IdVersion) {
    unsigned short layer;
    streamer.ReadULong(_zrwId);
    streamer.ReadUShort(layer);
    _layer = layer;
  }
  if (version >= NamingContextVersion) {
    unsigned char context;
    streamer.ReadUChar(context);
    // The field has two bits, so only 0 to 3 fit: a 5 would become 1.
    _namingContext = context;
  }
  ReadMaterials(streamer, *this);
  if (version >= CompositeVersion) UnStreamRing(*this, streamer);
  ReadFlags(streamer, *this);
}
