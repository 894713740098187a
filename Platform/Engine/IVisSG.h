/*
 * Declares abstract interfaces through which callers walk and change a scene graph without knowing
 * its classes. A caller goes from node to node with the child and parent iterations, gets
 * primitives from a node's items, and reads each primitive as runs of vertices. QueryInterface
 * moves between the interfaces of an object, using the identifiers at the end. Results come back
 * through reference parameters and success through the HRESULT, so the HRESULT has to be looked at
 * first. Reference counting covers the interfaces; the item, attribute and description classes
 * have virtual destructors instead.
 */
#pragma once

#include "Engine/VisSGTypes.h"
#include "System/QORSysTypes.h"

// The scene graph as visitors and outside callers see it: nodes, primitives, cells and filters behind
// interfaces, whatever their classes.
//
// An implementation is an adapter of one pointer that lies in front of its object, in the same allocation.
// So the interfaces inherit singly and hold no data, and nobody deletes through them: use Release.
// Interfaces handed out carry one reference for the caller. Iterations keep their state in a pointer that
// belongs to the caller between Start and End.

class IVisSGCell;
class IVisSGNode;
class IVisSGPrimitive;
class QOR2DBoundingBox;
class QOR3DBoundingSphere;
class QORGraphicAttributeSet;
class VisGPGPUProgram;
class VisIndicesDescription;
class VisSGVisitor;
class VisVerticesDescription;
// An enumeration can be declared ahead only with its underlying type, which must be the same where
// it is defined.
enum QORSymbolType : uint16_t;

enum Vis3DBillboardType : int { Vis3DBillboardType_Cylindrical = 0, Vis3DBillboardType_Spherical = 1 };

// A run of points, lines or triangles of a primitive. Whoever gets an item deletes it.
class QOR_EXPORT VisSGPrimitiveItem {
 public:
  // Public and virtual, because items are deleted through this class, unlike the interfaces below.
  virtual ~VisSGPrimitiveItem();
  // One of VisDrawType.
  virtual unsigned GetConnectivityType() = 0;
  virtual unsigned GetNumberOfVertices() = 0;
  // The vertex counts from 0 and stays below GetNumberOfVertices. The value must have room for the
  // type asked for: three floats take 12 bytes.
  virtual HRESULT GetVertexComponent(unsigned vertex, _VisVertexComponent, _VisDataType, void* value) = 0;
  // The type in which a component is held; E_FAIL when the item doesn't carry it. Here: positions, and
  // normals of triangles, of three floats.
  virtual HRESULT GetVisDataTypeComponent(_VisVertexComponent, _VisDataType&);
};

// Attributes by identifier, converted from and to the caller's type.
class QOR_EXPORT VisSGAttribute {
 public:
  // The value is an untyped pointer in both directions, so the compiler can't notice when it
  // doesn't fit the data type passed beside it.
  virtual ~VisSGAttribute();
  virtual HRESULT GetValue(_VisAttributeID, _VisDataType, void* value) const = 0;
  virtual HRESULT SetValue(_VisAttributeID, _VisDataType, void* value) = 0;
};

// What a primitive is made from: vertices and index sets, each with its VisDrawType.
class QOR_EXPORT VisSGPrimitiveDescription {
 public:
  virtual ~VisSGPrimitiveDescription();
  virtual HRESULT SetVerticesDescription(VisVerticesDescription*) = 0;
  virtual HRESULT GetVerticesDescription(VisVerticesDescription*&) = 0;
  // Without a description the vertices are drawn in their order.
  virtual HRESULT AddIndicesDescription(VisIndicesDescription*, unsigned drawType) = 0;
  // Ask for the count first; the index of the next function runs from 0 to one below it.
  virtual HRESULT GetNumberOfIndicesDescription(unsigned& count) = 0;
  // Each set answers with its own draw type, so one primitive can mix, for instance, triangles and
  // lines.
  virtual HRESULT GetIndicesDescription(unsigned index, VisIndicesDescription*&, unsigned& drawType) = 0;
};

