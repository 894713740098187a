#pragma once

#include "Engine/VisJSON.h"
#include "materials/VisMaterialModelVersion.h"
#include "materials/VisMaterialTextureSampler.h"

class IVisTexturePtr;
class QORStreamer;
class QORString;
class VisMaterial;
class VisMaterialApplication;
class VisMaterialParameter;
struct VisMappingOperatorInfo;

// Turns materials, and the mappings of material applications, into JSON documents and back; derived classes
// say where a document and its pictures are kept. One serves one call.
class QOR_EXPORT VisMaterialSerializer {
 public:
  // Keeps its document in the stream. The caller deletes it; null without a streamer.
  static VisMaterialSerializer* ForQMV(QORStreamer* streamer);
  virtual ~VisMaterialSerializer();

  // The document has one of "materials", and the "textures", "images" and "binaries" that it refers to.
  void Stream(const VisMaterial* ipMat);
  // For the caller to release; null when the document names no model. What is wrong with a parameter is
  // reported, and reading goes on.
  void UnStream(VisMaterial*& opMat);

  // The document has "mappings", those that UV slots use, and "uvSlots", the position of each slot's own.
  virtual void StreamMappingInfo(const VisMaterialApplication* ipMatApp);
  // Slots that the document does not name lose their mapping. False, and no change, for what is no document.
  virtual bool UnStreamMappingInfo(VisMaterialApplication* opMat);

  // Called last when mappings are read.
  virtual void UnstreamUVTransform(VisMaterialApplication*) {}

 protected:
  using TypeDesc = VisMaterialModelVersion::TypeDesc;
  enum NodeTypes { eMaterials, eImages, eTextures, eBinaries };

  virtual void DrvWriteRoot(const VisJSONValue& root) = 0;
  virtual void DrvReadRoot(VisJSONValue& root) = 0;
  // Puts the texture at [begin, end) of the binary buffer; -1 when it can't.
  virtual int DrvStoreImageData(const IVisTexturePtr& texture, unsigned& begin, unsigned& end,
                                QORString& format) = 0;
  virtual IVisTexturePtr DrvLoadImageData(unsigned begin, unsigned end) = 0;
  // Between a texture and its index among the images.
  virtual int DrvWriteImage(const IVisTexturePtr& ipTex);
  virtual IVisTexturePtr DrvReadImage(int index);
  // The words of the document.
  virtual QORUnicodeString DrvGetTypeFromModel(const TypeDesc& desc);
  virtual TypeDesc DrvGetModelFromType(const QORUnicodeString& type);
  virtual VisMaterialTextureSampler::Wrapping DrvGetTextureWrapping(const std::string& name);
  virtual std::string DrvGetTextureWrapping(VisMaterialTextureSampler::Wrapping wrapping);
  virtual bool StreamPerformanceTexture() const { return false; }

  // Answers its index.
  int _AddNode(NodeTypes type, const VisJSONValue& node);
  // Null for one that is not there.
  VisJSONValue& _GetNode(NodeTypes type, int index);
  // Null when there is nothing to say.
  VisJSONValue _WriteParamValue(const VisMaterialParameter& iParam, int index, const VisMaterial* pMat);
  void _ReadParamValue(const VisJSONValue& iNode, const VisMaterialParameter& iParam, int iIndex,
                       VisMaterial*& opMat);
  VisJSONValue _WriteSamplerValue(const VisMaterialTextureSampler& sampler);
  VisMaterialTextureSampler _ReadSamplerValue(const VisJSONValue& iNode);
  // Without folders and the last extension.
  static std::string _GetEffectName(const std::string& path);

  static VisJSONValue _WriteMappingValue(const VisMappingOperatorInfo& info);
  // The semantic stays when the node has none.
  static VisMappingOperatorInfo _ReadMappingValue(const VisJSONValue& node, int& uvTrfSemantic);

  VisJSONValue m_RootNode;

 private:
  VisJSONValue _missingNode;
};
