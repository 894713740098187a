/*
 * Builds log entries thread by thread and writes them, along with timed groups, to the standard
 * output or to an HTML page. StartLog opens an entry in the shared State, the stream operators add
 * to it through Append, and EndLog takes it out and gives it to RawLog in one piece, so that
 * entries of different threads don't mix. Groups skip the entries and go to RawLog at once. What
 * changes in State is guarded by one mutex, which nested calls lock again on the same thread.
 */
#include "scenegraph/_SGLogger.h"

#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <map>
#include <mutex>
#include <string>
#include <thread>
#include <vector>

#include "System/QORCheck.h"
#include "System/QORFiles.h"
#include "System/QORGetEnv.h"
#include "System/QORMutex.h"
#include "System/QORSysTimers.h"
#include "format/QORReadWriteQmv.h"
#include "graph/QORRep.h"
#include "io/QORIOTimers.h"
#include "scenegraph/SGLogPage.h"

constinit _SGLogger g_Logger;

namespace {

using Lock = std::lock_guard<QORMutex>;

constexpr QORSettingQmv DumpSetting = 55;

struct State {
  const QORUnicodeString target = QORGetEnv("SG_LOGS");
  const bool isConsole = target == "[CONSOLE]";
  // Tells the groups of this process from those of others in the same page.
  const std::string run = std::to_string(std::chrono::system_clock::now().time_since_epoch().count()) + "-";

  QORMutex mutex;
  std::map<std::thread::id, std::string> entries;
  // Start times of the open groups, the innermost last. One stack serves all threads, so groups
  // have to close in the reverse order of their opening for the times to match.
  std::vector<double> groupStarts;
  uint32_t counter = 0;  // of groups and saved reps
  uint32_t file = 0;
};

State& GetState() {
  // SG_LOGS is read once, by the first call. A later change of the variable has no effect.
  static State& state = *new State;
  return state;
}

std::string Escape(const QORUnicodeString& text) {
  constexpr std::string_view Special = "&<>\"'";
  constexpr const char* Entities[] = {"&amp;", "&lt;", "&gt;", "&quot;", "&#39;"};
  std::string escaped;
  for (const char c : std::string_view(text.ConvertToChar())) {
    // The position in Special selects the entity: the less-than sign is at 1 and gets Entities[1],
    // so both lists must keep one order. Quotes are included because the results also stand inside
    // quoted attributes.
    if (const size_t which = Special.find(c); which != Special.npos) {
      escaped += Entities[which];
    } else {
      escaped += c;
    }
  }
  return escaped;
}

std::string Format(auto number, const char* format) {
  QORUnicodeString text;
  text.BuildFromNum(number, format);
  return text.ConvertToChar();
}

std::string Now() {
  return QORTime().Format("%Y-%m-%d %H:%M:%S");
}

std::string Place(const QORUnicodeString& sourceFile, uint32_t line) {
  return Escape(sourceFile) + ":" + std::to_string(line);
}

const char* GetColor(uint32_t level) {
  constexpr const char* Colors[] = {"grey", "green", "orange", "red"};
  // A level of 20 gives 20 / 10 = 2, orange, and 15 gives 1, green. Levels above Error are cut to
  // 30, which is the last index, 3.
  return Colors[std::min<uint32_t>(level, _SGLogger::Error) / _SGLogger::Information];
}

// Under the lock. Flushed at once, so that a crash loses nothing.
void RawLog(State& state, std::string_view text) {
  if (state.isConsole) {
    std::printf("%.*s\n", static_cast<int>(text.size()), text.data());
    std::fflush(stdout);
    return;
  }
  // Opened by the first text that is written, and kept open for those that follow.
  if (!state.file && QORFOpen(state.target, "a", state.file) != 0) return;
  uint32_t written;
  // Only an empty page gets the header, so a later run that appends adds no second one. The - 1
  // leaves out the terminating null.
  if (QORFSize(state.file) == 0) QORFWrite(state.file, SGLogPageHeader, sizeof SGLogPageHeader - 1, written);
  QORFWrite(state.file, text.data(), static_cast<uint32_t>(text.size()), written);
  QORFFlush(state.file);
}

void Append(const std::string& text) {
  State& state = GetState();
  // Asked here because the operators for text and numbers don't check whether logging is active.
  if (state.target.IsEmpty()) return;
  const Lock lock(state.mutex);
  state.entries[std::this_thread::get_id()] += text;
}

QORUnicodeString MakeDumpPath(State& state) {
  static const char* const chosen = QORGetEnv("SG_QMV_Path");
  const Lock lock(state.mutex);
  QORUnicodeString path;
  // Groups draw from the same counter: if a group took 0, the first rep becomes out1.qmv. An empty
  // SG_QMV_Path counts as unset.
  QORMakePath(chosen && *chosen ? QORUnicodeString(chosen) : QORGetTempDirectory(),
              Format(state.counter++, "out%u.qmv").c_str(), path);
  return path;
}

// The name can be guessed and the directory may be shared: the file is a private one.
void Dump(QORRep& rep, const QORUnicodeString& path) {
  char* bytes = nullptr;
  int size = 0;
  if (QORWriteQmv(&rep, bytes, size, DumpSetting, nullptr, 0) != 0) return;
  if (const QORFileHolder file{QOROpenFile(path, "wbp")}) std::fwrite(bytes, 1, size, file.get());
  // The buffer comes from QORWriteQmv and is released here whether or not the file could be
  // opened.
  std::free(bytes);
}

}  // namespace

QORUnicodeString _SGLogger::AsText(double number) {
  return Format(number, "%g").c_str();
}

