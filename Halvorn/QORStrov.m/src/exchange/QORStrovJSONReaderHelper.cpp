/*
 * Fills the records of a QORStrovTemplate from the sections of a parsed manifest and gathers
 * complaints as text on the way. Array sections hand a record reader to ReadSection or
 * ReadLongSection, and that reader pulls its fields through the Get methods. A reader that answers
 * false ends its section unless skipping was asked for, while a missing field usually just adds a
 * message. ReadHeader has to run before buffers, vertex layouts, geometries and textures, because
 * the version it stores decides which keys they look for. Long lists are read in parallel runs,
 * each with a helper of its own.
 */
#include "exchange/QORStrovJSONReaderHelper.h"

#include <algorithm>
#include <cstdio>
#include <iterator>

#include "threading/QORParallelFor.h"

using namespace strov;
using Helper = QORStrovJSONReaderHelper;

void PrintStrovProblems(const std::vector<std::string>& messages) {
  if (!messages.empty()) std::printf("Problem in Strov json\n");
  for (const std::string& message : messages) std::printf("%s\n", message.c_str());
}

// The parts are joined without a separator, so a text that follows a key starts with a space.
// Answering false lets a caller report and fail in one expression.
bool Helper::AddMessage(Key subject, Key text) {
  m_Messages.emplace_back(subject).append(text);
  return false;
}

// A header with "content" silences the message, but the section still counts as unread.
bool Helper::ReportMissingSection(Key name) {
  // A document of single items has only the sections that these need.
  if (!m_ManifestRoot["header"]["content"].IsNULL()) return false;
  return AddMessage("Mandatory section " + std::string(name), " not present in json file");
}

bool Helper::CheckSectionArray(Json section, Key name) {
  return section.IsArray() || AddMessage(name, " section type is not valid");
}

template <class Record>
bool Helper::ReadLongSection(Key name, QORStrovTemplate::Section<Record>& records,
                             bool (Helper::*read)(Json, Record&)) {
  const auto list = std::ranges::find(m_LongLists, name, &VisJSONReader::LongList::name);
  // ReadSection also deals with a section that is missing altogether.
  if (list == m_LongLists.end() || !list->isFound) return ReadSection(name, Mandatory, records, read);

  // One pass covers 64 runs of 1024, so 65536 records. With 70000 elements the second pass starts
  // at 65536: its run 4 covers 69632 up to 70000, and runs 5 to 63 are empty because getEnd stops
  // at count. An empty run has readEnd equal to end and so counts as read.
  constexpr size_t RecordsPerRun = 1024;
  struct Run {
    size_t begin, end;
    size_t readEnd;  // before the first record that can't be read
    bool isDamaged;
    std::vector<std::string> messages;
  } runs[64];
  const size_t count = list->elements.size();
  bool isWhole = true;  // what follows a record that can't be read is left out, but must be valid, too
  for (size_t first = 0; first < count && !m_IsDamaged; first = runs[std::size(runs) - 1].end) {
    const auto getEnd = [&](size_t run) { return std::min(first + run * RecordsPerRun, count); };
    // Grown before the runs start, since they write by index and none may move the storage under
    // the others.
    if (isWhole) records.resize(getEnd(std::size(runs)));
    QORParallelFor(std::size(runs), [&](size_t index) {
      Run& run = runs[index] = {getEnd(index), getEnd(index + 1), getEnd(index), false, {}};
      // A helper per run keeps the threads from sharing m_Messages. It needs the version, by which
      // ReadBuffer and ReadGeometry choose their keys. A reader used here must write to nothing
      // but its own record and helper.
      Helper helper(VisJSONValue::theNULL, m_StrxTemplate);
      helper.m_FormatVersion = m_FormatVersion;
      for (size_t i = run.begin; i < run.end && !run.isDamaged; ++i) {
        VisJSONValue entry;
        run.isDamaged = !VisJSONReader::ParseElement(list->elements[i], entry);
        // After the first record that fails, readEnd no longer equals i, so nothing more is read
        // in this run, but the loop goes on parsing to find damage.
        if (isWhole && run.readEnd == i && (helper.*read)(entry, records[i])) ++run.readEnd;
      }
      run.messages = std::move(helper.m_Messages);
    });
    // Taken in list order, so messages stay in document order and end with those of the first
    // failing run. If record 1030 can't be read, run 1 has readEnd 1030: records 0 to 1029 stay,
    // and what later runs stored is cut off along with their messages. Damage is still collected
    // from them.
    for (Run& run : runs) {
      m_IsDamaged |= run.isDamaged;
      if (!isWhole) continue;
      std::ranges::move(run.messages, std::back_inserter(m_Messages));
      isWhole = run.readEnd == run.end;
      if (!isWhole) records.resize(run.readEnd);
    }
  }
  return isWhole;
}

