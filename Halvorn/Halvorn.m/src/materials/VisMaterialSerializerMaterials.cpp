// The documents of materials.
#include <algorithm>
#include <cfloat>
#include <span>

#include "System/QORCheck.h"
#include "geometry/QOR3x3Matrix.h"
#include "materialmodels/VisMaterialModelPool.h"
#include "materials/QORIShader.h"
#include "materials/VisMaterial.h"
#include "materials/VisMaterialModel.h"
#include "materials/VisMaterialPrivateFactory.h"
#include "materials/VisMaterialSerializer.h"
#include "materials/VisMaterialStrings.h"
#include "textures/IVisTexture.h"

namespace {

using S = VisMaterialStrings;
using Sampler = VisMaterialTextureSampler;

// Indexed by NodeTypes, so the order here must stay that of the enum: eTextures is 2 and finds
// "textures".
constexpr const char* NodeNames[] = {S::g_materials, S::g_images, S::g_textures, S::g_binaries};
// Indexed by the Wrapping value, and searched to get from a name back to the value, so the order
// must follow the enum.
constexpr const char* Wrappings[Sampler::NB_WRAPPING] = {S::g_REPEAT, S::g_CLAMP_TO_EDGE,
                                                         S::g_CLAMP_TO_BORDER, S::g_MIRROR, S::g_MIRROR_ONCE};

// The row says how to filter within a level and the column how to filter between levels. eLinear
// with eNone gives row 1, column 2, "LINEAR"; eNearest with eLinear gives "NEAREST_MIPMAP_LINEAR".
// An eNone within a level takes the linear row, and a mip filter out of range is clamped so that
// the lookup stays inside the table.
const char* GetFilterName(Sampler::Filtering filter, Sampler::Filtering mipFilter) {
  constexpr const char* Names[2][Sampler::NB_FILTERING] = {
      {S::g_NEAREST_MIPMAP_NEAREST, S::g_NEAREST_MIPMAP_LINEAR, S::g_NEAREST},
      {S::g_LINEAR_MIPMAP_NEAREST, S::g_LINEAR_MIPMAP_LINEAR, S::g_LINEAR}};
  return Names[filter != Sampler::eNearest][std::clamp(mipFilter, Sampler::eNearest, Sampler::eNone)];
}

// What the name doesn't say stays.
void ReadFilter(const std::string& name, Sampler::Filtering& filter, Sampler::Filtering& mipFilter) {
  // The start of the name is the filter within a level and the part after MIPMAP_ the one between
  // levels: "NEAREST_MIPMAP_LINEAR" sets eNearest here and eLinear two lines below. A plain
  // "LINEAR" leaves mipFilter alone.
  if (name.starts_with(S::g_NEAREST)) filter = Sampler::eNearest;
  if (name.starts_with(S::g_LINEAR)) filter = Sampler::eLinear;
  if (name.find("MIPMAP_LINEAR") != name.npos) mipFilter = Sampler::eLinear;
  if (name.find("MIPMAP_NEAREST") != name.npos) mipFilter = Sampler::eNearest;
}

// JSON has no infinity.
VisJSONValue ToNumber(float value) {
  return std::clamp(value, -FLT_MAX, FLT_MAX);
}

VisJSONValue ToNumber(int value) {
  return value;
}

// A single one stands alone.
VisJSONValue WriteList(const auto& values) {
  // ReadList accepts both shapes, so {0.5} becomes 0.5 and {1, 0, 0} becomes [1, 0, 0]. Assigning
  // at the current size is what makes the list grow.
  if (values.size() == 1) return ToNumber(values[0]);
  VisJSONValue node(VisJSONValue::listKind);
  for (const auto value : values) node[node.Size()] = ToNumber(value);
  return node;
}

// What the node lacks stays.
template <class T>
void ReadList(const VisJSONValue& iNode, std::span<T> values) {
  const auto nbElem = static_cast<unsigned>(values.size());
  // A list of another length is reported and changes nothing, rather than being read in part. A
  // node that is no list fills the first value alone.
  if (!QORCheckTrue(FALSE == iNode.IsNULL()) || (iNode.IsArray() && !QORCheckTrue(iNode.Size() == nbElem)))
    return;
  for (unsigned i = 0; i < (iNode.IsArray() ? nbElem : 1); ++i) {
    const VisJSONValue& element = iNode.IsArray() ? iNode[i] : iNode;
    // A null inside a list keeps its place, so [2, null, 3] sets the first and third values and
    // leaves the second.
    if (element.IsNULL()) continue;
    if constexpr (std::is_same_v<T, int>)
      values[i] = element.AsInt();
    else
      values[i] = element.AsFloat();
  }
}

// Null unless the material stores one.
VisJSONValue WriteModifier(const VisMaterial& material, int index, int count) {
  // Multipliers come first, then the addends: [m, a] for one element and [mx, my, mz, ax, ay, az]
  // for three. The test is for S_OK itself, so another success code counts as no modifier. Other
  // element counts give null.
  QORMathVectorf m(1, 1, 1), a(0, 0, 0);
  if (count == 1 && material.GetParameterMADModifier1f(index, m.x, a.x) == S_OK)
    return WriteList(std::array{m.x, a.x});
  if (count == 3 && material.GetParameterMADModifier3f(index, m, a) == S_OK)
    return WriteList(std::array{m.x, m.y, m.z, a.x, a.y, a.z});
  return {};
}

// Reads what WriteModifier wrote. The arrays start as the modifier that changes nothing, multiply
// by 1 and add 0, so a null in the list falls back to that.
void ReadModifier(const VisJSONValue& node, int count, int iIndex, VisMaterial* opMat) {
  // Two numbers per element are needed: a three-element parameter with a list of three is skipped
  // without a report. A parameter whose node has no modifier leaves here too.
  if (!node.IsArray() || node.Size() != 2u * count) return;
  if (count == 1) {
    float mad[] = {1, 0};
    ReadList<float>(node, mad);
    QORCheckTrue(SUCCEEDED(opMat->SetParameterMADModifier1f(iIndex, mad[0], mad[1])));
  } else if (count == 3) {
    float mad[] = {1, 1, 1, 0, 0, 0};
    ReadList<float>(node, mad);
    const QORMathVectorf iM(mad), iA(mad + 3);
    QORCheckTrue(SUCCEEDED(opMat->SetParameterMADModifier3f(iIndex, iM, iA)));
  }
}

// Takes the values from the node itself or, when the node is an object, from its "value". The
// vectors start as zeros, so whatever the node lacks is set to zero in the material and does not
// keep the model's value.
void ReadValues(const VisJSONValue& iNode, const VisMaterialParameter& parameter, int index,
                VisMaterial& material) {
  const int count = parameter.GetNumberOfElements();
  const VisJSONValue& list = iNode.IsObject() ? iNode[S::g_value] : iNode;
  if (parameter.GetType() == VisMaterialParameter::eInt) {
    std::vector<int> values(count);
    // _WriteParamValue writes a single int bare, without an object around it. Another shape is
    // reported, but reading goes on.
    if (count == 1) QORCheckTrue(iNode.IsInt());
    if (!list.IsNULL()) ReadList<int>(list, values);
    material.SetParameterValuesi(index, values.data(), count);
  } else if (parameter.GetType() == VisMaterialParameter::eFloat || !iNode[S::g_value].IsNULL()) {
    std::vector<float> values(count);
    if (!list.IsNULL()) ReadList<float>(list, values);
    material.SetParameterValuesf(index, values.data(), count);
  }
}

}  // namespace