// The root of the interfaces. Callers depend on the order of the virtual functions, here and in
// the derived interfaces: inserting or moving one shifts the table entries, and code compiled
// against the old order then calls the wrong function.
class QOR_EXPORT IVisSGObject {
 public:
  // The out pointer is untyped, so the identifier must belong to the very interface that the
  // caller's variable has. What it hands out needs its own Release.
  virtual HRESULT QueryInterface(const GUID&, void** out) = 0;
  virtual uint32_t AddRef() = 0;
  // Gives up one reference. The caller must not use its pointer afterwards unless it holds another
  // reference.
  virtual uint32_t Release() = 0;
  // The object behind the interface, without a reference.
  virtual void* GetObject() = 0;

 protected:
  // Protected and not virtual, so deleting through an interface doesn't compile. Each derived
  // interface has to repeat this, since a destructor that the compiler supplies would be public
  // again.
  ~IVisSGObject() = default;
};

class QOR_EXPORT IVisSGNode : public IVisSGObject {
 public:
  // Start, then GetNext until there are no more children, then End, also when leaving early. The
  // state is passed by reference because the calls change it; two iterations at once need two
  // state variables.
  virtual HRESULT StartIterationOnChildren(void*& state) = 0;
  // The child comes with a reference, so a loop has to release each one, not just the last.
  virtual HRESULT GetNextChild(void*& state, IVisSGNode*&) = 0;
  virtual HRESULT EndIterationOnChildren(void*& state) = 0;
  // A node may hang below several parents, so the graph isn't a plain tree, and a walk from the
  // top can meet the same node more than once.
  virtual HRESULT StartIterationOnParents(void*& state) = 0;
  virtual HRESULT GetNextParent(void*& state, IVisSGNode*&) = 0;
  virtual HRESULT EndIterationOnParents(void*& state) = 0;
  // The value must point to storage of the type named by the second argument, as with
  // VisSGAttribute.
  virtual HRESULT GetAttribute(_VisAttributeID, _VisDataType, void* value) = 0;
  virtual HRESULT SetAttribute(_VisAttributeID, _VisDataType, void* value) = 0;
  virtual HRESULT Accept(VisSGVisitor&) = 0;

 protected:
  ~IVisSGNode() = default;
};

class QOR_EXPORT IVisSG2DNode : public IVisSGNode {
 public:
  // Not in IVisSGNode, because the bounds differ in type: a box for 2D, a sphere for 3D.
  virtual HRESULT GetBoundingElement(QOR2DBoundingBox&) = 0;

 protected:
  ~IVisSG2DNode() = default;
};

class QOR_EXPORT IVisSG2DNodeGroup : public IVisSG2DNode {
 public:
  // The parameter is the general node type, so the compiler also lets a 3D node through; only the
  // HRESULT can tell whether the group took the child.
  virtual HRESULT AddChild(IVisSGNode*) = 0;
  virtual HRESULT RemoveChild(IVisSGNode*) = 0;

 protected:
  ~IVisSG2DNodeGroup() = default;
};

class QOR_EXPORT IVisSG2DFixedSizeNodeGroup : public IVisSG2DNodeGroup {
 public:
  virtual HRESULT SetScaleFactor(float) = 0;
  virtual HRESULT GetScaleFactor(float&) = 0;
  // Ends with ResetInvariantPoint, which takes no coordinates; setting the point to 0, 0 is a
  // different request.
  virtual HRESULT SetInvariantPoint(float x, float y) = 0;
  virtual HRESULT ResetInvariantPoint() = 0;
  virtual HRESULT GetInvariantPoint(float& x, float& y) = 0;

 protected:
  ~IVisSG2DFixedSizeNodeGroup() = default;
};

// An item stands for one primitive of the node.
class QOR_EXPORT IVisSG2DPrimitiveIterator : public IVisSG2DNode {
 public:
  virtual HRESULT StartIteration(void*& state) = 0;
  // The state carries the iteration and the item names the current primitive. Only the item goes
  // on to the two functions below.
  virtual HRESULT GetNext(void*& state, void*& item) = 0;
  virtual HRESULT EndIteration(void*& state) = 0;
  virtual HRESULT GetPrimitive(void* item, IVisSGPrimitive*&) = 0;
  // Takes the item and not the primitive, because the attributes belong to the primitive's place
  // in this node.
  virtual HRESULT GetPrimitiveAttribute(void* item, _VisAttributeID, _VisDataType, void* value) = 0;

