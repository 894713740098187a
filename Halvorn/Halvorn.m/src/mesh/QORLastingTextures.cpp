/*
 * Picks the host's texture coordinates if it has any, else the buffer's own, and notes which, so
 * that a streamer can be told of the loss.
 */
#include "mesh/QORLastingTextures.h"

#include "mesh/QORVisTextureCoordinateSet.h"
#include "mesh/QORVizVertexBuffer.h"
#include "stream/QORStreamer.h"

QORLastingTextures::QORLastingTextures(const QORVizVertexBuffer& buffer) {
  const QORVisTextureCoordinateSet* const host = buffer.GetHostTextures();
  areAside = host && host->HasCoordinates();
  values = areAside ? host->GetCoordinates() : buffer.GetTexturesReadOnly();
  // Without values, dimension and count stay 0.
  if (!values) return;
  dimension = areAside ? host->GetDimension() : buffer.GetNumberOfTextureCoordinates();
  count = areAside ? host->GetNumberOfVertices() : buffer.GetNumberOfTextures();
}

void QORLastingTextures::ReportMapped(QORStreamer& streamer) {
  streamer.ReportLoss(
      "Files hold the texture coordinates of parts, and not those that a mapping operator shows");
}