// The index is the size before adding, so the first node of a type gets 0. Other nodes refer to
// this one by that number, which is why nodes are appended and never moved.
int VisMaterialSerializer::_AddNode(NodeTypes type, const VisJSONValue& node) {
  VisJSONValue& nodes = m_RootNode[NodeNames[type]];
  if (nodes.IsEmpty()) nodes = VisJSONValue::listKind;
  const unsigned index = nodes.Size();
  nodes[index] = node;
  return static_cast<int>(index);
}

// Looks through a const reference first, since access through the non-const one can add the key or
// lengthen the list. A miss answers _missingNode, cleared each time so that nothing a caller put
// there survives; the reference means something only until the next miss.
VisJSONValue& VisMaterialSerializer::_GetNode(NodeTypes type, int index) {
  const VisJSONValue& nodes = std::as_const(m_RootNode)[NodeNames[type]];
  if (nodes.IsArray() && index >= 0 && static_cast<unsigned>(index) < nodes.Size())
    return m_RootNode[NodeNames[type]][index];
  return _missingNode = {};
}

// Folders go first, so that a dot in a folder's name isn't taken for the extension: "a.b/wood"
// gives "wood", and "fx/wood.v2.fx" gives "wood.v2". Without a separator find_last_of gives npos,
// and npos + 1 is 0, which keeps the whole path.
std::string VisMaterialSerializer::_GetEffectName(const std::string& path) {
  const std::string name = path.substr(path.find_last_of("/\\") + 1);
  return name.substr(0, name.rfind('.'));
}