 protected:
  ~IVisSG2DPrimitiveIterator() = default;
};

class QOR_EXPORT IVisSG2DPrimitiveGroup : public IVisSG2DPrimitiveIterator {
 public:
  // The attributes come along with the primitive here. The 3D group instead answers an item, and
  // its attributes are set afterwards.
  virtual HRESULT AddPrimitive(IVisSGPrimitive*, const QORGraphicAttributeSet&) = 0;
  // Identifies the entry by the primitive, not by an item of an iteration.
  virtual HRESULT RemovePrimitive(IVisSGPrimitive*) = 0;
  virtual HRESULT SetBoundingElement(const QOR2DBoundingBox&) = 0;

 protected:
  ~IVisSG2DPrimitiveGroup() = default;
};

class QOR_EXPORT IVisSG3DNode : public IVisSGNode {
 public:
  virtual HRESULT GetBoundingElement(QOR3DBoundingSphere&) = 0;

 protected:
  ~IVisSG3DNode() = default;
};

// Repeats the functions of the 2D group instead of sharing a base with it, since single
// inheritance leaves room for only the 3D node above it.
class QOR_EXPORT IVisSG3DNodeGroup : public IVisSG3DNode {
 public:
  virtual HRESULT AddChild(IVisSGNode*) = 0;
  virtual HRESULT RemoveChild(IVisSGNode*) = 0;

 protected:
  ~IVisSG3DNodeGroup() = default;
};

// A group itself, so its children are added and removed as in any other 3D group.
class QOR_EXPORT IVisSG3DBillboard : public IVisSG3DNodeGroup {
 public:
  virtual HRESULT GetBillboardType(Vis3DBillboardType&) = 0;
  virtual HRESULT SetBillboardType(Vis3DBillboardType) = 0;

 protected:
  ~IVisSG3DBillboard() = default;
};

// A group has one scale factor; the forms with a number of their own serve it too.
class QOR_EXPORT IVisSG3DFixedSizeNodeGroup : public IVisSG3DNodeGroup {
 public:
  virtual HRESULT SetScaleFactor(float) = 0;
  virtual HRESULT GetScaleFactor(float&) = 0;
  virtual HRESULT SetMinScaleFactor(float) = 0;
  virtual HRESULT SetMaxScaleFactor(float) = 0;
  // Reads in one call what the two setters above take separately.
  virtual HRESULT GetScaleFactors(float& min, float& max) = 0;
  virtual HRESULT SetInvariantPoint(float x, float y, float z) = 0;
  virtual HRESULT ResetInvariantPoint() = 0;
  virtual HRESULT GetInvariantPoint(float& x, float& y, float& z) = 0;

 protected:
  ~IVisSG3DFixedSizeNodeGroup() = default;
};

class QOR_EXPORT IVisSG3DPrimitiveIterator : public IVisSG3DNode {
 public:
  virtual HRESULT StartIteration(void*& state) = 0;
  // Follows the same protocol as the 2D iterator: the state belongs to the iteration, the item to
  // the current primitive.
  virtual HRESULT GetNext(void*& state, void*& item) = 0;
  virtual HRESULT EndIteration(void*& state) = 0;
  virtual HRESULT GetPrimitive(void* item, IVisSGPrimitive*&) = 0;
  virtual HRESULT GetPrimitiveAttribute(void* item, _VisAttributeID, _VisDataType, void* value) = 0;

 protected:
  ~IVisSG3DPrimitiveIterator() = default;
};

class QOR_EXPORT IVisSG3DPrimitiveGroup : public IVisSG3DPrimitiveIterator {
 public:
  // Keep the item if attributes are to follow: SetPrimitiveAttribute needs it and doesn't accept
  // the primitive.
  virtual HRESULT AddPrimitive(IVisSGPrimitive*, void*& item) = 0;
  virtual HRESULT SetPrimitiveAttribute(void* item, _VisAttributeID, _VisDataType, void* value) = 0;
  virtual HRESULT RemovePrimitive(IVisSGPrimitive*) = 0;
  // The caller supplies the sphere, and GetBoundingElement from the 3D node is its counterpart.
  virtual HRESULT SetBoundingElement(const QOR3DBoundingSphere&) = 0;

