#pragma once

#include "System/QORString.h"
#include "System/QORUnicodeString.h"

// Catalogs give texts to keys. They are files "<catalog>.rsc" with lines "key=value" in the directories of
// QORGraphicPath; the first directory that has the file counts.

// Texts for the user.
class QOR_EXPORT QORMsgCatalog {
 public:
  // The text of the key, or the default when there is none.
  static QORUnicodeString BuildMessage(const QORString& catalog, const QORString& key,
                                       const QORUnicodeString& defaultText);
};

// Texts for the program.
class QOR_EXPORT QORRscCatalog {
 public:
  // Non-zero when the catalog holds the key; otherwise the value stays as it is.
  static int BuildResource(const QORString& catalog, const QORString& key, QORUnicodeString& value,
                           void* = nullptr, int = 0, const char* = "");
};
