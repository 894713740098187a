#pragma once

class QORRep;
class QORStreamer;

// The record of a UV body or wire: that of its packed primitives, then what makes UV primitives of them.
// Tangents in polar codes come back as plain ones.
namespace UVRecords {

// False for other reps.
bool Write(QORStreamer& streamer, QORRep& rep);
// The rep is the caller's also when the streamer has become corrupted.
void Read(QORStreamer& streamer, QORRep*& rep);

}  // namespace UVRecords
