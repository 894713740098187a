/*
 * Writes the texture mappings of a material application as JSON and reads them back.
 * StreamMappingInfo fills m_RootNode and passes it to DrvWriteRoot; UnStreamMappingInfo has
 * DrvReadRoot fill it and rebuilds the mappings from it. _WriteMappingValue and _ReadMappingValue
 * treat one mapping and must agree on keys and on the order of numbers. The QMV driver stores the
 * text in a streamer and texture data in its resource container, where a begin and an end locate
 * them.
 */
#include "materials/VisMaterialSerializer.h"

#include <algorithm>
#include <span>

#include "System/QORCheck.h"
#include "format/QORResourceQMVContainer.h"
#include "materials/VisMaterialApplication.h"
#include "materials/VisMaterialMapping.h"
#include "stream/QORStreamer.h"
#include "stream/QmvCharges.h"
#include "textures/IVisTexture.h"

namespace {

using UVSlot = VisMaterialEnum::UVSlot;
constexpr int NoMapping = VisMaterialMapping::InvalidMappingID;

std::string GetName(auto value) {
  QORUnicodeString name;
  VisMaterialEnum::Convert(value, name);
  return name.ConvertToChar();
}

VisJSONValue ToList(const auto& numbers) {
  VisJSONValue values(VisJSONValue::listKind);
  // Assigning at the index one past the end appends.
  for (const auto number : numbers) values[values.Size()] = number;
  return values;
}

class VisMaterialQMVSerializer final : public VisMaterialSerializer {
 public:
  explicit VisMaterialQMVSerializer(QORStreamer& streamer) : _streamer(streamer) {}

 private:
  void DrvWriteRoot(const VisJSONValue& root) override {
    const std::string text = VisCompactJSONWriter::Write(root);
    QmvCharges::ChargeText(_streamer, text.size());
    _streamer.WriteString(text.c_str());
  }
  void DrvReadRoot(VisJSONValue& root) override {
    const std::string strJSON = _streamer.ReadString().ConvertToChar();
    // A refused charge returns before the text is parsed and leaves the root as it was. Only a
    // text that fails to parse is reported and marks the stream as corrupted here.
    if (!QmvCharges::ChargeText(_streamer, strJSON.size()) || VisJSONReader::Parse(strJSON, root)) return;
    Check_TRUE_Failed__("reader.Parse(strJSON, iRootNode)", __FILE__, __LINE__);
    _streamer.SetCorrupted();
  }
  int DrvStoreImageData(const IVisTexturePtr& texture, unsigned& begin, unsigned& end,
                        QORString& format) override {
    QORResourceQMVContainer* const pResourceCont = _streamer.GetResourceQMVContainer();
    if (!QORCheckPointer(pResourceCont)) return -1;
    // The container works with signed positions, so they are taken into locals and converted
    // afterwards.
    int first, last;
    const int index = pResourceCont->AddTexture(texture, first, last, format);
    begin = first, end = last;
    // An empty format says that the texture wasn't stored. The loss is reported, but the index is
    // still returned.
    if (format.IsEmpty()) _streamer.ReportLoss("A texture that no kind of file takes is left out");
    // All textures share one container, so a single binary entry is made with the first of them.
    // Its length is renewed at each call, as the container grows.
    if (_GetNode(eBinaries, 0).IsNULL()) _AddNode(eBinaries, VisJSONValue::recordKind);
    VisJSONValue& binary = _GetNode(eBinaries, 0);
    binary["uri"] = "QORResourceQMVContainer";
    const QORStreamer* const bytes = pResourceCont->GetResourceStreamer();
    binary["byteLength"] = bytes ? bytes->GetLength() : 0;
    return index;
  }
  IVisTexturePtr DrvLoadImageData(unsigned begin, unsigned end) override {
    IVisTexturePtr texture;
    QORResourceQMVContainer* const pResourceCont = _streamer.GetResourceQMVContainer();
    // A range that the container can't read marks the stream as corrupted, while a missing
    // container only yields a null texture.
    if (QORCheckPointer(pResourceCont) &&
        !pResourceCont->GetTexture(static_cast<int>(begin), static_cast<int>(end), texture))
      _streamer.SetCorrupted();
    return texture;
  }
  bool StreamPerformanceTexture() const override { return true; }

  QORStreamer& _streamer;
};

}  // namespace

// The serializer keeps a reference to the streamer, which must therefore outlive it. A null
// streamer gives null.
VisMaterialSerializer* VisMaterialSerializer::ForQMV(QORStreamer* streamer) {
  return streamer ? new VisMaterialQMVSerializer(*streamer) : nullptr;
}

VisMaterialSerializer::~VisMaterialSerializer() = default;

