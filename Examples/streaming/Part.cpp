/*
 * Keeps the mesh of a part on disk and moves it in and out of memory through one reusable job.
 * ScheduleJobs chooses the next step: Fetch reserves memory and reads the floats on an IO thread,
 * Show turns them into a rep, and Unload drops them and returns the reservation. The stage goes
 * from Missing to Fetched to Loaded and back to Missing, so loading takes two jobs, one after the
 * other. Fetch and Unload must count the same size, or the shared total drifts.
 */
#include "Part.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "PartRep.h"
#include "composites/QORSGCompositeRingDefaultImpl.h"
#include "composites/QORSGContext.h"
#include "io/QORSGMsgLoopJobs.h"
#include "io/QORSGResourcesManager.h"
#include "mesh/QORVizVertexBuffer.h"
#include "primitives/QOR3DFaceGP.h"
#include "reps/QOR3DCustomRep.h"

namespace {

// 3 * 9 * 17 = 459 floats for the points, and as many again for the normals.
constexpr int FloatCount = 3 * Part::Rows * Part::Columns;
// Frames for which an unseen part is spared from unloading, and after which a waiting fetch is
// given up.
constexpr int FramesOfPatience = 30;

// Points of a torus, and then their normals.
std::vector<float> MakeMesh(const float center[3], float radius) {
  std::vector<float> floats(2 * FloatCount);
  float *point = floats.data(), *normal = point + FloatCount;
  for (int row = 0; row < Part::Rows; ++row)
    for (int column = 0; column < Part::Columns; ++column) {
      // Dividing by one less than the count makes the last column and row fall on the first, at a
      // full turn, which closes the surface.
      const double around = 2 * M_PI * column / (Part::Columns - 1),
                   across = 2 * M_PI * row / (Part::Rows - 1);
      const double outwards[] = {std::cos(around) * std::cos(across), std::sin(around) * std::cos(across),
                                 std::sin(across)};
      const double axis[] = {std::cos(around), std::sin(around), 0};
      for (int i = 0; i < 3; ++i) {
        *point++ = center[i] + radius * static_cast<float>(0.7 * axis[i] + 0.3 * outwards[i]);
        *normal++ = static_cast<float>(outwards[i]);
      }
    }
  return floats;
}

// Makes a strip between each two neighbouring rows: 8 strips of 34 indices. An index counts
// floats, not points, hence the factor 3; the first strip begins 51, 0, 54, 3. The indices are the
// same for every part and are built once. The floats must be copied, because callers drop theirs
// right after the call.
QOR3DFaceGP* MakeFace(const float* floats) {
  constexpr int StripCount = Part::Rows - 1;
  static const std::vector<int> lengths(StripCount, 2 * Part::Columns);
  static const std::vector<int> strips = [] {
    std::vector<int> indices;
    for (int row = 0; row < StripCount; ++row)
      for (int column = 0; column < Part::Columns; ++column)
        for (const int side : {row + 1, row}) indices.push_back(3 * (side * Part::Columns + column));
    return indices;
  }();
  return new QOR3DFaceGP(floats, FloatCount, floats + FloatCount, FloatCount, nullptr, 0, strips.data(),
                         StripCount, lengths.data(), nullptr, 0, nullptr, nullptr, 0, QORCopyArrays, nullptr,
                         nullptr);
}

}  // namespace

bool Memory::Reserve(int64_t size) {
  // Adds first and tests afterwards, so that two threads can't both take the last room. A refused
  // size is taken off again and doesn't count towards the peak.
  const int64_t held = _held += size;
  if (held > _limit) {
    _held -= size;
    return false;
  }
  // A failed exchange loads the current peak into peak, and the loop ends once another thread has
  // stored one at least as high.
  for (int64_t peak = _peak; held > peak && !_peak.compare_exchange_weak(peak, held);) {
  }
  return true;
}

// The step that a part is to take next. It may be scheduled again afterwards.
class Part::Job : public QORIOJob {
 public:
  explicit Job(Part& part) : _part(part) {}
  void SetStep(void (Part::*step)()) { _step = step; }

 private:
  void _Execute(QORIOJob*) override {
    (_part.*_step)();
    // ScheduleJobs passes over a job that isn't idle, so without this reset the part could take
    // only one step.
    TrySetState(QOREIOJobState::ResetRequested, QOREIOJobState::Running);
  }

  Part& _part;
  void (Part::*_step)() = nullptr;
};

