#pragma once

#include "Engine/VisJSON.h"

class QORStreamer;
class VisMaterialApplication;
struct VisMappingOperatorInfo;

// Turns the mappings of material applications into JSON documents and back; derived classes say where a
// document is kept. One serves one call.
class QOR_EXPORT VisMaterialSerializer {
 public:
  // Keeps its document in the stream. The caller deletes it; null without a streamer.
  static VisMaterialSerializer* ForQMV(QORStreamer* streamer);
  virtual ~VisMaterialSerializer();

  // The document has "mappings", those that UV slots use, and "uvSlots", the position of each slot's own.
  virtual void StreamMappingInfo(const VisMaterialApplication* ipMatApp);
  // Slots that the document does not name lose their mapping. False, and no change, for what is no document.
  virtual bool UnStreamMappingInfo(VisMaterialApplication* opMat);

 protected:
  virtual void DrvWriteRoot(const VisJSONValue& root) = 0;
  virtual void DrvReadRoot(VisJSONValue& root) = 0;

  static VisJSONValue _WriteMappingValue(const VisMappingOperatorInfo& info);
  // The semantic stays when the node has none.
  static VisMappingOperatorInfo _ReadMappingValue(const VisJSONValue& node, int& uvTrfSemantic);

  VisJSONValue m_RootNode;
};