QORUnicodeString VisMaterialSerializer::DrvGetTypeFromModel(const TypeDesc& desc) {
  return desc.GetLabel();
}

// A type that can't be parsed is reported, and the description is still returned; UnStream gives
// up later if no model is found for it.
VisMaterialSerializer::TypeDesc VisMaterialSerializer::DrvGetModelFromType(const QORUnicodeString& type) {
  TypeDesc desc;
  const HRESULT rval = TypeDesc::FromString(type, desc);
  QORCheckTrue(SUCCEEDED(rval));
  return desc;
}

// Materials.

void VisMaterialSerializer::Stream(const VisMaterial* ipMat) {
  // Without a material or a model nothing is written at all, DrvWriteRoot included.
  if (!QORCheckPointer(ipMat)) return;
  const VisMaterialModel* const pModel = ipMat->GetMaterialModel();
  if (!QORCheckPointer(pModel)) return;
  VisJSONValue matNode;
  const QORUnicodeString type = DrvGetTypeFromModel(pModel->GetTypeDesc());
  matNode[S::g_type] = type.ConvertToChar();
  // The comparison is with the word from DrvGetTypeFromModel, so a derived class that answers
  // another word for shader materials also drops the three members below.
  if (const QORIShader* const shader = type == "Visu.ShaderOverride" ? pModel->GetCustomShader() : nullptr) {
    if (QORString base; shader->GetInheritedEffect(base) == S_OK)
      matNode["baseMaterial"] = _GetEffectName(base.CastToCharPtr());
    QORUnicodeString technique;
    ipMat->GetActiveTechnique(technique);
    matNode["activeTechnique"] = technique.ConvertToChar();
    matNode["shaderName"] = shader->GetFileName().CastToCharPtr();
  }
  // Writing a parameter may add nodes to "textures" and "images" of the root, so the root is
  // handed to DrvWriteRoot only after the loop. A parameter with nothing to say gets no key.
  for (int index = 0; index < pModel->GetNumberOfParameters(); ++index) {
    VisMaterialParameter parameter;
    if (FAILED(pModel->GetParameter(index, parameter))) continue;
    if (VisJSONValue value = _WriteParamValue(parameter, index, ipMat); !value.IsNULL())
      matNode[parameter.GetName().ConvertToChar()] = std::move(value);
  }
  // UnStream reads the material at index 0. A second Stream on the same serializer would append at
  // 1 and be reported here.
  QORCheckTrue(0 == _AddNode(eMaterials, matNode));
  DrvWriteRoot(m_RootNode);
}

