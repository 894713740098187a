#pragma once

#include "fonts/QORFont.h"
#include "fonts/QORFontResourceError.h"

// Font errors don't leave this module: they end as reports on standard error.

// Writes both texts of an error, every time.
void PrintFontError(const char* className, const QORError& error);

// Reports an error that stops nothing, once for each kind.
template <class... Values>
void ReportFontError(unsigned number, const Values&... values) {
  QORFontResourceError error(number);
  error.SetParameters(sizeof...(values), values...);
  QORFont::sSendErrorMessage("QORFont", &error);
}

// Does some work; false after the report of the font error that ended it. Other errors pass.
template <class Work>
bool CatchFontErrors(const Work& work) {
  try {
    work();
    return true;
  } catch (const QORError_var& error) {
    if (!error->IsAKindOf(QORFontResourceError::ClassName())) throw;
    QORFont::sSendErrorMessage("QORFont", error.Get());
    return false;
  }
}
