#pragma once

#include <cstdint>
#include <span>

#include "System/QORExport.h"

class QORGraphicPrimitive;
class QORRep;
struct VisSGOccurrenceUpdateData;

// What is new about a rep.
enum class QORChange : uint8_t {
  Primitives,          // some came, went or were replaced
  Vertices,            // of the same primitives, which keep their materials
  Shape,               // of a rep that has no list of primitives
  Arrays,              // others hold the same shape
  Extent,              // while what it draws with is right already
  TextureCoordinates,  // they were computed
  TextureMatrix,
  Place,
  Size,      // or levels of detail, or whether it is drawn at all
  Look,      // colour, thickness and the other attributes
  Settings,  // modes and layers
  PrimitiveLooks,
  Materials,
  MaterialReplaced,  // told before Materials, like the two of decals
  DecalAdded,
  DecalRemoved,
  PrimitiveMaterials
};

// Whoever has changed a rep, or what belongs to it, calls this afterwards. It knows who must hear of the
// change, in this order: the rep itself, which lets go of what it has worked out; its draw information; the
// supports that show it; observers of occurrences.
QOR_EXPORT void QORTellChange(QORRep& rep, QORChange change);
// Observers also want to know which primitives came and went.
QOR_EXPORT void QORTellChange(QORRep& rep, std::span<QORGraphicPrimitive* const> added,
                              std::span<QORGraphicPrimitive* const> removed);
// Filters, priorities and properties of which only observers keep anything.
QOR_EXPORT void QORTellChange(QORRep& rep, const VisSGOccurrenceUpdateData& change);
