#pragma once

class QORVizFaceVertices;
struct QORViz3DFaceView;

// Tangents and binormals for the vertices of a face, from the triangles with their texture coordinates; all
// arrays have 3 floats a vertex. A vertex of several triangles gets what the last one says. Where the face
// has no normals, those of the triangles serve.
void QORVizComputeTangents(const QORViz3DFaceView& face, const QORVizFaceVertices& vertices,
                           const float* textures, float* tangents, float* binormals);
