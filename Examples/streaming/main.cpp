// Flies through 100,000 parts whose meshes lie on disk. Prints how long the frames took and how much memory
// was held.   streaming [SECONDS [PICTURE.png]]
#include <algorithm>
#include <chrono>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <ctime>
#include <memory>
#include <sys/resource.h>
#include <vector>

#include "Image/QORPixelImage.h"
#include "Part.h"
#include "PartRep.h"
#include "System/QORString.h"
#include "View.h"
#include "composites/QORSGContext.h"
#include "composites/QORSGOptionManager.h"
#include "drawing/QORGraphicsDriver.h"
#include "io/QORSGMsgLoopJobs.h"
#include "io/QORSGResourcesManager.h"
#include "reps/QOR3DBagRep.h"
#include "support/QORSupport.h"
#include "support/l_QORSupport.h"
#include "viewpoint/QOR3DViewpoint.h"

namespace {

using Clock = std::chrono::steady_clock;

constexpr int Width = 800, Height = 600;
constexpr int SideX = 50, SideY = 50, SideZ = 40;  // parts
constexpr float Spacing = 2;                       // metres
// Must divide SideX, SideY and SideZ without remainder. Otherwise MakeHall rounds the number of
// rooms down and puts the parts at the edge into a wrong room or past the end of the vector.
constexpr int RoomSide = 5;                        // parts that are culled together
constexpr float Sight = 25;
constexpr double Budget = 16;  // milliseconds a frame
constexpr int64_t MemoryLimit = 8 << 20;

double GetMilliseconds(Clock::time_point from, Clock::time_point to) {
  return std::chrono::duration<double, std::milli>(to - from).count();
}

// In milliseconds: unlike the clock it stands still while other processes have the processor.
double GetTimeOfThread() {
  timespec time;
  clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
  return 1e3 * static_cast<double>(time.tv_sec) + 1e-6 * static_cast<double>(time.tv_nsec);
}

double GetPeakMegabytesOfProcess() {
  rusage usage;
  getrusage(RUSAGE_SELF, &usage);
  return static_cast<double>(usage.ru_maxrss) / 1024;
}

// None when the disk doesn't take them all.
std::vector<Part*> MakeParts(Memory& memory, QORIOManager& storage) {
  std::vector<Part*> parts;
  // Counts along x first, then y, then z: part 2551 lies at 1, 1, 1 in the grid, which is 2, 2, 2
  // in metres. The radius goes from 0.5 to 0.8, less than half the spacing, so neighbours don't
  // touch.
  for (int i = 0; i < SideX * SideY * SideZ; ++i) {
    const float center[] = {Spacing * static_cast<float>(i % SideX),
                            Spacing * static_cast<float>(i / SideX % SideY),
                            Spacing * static_cast<float>(i / (SideX * SideY))};
    parts.push_back(Part::Create(center, 0.5f + 0.05f * static_cast<float>(i % 7), memory, storage));
    if (!parts.back()) return {};
  }
  return parts;
}

// Around the middle of the hall at 10 m/s, looking about.
void MoveEye(QOR3DViewpoint& viewpoint, double seconds) {
  constexpr double Radius = 30;
  // A round takes about 19 seconds. The eye looks along the circle, at a right angle to the
  // radius, and swings up to 0.8 radians to either side.
  const double at = 10 * seconds / Radius, look = at + M_PI / 2 + 0.8 * std::sin(0.7 * seconds);
  const QORMathPoint middle(Spacing * SideX / 2, Spacing * SideY / 2, Spacing * SideZ / 2);
  viewpoint.Set(middle + QORMathVector(std::cos(at), std::sin(at), 0) * Radius,
                QORMathDirectionf(static_cast<float>(std::cos(look)), static_cast<float>(std::sin(look)), 0),
                QORMathDirectionf(0, 0, 1));
}

// The parts in bags, one for each room of the hall.
QOR3DBagRep* MakeHall(const std::vector<Part*>& parts) {
  // 10 * 10 * 8 = 800 rooms of 125 parts each.
  constexpr int RoomsX = SideX / RoomSide, RoomsY = SideY / RoomSide, RoomsZ = SideZ / RoomSide;
  QOR3DBagRep* const hall = QOR3DBagRep::CreateRep();
  std::vector<QOR3DBagRep*> rooms(RoomsX * RoomsY * RoomsZ);
  for (QOR3DBagRep*& room : rooms) hall->AddChild(*(room = QOR3DBagRep::CreateRep()));
  for (size_t i = 0; i < parts.size(); ++i) {
    // Undoes the numbering of MakeParts and divides by the side of a room: part 12345 lies at 45,
    // 46, 4 and so goes into room 9, 9, 0, which has index 99.
    const size_t x = i % SideX / RoomSide, y = i / SideX % SideY / RoomSide, z = i / SideX / SideY / RoomSide;
    rooms[x + RoomsX * (y + RoomsY * z)]->AddChild(*parts[i]->GetRep());
  }
  return hall;
}

// Null without a graphics driver.
QORSupport* CreateCanvas(QOR3DViewpoint* viewpoint) {
  QORSupport* const description = new QORSupport(Width, Height, nullptr);
  QORSupport* const canvas = createSupport(description, nullptr, nullptr);
  // Released whether or not there is a canvas.
  description->Release();
  if (canvas) canvas->AddViewpoint(viewpoint, QORSupport::BeforeEquals);
  return canvas;
}

bool SavePicture(QORSupport& canvas, const char* path) {
  QORPixelImage* const picture = canvas.GrabPixelImage(0, 0, Width, Height, nullptr, 0);
  const bool isSaved = picture->WriteToFile("PNG", QORString(path)) == 0;
  picture->Release();
  return isSaved;
}

// Takes a copy, since it sorts the times. There must be at least one, or size() - 1 wraps around.
void ReportTimes(const char* kind, std::vector<double> times) {
  std::ranges::sort(times);
  const auto within = [&](double share) {
    // Rounds down to a time that was measured: of 101 times, a share of 0.9 picks the one at index
    // 90.
    return times[static_cast<size_t>(share * static_cast<double>(times.size() - 1))];
  };
  std::printf(
      "%s: half within %.1f ms, 90 %% %.1f, 99 %% %.1f, the worst %.1f; %td of %zu frames over %.0f\n", kind,
      within(0.5), within(0.9), within(0.99), within(1),
      times.end() - std::ranges::upper_bound(times, Budget), times.size(), Budget);
}

void ReportMemory(double loadedShare, const Memory& memory, double megabytesAtTakeOff) {
  std::printf("%.1f %% of what was seen was loaded, on average\n", 100 * loadedShare);
  std::printf("the meshes held at most %.1f MB, of %.1f MB\n",
              static_cast<double>(memory.GetPeak()) / (1 << 20),
              static_cast<double>(memory.GetLimit()) / (1 << 20));
  std::printf("the process held %.1f MB without meshes, and at most %.1f MB\n", megabytesAtTakeOff,
              GetPeakMegabytesOfProcess());
}

}  // namespace

