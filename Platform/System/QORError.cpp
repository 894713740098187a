/*
 * Carries an error from the place where it is found to its handler. The number selects a row of
 * the table that GetErrorTable supplies, and Assemble builds the text from that row and the
 * parameters. Throw records the source position and raises the error. The NLS texts are
 * independent of the table and come back just as they were set.
 */
#include "System/QORError.h"

#include <algorithm>
#include <cstring>
#include <exception>

#include "System/QORReportSink.h"

QORImplementClass(QORError, QORBaseUnknown);
QORImplementClass(QORResourceError, QORError);
QORImplementClass(QORInternalError, QORError);

unsigned int QORError::GetId() const {
  return _number;
}

// The virtual call brings the table of the actual class. The first row with the number wins; an
// empty table or an unknown number gives null, which callers must expect.
const QORErrDsc* QORError::FindMessage() const {
  int count = 0;
  const QORErrDsc* first = nullptr;
  GetErrorTable(count, first);
  const auto* const end = first + count;
  const auto* const found =
      std::find_if(first, end, [this](const QORErrDsc& message) { return message.number == _number; });
  return found == end ? nullptr : found;
}

const char* QORError::GetMsgId() const {
  const QORErrDsc* message = FindMessage();
  return message ? message->key : "";
}

// What IsA answers doubles as the name of the catalog.
const char* QORError::GetMsgCatalog() const {
  return IsA();
}

const char* QORError::GetSourceFileName() const {
  return _sourceFile.c_str();
}
void QORError::SetSourceFileName(const char* name) {
  _sourceFile = name ? name : "";
}
int QORError::GetSourceLineNumber() const {
  return _line;
}
void QORError::SetSourceLineNumber(int line) {
  _line = line;
}

std::string QORError::Assemble(const QORErrText& text) const {
  std::string result;
  const char* at = text.characters;
  const char* const end = at + std::strlen(at);
  // A count beyond the array is cut to its 36 codes.
  const int count = std::min<int>(text.count, sizeof text.codes);
  for (int i = 0; i < count; ++i) {
    // The characters "Can't open !" with the codes 0x8B, 0x31, 0x81 and the string "a.txt" give
    // "Can't open a.txt!": 11 characters, string 1, then 1 character.
    const uint8_t code = text.codes[i];
    if (code >= 0x80) {
      // Cut to the characters that are left, so a length that is too large stops at the end of the
      // text.
      const auto length = std::min<ptrdiff_t>(code - 0x80, end - at);
      result.append(at, length);
      at += length;
    } else if (code >= 0x30) {
      // Code 0x30 wraps around to a huge index and fails the test below, like a parameter that was
      // not set; both insert nothing. The same holds for 0x10 among the integers.
      const size_t parameter = code - 0x31;
      if (parameter < _strings.size()) result += _strings[parameter];
    } else if (code >= 0x10) {
      const size_t parameter = code - 0x11;
      if (parameter < _integers.size()) result += std::to_string(_integers[parameter]);
    }
  }
  return result;
}

QORUnicodeString QORError::GetMessageText(int level) const {
  const QORErrDsc* message = FindMessage();
  if (!message) return {};
  return QORUnicodeString(std::string_view(Assemble(level == 0 ? message->shortText : message->longText)));
}

QORUnicodeString QORError::GetNLSMessage() const {
  return _message;
}
QORUnicodeString QORError::GetNLSRequest() const {
  return _request;
}
QORUnicodeString QORError::GetNLSDiagnostic() const {
  return _diagnostic;
}
QORUnicodeString QORError::GetNLSAdvice() const {
  return _advice;
}
QORUnicodeString QORError::GetNLSSource() const {
  return {};
}
QORUnicodeString QORError::GetNLSHelpFile() const {
  return {};
}
int QORError::GetNLSHelpContext() const {
  return 0;
}

void QORError::Display() const {
  // Kept in a variable because the report only points to its characters.
  const QORUnicodeString text = GetMessageText();
  QORSendReport({QORReportKind::CheckFailure, text.CastToCharPtr(),
                 _sourceFile.empty() ? nullptr : _sourceFile.c_str(), _line, nullptr});
}
void QORError::PrintHistory() const {
  Display();
}

void QORError::SetNLSParameters(const QORUnicodeString& text) {
  _message = text;
}
void QORError::SetNLSRequestParams(const QORUnicodeString& text) {
  _request = text;
}
void QORError::SetNLSDiagnosticParams(const QORUnicodeString& text) {
  _diagnostic = text;
}
void QORError::SetNLSAdviceParams(const QORUnicodeString& text) {
  _advice = text;
}
void QORError::SetSourceContext(const QORUnicodeString& context) {
  _context = context;
}
QORUnicodeString QORError::GetSourceContext() const {
  return _context;
}
HRESULT QORError::GetReturnCode() const {
  return _returnCode;
}
void QORError::SetReturnCode(HRESULT code) {
  _returnCode = code;
}
int QORError::GetInformationOnErrorType() const {
  return _information;
}
void QORError::SetInformationOnErrorType(int information) {
  _information = information;
}

// Each derived class needs its own override; otherwise the copy would be a plain QORError without
// the derived table.
QORError* QORError::CloneSelf() const {
  return new QORError(*this);
}
QORError* QORResourceError::CloneSelf() const {
  return new QORResourceError(*this);
}
QORError* QORInternalError::CloneSelf() const {
  return new QORInternalError(*this);
}

void QORError::raise() {
  throw QORError_var::Adopt(this);
}
void QORError::raise_ptr() {
  throw this;
}
void QORError::OnBeforeThrow() {}

void QORError::Throw(const char* sourceFile, int line) {
  // Runs before the source position is set, so an override can't change the position that handlers
  // see.
  OnBeforeThrow();
  char buffer[512];
  // SetSourceFileName copies the name, which matters because the buffer is gone once the exception
  // leaves.
  SetSourceFileName(QORReportedSourceFile(sourceFile, buffer, sizeof buffer));
  SetSourceLineNumber(line);
  raise();
  std::terminate();  // an override returned
}

void QORError::GetErrorTable(int& count, const QORErrDsc*& first) const {
  count = 0;
  first = nullptr;
}

void QORResourceError::GetErrorTable(int& count, const QORErrDsc*& first) const {
  // One code, 0x80 + 13, takes all 13 characters. The tables are static, since callers keep
  // pointers to them after the return.
  static constexpr QORErrText kOutOfMemory{"Out of memory", 1, {0x80 + 13}};
  static constexpr QORErrDsc kMessages[] = {{0x20001, "OutOfMemory", kOutOfMemory, kOutOfMemory}};
  count = 1;
  first = kMessages;
}
