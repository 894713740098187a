/*
 * Defines the trace objects and the exported pointers through which other code reaches them.
 */
#include "base/QORVisTraces.h"

namespace {

// constinit demands initialization at compile time, so constructors of static objects elsewhere
// can use the traces already.
constinit QORTrace traceBuild("QORGviBuild", "Building reps of topological and geometrical objects");
constinit QORTrace traceDecode("QORGviDecode", "Decoding reps of topological and geometrical objects");
constinit QORTrace traceModify("QORGviModify", "Modifying reps of topological and geometrical objects");
constinit QORTrace traceGeomVisu("QORVisGeomVisu", "Do not use");
constinit QORTrace traceMaterial("QORVisMaterial", "Material management");
constinit QORTrace traceNewProp("QORVisNewProp", "New Graphic properties");
constinit QORTrace traceTexture("QORVisTexture", "Texture management");

}  // namespace

// A const at namespace scope is local to its file by default; the extern declarations in the
// header make these visible outside.
QORTrace* const dbgQORGviBuildRep = &traceBuild;
QORTrace* const dbgQORGviDecodeRep = &traceDecode;
QORTrace* const dbgQORGviModifyRep = &traceModify;
QORTrace* const dbgQORVisGeomVisu = &traceGeomVisu;
QORTrace* const dbgQORVisMaterial = &traceMaterial;
QORTrace* const dbgQORVisNewProp = &traceNewProp;
QORTrace* const dbgQORVisTexture = &traceTexture;
