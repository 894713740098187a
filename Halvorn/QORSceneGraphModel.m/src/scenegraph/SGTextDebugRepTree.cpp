/*
 * Walks a tree of reps depth first and writes it as nested JSON. WriteRep makes one object for
 * each rep it enters, calls itself for the children and adds the primitives last. The public
 * functions build the whole text in memory before they return it or hand it to WriteFile. Optional
 * members bring their own leading comma, which works because each object starts with its class and
 * address.
 */
#include "scenegraph/SGTextDebugRepTree.h"

#include <atomic>
#include <cstdio>
#include <locale>
#include <sstream>

#include "System/QORFiles.h"
#include "System/QORGetEnv.h"
#include "geometry/QOR4x4Matrix.h"
#include "primitives/QORGraphicPrimitive.h"
#include "reps/QOR3DBagRep.h"

namespace {

void WriteMember(std::ostream& out, const char* opening, const char* key, const auto& value) {
  out << opening << '"' << key << "\":\"" << value << '"';
}

void WriteMatrix(std::ostream& out, QORRep& rep) {
  if (!rep.GetMetaObject()->IsAKindOf(QOR3DBagRep::MetaObject())) return;
  const QOR4x4Matrix* const matrix = static_cast<QOR3DBagRep&>(rep).GetMatrix();
  if (!matrix || matrix->IsIdentity()) return;
  double elements[16];
  matrix->GetMatrix(elements);
  out << ",\"matrix\":\"";
  for (const double element : elements) out << element << ' ';
  out << '"';
}

void WritePrimitives(std::ostream& out, QORRep& rep) {
  int count = 0;
  // Elements are asked for until one is null. The first opens the array, so a rep without
  // primitives gets no such member, and the bracket below closes it only if it was opened.
  for (; QORGraphicPrimitive* const gp = rep.GetGeomElement(count); ++count) {
    WriteMember(out, count ? ",{" : ",\"primitives\":[{", gp->IsA(), static_cast<const void*>(gp));
    if (gp->GetZRWId()) WriteMember(out, ",", "ZRWId", gp->GetZRWId());
    out << '}';
  }
  if (count) out << ']';
}

void WriteRep(std::ostream& out, QORRep& rep, SGTextDebugRepTreeSettings settings, int depth) {
  // The text stands in place of the whole object, so it is still a valid array element. The depth
  // is tested first: a hidden rep beyond the last level becomes "...".
  if (depth == 0 || (settings.skipsHidden && rep.IsHidden())) {
    out << (depth == 0 ? "\"...\"" : "\"Hidden\"");
    return;
  }
  WriteMember(out, "{", rep.IsA(), static_cast<const void*>(&rep));
  // An identificator may hold any number: what it names can't be asked for its class.
  if (const QORModelIdentificator* const model = rep.GetIdentificator(); model && model->GetIntId()) {
    WriteMember(out, ",\"model\":{", model->IsA(), model->GetVoidId());
    out << '}';
  }
  WriteMember(out, ",\"data\":{", "show", !rep.IsHidden());
  if (settings.writesMatrices) WriteMatrix(out, rep);
  if (rep.GetZRWId()) WriteMember(out, ",", "ZRWId", rep.GetZRWId());
  if (rep.GetNamingContext()) WriteMember(out, ",", "NamingContext", rep.GetNamingContext());
  out << '}';
  if (const list<QORRep>* const children = rep.GetChildren(); children && (*children)[0]) {
    for (int i = 0; QORRep* const child = (*children)[i]; ++i) {
      out << (i ? "," : ",\"children\":[");
      // A negative depth is passed on unchanged and so never reaches 0. With depth 2 the root and
      // its children are written, and grandchildren become "...".
      WriteRep(out, *child, settings, depth < 0 ? depth : depth - 1);
    }
    out << ']';
  }
  WritePrimitives(out, rep);
  out << '}';
}

void WriteFile(const QORUnicodeString& path, const char* mode, const std::string& text) {
  // Printed before the file is opened, so the line appears even when opening fails.
  std::printf("export %s\n", path.ConvertToChar());
  if (const QORFileHolder file{QOROpenFile(path, mode)}) std::fwrite(text.data(), 1, text.size(), file.get());
}

}  // namespace

std::string SGTextDebugRepTree::DebugRepTreeToString(QORRep* rep, SGTextDebugRepTreeSettings settings,
                                                     int depth) {
  std::ostringstream out;
  // Numbers must not follow the global locale, which could write 0.5 as 0,5 or group the digits.
  out.imbue(std::locale::classic());
  // Without a rep the text is empty, and a file made from it too.
  if (rep) WriteRep(out, *rep, settings, depth);
  return std::move(out).str();
}

void SGTextDebugRepTree::DebugRepTreeToFile(const std::string& path, QORRep* rep,
                                            SGTextDebugRepTreeSettings settings, int depth) {
  DebugRepTreeToFile(QORUnicodeString(path), rep, settings, depth);
}

void SGTextDebugRepTree::DebugRepTreeToFile(const QORUnicodeString& path, QORRep* rep,
                                            SGTextDebugRepTreeSettings settings, int depth) {
  WriteFile(path, "wb", DebugRepTreeToString(rep, settings, depth));
}

void SGTextDebugRepTree::DebugRepTree(QORRep* rep, SGTextDebugRepTreeSettings settings, int depth) {
  // Atomic, so that dumps from several threads get different numbers. The first of a process is
  // dbgSceneGraphDump_1.json.
  static constinit std::atomic<int> counter{0};
  QORUnicodeString name;
  name.BuildFromNum(++counter, "dbgSceneGraphDump_%d.json");
  const char* const chosen = QORGetEnv("QORTemp");
  QORUnicodeString path;
  QORMakePath(chosen && *chosen ? QORUnicodeString(chosen) : QORGetTempDirectory(), name, path);
  // Others may write to that directory, and can guess the name.
  WriteFile(path, "wbp", DebugRepTreeToString(rep, settings, depth));
}