bool Helper::ReadIntElement(Json element, int32_t& value) {
  if (!element.IsInt()) return AddMessage("Not a valid int");
  value = element.AsInt();
  return true;
}

// An element that is no int is left out with a message, so those behind it move up: [4, "x", 7]
// gives 4 and 7.
void Helper::ReadIntElements(Json array, std::vector<int32_t>& values) {
  const unsigned count = array.Size();
  values.reserve(count);
  for (unsigned i = 0; i < count; ++i)
    if (int32_t value; ReadIntElement(array[i], value)) values.push_back(value);
}

Helper::Json Helper::GetMember(Json object, Key key, Need need) {
  Json member = object[key];
  if (!member && need == Mandatory) AddMessage(key, " mandatory field not present");
  return member;
}

Helper::Json Helper::GetObjectMember(Json parent, Key key) {
  if (!parent.IsObject()) AddMessage(key, " type incompatible, expected type 'object'");
  return parent[key];
}

// Anything but an array becomes theNULL, so callers need a single test. A wrong type is reported
// even where the array is optional.
Helper::Json Helper::GetArrayMember(Json object, Key key, Need need) {
  Json member = object[key];
  if (member.IsArray()) return member;
  if (!member.IsNULL())
    AddMessage(key, " type incompatible, expected type 'array'");
  else if (need == Mandatory)
    AddMessage(key, " mandatory array field not present");
  return VisJSONValue::theNULL;
}

bool Helper::GetBool(Json object, Key key, bool& value, Need need) {
  Json member = GetMember(object, key, need);
  // The right side of the && is there for its message; the answer is false either way. Null is
  // passed over because GetMember has already reported a mandatory key that is absent. GetInt64,
  // GetString and GetNumbers follow the same pattern.
  if (!member.IsBool()) return !member.IsNULL() && AddMessage(key, " type not valid");
  value = member.AsBool();
  return true;
}

bool Helper::GetInt(Json object, Key key, int32_t& value, Need need) {
  Json member = GetMember(object, key, need);
  if (!member) return false;
  // Takes what AsInt makes of any value that is present, without a type check like that of
  // GetInt64.
  value = member.AsInt();
  return true;
}

bool Helper::GetInt64(Json object, Key key, int64_t& value, Need need) {
  Json member = GetMember(object, key, need);
  if (!member.IsLongLong()) return !member.IsNULL() && AddMessage(key, " type not valid");
  value = member.AsLongLong();
  return true;
}

bool Helper::GetFloat(Json object, Key key, float& value, Need need) {
  Json member = GetMember(object, key, need);
  if (!member) return false;
  value = member.AsFloat();
  return true;
}

bool Helper::GetString(Json object, Key key, std::string& value, Need need) {
  Json member = GetMember(object, key, need);
  if (!member.IsString()) return !member.IsNULL() && AddMessage(key, " type not valid");
  value = member.AsString();
  return true;
}