void VisMaterialSerializer::UnStream(VisMaterial*& opMat) {
  // Cleared first, so that each early return below leaves the caller with null.
  opMat = nullptr;
  DrvReadRoot(m_RootNode);
  if (!QORCheckTrue(m_RootNode.IsObject())) return;
  // Stays valid through the loop below: reading parameters only looks up nodes that exist, and a
  // miss changes _missingNode, not the root.
  const VisJSONValue& matRoot = _GetNode(eMaterials, 0);
  if (!QORCheckTrue(matRoot.IsObject()) || !QORCheckTrue(matRoot.Size() > 0)) return;
  const auto getText = [&](const char* member) { return QORUnicodeString(matRoot[member].AsString()); };
  const VisMaterialPrivateFactory factory;
  const TypeDesc desc = DrvGetModelFromType(getText(S::g_type));
  if (desc.GetType() == VisMaterialModelVersion::eShaderOverride) {
    // For a shader the type alone doesn't say which model, so the pool gets the shader's name
    // together with the whole material node.
    opMat = factory.CreateMaterial(VisMaterialModelPool::GetShaderModel(getText("shaderName"), matRoot));
    if (!QORCheckPointer(opMat)) return;
    opMat->SetActiveTechnique(getText("activeTechnique"));
  } else {
    const VisMaterialModel* const pModel = factory.GetMaterialModel(desc);
    if (!QORCheckPointer(pModel)) return;
    opMat = factory.CreateMaterial(pModel);
  }
  // In the order of the model, where a sampler comes before the parameter that is its transform.
  const VisMaterialModel& model = *opMat->GetMaterialModel();
  for (int index = 0; index < model.GetNumberOfParameters(); ++index) {
    // The model leads, not the document: keys that match no parameter of the model are ignored,
    // and parameters without a key are left as the new material has them.
    const VisJSONValue& node = matRoot[model.GetParameterName(index).ConvertToChar()];
    VisMaterialParameter parameter;
    if (!node.IsNULL() && SUCCEEDED(model.GetParameter(index, parameter)))
      _ReadParamValue(node, parameter, index, opMat);
  }
}

// A single int, and a float parameter that can't have a texture, are written bare. A texturable
// one becomes an object: 0.5 under the first texture gives "value": 0.5 and "texture": 0, with the
// modifier and the UV slot beside them when there are any.
VisJSONValue VisMaterialSerializer::_WriteParamValue(const VisMaterialParameter& iParam, int index,
                                                     const VisMaterial* pMat) {
  const int nbElem = iParam.GetNumberOfElements();
  if (!QORCheckPointer(pMat) || !QORCheckTrue(iParam.GetType() != VisMaterialParameter::eInvalid) ||
      !QORCheckTrue(nbElem > 0))
    return {};
  VisJSONValue node;
  if (iParam.GetType() == VisMaterialParameter::eInt) {
    std::vector<int> values(nbElem);
    pMat->GetParameterValuesi(index, values.data(), nbElem);
    (nbElem == 1 ? node : node[S::g_value]) = WriteList(values);
    return node;
  }

  IVisTexturePtr texture, performanceTexture;
  Sampler sampler;
  // When the sampler can't be had, the textures aren't asked for, and the parameter is written as
  // one without.
  if (iParam.IsTexturable() && SUCCEEDED(pMat->GetParameterSampler(index, sampler))) {
    pMat->GetParameterTexture(index, texture);
    if (StreamPerformanceTexture()) pMat->GetParameterPerformanceTexture(index, performanceTexture);
  }
  const bool isTextured = texture || performanceTexture;
  // Also below a texture, which somebody may take off.
  if (iParam.GetType() != VisMaterialParameter::eTexture) {
    std::vector<float> values(nbElem);
    pMat->GetParameterValuesf(index, values.data(), nbElem);
    if (!iParam.IsTexturable()) return WriteList(values);
    node[S::g_value] = WriteList(values);
  }
  if (VisJSONValue modifier = iParam.IsMADSupported() ? WriteModifier(*pMat, index, nbElem) : VisJSONValue();
      !modifier.IsNULL())
    node[S::g_MADCoefficients] = std::move(modifier);
  // A pure texture parameter with neither texture nor modifier leaves here with a null node, and
  // Stream then omits it.
  if (!isTextured) return node;

  VisJSONValue texNode = _WriteSamplerValue(sampler);
  // Index 0 is a real image, so the test is for >= 0, and -1 stands for none.
  if (const int image = texture ? DrvWriteImage(texture) : -1; image >= 0) texNode[S::g_image] = image;
  if (const int image = performanceTexture ? DrvWriteImage(performanceTexture) : -1; image >= 0)
    texNode["perfImage"] = image;
  VisMaterialEnum::UVSlot slot = VisMaterialEnum::eUVSlot_None;
  pMat->GetParameterUvSlot(index, slot);
  QORUnicodeString slotName;
  VisMaterialEnum::Convert(slot, slotName);
  if (!slotName.IsEmpty()) node[S::g_UVSlot] = slotName.ConvertToChar();
  node[S::g_texture] = _AddNode(eTextures, texNode);
  return node;
}

