#pragma once

#include <bit>
#include <cstdint>

#include "geometry/QOR4x4Matrix.h"
#include "graph/QORGraphicAttributeSet.h"

class IVisTexture;
class QORDecalProjector;
class QORGraphicMaterial;

// What a display list is made of: pairs of an opcode and a value. The culling render writes them, the draw
// render obeys them one by one.

// The value is the primitive or the pointer to what the comment names, unless a number is mentioned. Where
// several codes are left out, the code of an element with textures is the plain one plus the dimension of the
// texture.
struct QORDLOpcode {
  enum : int {
    LightSource = 0,
    Marker3D = 1,
    VizMarker3D = 2,
    VizIndexedMarker3D = 3,
    Line3D = 4,
    VizLine3D = 5,
    VizUVLine3D = 6,
    IndexedLine3D = 7,
    BufferedIndexedLine3D = 8,
    Edge3D = 9,
    VizEdge3D = 10,
    VizUVEdge3D = 11,
    BufferedEdge3D = 12,
    Face3D = 13,
    VizFace3D = 16,
    VizUVFace3D = 19,
    BufferedFace3D = 20,
    PlanarFace3D = 23,
    Cylinder3D = 26,
    CurvedPipe3D = 29,
    Mirror3D = 32,
    DynamicGP = 35,
    VizDynamicPrimitive = 36,
    PrimitiveSet = 37,
    Voxel = 38,  // three more records of this code follow: the eye's point and sight, and a scale as a float
    NewPrimitive = 39,  // VisPrimitive
    VertexAssembly = 40,
    ShaderOption = 41,  // number
    SimpleDraw = 42,    // vIndexBufferRange
    BeginMultipleDraw = 44,
    EndMultipleDraw = 46,
    OOCPointCloud = 47,
    Marker2D = 48,
    Line2D = 49,
    Rectangle2D = 50,
    Polygon2D = 51,
    GeometricText2D = 52,
    QuadStrip2D = 53,
    ArcEllipse2D = 54,
    ArcCircle2D = 55,

    PushMatrix = 56,    // QOR4x4Matrix
    PushMatrix2D = 57,  // QOR3x3Matrix
    PopMatrix = 58,
    Reference = 59,             // number
    AttributeColor = 60,        // the second word of an attribute set; the first follows
    Attribute = 61,             // the first word
    Facing = 62,                // of the cylinder that follows: 1 or 2
    Refinement = 63,            // number
    Quality = 64,               // float
    BufferIndex = 65,           // of the face that follows, a number
    VertexBuffer = 66,          // QORVizVertexBuffer
    ToleranceScale = 67,        // number, see QORDLValue::FromToleranceScale
    PolygonMode = 68,           // number
    PolygonOffset = 69,         // number
    ClippingMode = 70,          // number
    AllElementInZMode = 71,     // number
    NormalColumn = 72,          // four floats: what gives the depth component of a normal
    Furtive = 73,               // number
    Material = 74,              // QORGraphicMaterial; null, 1: none; 2: the same as before
    NewMaterial = 75,           // VisMaterial
    MaterialApplication = 76,   // VisMaterialApplication
    Viewpoint = 77,             // QORViewpoint in the frame of the elements that follow
    Viewport = 78,              // QORViewport
    TextCounter = 79,           // pointer to the number of characters in the list
    ColorMask = 80,             // number
    Dialog = 81,                // 1 begins, 0 ends the elements of dialogs
    AlphaFilterRatio = 82,      // float
    BackFaceCullingMode = 83,   // number
    TwoSidedLightingMode = 84,  // number
    Inside = 85,                // number
    RepViewMode = 86,           // number, negative at the end
    OutlineComputation = 87,    // number
    PushTextureMatrix = 88,     // QOR4x4Matrix
    PopTextureMatrix = 89,
    UVTransform = 90,         // four floats
    IBLParameters = 91,       // QORMaterialIBLParameters
    LightingProperties = 92,  // QORDLLightingProperties
    ChannelTexture = 93,      // QORDLChannelTexture
    PushDecal = 94,           // QORDLDecal
    PopDecal = 95,            // QORDecalProjector
    UVAssociation = 96,       // number: the slot below, the hash of the set's name above
    WorldScale = 97,          // QORMathVector
    RenderingMode = 98,       // number
    PointType = 99,           // number
    PointSize = 100,          // float
    BeginSlaveWindow = 101,   // number of the window that leaves out what is between
    EndSlaveWindow = 102,
    Depth = 103,                // float: of a transparent rep in clipping coordinates
    InstanceCount = 104,        // number, 0 ends
    InstanceBuffer = 105,       // VisRawBuffer, null ends
    BoneTransformations = 106,  // VisRawBuffer
    BoneCount = 107,            // number
    BonePositions = 108,        // VisRawBuffer
    BoneInstanceCount = 109,    // number
    BeginSurfacicRep = 110,     // QORDLSolid: below cuts with caps, of the faces that follow; else null
    EndSurfacicRep = 111,       // what follows is part of no solid
    IndirectDrawCount = 112,    // number
    IndirectDrawBuffer = 113,   // VisRawBuffer
    RayTracingFilter = 114,     // number: 3 and 4 around a rep, 2 and 0 around a surfacic one
    DrawLayer = 115,            // number
    DrawPriority = 116,         // number
    GeomIndex = 117,            // number
    RepLayerNumber = 118,       // number
    OnPath = 119,               // a QORShownOnPath
    MarkStep = 120,             // a QORMarkStep