bool Helper::GetWord(Json object, Key key, Words words, int32_t& code, Need need) {
  std::string word;
  if (!GetString(object, key, word, need)) return false;
  // The present code goes in as the answer for an unknown word, so such a word leaves the default
  // in place.
  code = CodeOf(words, word, code);
  return true;
}

// The length must match exactly, or nothing is written: 15 numbers for a matrix of 16 leave it as
// it was. A missing element adds a message and keeps its previous value, yet the answer is true,
// so what the caller preset shows through.
template <class Number>
bool Helper::GetNumbers(Json object, Key key, std::span<Number> values, Need need) {
  Json array = GetMember(object, key, need);
  if (!array.IsArray()) return !array.IsNULL() && AddMessage(key, " type not valid");
  if (array.Size() != values.size()) return AddMessage(key, " field array size not proper");
  for (unsigned i = 0; i < values.size(); ++i) {
    if (Json element = array[i]; !element)
      AddMessage(key, " field array element not present");
    else if constexpr (std::is_same_v<Number, float>)
      values[i] = element.AsFloat();
    else
      values[i] = element.AsDouble();
  }
  return true;
}

bool Helper::GetFloatArray(Json object, Key key, std::span<float> values, Need need) {
  return GetNumbers(object, key, values, need);
}

bool Helper::GetDoubleArray(Json object, Key key, std::span<double> values, Need need) {
  return GetNumbers(object, key, values, need);
}

bool Helper::ReadRoot() {
  Json root = GetObjectMember(m_ManifestRoot, "root");
  return !root ? ReportMissingSection("root") : ReadIntElement(root, m_StrxTemplate.m_Root);
}

bool Helper::ReadHeader() {
  Json entry = m_ManifestRoot["header"];
  if (!entry) return AddMessage("Not a valid header");
  QORStrovHeader& header = m_StrxTemplate.m_Header;
  GetFloat(entry, "version", header.m_Version);
  // Later sections test this copy; without a "version" it takes the header's default.
  m_FormatVersion = header.m_Version;
  header.m_Generator = entry["generator"].AsString();
  GetWord(entry, "unit", unitWords, header.m_Unit);
  return true;
}

bool Helper::ReadBinaries() {
  // Skip drops an entry that is no object and goes on, where the default Stop would end the
  // section.
  return ReadSection("binaries", Mandatory, m_StrxTemplate.m_Binaries, &Helper::ReadBinary, Skip);
}

bool Helper::ReadBinary(Json entry, QORStrovBinaryRecord& binary) {
  if (!entry.IsObject()) return false;
  // Both keys may be present, and both are kept. With neither, the record stays, and the warning
  // is printed at once instead of joining m_Messages.
  const bool isInside = GetString(entry, "uri", binary.m_Uri);
  if (!GetString(entry, "extUri", binary.m_ExtUri) && !isInside)
    std::printf("WARNING: Binaries need to have either \"uri\" or \"extUri\" specified.\n");
  GetInt64(entry, "byteLength", binary.m_ByteLength, Mandatory);
  return true;
}

bool Helper::ReadBuffers() {
  return ReadLongSection("buffers", m_StrxTemplate.m_Buffers, &Helper::ReadBuffer);
}

bool Helper::ReadBuffer(Json entry, QORStrovBufferRecord& buffer) {
  if (!entry.IsObject()) return false;
  GetInt(entry, "binary", buffer.m_Binary, Mandatory);
  GetInt64(entry, "byteOffset", buffer.m_ByteOffset, Mandatory);
  GetInt64(entry, "byteLength", buffer.m_Size, Mandatory);
  // The keys decide the kind. A "format" means indices. Without it, versions that lack vertex
  // layouts look for "attributes", whose number lands in m_Format; if that is missing too, the
  // buffer holds primitives and m_Format takes the geometric type. With vertex layouts, kind and
  // format keep their defaults.
  if (GetWord(entry, "format", indexFormatWords, buffer.m_Format)) {
    buffer.m_Kind = IndexData;
  } else if (!HasVertexLayouts(m_FormatVersion) && !GetInt(entry, "attributes", buffer.m_Format)) {
    buffer.m_Kind = PrimitiveData;
    buffer.m_Format = ReadGeometricType(entry, Triangles);
  }
  return true;
}

