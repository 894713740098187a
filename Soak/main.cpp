// Asks questions of random scenes. Scenes are made and drawn in processes of their own, so that a crash or an
// endless wait is a difference like any other: what isn't needed for it is taken away, and the rest told.
//   soak SECONDS FIRST[-LAST] [QUESTION]     scenes from this number on
//   soak --scene CALLS [QUESTION]            one of them again, as a report writes it
// For scripts/compare.sh:
//   soak --list FIRST-LAST                   writes the calls of these scenes, a line each
//   soak --pictures FOLDER <CALLS            draws such scenes in all ways of the question "looks"
//   soak --compare FOLDER                    tells how far before/ and after/ differ in it, and shows where

#include <algorithm>
#include <chrono>
#include <cmath>
#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <functional>
#include <iostream>
#include <set>
#include <sstream>
#include <sys/mman.h>
#include <sys/prctl.h>
#include <sys/wait.h>
#include <thread>
#include <unistd.h>

#include "Pictures.h"
#include "Question.h"
#include "System/QORReportSink.h"
#include "System/QORSettingRepository.h"
#include "System/QORString.h"

// In checked builds: whether memory was lost since the last call.
extern "C" __attribute__((weak)) int __lsan_do_recoverable_leak_check();
// With the check for data races, a scene ends at its first one: else only a later one would tell of it.
extern "C" __attribute__((visibility("default"))) const char* __tsan_default_options() {
  return "halt_on_error=1";
}