 protected:
  ~IVisSG3DPrimitiveGroup() = default;
};

// The faces, edges and points of one modelled body, also by kind.
class QOR_EXPORT IVisSG3DBody : public IVisSG3DPrimitiveIterator {
 public:
  // The count holds for one kind only, so ask again for each kind before running an index up to it
  // with GetElement.
  virtual HRESULT GetNumberOfElements(int kind, unsigned& count) = 0;
  // An element is reached directly, without an iteration state, and comes with a reference to
  // release.
  virtual HRESULT GetElement(int kind, unsigned index, IVisSGPrimitive*&) = 0;

 protected:
  ~IVisSG3DBody() = default;
};

class QOR_EXPORT IVisSGPrimitive : public IVisSGObject {
 public:
  virtual HRESULT GetId(unsigned&) = 0;
  // The mask selects VisDrawType values; strips, loops and fans outside it come as lines or triangles.
  virtual HRESULT StartIteration(void*& state, unsigned typeMask) = 0;
  // The item is deleted by the caller, not released: it isn't an IVisSGObject and has no reference
  // count.
  virtual HRESULT GetNext(void*& state, VisSGPrimitiveItem*&) = 0;
  virtual HRESULT EndIteration(void*& state) = 0;
  // Accept makes the other four calls. They are separate for nodes, which put the primitive's attributes in
  // between.
  virtual HRESULT Accept(VisSGVisitor&) = 0;
  // Beside the HRESULT, goOn tells the caller whether to continue, so a caller that makes the
  // separate calls has to look at both.
  virtual HRESULT BeginVisit(VisSGVisitor&, bool& goOn) = 0;
  virtual HRESULT PrepareVisit(VisSGVisitor&) = 0;
  virtual HRESULT Visit(VisSGVisitor&, bool& goOn) = 0;
  virtual HRESULT EndVisit(VisSGVisitor&) = 0;

 protected:
  ~IVisSGPrimitive() = default;
};

// Adds no functions. Its use is its identifier: QueryInterface with it tells whether a primitive
// is a 2D one.
class QOR_EXPORT IVisSG2DPrimitive : public IVisSGPrimitive {
 protected:
  ~IVisSG2DPrimitive() = default;
};

class QOR_EXPORT IVisSG2DPolyline : public IVisSG2DPrimitive {
 public:
  virtual HRESULT GetNumberOfPoints(unsigned&) = 0;
  // Writes one point, so xy needs room for two floats; the index stays below GetNumberOfPoints.
  virtual HRESULT GetPoint(unsigned index, float* xy) = 0;

 protected:
  ~IVisSG2DPolyline() = default;
};

class QOR_EXPORT IVisSG2DPoint : public IVisSG2DPrimitive {
 public:
  virtual HRESULT SetSymbolType(QORSymbolType) = 0;
  virtual HRESULT GetSymbolType(QORSymbolType&) = 0;

 protected:
  ~IVisSG2DPoint() = default;
};

class QOR_EXPORT IVisSG3DPrimitive : public IVisSGPrimitive {
 protected:
  ~IVisSG3DPrimitive() = default;
};

// Curves and meshes are separate branches below the 3D primitive. A polyline converts to a curve
// and a face to a mesh without a query, but going down needs QueryInterface.
class QOR_EXPORT IVisSG3DCurve : public IVisSG3DPrimitive {
 protected:
  ~IVisSG3DCurve() = default;
};

class QOR_EXPORT IVisSG3DPolyline : public IVisSG3DCurve {
 protected:
  ~IVisSG3DPolyline() = default;
};

class QOR_EXPORT IVisSG3DMesh : public IVisSG3DPrimitive {
 protected:
  ~IVisSG3DMesh() = default;
};

class QOR_EXPORT IVisSG3DFace : public IVisSG3DMesh {
 protected:
  ~IVisSG3DFace() = default;
};

// Has the same two functions as the 2D point but is unrelated to it, so a pointer to one can't
// serve as the other.
class QOR_EXPORT IVisSG3DPoint : public IVisSG3DPrimitive {
 public:
  virtual HRESULT SetSymbolType(QORSymbolType) = 0;
  virtual HRESULT GetSymbolType(QORSymbolType&) = 0;

