#pragma once

#include <cstdint>

// The symbol that marks a point. Its size on the screen does not depend on the zoom.
enum QORSymbolType : uint16_t {
  NOTUSED,
  CROSS,
  PLUS,
  CONCENTRIC,
  COINCIDENT,
  FULLCIRCLE,
  FULLSQUARE,
  STAR,
  DOT,
  SMALLDOT,
  MISC1,
  MISC2,
  FULLCIRCLE2,
  FULLSQUARE2,
  OPEN_ARROW,
  UNFILLED_ARROW,
  BLANKED_ARROW,
  FILLED_ARROW,
  UNFILLED_CIRCLE,
  BLANKED_CIRCLE,
  FILLED_CIRCLE,
  CROSSED_CIRCLE,
  BLANKED_SQUARE,
  FILLED_SQUARE,
  BLANKED_TRIANGLE,
  FILLED_TRIANGLE,
  MANIPULATOR_SQUARE,
  MANIPULATOR_DIAMOND,
  MANIPULATOR_CIRCLE,
  MANIPULATOR_TRIANGLE
};

// Which point of a text lies at its position: left, centre or right; on the lower edge, the base line or the
// upper edge of its box.
enum QORAnchorPoint : int {
  BOTTOMLEFT,
  BOTTOMCENTER,
  BOTTOMRIGHT,
  BASELEFT,
  BASECENTER,
  BASERIGHT,
  TOPLEFT,
  TOPCENTER,
  TOPRIGHT
};

// How the points of a line are joined.
enum QORLineKind : int { QORLineSegments = 0, QORLineOpen = 1, QORLineClosed = 2 };

// What is drawn of a rectangle, a polygon or an arc.
enum QORFillMode : int { QOROutlined = 0, QORFilled = 1 };

// What becomes of the points that lines and markers are given. Borrowed ones must outlive the primitive.
enum QORPointsMode : int { QORBorrowPoints = 0, QORCopyPoints = 1 };

// The same for the arrays of a face, as bits. An array is borrowed unless it is copied or adopted; adopted
// ones come from malloc. A host that moves the vertices of a borrowed one tells it through an edit helper of
// the primitive: picks look for them where they were before.
enum QORFaceArraysMode : char {
  QORCopyPositions = 0x01,
  QORAdoptPositions = 0x02,
  QORCopyNormals = 0x04,
  QORAdoptNormals = 0x08,
  QORCopyTextureCoordinates = 0x10,
  QORAdoptTextureCoordinates = 0x20,

  QORBorrowArrays = 0,
  QORCopyArrays = QORCopyPositions | QORCopyNormals | QORCopyTextureCoordinates,
  QORAdoptArrays = QORAdoptPositions | QORAdoptNormals | QORAdoptTextureCoordinates
};

// How far a polyline was refined; two points so far apart that they stand for an endless line are marked.
enum TessFlag : int { TessNone, TessDone, TessInfinite, TessKept };

// The answer of an edit helper that is asked to change a primitive where it lies.
enum GPEditAuthorization : int {
  GPEditAllowed = 0,
  GPEditVertexBufferShared = 1,
  GPEditNoPrimitiveOrRep = 2,
  GPEditNotInRep = 3,
  GPEditSharedByReps = 4,
  GPEditRepNotInEditMode = 5,
  GPEditAlreadyInEdition = 6,
  GPEditUnchecked = 7
};