namespace {

constexpr int Different = 42;                                 // the exit status; others tell of crashes
constexpr unsigned LongestQuestion = 300, LongestTrial = 30;  // seconds
constexpr size_t MostReports = 10;                            // each of another kind

using Clock = std::chrono::steady_clock;

// What a process tells the one that started it.
struct Page {
  uint64_t number, scenes;
  char question[32];
  char text[1 << 16];
};

struct Child {
  pid_t process;
  Page* page;
};

Child Start(const std::function<void(Page&)>& work) {
  void* const shared = mmap(nullptr, sizeof(Page), PROT_READ | PROT_WRITE, MAP_SHARED | MAP_ANONYMOUS, -1, 0);
  if (shared == MAP_FAILED) std::perror("soak"), std::exit(2);
  auto* const page = static_cast<Page*>(shared);
  std::cout.flush();
  const pid_t process = fork();
  if (process < 0) std::perror("soak"), std::exit(2);
  if (process == 0) {
    prctl(PR_SET_PDEATHSIG, SIGKILL);
    work(*page);
    std::cout.flush();
    _exit(0);
  }
  return {process, page};
}

// Silent about what packages leave out, and about fatal errors unless they are to be kept.
Child StartQuietly(const std::function<void(Page&)>& work, const char* errors = "/dev/null") {
  return Start([&](Page& page) {
    if (!std::freopen("/dev/null", "w", stdout) || !std::freopen(errors, "a", stderr)) _exit(2);
    work(page);
  });
}

int Await(const Child& child) {
  int status = 0;
  waitpid(child.process, &status, 0);
  return status;
}

bool IsDifference(int status) {
  return WIFEXITED(status) && WEXITSTATUS(status) == Different;
}

Answer Ask(const std::string& question, const Calls& calls) {
  const Question::Ask ask = Question::GetAll().at(question);
  const auto differs = [&](bool fromBeside) {
    Scene::isSeenFromBeside = fromBeside;
    const bool isOther = !ask(calls).difference.empty();
    Scene::isSeenFromBeside = false;
    return isOther;
  };
  Answer answer = ask(calls);
  // What rounding alone decides is there each time, but not from beside.
  if (!answer.difference.empty() && !answer.pictures.empty() && !differs(true) && differs(false))
    answer = Answer();
  if (answer.difference.empty() && __lsan_do_recoverable_leak_check && __lsan_do_recoverable_leak_check())
    answer.difference = "memory is lost";
  return answer;
}

// How the question ends for these calls.
int Try(const std::string& question, const Calls& calls) {
  const Child child = StartQuietly([&](Page&) {
    alarm(LongestTrial);
    if (!Ask(question, LeaveOutKnown({question}, calls)).difference.empty()) _exit(Different);
  });
  const int status = Await(child);
  munmap(child.page, sizeof(Page));
  return status;
}

std::vector<Scene::Word> ListWords(const Calls& calls) {
  const Child child = StartQuietly([&](Page& page) {
    std::ostringstream text;
    const Scene scene(calls);
    for (const Scene::Word& word : scene.GetWords())
      text << word.place << ' ' << word.text << ' ' << word.choice << '\n';
    std::strncpy(page.text, text.str().c_str(), sizeof page.text - 1);
  });
  Await(child);
  std::istringstream text(child.page->text);
  munmap(child.page, sizeof(Page));
  std::vector<Scene::Word> words;
  for (std::string line; std::getline(text, line);) {
    Scene::Word& word = words.emplace_back();
    std::istringstream(line) >> word.place >> word.text >> word.choice;
  }
  return words;
}

// What differences of one kind have in common: the words without their numbers.
std::string GetKind(const std::string& question, const Calls& calls) {
  std::set<std::string> words;
  for (const Scene::Word& word : ListWords(calls))
    words.insert(word.text.substr(0, word.text.find_first_of("-0123456789")));
  std::string kind = question;
  for (const std::string& word : words) kind += ' ' + word;
  return kind;
}

Calls Reduce(const std::string& question, Calls calls, int status) {
  const auto isStill = [&](const Calls& fewer) {
    const int now = Try(question, fewer);
    return now != 0 && IsDifference(now) == IsDifference(status);
  };
  for (size_t count = calls.size() / 2; count > 0; count = std::min(count, calls.size()) / 2)
    for (size_t first = calls.size(); first > 0;) {
      first -= std::min(first, count);
      Calls fewer = calls;
      fewer.erase(fewer.begin() + first, fewer.begin() + std::min(first + count, fewer.size()));
      if (isStill(fewer)) calls = fewer, first = std::min(first, calls.size());
    }
  for (const Scene::Word& word : ListWords(calls)) {
    if (word.choice.empty()) continue;
    Calls plainer = calls;
    std::ranges::find(plainer, word.place, &Call::place)->plain.insert(word.choice);
    if (isStill(plainer)) calls = plainer;
  }
  return calls;
}

// Of a process that gave no answer.
std::string TellEnd(int status) {
  return std::string("it ended with ") + (WIFSIGNALED(status) ? strsignal(WTERMSIG(status)) : "an error");
}

// Tells the scene and what the question says of it; 0 when all is right.
int Tell(const std::string& question, const Calls& given, const std::string& name) {
  const Child child = Start([&](Page&) {
    alarm(LongestQuestion);
    const Calls calls = LeaveOutKnown({question}, given);
    std::cout << Scene(calls).GetStory() << "again: ./scripts/soak.sh --scene '" << Write(calls) << "' "
              << question << std::endl;
    const Answer answer = Ask(question, calls);
    std::cout << question << ": " << (answer.difference.empty() ? "all is right" : answer.difference) << '\n';
    for (const auto& [which, picture] : answer.pictures) {
      const std::string path = "soak/" + name + '-' + question + '-' + which + ".png";
      Save(picture, path);
      std::cout << "  " << std::filesystem::absolute(path).string() << '\n';
    }
    std::cout.flush();
    if (!answer.difference.empty()) _exit(Different);
  });
  const int status = Await(child);
  if (status != 0 && !IsDifference(status)) std::cout << question << ": " << TellEnd(status) << '\n';
  return status;
}

std::vector<std::string> ListQuestions(const char* only) {
  std::vector<std::string> names;
  for (const auto& [name, ask] : Question::GetAll())
    if (!only || name == only) names.push_back(name);
  if (names.empty()) std::cerr << "soak: no such question\n", std::exit(2);
  return names;
}

// Scenes would have nothing of a misspelt one, and all be right.
void CheckKinds(const char* only) {
  std::istringstream words(only ? only : "");
  for (std::string word; words >> word;)
    if (!Bags::GetAll().contains(word) && !Parts::GetAll().contains(word) &&
        !Changes::GetAll().contains(word) && !States::GetAll().contains(word))
      std::cerr << "soak: no such kind: " << word << '\n', std::exit(2);
}

// Which scenes are asked what, by how many processes.
struct Task {
  uint64_t first, last, jobs;
  Clock::time_point end;
  std::vector<std::string> questions;
};

void AskScenes(const Task& task, uint64_t first, Page& page) {
  for (page.number = first; page.number <= task.last && Clock::now() < task.end; page.number += task.jobs) {
    for (const std::string& question : task.questions) {
      std::strncpy(page.question, question.c_str(), sizeof page.question - 1);
      alarm(LongestQuestion);
      if (ftruncate(STDERR_FILENO, 0) != 0) _exit(2);
      const Answer answer = Ask(question, LeaveOutKnown({question}, MakeCalls(page.number)));
      std::strncpy(page.text, answer.difference.c_str(), sizeof page.text - 1);
      if (!answer.difference.empty()) _exit(Different);
    }
    ++page.scenes;
  }
}

// What was first seen, for what doesn't come again.
std::string TellFirst(int status, const Page& page, const std::string& errors) {
  std::ostringstream text;
  text << (IsDifference(status) ? page.text : TellEnd(status)) << '\n' << std::ifstream(errors).rdbuf();
  return text.str();
}

// Tells each kind of difference once.
class Reports {
 public:
  void Add(const std::string& question, uint64_t number, int status, const std::string& first) {
    ++_count;
    if (_kinds.size() == MostReports) return;
    const Calls calls = Reduce(question, MakeCalls(number), status);
    if (!_kinds.insert(GetKind(question, calls)).second) return;
    std::cout << "\nscene " << number << '\n';
    if (Tell(question, calls, std::to_string(number)) == 0)
      std::cout << "It doesn't happen each time. First it was: " << first << std::endl;
  }
  int GetCount() const { return _count; }