void VisMaterialSerializer::StreamMappingInfo(const VisMaterialApplication* ipMatApp) {
  if (!QORCheckPointer(ipMatApp)) return;
  VisJSONValue& mappings = m_RootNode["mappings"] = VisJSONValue::listKind;
  VisJSONValue& slots = m_RootNode["uvSlots"] = VisJSONValue::recordKind;
  std::vector<int> ids;
  // Slots may share a mapping, so each one is written once, in order of first use. Slots with the
  // IDs 7, 3, 7 get the positions 0, 1, 0, and two mappings are written.
  for (int slot = 0; slot < VisMaterialEnum::NB_UV_SLOTS; ++slot) {
    const int id = ipMatApp->GetMappingOnUVSlot(UVSlot{slot});
    if (id == NoMapping) continue;
    const auto position = std::ranges::find(ids, id) - ids.begin();
    slots[GetName(UVSlot{slot})] = position;
    // The ID was found among those already written, so the slot's position is all that is needed.
    if (position < std::ssize(ids)) continue;
    ids.push_back(id);
    mappings[position] = _WriteMappingValue(ipMatApp->GetMapping(id));
    // The semantic belongs to the whole application but is repeated in each mapping; without
    // mappings it isn't written.
    mappings[position]["uvTrfSemantic"] = static_cast<int>(ipMatApp->GetUVTrfSemantic());
  }
  DrvWriteRoot(m_RootNode);
}

bool VisMaterialSerializer::UnStreamMappingInfo(VisMaterialApplication* opMat) {
  if (!QORCheckPointer(opMat)) return false;
  DrvReadRoot(m_RootNode);
  const VisJSONValue &root = m_RootNode, &mappings = root["mappings"], &slots = root["uvSlots"];
  // Refuses the record before the application is changed. More mappings than slots can't come from
  // StreamMappingInfo, which writes at most one per slot.
  if (!mappings.IsArray() || mappings.Size() > VisMaterialEnum::NB_UV_SLOTS || !slots.IsObject())
    return false;

  int semantic = 0;
  std::vector<int> ids;
  // The IDs that AddMapping returns are kept by position, because the slots in the record refer to
  // positions, not to IDs.
  for (unsigned i = 0; i < mappings.Size(); ++i)
    ids.push_back(opMat->AddMapping(_ReadMappingValue(mappings[i], semantic), static_cast<int>(i)));
  // Goes through all slots, not just the recorded ones, so that bindings from before are cleared.
  for (int slot = 0; slot < VisMaterialEnum::NB_UV_SLOTS; ++slot) {
    const VisJSONValue& position = slots[GetName(UVSlot{slot})];
    // With two mappings, only 0 and 1 bind; a missing entry, -1 or 2 leaves the slot without a
    // mapping.
    const bool isBound = position.IsInt() && position.AsInt() >= 0 && position.AsInt() < std::ssize(ids);
    opMat->SetMappingOnUVSlot(UVSlot{slot}, isBound ? ids[position.AsInt()] : NoMapping);
  }
  opMat->SetUVTrfSemantic(static_cast<VisMaterialEnum::UVTrfSemantic>(semantic));
  UnstreamUVTransform(opMat);
  return true;
}

// Leaves out what is empty, none or identity. The reader keeps its defaults for such keys.
VisJSONValue VisMaterialSerializer::_WriteMappingValue(const VisMappingOperatorInfo& info) {
  VisJSONValue node(VisJSONValue::recordKind);
  if (!info.m_TCName.IsEmpty()) node["slot"] = info.m_TCName.ConvertToChar();
  if (info.m_ImplicitMOP != VisMaterialEnum::eMappingNone &&
      info.m_ImplicitMOP < VisMaterialEnum::NB_MAPPING_OPERATOR)
    node["operator"]["type"] = GetName(info.m_ImplicitMOP);
  if (!info.m_Projection.IsIdentity())
    node["operator"]["transform"] = ToList(std::span(info.m_Projection.GetElements(), 16));
  if (!info.m_UVTransform.IsIdentity()) {
    QORMathVector2Df u, v;
    QORMathPoint2Df origin;
    info.m_UVTransform.GetComponents(u, v, origin);
    // The order is u, v, origin, and the reader takes them by these positions: 2, 0, 0, 2, 0.5, 0
    // gives u (2, 0), v (0, 2) and origin (0.5, 0).
    node["uvTransform"] = ToList(std::array{u.x, u.y, v.x, v.y, origin.x, origin.y});
  }
  return node;
}

VisMappingOperatorInfo VisMaterialSerializer::_ReadMappingValue(const VisJSONValue& node,
                                                                int& uvTrfSemantic) {
  VisMappingOperatorInfo info(QORUnicodeString(node["slot"].AsString()));
  VisMaterialEnum::Convert(QORUnicodeString(node["operator"]["type"].AsString()), info.m_ImplicitMOP);
  if (const VisJSONValue& values = node["operator"]["transform"]; values.IsArray()) {
    double elements[16];
    for (int i = 0; i < 16; ++i) elements[i] = values[i].AsDouble();
    info.m_Projection.SetElements(elements);
  }
  if (const VisJSONValue& values = node["uvTransform"]; values.IsArray()) {
    const auto at = [&](int i) { return values[i].AsFloat(); };
    info.m_UVTransform.SetComponents(QORMathVector2Df(at(0), at(1)), QORMathVector2Df(at(2), at(3)),
                                     QORMathPoint2Df(at(4), at(5)));
  }
  // A mapping without the key leaves the value from earlier ones, so the last mapping that has it
  // decides for the application.
  if (!node["uvTrfSemantic"].IsNULL()) uvTrfSemantic = node["uvTrfSemantic"].AsInt();
  return info;
}