    // Clipping: an end and a begin of each kind. The value is the filter, for planes a VisClipPlaneDesc.
    EndScissor = 121,    // of a polygon
    UnsetScissor = 122,  // of a rectangle
    EndClippingPlanes = 123,
    EndClippingSections = 124,
    EndElementSections = 125,
    EndClippingVolumes = 126,
    EndHighlight = 127,
    EndCurveClipping = 128,
    EndClippingSpheres = 129,
    Scissor = 130,     // floats of a polygon, see DrawScissor
    SetScissor = 131,  // QORScissorStruct
    ClippingPlanes = 132,
    ClippingSections = 133,
    ElementSections = 134,
    ClippingVolumes = 135,
    Highlight = 136,
    CurveClipping = 137,
    ClippingSpheres = 138,

    ImposedLook = 140,  // QORImposedLook: takes the place of the one before

    GPGPUPrimitive = 141
  };
};

// Numbers in the place of a pointer.
struct QORDLValue {
  static void* From(int32_t number) { return reinterpret_cast<void*>(static_cast<intptr_t>(number)); }
  static void* From(uint32_t number) { return From(static_cast<int32_t>(number)); }
  static void* From(float number) {
    return reinterpret_cast<void*>(static_cast<uintptr_t>(std::bit_cast<uint32_t>(number)));
  }
  static int32_t ToInt(const void* value) { return static_cast<int32_t>(reinterpret_cast<intptr_t>(value)); }
  static uint32_t ToUnsigned(const void* value) { return static_cast<uint32_t>(ToInt(value)); }
  static float ToFloat(const void* value) { return std::bit_cast<float>(ToUnsigned(value)); }

  // A scale from 1 on is rounded, a smaller one stands as minus its millionths.
  static void* FromToleranceScale(float scale) {
    constexpr float Largest = 1e9f;
    scale = scale > Largest ? Largest : scale > 0 ? scale : 0;
    return From(static_cast<int32_t>(scale >= 1 ? scale + 0.5 : -static_cast<double>(scale) * 1e6));
  }
  static float ToToleranceScale(const void* value) {
    const int32_t number = ToInt(value);
    return number >= 1 ? static_cast<float>(number) : static_cast<float>(-number / 1e6);
  }
};

// All faces of one rep in one place, whichever lists they are in. Once the lists are complete it tells about
// all of them.
struct QORDLSolid {
  // Of the first face.
  QORGraphicAttributeSet attributes;
  const void *material, *visMaterial;

  bool isMixed = false;      // others look otherwise
  bool isScattered = false;  // over several lists
};

struct QORDLLightingProperties {
  uint32_t value;
  uint32_t flags;
};

struct QORDLChannelTexture {
  IVisTexture* texture;
  uint8_t channel;
};

struct QORDLDecal {
  const QORDecalProjector* projector;
  QORGraphicMaterial* material;
  QOR4x4Matrix matrix;
  float placement[4];
};

// Pixels, counted from the lower left corner.
struct QORScissorStruct {
  int32_t x;
  int32_t y;
  int32_t width;
  int32_t height;
};
