#pragma once

#include <cstddef>
#include <vector>

class QORRep;
class QORStreamer;
class QORVizSurfacicRepProxy;

// Reps that take the place of others on their way into a file or out of it.
namespace RepSubstitutes {

// A new rep, or null where the rep itself will do. UV reps become surfacic or mono-wire ones unless the file
// codes UV geometry; shapes follow the switches of SGUseCanonicalReps.
QORRep* ForWriting(QORRep& rep, QORStreamer& streamer);
// Whether a switch asks for anything.
bool ActsOnReading();
// The rep, which has no parents yet, or the one that it has been destroyed for.
QORRep* AfterReading(QORRep& rep);

// The surfacic reps of what a file holds, each once, in an order that only depends on the file.
std::vector<QORRep*> FindBodies(QORRep& root);
// Null for a body that no proxy would show whole.
QORVizSurfacicRepProxy* MakeProxy(QORRep& body);
// Whether the body has as many faces and edges as the proxy.
bool IsFullRep(QORRep& body, QORRep& proxy);
// For saving: the body gets the texture coordinates that a mapping operator has computed for the proxy,
// unless it has others, which is reported.
void TakeComputedTextures(QORRep& body, QORVizSurfacicRepProxy& proxy, QORStreamer& streamer);
// Alike for a body and its proxy, and hardly for others.
size_t GetShapeSum(QORRep& rep);

}  // namespace RepSubstitutes
