#pragma once

#include <string>
#include <vector>

#include "System/QORBaseUnknown.h"
#include "System/QORSysWeakRef.h"
#include "System/QORUnicodeString.h"

// A text of a message table: its characters without the parameters, and codes that are read in order. 0x80 +
// n takes the next n characters, 0x10 + k inserts integer parameter k, 0x30 + k string parameter k, both
// from 1.
struct QORErrText {
  const char* characters;
  int32_t count;
  uint8_t codes[36];
};

struct QORErrDsc {
  uint32_t number;
  const char* key;
  QORErrText shortText;
  QORErrText longText;
};

class QORError;
// What `catch` gets, whatever class the error has: handlers ask IsAKindOf and rethrow what is not theirs.
using QORError_var = QORHandler<QORError>;

// Base of the errors that are thrown. A derived class brings the table of its messages.
//   auto* error = new QORFontResourceError(0x20007);
//   error->SetParameters(1, fontName);
//   error->Throw(__FILE__, __LINE__);
// The error must come from `new`: who throws it gives the creation reference away with it.
class QOR_EXPORT QORError : public QORBaseUnknown {
  QORDeclareClass;

  explicit QORError(unsigned int number) : _number(number) {}
  // Without memory for the error, that is thrown in its place.
  static void* operator new(size_t size) { return ::operator new(size); }
  static void operator delete(void* error) { ::operator delete(error); }

  virtual unsigned int GetId() const;
  // Key of the message, empty for a number without one.
  virtual const char* GetMsgId() const;
  virtual const char* GetMsgCatalog() const;
  virtual const char* GetSourceFileName() const;
  virtual void SetSourceFileName(const char* name);
  virtual int GetSourceLineNumber() const;
  virtual void SetSourceLineNumber(int line);
  // Level 0: short, 1: long; with the parameters inserted.
  virtual QORUnicodeString GetMessageText(int level = 0) const;

  // Texts for the user, as they were set.
  virtual QORUnicodeString GetNLSMessage() const;
  virtual QORUnicodeString GetNLSRequest() const;
  virtual QORUnicodeString GetNLSDiagnostic() const;
  virtual QORUnicodeString GetNLSAdvice() const;
  virtual QORUnicodeString GetNLSSource() const;
  virtual QORUnicodeString GetNLSHelpFile() const;
  virtual int GetNLSHelpContext() const;
  // Writes the short text on standard error.
  virtual void Display() const;
  virtual void PrintHistory() const;
  virtual void SetNLSParameters(const QORUnicodeString& text);
  virtual void SetNLSRequestParams(const QORUnicodeString& text);
  virtual void SetNLSDiagnosticParams(const QORUnicodeString& text);
  virtual void SetNLSAdviceParams(const QORUnicodeString& text);
  virtual void SetSourceContext(const QORUnicodeString& context);
  virtual QORUnicodeString GetSourceContext() const;
  virtual HRESULT GetReturnCode() const;
  virtual void SetReturnCode(HRESULT code);
  virtual int GetInformationOnErrorType() const;
  virtual void SetInformationOnErrorType(int information);

  // A copy on the heap.
  virtual QORError* CloneSelf() const;
  // Throws the error as a QORError_var, which takes over the creation reference.
  [[noreturn]] virtual void raise();
  // Throws the plain pointer: the handler releases it.
  [[noreturn]] virtual void raise_ptr();
  virtual void GetErrorTable(int& count, const QORErrDsc*& first) const;
  virtual void OnBeforeThrow();

  // Strings and integers are numbered from 1, each kind in its own order.
  template <class... Values>
  void SetParameters(int count, const Values&... values) {
    _strings.clear();
    _integers.clear();
    int index = 0;
    ((index++ < count ? AddParameter(values) : void()), ...);
  }
  [[noreturn]] void Throw(const char* sourceFile, int line);

 private:
  void AddParameter(const char* text) { _strings.emplace_back(text ? text : ""); }
  void AddParameter(const QORUnicodeString& text) { _strings.emplace_back(text.CastToCharPtr()); }
  void AddParameter(int value) { _integers.push_back(value); }
  const QORErrDsc* FindMessage() const;
  std::string Assemble(const QORErrText& text) const;

  unsigned int _number;
  int _line = 0;
  HRESULT _returnCode = S_OK;
  int _information = 0;
  std::string _sourceFile;
  std::vector<std::string> _strings;
  std::vector<int> _integers;
  QORUnicodeString _message, _request, _diagnostic, _advice, _context;
};

// Something outside the program failed: a file, a device, memory. 0x20001 is an allocation that failed.
class QOR_EXPORT QORResourceError : public QORError {
  QORDeclareClass;

  explicit QORResourceError(unsigned int number) : QORError(number) {}
  QORError* CloneSelf() const override;
  void GetErrorTable(int& count, const QORErrDsc*& first) const override;
};

// The program itself is at fault.
class QOR_EXPORT QORInternalError : public QORError {
  QORDeclareClass;

  explicit QORInternalError(unsigned int number) : QORError(number) {}
  QORError* CloneSelf() const override;
};