 private:
  int _count = 0;
  std::set<std::string> _kinds;
};

int Run(const Task& task) {
  std::vector<Child> workers;
  const auto getErrors = [&](uint64_t number) {
    return "soak/errors-" + std::to_string(number % task.jobs) + ".txt";
  };
  const auto start = [&](uint64_t first) {
    workers.push_back(
        StartQuietly([&](Page& page) { AskScenes(task, first, page); }, getErrors(first).c_str()));
  };
  for (uint64_t i = 0; i < task.jobs; ++i) start(task.first + i);
  uint64_t scenes = 0;
  Reports reports;
  while (!workers.empty()) {
    int status = 0;
    const auto worker = std::ranges::find(workers, waitpid(-1, &status, 0), &Child::process);
    const Page page = *worker->page;
    munmap(worker->page, sizeof(Page));
    workers.erase(worker);
    scenes += page.scenes;
    if (status == 0) continue;
    const std::string first = TellFirst(status, page, getErrors(page.number));
    start(page.number + task.jobs);
    reports.Add(page.question, page.number, status, first);
  }
  std::cout << scenes << " scenes from " << task.first << " on, " << reports.GetCount() << " differences\n";
  return reports.GetCount() != 0;
}

// From the arguments: seconds, and numbers as FIRST or FIRST-LAST.
Task MakeTask(const char* seconds, const char* numbers, const std::vector<std::string>& questions) {
  char* rest;
  const uint64_t first = std::strtoull(numbers, &rest, 10);
  const char* const jobs = std::getenv("HALVORN_JOBS");
  return {first, *rest == '-' ? std::strtoull(rest + 1, nullptr, 10) : UINT64_MAX,
          jobs ? std::max(1ul, std::strtoul(jobs, nullptr, 10)) : std::thread::hardware_concurrency(),
          Clock::now() + std::chrono::milliseconds(std::lround(1000 * std::atof(seconds))), questions};
}

// Works on each number below the end, in several processes.
void ShareOut(size_t end, const std::function<void(size_t)>& work) {
  const uint64_t jobs = MakeTask("0", "0", {}).jobs;
  std::vector<Child> workers;
  for (uint64_t first = 0; first < jobs; ++first)
    workers.push_back(Start([&](Page&) {
      for (size_t i = first; i < end; i += jobs) work(i);
    }));
  std::ranges::for_each(workers, Await);
}

// A scene that crashes has no pictures.
void DrawLooks(std::istream& scenes, const std::string& folder) {
  std::vector<std::string> lines;
  for (std::string line; std::getline(scenes, line);) lines.push_back(line);
  ShareOut(lines.size(), [&](size_t i) {
    const Child child = StartQuietly([&](Page&) {
      alarm(LongestTrial);
      for (const auto& [look, picture] : Question::GetAll().at("looks")(ReadCalls(lines[i])).pictures)
        Save(picture, folder + '/' + std::to_string(i + 1) + '-' + look + ".png");
    });
    Await(child);
    munmap(child.page, sizeof(Page));
  });
}

void CompareFolders(const std::filesystem::path& folder) {
  std::vector<std::string> names;
  for (const auto& file : std::filesystem::directory_iterator(folder / "after"))
    if (exists(folder / "before" / file.path().filename())) names.push_back(file.path().filename());
  ShareOut(names.size(), [&](size_t i) {
    const Picture before = Load(folder / "before" / names[i]), after = Load(folder / "after" / names[i]);
    if (before == after) return;
    Picture where;
    const int odd = MarkOdd(before, after, where);
    const auto differing = std::ranges::count_if(where, [](uint32_t color) { return color != 0xFFFFFFFF; });
    std::cout << std::to_string(odd) + ' ' + std::to_string(differing) + ' ' + names[i] + '\n' << std::flush;
    Save(where, folder / "where" / names[i]);
  });
}

}  // namespace

int main(int argc, char** argv) {
  if (argc < 3) {
    std::cerr << "soak SECONDS FIRST[-LAST] [QUESTION] | soak --scene CALLS [QUESTION]\n";
    return 2;
  }
  const auto build = std::filesystem::read_symlink("/proc/self/exe").parent_path().parent_path();
  std::filesystem::current_path(build);
  std::filesystem::create_directories("soak");
  setenv("QORTemp", (build / "tmp").c_str(), 0);
  QORSetSettingRoot("");                      // not the user's settings
  QORSetReportSink([](const QORReport&) {});  // scenes also try what is refused
  CheckKinds(std::getenv("HALVORN_SOAK_KINDS"));
  const std::string mode = argv[1];
  if (mode == "--pictures") return DrawLooks(std::cin, argv[2]), 0;
  if (mode == "--compare") return CompareFolders(argv[2]), 0;
  if (mode == "--list") {
    const Task task = MakeTask("0", argv[2], {});
    for (uint64_t number = task.first; number <= task.last; ++number)
      std::cout << Write(MakeCalls(number)) << '\n';
    return 0;
  }
  const std::vector<std::string> questions = ListQuestions(argc > 3 ? argv[3] : nullptr);
  if (mode != "--scene") return Run(MakeTask(argv[1], argv[2], questions));
  int status = 0;
  for (const std::string& question : questions) status |= Tell(question, ReadCalls(argv[2]), "scene");
  return status != 0;
}
