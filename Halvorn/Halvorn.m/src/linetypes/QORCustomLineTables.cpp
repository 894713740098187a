/*
 * Saves the tables of line types and line weights as JSON and reads them back. Both tables share
 * the templates Read and Write, which differ per table only in the entry class and the name of the
 * table's object. Write checks its own text by calling Read on it.
 */
#include "linetypes/QORCustomLineTables.h"

#include "System/QORUnicodeString.h"
#include "json/QORJSONObject.h"
#include "json/QORJSONParser.h"

namespace {

constexpr float CurrentVersion = 0.1f;
constexpr char TypeTableName[] = "CustomLineTypeTable", WeightTableName[] = "CustomLineWeightTable";
// Older readers pass over it.
constexpr char NumbersName[] = "KeepsNumbers";

template <class Entry>
HRESULT Read(QORNumberedValues<Entry>& entries, const char* name, const char* document, float& version) {
  QORJSONParser parser;
  // The version is already handed out when a newer document is refused, so the caller can see it.
  if (FAILED(parser.Parse(document)) || FAILED(parser.GetFloat(parser.Root, "Version", version)) ||
      version > CurrentVersion)
    return E_FAIL;
  bool keepsNumbers = false;
  // An absent flag leaves false in place, so the result needs no check.
  parser.GetBool(parser.Root, NumbersName, keepsNumbers);
  // The document's numbers can hold only in a table that is still empty.
  keepsNumbers = keepsNumbers && entries.Size() == 0;
  for (const uint32_t member : parser.GetChildren(parser.FindMember(parser.Root, name))) {
    if (!parser.HasName(member, Entry::MemberName)) continue;
    Entry entry;
    if (FAILED(entry.UnStream(parser, member, CurrentVersion))) return E_FAIL;
    uint32_t id;
    if (keepsNumbers)
      entries.Append(entry);
    else
      entries.Add(entry, id);
  }
  return S_OK;
}

template <class Entry>
HRESULT Write(const QORNumberedValues<Entry>& entries, const char* name, QORUnicodeString& document) {
  // Emptied first, so that a failure leaves no earlier text behind.
  document = {};
  QORJSONObject root;
  QORJSONObject& table = root.AddFloat("Version", CurrentVersion).AddNewChild(name);
  for (const Entry& entry : entries.GetAll())
    if (FAILED(entry.Stream(table, CurrentVersion))) return E_FAIL;
  std::string text;
  root.Write(text);
  // Equal ones, and those that only rounding makes equal, would become one.
  QORNumberedValues<Entry> read;
  float version;
  if (FAILED(Read(read, name, text.c_str(), version))) return E_FAIL;
  // Three entries of which two are equal come back as two. The text is then written again with the
  // flag, which makes Read append each entry instead.
  if (read.Size() != entries.Size()) {
    text.clear();
    root.AddBool(NumbersName, true).Write(text);
  }
  document = QORUnicodeString(text);
  return S_OK;
}

}  // namespace

HRESULT QORCustomLineTypeTable::Stream(QORUnicodeString& document) const {
  return Write(_types, TypeTableName, document);
}

HRESULT QORCustomLineTypeTable::UnStream(const char* document, float& version) {
  return Read(_types, TypeTableName, document, version);
}

HRESULT QORCustomLineWeightTable::Stream(QORUnicodeString& document) const {
  return Write(_weights, WeightTableName, document);
}

HRESULT QORCustomLineWeightTable::UnStream(const char* document, float& version) {
  return Read(_weights, WeightTableName, document, version);
}