QORUnicodeString _SGLogger::AsText(QORRep* rep) {
  return rep ? rep->IsA() : "null";
}

void _SGLogger::Report(const Origin& origin, std::initializer_list<QORUnicodeString> parts) {
  QORUnicodeString text;
  for (const QORUnicodeString& part : parts) text += part;
  CheckFailure__(text.CastToCharPtr(), origin.file, static_cast<int32_t>(origin.line));
}

bool _SGLogger::IsLoggingActive() const {
  return !GetState().target.IsEmpty();
}

void _SGLogger::StartLog(uint32_t level, const QORUnicodeString& sourceFile, uint32_t line) {
  // Writes what this thread left unfinished. Without it, the new text would be added to the old
  // entry.
  EndLog();
  State& state = GetState();
  if (state.isConsole) return Append(Now() + " ");
  // Held while groupStarts is read, since another thread may be changing it. Append locks the
  // mutex again, so this relies on QORMutex being recursive.
  const Lock lock(state.mutex);
  // The tags opened here are closed by EndLog. The dash marks an entry made while a group is open,
  // even if another thread opened it.
  Append("<div title='" + Place(sourceFile, line) + "'><i>" + Now() + "</i>&nbsp;&nbsp;<font color='" +
         GetColor(level) + "'>" + (state.groupStarts.empty() ? "" : "- "));
}

_SGLogger& operator<<(_SGLogger& logger, const QORUnicodeString& text) {
  Append(GetState().isConsole ? text.ConvertToChar() : Escape(text));
  return logger;
}

_SGLogger& operator<<(_SGLogger& logger, double number) {
  Append(Format(number, "%g"));
  return logger;
}

_SGLogger& operator<<(_SGLogger& logger, QORRep* rep) {
  // Asked first, so that no file is saved and no number is used up when nothing is logged.
  if (!logger.IsLoggingActive()) return logger;
  if (!rep) return logger << "REP Logging: passed QORRep is null";
  const QORUnicodeString path = MakeDumpPath(GetState());
  Dump(*rep, path);
  Append(GetState().isConsole ? path.ConvertToChar() : "<a href='" + Escape(path) + "'>[rep]</a>");
  return logger;
}

void _SGLogger::LogHRESULT(HRESULT code) {
  constexpr std::pair<HRESULT, const char*> Names[] = {{S_OK, "S_OK"},
                                                       {E_NOTIMPL, "E_NOTIMPL"},
                                                       {E_FAIL, "E_FAIL"},
                                                       {E_OUTOFMEMORY, "E_OUTOFMEMORY"},
                                                       {E_INVALIDARG, "E_INVALIDARG"}};
  for (const auto& [known, name] : Names) {
    if (code == known) return Append(name);
  }
  // Codes without a name appear in hexadecimal, such as 0x80070005 for E_ACCESSDENIED.
  Append(Format(static_cast<uint32_t>(code), "0x%08x"));
}

void _SGLogger::EndLog() {
  State& state = GetState();
  const Lock lock(state.mutex);
  // Extracting also removes the entry, so a second EndLog writes nothing, and a later thread that
  // is given the same id starts afresh.
  const auto entry = state.entries.extract(std::this_thread::get_id());
  if (entry) RawLog(state, state.isConsole ? entry.mapped() : entry.mapped() + "</font></div>\r\n");
}

void _SGLogger::StartGroup(const QORUnicodeString& name, const QORUnicodeString& sourceFile, uint32_t line) {
  // Without a target no start time is pushed, and EndGroup then returns at its test for an empty
  // stack.
  if (!IsLoggingActive()) return;
  State& state = GetState();
  const Lock lock(state.mutex);
  state.groupStarts.push_back(QORSG::GetTickTime());
  if (state.isConsole) return RawLog(state, ("================= START " + name).ConvertToChar());
  // With a run of "1700-" and a counter of 3, the script gets "1700-3" and the panel has the id
  // "grp1700-3".
  const std::string id = state.run + std::to_string(state.counter++);
  const std::string toggle = "onclick='switchVisible(\"" + id + "\")'";
  // The panel stays open until EndGroup writes its closing tag, so entries written meanwhile land
  // inside it. It starts out hidden.
  RawLog(state, "<div class=\"accordion\" " + toggle + " title=\"" + Place(sourceFile, line) + "\"><i>" +
                    Now() + "</i>&nbsp;&nbsp;<font color='black'><b> LOG GROUP: " + Escape(name) +
                    "</b></font>\n<span class=\"expand-button\" " + toggle + "></span></div><div id=\"grp" +
                    id + "\" class=\"panel\" style=\"display:none\">\n");
}

void _SGLogger::EndGroup(const QORUnicodeString& name) {
  State& state = GetState();
  const Lock lock(state.mutex);
  if (state.groupStarts.empty()) return;
  // Times the group that was opened last. The name that is passed isn't compared with anything.
  const double elapsed = QORSG::GetTickTime() - state.groupStarts.back();
  state.groupStarts.pop_back();
  if (state.isConsole) return RawLog(state, ("================= END " + name).ConvertToChar());
  RawLog(state, "</div><span><i>(" + Format(elapsed, "%g") + " ms)</i><br /></span>\n");
}

// Only the pointer is kept, so the name has to live until the destructor runs, as a string literal
// does.
_SGLogger::Group::Group(const char* name, const char* file, uint32_t line) : _name(name) {
  g_Logger.StartGroup(name, file, line);
}

_SGLogger::Group::~Group() {
  g_Logger.EndGroup(_name);
}
