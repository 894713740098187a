#pragma once

struct QORViz3DFaceView;

// Tangents and binormals for the vertices of a face, from the triangles with their texture coordinates; all
// arrays have 3 floats a vertex. A vertex of several triangles gets what the last one says. The normals may
// be null: then the face has one, or the triangles' own ones serve.
void QORVizComputeTangents(const QORViz3DFaceView& face, const float* vertices, const float* normals,
                           const float* textures, float* tangents, float* binormals);