 protected:
  ~IVisSG3DPoint() = default;
};

// A third branch beside curves and meshes: a custom primitive doesn't convert to IVisSG3DMesh,
// even when it draws triangles.
class QOR_EXPORT IVisSGTessellatedPrimitive : public IVisSG3DPrimitive {
 protected:
  ~IVisSGTessellatedPrimitive() = default;
};

class QOR_EXPORT IVisSGCustomPrimitive : public IVisSGTessellatedPrimitive {
 public:
  virtual HRESULT GetVerticesDescription(VisVerticesDescription*&) = 0;
  virtual HRESULT GetNumberOfIndicesDescription(unsigned& count) = 0;
  // The counterpart of GetIndicesDescription in VisSGPrimitiveDescription, under another name but
  // with the same arguments.
  virtual HRESULT RetrieveIndicesDescription(unsigned index, VisIndicesDescription*&, unsigned& drawType) = 0;

 protected:
  ~IVisSGCustomPrimitive() = default;
};

class QOR_EXPORT IVisSGGPGPUPrimitive : public IVisSGCustomPrimitive {
 public:
  // Has no enumerators, but with int as its fixed underlying type it can hold any int, by way of a
  // cast.
  enum VisGPGPUProgramType : int {};

  virtual HRESULT SetVisGPGPUProgram(VisGPGPUProgram*) = 0;
  virtual HRESULT DetachVisGPGPUProgram(VisGPGPUProgramType) = 0;
  // The overload for plain numbers. An int lands here as well, since it doesn't convert to the
  // enumeration by itself; only a value of that type picks the function above.
  virtual HRESULT DetachVisGPGPUProgram(unsigned type) = 0;
  virtual HRESULT EnableComputation(bool) = 0;
  virtual HRESULT SetProgramArgument(void*) = 0;
  virtual HRESULT GetProgramArgument(void*&) = 0;

 protected:
  ~IVisSGGPGPUPrimitive() = default;
};

// A primitive as an element of a topology, with its neighbours.
class QOR_EXPORT IVisSGCell : public IVisSGObject {
 public:
  virtual HRESULT GetDimension(unsigned&) = 0;
  // Takes a data type and an untyped value, unlike the id of a primitive, which is a plain
  // unsigned.
  virtual HRESULT GetId(_VisDataType, void* value) = 0;
  virtual HRESULT StartIteration(void*& state) = 0;
  // Hands out neighbours as cells again, so a walk over the topology can go on from each of them;
  // it must remember the visited ones, or it may run in circles.
  virtual HRESULT GetNext(void*& state, IVisSGCell*&) = 0;
  virtual HRESULT EndIteration(void*& state) = 0;

 protected:
  ~IVisSGCell() = default;
};

// Derives from the object and not from the node, so a filter offers no children, attributes or
// Accept through this interface.
class QOR_EXPORT IVisSGFilter : public IVisSGObject {
 protected:
  ~IVisSGFilter() = default;
};
// This and the filters below add no functions, so the identifier is what tells them apart.
class QOR_EXPORT IVisSG2DModeFilter : public IVisSGFilter {
 protected:
  ~IVisSG2DModeFilter() = default;
};
class QOR_EXPORT IVisSGAnnotation : public IVisSGFilter {
 protected:
  ~IVisSGAnnotation() = default;
};
class QOR_EXPORT IVisSGScissorFilter : public IVisSGFilter {
 protected:
  ~IVisSGScissorFilter() = default;
};
class QOR_EXPORT IVisSGClippingFilter : public IVisSGFilter {
 protected:
  ~IVisSGClippingFilter() = default;
};
class QOR_EXPORT IVisSGContextFilter : public IVisSGFilter {
 protected:
  ~IVisSGContextFilter() = default;
};
class QOR_EXPORT IVisSGCurveClippingFilter : public IVisSGFilter {
 protected:
  ~IVisSGCurveClippingFilter() = default;
};
class QOR_EXPORT IVisSGLayerFilter : public IVisSGFilter {
 protected:
  ~IVisSGLayerFilter() = default;
};

