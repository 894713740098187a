/*
 * Combines texture matrices from the top of the graph downwards and reports changes under the type
 * of the material.
 */
#include "occurrence/VisSGTextureMatrixFeature.h"

#include "Engine/VisSGTypes.h"
#include "occurrence/VisSGOccurrenceObserver.h"

auto VisSGTextureMatrixHandler::_CreateFeature(QORRep& rep, Node* father, bool, bool) -> Feature* {
  // One level up is enough, because an occurrence whose father has a matrix gets a feature itself.
  const auto* const above = father ? father->Own<VisSGTextureMatrixFeature>() : nullptr;
  QOR4x4Matrix own;
  const bool hasOwn =
      SUCCEEDED(rep.GetAttribute(VisAttributeID_TextureMatrix, VisDataType_Matrix4x4Object, &own));
  if (!hasOwn && !above) return nullptr;
  auto* const feature = VisSGTextureMatrixFeature::Create(GetObserver());
  feature->Set(feature->Local, hasOwn);
  feature->Set(feature->HasParent, above);
  // Without a matrix of its own, the occurrence shares the father's object instead of copying it.
  feature->_matrix =
      hasOwn ? std::make_shared<const QOR4x4Matrix>(above ? *above->_matrix * own : own) : above->_matrix;
  return feature;
}

void VisSGTextureMatrixHandler::Notify(Node& top) {
  GetObserver().SendUpdateNotification(top, VisSGFeature_Material);
}