// Without a known word the mode decides.
int32_t Helper::ReadGeometricType(Json entry, int32_t mode) {
  std::string word;
  GetString(entry, "geometricType", word);
  if (word == "INFINITE_FACE" || word == "NO_Z") return ApplicationDefined;
  const int type = CodeOf(geometricTypeWords, word, 0);
  // Codes below Face count as no type. A group of Lines then becomes WireEdge, one of Triangles
  // Face.
  return type >= Face ? type : mode == Lines ? WireEdge : Face;
}

bool Helper::ReadVertexLayouts() {
  return !HasVertexLayouts(m_FormatVersion) ||
         ReadSection("vertexLayouts", Mandatory, m_StrxTemplate.m_VertexLayouts, &Helper::ReadVertexLayout);
}

// A layout is an array of arrays of attributes. One malformed part fails the whole, and
// ReadSection then removes the half-filled record.
bool Helper::ReadVertexLayout(Json entry, QORStrovVertexLayout& layout) {
  if (!entry.IsArray()) return false;
  for (unsigned i = 0; i < entry.Size(); ++i) {
    if (!entry[i].IsArray()) return false;
    auto& attributes = layout.emplace_back();
    for (unsigned k = 0; k < entry[i].Size(); ++k)
      if (!ReadVertexAttribute(entry[i][k], attributes.emplace_back())) return false;
  }
  return true;
}

bool Helper::ReadVertexAttribute(Json entry, QORStrovVertexAttributeRecord& attribute) {
  if (!entry.IsObject()) return false;
  GetWord(entry, "attribute", attributeWords, attribute.m_Attribute, Mandatory);
  GetWord(entry, "format", componentFormatWords, attribute.m_Format, Mandatory);
  GetInt(entry, "dimension", attribute.m_Dimension, Mandatory);
  return true;
}

bool Helper::ReadImages() {
  return ReadSection("images", Mandatory, m_StrxTemplate.m_Images, &Helper::ReadImage);
}

bool Helper::ReadImage(Json entry, QORStrovImageRecord& image) {
  if (!entry.IsObject()) return false;
  GetString(entry, "name", image.m_Name);
  GetInt(entry, "binary", image.m_Binary, Mandatory);
  GetInt(entry, "byteOffset", image.m_ByteOffset, Mandatory);
  GetInt(entry, "byteLength", image.m_ByteLength, Mandatory);
  std::string format;
  GetString(entry, "format", format, Mandatory);
  image.m_Format = format == "jpeg"   ? JPEG
                   : format == "ktx2" ? Basis
                                      : CodeOf(imageFormatWords, format, OtherImage);
  GetWord(entry, "usage", usageWords, image.m_Usage);
  return true;
}

bool Helper::ReadGeometries() {
  return ReadLongSection("geometries", m_StrxTemplate.m_Geometries, &Helper::ReadGeometry);
}

bool Helper::ReadGeometry(Json entry, QORStrovGeometryRecord& geometry) {
  if (!entry.IsObject()) return false;
  GetInt(entry, "indexBuffer", geometry.m_IndexBuffer, Mandatory);
  if (HasVertexLayouts(m_FormatVersion)) GetInt(entry, "vertexLayout", geometry.m_VertexLayout, Mandatory);
  // Without this array or the drawing groups the geometry is dropped and the section ends; the
  // missing numbers above cost just a message.
  Json buffers = GetArrayMember(entry, "vertexBuffers", Mandatory);
  if (!buffers) return false;
  ReadIntElements(buffers, geometry.m_VertexBuffers);
  Json groups = GetArrayMember(entry, "drawingGroups", Mandatory);
  if (!groups) return false;
  for (unsigned i = 0; i < groups.Size(); ++i)
    if (!ReadDrawingGroup(groups[i], geometry.m_DrawingGroups.emplace_back())) return false;
  ReadBoundingSphere(entry["boundingSphere"], geometry);
  ReadBoundingBox(entry["boundingBox"], geometry);

  // A missing or different word leaves the flag false without a message.
  const auto says = [&](Key key, Key word) {
    std::string found;
    return GetString(entry, key, found) && found == word;
  };
  geometry.m_PositionQuantized = says("positionCompression", QuantizedWord);
  geometry.m_NormalsOct24 = says("normalCompression", Oct24Word);
  geometry.m_UVShort = says("uvCompression", "UV_SHORT");
  geometry.m_ColorByte = says("colorCompression", "COLOR_BYTE");
  return true;
}