// Builds an identifier at compile time by replacing the last byte of a common GUID, so 0x1A makes
// its text end in 1A. The identifiers differ only in that byte, which leaves room for 256
// interfaces.
constexpr GUID VisSGInterfaceId(uint8_t number) {
  GUID id = QORMakeGuid("{CEE3F75E-FDA6-4C13-8C7D-F50AC1FEE900}");
  id.Data4[7] = number;
  return id;
}

// Each number must stay unique and keep its interface, because callers have the identifier
// compiled in. Being inline, the constants can stand in a header without multiple definitions.
inline constexpr GUID IID_IVisSGObject = VisSGInterfaceId(0x00);
inline constexpr GUID IID_IVisSGNode = VisSGInterfaceId(0x01);
inline constexpr GUID IID_IVisSG2DNode = VisSGInterfaceId(0x02);
inline constexpr GUID IID_IVisSG2DNodeGroup = VisSGInterfaceId(0x03);
inline constexpr GUID IID_IVisSG2DFixedSizeNodeGroup = VisSGInterfaceId(0x04);
inline constexpr GUID IID_IVisSG2DPrimitiveIterator = VisSGInterfaceId(0x05);
inline constexpr GUID IID_IVisSG2DPrimitiveGroup = VisSGInterfaceId(0x06);
inline constexpr GUID IID_IVisSG3DNode = VisSGInterfaceId(0x07);
inline constexpr GUID IID_IVisSG3DNodeGroup = VisSGInterfaceId(0x08);
inline constexpr GUID IID_IVisSG3DBillboard = VisSGInterfaceId(0x09);
inline constexpr GUID IID_IVisSG3DFixedSizeNodeGroup = VisSGInterfaceId(0x0A);
inline constexpr GUID IID_IVisSG3DPrimitiveIterator = VisSGInterfaceId(0x0B);
inline constexpr GUID IID_IVisSG3DPrimitiveGroup = VisSGInterfaceId(0x0C);
inline constexpr GUID IID_IVisSG3DBody = VisSGInterfaceId(0x0D);
inline constexpr GUID IID_IVisSGPrimitive = VisSGInterfaceId(0x0E);
inline constexpr GUID IID_IVisSG2DPrimitive = VisSGInterfaceId(0x0F);
inline constexpr GUID IID_IVisSG2DPolyline = VisSGInterfaceId(0x10);
inline constexpr GUID IID_IVisSG2DPoint = VisSGInterfaceId(0x11);
inline constexpr GUID IID_IVisSG3DPrimitive = VisSGInterfaceId(0x12);
inline constexpr GUID IID_IVisSG3DCurve = VisSGInterfaceId(0x13);
inline constexpr GUID IID_IVisSG3DPolyline = VisSGInterfaceId(0x14);
inline constexpr GUID IID_IVisSG3DMesh = VisSGInterfaceId(0x15);
inline constexpr GUID IID_IVisSG3DFace = VisSGInterfaceId(0x16);
inline constexpr GUID IID_IVisSG3DPoint = VisSGInterfaceId(0x17);
inline constexpr GUID IID_IVisSGTessellatedPrimitive = VisSGInterfaceId(0x18);
inline constexpr GUID IID_IVisSGCustomPrimitive = VisSGInterfaceId(0x19);
inline constexpr GUID IID_IVisSGGPGPUPrimitive = VisSGInterfaceId(0x1A);
inline constexpr GUID IID_IVisSGCell = VisSGInterfaceId(0x1B);
inline constexpr GUID IID_IVisSGFilter = VisSGInterfaceId(0x1C);
inline constexpr GUID IID_IVisSG2DModeFilter = VisSGInterfaceId(0x1D);
inline constexpr GUID IID_IVisSGAnnotation = VisSGInterfaceId(0x1E);
inline constexpr GUID IID_IVisSGScissorFilter = VisSGInterfaceId(0x1F);
inline constexpr GUID IID_IVisSGClippingFilter = VisSGInterfaceId(0x20);
inline constexpr GUID IID_IVisSGContextFilter = VisSGInterfaceId(0x21);
inline constexpr GUID IID_IVisSGCurveClippingFilter = VisSGInterfaceId(0x22);
// The highest number in use; a new interface takes 0x24, wherever it stands in the hierarchy.
inline constexpr GUID IID_IVisSGLayerFilter = VisSGInterfaceId(0x23);