void VisMaterialSerializer::_ReadParamValue(const VisJSONValue& iNode, const VisMaterialParameter& iParam,
                                            int iIndex, VisMaterial*& opMat) {
  const int nbElem = iParam.GetNumberOfElements();
  if (!QORCheckPointer(opMat) || !QORCheckTrue(iParam.GetType() != VisMaterialParameter::eInvalid) ||
      !QORCheckTrue(iNode.IsEmpty() == FALSE) || !QORCheckTrue(iIndex > -1) || !QORCheckTrue(nbElem > 0))
    return;
  // -1 means no texture. Only an integer counts as a reference into "textures".
  const int texture = iParam.IsTexturable() && iNode[S::g_texture].IsInt() ? iNode[S::g_texture].AsInt() : -1;
  // Without a texture the node may itself be the value, so it is read in any case. With a texture
  // but no "value" reading is skipped, because ReadValues would overwrite the material's numbers
  // with zeros.
  if (iParam.GetType() != VisMaterialParameter::eTexture && (texture < 0 || !iNode[S::g_value].IsNULL()))
    ReadValues(iNode, iParam, iIndex, *opMat);
  ReadModifier(iNode[S::g_MADCoefficients], nbElem, iIndex, opMat);
  if (texture < 0) return;

  const VisJSONValue& texNode = _GetNode(eTextures, texture);
  if (!QORCheckTrue(texNode.IsObject())) return;
  if (texNode[S::g_image].IsInt())
    opMat->SetParameterTexture(iIndex, DrvReadImage(texNode[S::g_image].AsInt()));
  if (StreamPerformanceTexture() && texNode["perfImage"].IsInt())
    opMat->SetParameterPerformanceTexture(iIndex, DrvReadImage(texNode["perfImage"].AsInt()));
  opMat->SetParameterSampler(iIndex, _ReadSamplerValue(texNode));
  // Materials keep no slots, so there is nothing to do but to check it.
  if (const VisJSONValue& uvJSON = iNode[S::g_UVSlot]; !uvJSON.IsNULL()) QORCheckTrue(uvJSON.IsString());
}

// Textures.

Sampler::Wrapping VisMaterialSerializer::DrvGetTextureWrapping(const std::string& name) {
  // Unknown names, and the empty one, fall back to repeat, which is also what a new sampler has.
  const auto found = std::ranges::find(Wrappings, name);
  return found == std::end(Wrappings) ? Sampler::eRepeat : static_cast<Sampler::Wrapping>(found - Wrappings);
}

std::string VisMaterialSerializer::DrvGetTextureWrapping(Sampler::Wrapping wrapping) {
  return Wrappings[wrapping >= 0 && wrapping < Sampler::NB_WRAPPING ? wrapping : Sampler::eRepeat];
}