bool Helper::ReadDrawingGroup(Json entry, QORStrovDrawingGroupRecord& group) {
  if (!entry.IsObject()) return false;
  GetInt64(entry, "start", group.m_Start, Mandatory);
  GetInt(entry, "count", group.m_Count, Mandatory);
  GetWord(entry, "mode", drawModeWords, group.m_Mode, Mandatory);
  GetInt(entry, "primitives", group.m_Primitives);
  GetInt(entry, "graphicAttributes", group.m_GraphicAttributes);
  GetInt(entry, "material", group.m_Material);
  // Has to follow the reading of the mode, which settles the type where the entry names none.
  group.m_GeometricType = ReadGeometricType(entry, group.m_Mode);
  return true;
}

void Helper::ReadBoundingSphere(Json entry, QORStrovBounds& bounds) {
  if (!entry.IsObject()) return;
  GetFloatArray(entry, "center", bounds.m_Center, Mandatory);
  GetFloat(entry, "radius", bounds.m_Radius, Mandatory);
  bounds.m_HasBoundingSphere = true;
}

void Helper::ReadBoundingBox(Json entry, QORStrovBounds& bounds) {
  if (!entry.IsObject()) return;
  // Kept in a variable so that "max" is read and reported even when "min" failed; the box counts
  // only with both.
  const bool hasMin = GetFloatArray(entry, "min", bounds.m_BoxMin, Mandatory);
  bounds.m_HasBoundingBox = GetFloatArray(entry, "max", bounds.m_BoxMax, Mandatory) && hasMin;
}

bool Helper::ReadNodes() {
  return ReadLongSection("nodes", m_StrxTemplate.m_Nodes, &Helper::ReadNode);
}

bool Helper::ReadNode(Json entry, QORStrovNodeRecord& node) {
  if (!entry.IsObject()) return false;
  // A missing matrix, or one of the wrong length, makes the node an identity.
  node.m_IsIdentity = !GetDoubleArray(entry, "matrix", node.m_Matrix);
  ReadBoundingSphere(entry["boundingSphere"], node);
  ReadBoundingBox(entry["boundingBox"], node);
  GetInt(entry, "material", node.m_Material);
  std::string type;
  // A node without a type is kept, with a message and no entries, so the indices of later nodes
  // don't shift.
  if (!GetString(entry, "type", type, Mandatory)) return true;
  if (type == "Mesh3D") {
    node.m_IsMesh = true;
    // m_Entries holds geometry indices for a mesh but child indices for a Node3D; m_IsMesh tells
    // which.
    ReadIntElements(GetArrayMember(entry, "geometries", Mandatory), node.m_Entries);
    ReadIntElements(GetArrayMember(entry, "lightmaps"), node.m_Lightmaps);
    GetString(entry, "publication", node.m_Publication);
  } else if (type == "Node3D") {
    ReadIntElements(GetArrayMember(entry, "children"), node.m_Entries);
  } else if (type == "External") {
    std::string uri;
    GetString(entry, "uri", uri, Mandatory);
  } else {
    // False ends the section, so the nodes after this one aren't read.
    return AddMessage("Node is not a type of Node3D or External");
  }
  return true;
}
