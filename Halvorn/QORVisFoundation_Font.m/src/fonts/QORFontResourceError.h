/*
 * Numbers the font errors and gives them an exception class. Code that gives up calls
 * QORThrowFontError, which builds an error on the heap, sets its parameters and throws it;
 * CatchFontErrors can then report it. The numbers also serve as positions in the table of texts
 * that GetErrorTable returns.
 */
#pragma once

#include "System/QORError.h"

// The keys of the font errors are their numbers.
enum QORFontErrorNumber : unsigned {
  // The numbers run on from here without a gap, because the table subtracts this one to find a
  // position. An error inserted further up shifts the numbers of all that follow it.
  FoInNotDefined = 0x20001,
  FoInDirNotExist,
  FoInNotADir,
  FoInSubDirNotExist,
  FoInNoFont,
  FoInNoDefaultFont,
  FoInNotExist,
  FoInNotReadable,
  FoInTooBig,
  FoInUnknown,
  FoInNoDefaultChar,
  FoInNoFontName,
  FoInNoEexec,
  FoInNoCompressedData,
  FoInInvalidSegmentType,
  FoInInvalidSegment,
  FoInNo80hexacode,
  FoInType1FontReading,
  FoInBadFontName,
  FoInBadMSMenuName,
  FoInBadFullName,
  FoInBadFamilyName,
  FoInBadWeight,
  FoInDupMissing,
  FoInBlueValuesMissing,
  FoInCharStringsMissing,
  FoInSubrRDMissing,
  FoInCharRDMissing,
  FoInBadSubr2Count,
  FoInBadPushPopFlow,
  FoInUnknownCommand,
  FoInBuildCharStackFull,
  FoInDefaultCharUndefined,
  FoInType1UnknownChar,
  FoInCharStringsIncomplete,
  FoInBadSubrIndex,
  FoInOtherSubrOperandCount,
  FoInOtherSubrUnknown,
  FoInUnknownSeacCode,
  FoInUnknownSeacGlyph,
  FoInPgmCounterStackFull,
  FoInBadSubrIndexRef,
  FoInUnknownSubr,
  FoInInvalidClosePath,
  FoInNotImplEnc,
  FoEnPathTooLong,
  FoSxIncompFont,
  FoSxEncoding,
  FoSxIncompGrid,
  FoSxWidthLarge,
  FoSxTopLarge,
  FoSxDollar,
  FoSxCodeLength,
  FoSxHexaCode,
  FoSxVarDescr,
  FoSxInteger,
  FoSxPartialPair,
  FoSxOutOfRange,
  FoSx128000,
  FoSxTooMany,
  FoSxWrong128,
  FoFileDoesNotExist,
  FoInTTFNotReadable,
  FoInTTFInvalidName,
  FoInTTFMissing,
  FoInTTFInvalidFullName,
  FoInTTFEOLMissing,
  FoInBadCIDHeader,
  FoInNoCMAPFile,
  FoSxCMAPCode,
  FoImbeddedNotFound,
  FoAFMFileNotExist,
  // The assertion beside the messages counts up to this name; an error added after it has to take
  // its place there.
  FoInFileInvalid
};

// What the font registry and the readers of font files throw. The registry catches and reports it: none
// leaves the font module.
class QOR_EXPORT QORFontResourceError : public QORResourceError {
  QORDeclareClass;

  // Takes the number alone. The parameters follow through SetParameters, which lets
  // ReportFontError build an error on the stack without throwing it.
  explicit QORFontResourceError(unsigned number) : QORResourceError(number) {}
  QORError* CloneSelf() const override;
  void GetErrorTable(int& count, const QORErrDsc*& first) const override;

  template <class... Values>
  [[noreturn]] static void ThrowNew(const char* sourceFile, int line, unsigned number,
                                    const Values&... values) {
    // Lives on the heap because it has to outlast this call.
    auto* const error = new QORFontResourceError(number);
    error->SetParameters(sizeof...(values), values...);
    error->Throw(sourceFile, line);
  }
};

// Throws a font error with its parameters: QORThrowFontError(FoInNotReadable, path);
#define QORThrowFontError(...) QORFontResourceError::ThrowNew(__FILE__, __LINE__, __VA_ARGS__)