// A new sampler gives minFilter "LINEAR_MIPMAP_LINEAR" and magFilter "LINEAR". The mip filter
// travels in minFilter alone, and wrapW isn't written.
VisJSONValue VisMaterialSerializer::_WriteSamplerValue(const Sampler& sampler) {
  VisJSONValue node;
  node[S::g_uWrap] = DrvGetTextureWrapping(sampler.wrapU);
  node[S::g_vWrap] = DrvGetTextureWrapping(sampler.wrapV);
  node[S::g_minFilter] = GetFilterName(sampler.minFilter, sampler.mipFilter);
  node[S::g_magFilter] = GetFilterName(sampler.magFilter, Sampler::eNone);
  node[S::g_borderColor] = WriteList(std::span(sampler.borderColor.RGBA(), 4));
  // An identity is left out, so a sampler that holds one explicitly comes back with no transform,
  // which operator== tells apart.
  if (sampler.GetTransformComponents() != Sampler::Identity)
    node[S::g_uvTransform] = WriteList(sampler.GetTransformComponents());
  return node;
}

Sampler VisMaterialSerializer::_ReadSamplerValue(const VisJSONValue& iNode) {
  // The derived class is needed for SetTransform. Returning it as a Sampler keeps the transform,
  // since that is stored in the base.
  VisMaterialTextureSamplerWithTransform sampler{Sampler()};
  if (!QORCheckTrue(iNode.IsObject())) return sampler;
  if (!iNode[S::g_uvTransform].IsNULL()) {
    Sampler::Components transform = Sampler::Identity;
    ReadList<float>(iNode[S::g_uvTransform], transform);
    sampler.SetTransform(transform);
  }
  sampler.wrapU = DrvGetTextureWrapping(iNode[S::g_uWrap].AsString());
  sampler.wrapV = DrvGetTextureWrapping(iNode[S::g_vWrap].AsString());
  const std::string minFilter = iNode[S::g_minFilter].AsString();
  // A name without MIPMAP means that there is no filtering between levels, which ReadFilter can't
  // express as it leaves mipFilter alone. A missing minFilter keeps the default instead.
  if (!minFilter.empty() && minFilter.find("MIPMAP") == minFilter.npos) sampler.mipFilter = Sampler::eNone;
  ReadFilter(minFilter, sampler.minFilter, sampler.mipFilter);
  ReadFilter(iNode[S::g_magFilter].AsString(), sampler.magFilter, sampler.mipFilter);
  if (!iNode[S::g_borderColor].IsNULL())
    ReadList<float>(iNode[S::g_borderColor], {sampler.borderColor.RGBA(), 4});
  return sampler;
}

// An image is known by its range of bytes: when the storage gives the same range again, the index
// of the earlier node is answered and no second node is added. A range of 100 to 164 is written as
// offset 100 and length 64.
int VisMaterialSerializer::DrvWriteImage(const IVisTexturePtr& ipTex) {
  if (!QORCheckPointer(ipTex.Get())) return -1;
  unsigned begin = 0, end = 0;
  QORString format;
  // The storage counts the textures of all its documents, so its index need not be that of this one.
  const bool isStored = DrvStoreImageData(ipTex, begin, end, format) != -1;
  // Ends at the first index without a node, for which _GetNode answers null.
  for (int index = 0; isStored && _GetNode(eImages, index).IsObject(); ++index) {
    const VisJSONValue& known = _GetNode(eImages, index);
    if (known["byteOffset"].AsLongLong() == begin && known["byteLength"].AsLongLong() == end - begin)
      return index;
  }
  VisJSONValue node;
  node["byteOffset"] = begin;
  node["byteLength"] = end - begin;
  node["format"] = format.CastToCharPtr();
  node["binary"] = 0;
  return _AddNode(eImages, node);
}

IVisTexturePtr VisMaterialSerializer::DrvReadImage(int index) {
  const VisJSONValue& imageNode = _GetNode(eImages, index);
  if (!QORCheckTrue(imageNode.IsObject())) return {};
  const int begin = imageNode["byteOffset"].AsInt(), length = imageNode["byteLength"].AsInt();
  // Both are at most INT_MAX after this check, so the sum below, done in unsigned, can't wrap
  // around.
  if (!QORCheckTrue(begin >= 0 && length >= 0)) return {};
  return DrvLoadImageData(begin, static_cast<unsigned>(begin) + length);
}
