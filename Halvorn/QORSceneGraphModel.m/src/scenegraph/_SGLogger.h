#pragma once

#include <initializer_list>

#include "System/QORSysTypes.h"
#include "System/QORUnicodeString.h"

class QORRep;

// The log of the scene model: refused edits, lost entries, and timed groups around imports. The variable
// SG_LOGS chooses the target: "[CONSOLE]" for the standard output, else the path of an HTML page that is
// appended to; without it nothing is logged. Errors are also reported (System/QORReportSink.h), always.
//
// Each thread builds an entry of its own, from StartLog to EndLog. Groups are those of the process.
class QOR_EXPORT _SGLogger {
 public:
  enum Level : uint32_t { Detail = 0, Information = 10, Warning = 20, Error = 30 };

  // A level, and the place in the source where it is written.
  struct Origin {
    Origin(Level level, const char* file = __builtin_FILE(), uint32_t line = __builtin_LINE())
        : level(level), file(file), line(line) {}

    Level level;
    const char* file;
    uint32_t line;
  };

  // A group as long as its scope.
  class QOR_EXPORT Group {
   public:
    explicit Group(const char* name, const char* file = __builtin_FILE(), uint32_t line = __builtin_LINE());
    Group(const Group&) = delete;
    Group& operator=(const Group&) = delete;
    ~Group();

   private:
    const char* const _name;
  };

  bool IsLoggingActive() const;

  // A whole entry.
  void Log(Origin origin, const auto&... parts) {
    if (origin.level >= Error) Report(origin, {AsText(parts)...});
    if (!IsLoggingActive()) return;
    StartLog(origin.level, origin.file, origin.line);
    (*this << ... << parts);
    EndLog();
  }

  // An entry that was not ended is written when its thread starts the next.
  void StartLog(uint32_t level, const QORUnicodeString& sourceFile, uint32_t line);
  QOR_EXPORT friend _SGLogger& operator<<(_SGLogger& logger, const QORUnicodeString& text);
  QOR_EXPORT friend _SGLogger& operator<<(_SGLogger& logger, double number);
  // Saves the rep in the directory SG_QMV_Path, or in the temporary one, and logs where.
  QOR_EXPORT friend _SGLogger& operator<<(_SGLogger& logger, QORRep* rep);
  void LogHRESULT(HRESULT code);
  void EndLog();

  void StartGroup(const QORUnicodeString& name, const QORUnicodeString& sourceFile, uint32_t line);
  void EndGroup(const QORUnicodeString& name);

 private:
  static QORUnicodeString AsText(const QORUnicodeString& text) { return text; }
  static QORUnicodeString AsText(double number);
  static QORUnicodeString AsText(QORRep* rep);
  static void Report(const Origin& origin, std::initializer_list<QORUnicodeString> parts);
};

// Its state is made on first use and never destroyed: it serves while libraries load and unload.
QOR_EXPORT extern constinit _SGLogger g_Logger;