int main(int argc, char** argv) {
  // Text that isn't a number counts as 0 seconds, which still gives one frame.
  const double duration = argc > 1 ? std::atof(argv[1]) : 10;
  QORSGContext& context = QORSGContext::Get(QORSGContext::Default);
  // A millisecond is for the last job, which may begin just before the end. A host that waits for its screen
  // asks for fewer frames than that shows: the wait counts as time of the frame, and slow frames get fewer
  // and fewer jobs.
  context.GetSGOptionManager()->SetOptionValue(LDH_TARGET_FPS, static_cast<float>(1000 / (Budget - 1)));
  QORIOManager& storage = *context.GetIOManager();
  QORSGResourcesManager& resources = *context.GetSGResourcesManager();

  Memory memory(MemoryLimit);
  const auto start = Clock::now();
  const std::vector<Part*> parts = MakeParts(memory, storage);
  if (parts.empty()) {
    std::fprintf(stderr, "streaming: cannot put the parts on disk; QORTemp may name another folder\n");
    QORSGContext::TerminateAllContexts();  // deletes what was saved
    return 1;
  }
  std::printf("%zu parts of %lld bytes put on disk in %.1f s\n", parts.size(),
              static_cast<long long>(Part::GetSize()), GetMilliseconds(start, Clock::now()) / 1000);

  QOR3DViewpoint* const viewpoint =
      new QOR3DViewpoint(QORMathPointf(0, 0, 0), QORMathDirectionf(1, 0, 0), QORMathDirectionf(0, 0, 1), 0.1f,
                         Sight, QORProjectionPerspective, Sight);
  QORSupport* const canvas = CreateCanvas(viewpoint);
  if (!canvas) return std::fprintf(stderr, "streaming: there is no graphics driver\n"), 1;
  viewpoint->AddRep(MakeHall(parts));
  // Room for 70 % of the limit, which is below the 75 % at which Memory::IsShort begins. The parts
  // that the view keeps thus don't make memory short by themselves.
  View* const view = new View(static_cast<size_t>(MemoryLimit / 10 * 7 / Part::GetSize()));
  // The canvas owns the view from here on; the plain pointer is good until the canvas is released.
  canvas->GetLetter().GetCullingServicesHandler().SetCullingResultsService(std::unique_ptr<View>(view));

  // Starts only after the meshes are saved and the scene is built.
  storage.LaunchAsyncProcessing();
  QORSGMsgLoopJobs jobs(&context);
  std::vector<double> times, timesOfThread;
  // Taken before the first fetch. It is a peak as well, so it includes what making the parts
  // needed.
  const double megabytesAtTakeOff = GetPeakMegabytesOfProcess();
  double loadedShare = 0;
  const auto takeOff = Clock::now();
  auto begin = takeOff;
  // Runs at least once, so there is a time to report and the average doesn't divide by zero.
  do {
    const double beginOfThread = GetTimeOfThread();
    // Comes first, because the parts compare this number with the frame in which they were last
    // seen.
    ++memory.frame;
    jobs.UpdateTimeStamp(context.GetTimeStamp());
    // Uses the time since take-off, not the number of frames, so slow frames don't slow the
    // flight.
    MoveEye(*viewpoint, GetMilliseconds(takeOff, begin) / 1000);
    view->BeginFrame(viewpoint->GetOrigin());
    // Drawing leads to PartRep::DrawShading, which calls See for the parts in sight; hence
    // BeginFrame before it and EndFrame after it.
    canvas->Draw();
    view->EndFrame();
    // Read before the jobs run, so that it counts what this frame could draw and not what is
    // loaded after it.
    loadedShare += view->GetLoadedShare();
    bool isModified = false;
    // Comes after EndFrame, when the results are cut to size. The cast keeps the low 8 bits of the
    // frame number, so frame 257 is passed as 1.
    resources.Load(canvas, jobs, static_cast<unsigned char>(memory.frame), isModified);
    resources.Collect(jobs);
    storage.PriorityUpdate();
    // Runs the jobs that ScheduleJobs has added, on this thread. Their time counts as part of the
    // frame.
    jobs.RunJobs();
    jobs.ResetIsWorking();
    times.push_back(GetMilliseconds(begin, Clock::now()));
    timesOfThread.push_back(GetTimeOfThread() - beginOfThread);
    // Read again, so that storing the times isn't counted in the next frame.
    begin = Clock::now();
  } while (GetMilliseconds(takeOff, begin) < 1000 * duration);
  // Fetch uses memory, which is a local of this function, so the threads must stop before it goes.
  // The figures below also stand still from here on.
  storage.StopAsyncProcessing();

  ReportTimes("by the clock", times);
  ReportTimes("on the processor", timesOfThread);
  ReportMemory(loadedShare / static_cast<double>(times.size()), memory, megabytesAtTakeOff);
  // Without a path nothing is drawn and the run counts as a success.
  const bool isSaved = argc < 3 || SavePicture(*canvas, argv[2]);
  if (!isSaved) std::fprintf(stderr, "streaming: cannot draw %s\n", argv[2]);
  // The canvas goes before the contexts, whose storage the parts in its scene refer to.
  canvas->Release();
  QORSGContext::TerminateAllContexts();
  return isSaved ? 0 : 1;
}
