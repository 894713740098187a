/*
 * Asks the stream's container to bear the passing memory of a long text, and turns a refusal into
 * a corrupted stream.
 */
#include "stream/QmvCharges.h"

#include "format/QORQMVContainer.h"
#include "stream/QORStreamer.h"

bool QmvCharges::ChargeText(QORStreamer& streamer, uint64_t length) {
  constexpr uint64_t ShortText = 4096, MemoryPerByte = 80;
  QORQMVContainer* const file = streamer.GetQMVContainer();
  // A stream without a container is never charged; a text of 4096 bytes asks for 327680.
  if (file && length >= ShortText && !file->SpendBriefly(MemoryPerByte * length)) streamer.SetCorrupted();
  return !streamer.IsCorrupted();
}