// Measures a throwaway mesh once. Its center and radius don't matter, as every part has the same
// number of points and strips.
int64_t Part::GetSize() {
  static const int64_t size = [] {
    const float center[3] = {};
    QOR3DFaceGP* const face = MakeFace(MakeMesh(center, 1).data());
    const int64_t bytes = face->GetSizeInBytes(1) + face->GetVertexBuffer()->GetSizeInBytes(1);
    face->Release();
    return bytes;
  }();
  return size;
}

Part::Part(PartRep* rep, QORUnicodeString uri, Memory& memory, QORIOManager& storage)
    : _rep(rep), _uri(std::move(uri)), _memory(memory), _storage(storage), _job(new Job(*this)) {}

Part::~Part() {
  _job->Release();
}

Part* Part::Create(const float center[3], float radius, Memory& memory, QORIOManager& storage) {
  const std::vector<float> mesh = MakeMesh(center, radius);
  const QORIOManager::BufferPtr buffer = storage.GetIOBuffer();
  buffer->Append(mesh.data(), static_cast<unsigned>(mesh.size() * sizeof(float)));
  const QORUnicodeString uri = storage.Save(buffer, "mappedFile://");
  // Tested before the rep and the part are made, so a failure leaves neither behind.
  if (uri == "error://") return nullptr;
  PartRep* const rep = PartRep::Create(center, radius);
  Part* const part = new Part(rep, uri, memory, storage);
  const QORSGCompositeRing::Ptr ring =
      new QORSGCompositeRingDefaultImpl(QORSGContext::Get(QORSGContext::Default));
  ring->AddComposite(part, QORRingSilent);
  ring->SetAssociation(rep, QORAssociateRing);
  return part;
}

HRESULT Part::ScheduleJobs(unsigned char load, float score, QORSGMsgLoopJobs& jobs) {
  using Category = EQORIOMsgLoopJobCategory;
  const int unseen = _memory.frame - _seenAt;
  if (load) _seenAt = _memory.frame.load();
  // A wanted part needs nothing once it is loaded. An unwanted one stays until it has been unseen
  // for 30 frames and memory is short.
  if (load ? _stage == Loaded : unseen < FramesOfPatience || !_memory.IsShort()) return S_OK;

  // Set before the state is tested, so a job that already waits gets the new priority too. Among
  // unloads, the part unseen for longest gets the highest.
  _job->TrySetPriority(load ? score : static_cast<float>(unseen));
  if (_job->GetState() != QOREIOJobState::Idle) return S_OK;  // it is being fetched
  if (!load) {
    _job->SetStep(&Part::Unload);
    jobs.SetIsWorkingUnload();
    return jobs.AddMsgLoopJob(*_job, Category::UnloadRep);
  }
  // Nothing is unloaded while there is work of loading, which mustn't be when memory is short.
  _memory.IsShort() ? jobs.SetIsWorkingUnload() : jobs.SetIsWorkingLoad();
  _job->SetStep(_stage == Missing ? &Part::Fetch : &Part::Show);
  return jobs.AddMsgLoopJob(*_job, _stage == Missing ? Category::IO : Category::LoadRep);
}

// On a thread of the IO manager.
void Part::Fetch() {
  // The order matters: a part that is no longer wanted must return before Reserve. The stage
  // remains Missing, so the part can be asked for again.
  if (_memory.frame - _seenAt > FramesOfPatience || !_memory.Reserve(GetSize())) return;
  _data = _storage.Load(_uri);
  // Show reads the buffer as 918 floats, so any other length is refused and the reservation given
  // back.
  if (!_data || _data->GetLength() != 2 * FloatCount * sizeof(float)) {
    _data = nullptr;
    _memory.Free(GetSize());
    return;
  }
  QORSGContext::Get(QORSGContext::Default).GetSGResourcesManager()->RegisterForGarbageCollect(*this);
  // Set last, because it tells the other thread that _data is ready.
  _stage = Fetched;
}

void Part::Show() {
  _mesh = QOR3DCustomRep::CreateRep(MakeFace(reinterpret_cast<const float*>(_data->GetData())),
                                    QORGraphicAttributeSet::FromRGBA(0x8090A0FF, QORTypeSkin));
  _mesh->SetBoundingElement(_rep->GetBoundingElement());
  _data = nullptr;
  _rep->AddChild(_mesh);
  _stage = Loaded;
}

void Part::Unload() {
  // A part that was fetched but not shown has no mesh yet, only its data.
  if (_mesh) std::exchange(_mesh, nullptr)->Destroy();
  _data = nullptr;
  _stage = Missing;
  _memory.Free(GetSize());
  QORSGContext::Get(QORSGContext::Default).GetSGResourcesManager()->Forget(*this);
}
