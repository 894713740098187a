#pragma once

#include "Math/QORMathPoint.h"
#include "materials/VisMaterialKind.h"
#include "textures/IVisTexturePtr.h"

class QORGraphicMaterial;
class VisMaterial;

// Values of a material for code that knows its model and goes on whatever happens: a call that fails is
// reported with the name of the parameter, and a failed read answers the preset.
namespace VisMaterialValues {

QOR_EXPORT int GetInt(const VisMaterial& material, int index, int preset = 0);
QOR_EXPORT float GetFloat(const VisMaterial& material, int index, float preset = 0);
QOR_EXPORT QORMathVectorf GetColor(const VisMaterial& material, int index,
                                   const QORMathVectorf& preset = {1, 1, 1});
// With the modifier, where the parameter has one.
QOR_EXPORT float GetModifiedFloat(const VisMaterial& material, int index);
QOR_EXPORT QORMathVectorf GetModifiedColor(const VisMaterial& material, int index);
// The performance texture, else the texture, else null.
QOR_EXPORT IVisTexturePtr GetDrawnTexture(const VisMaterial& material, int index);

QOR_EXPORT void SetInt(VisMaterial& material, int index, int value);
QOR_EXPORT void SetFloat(VisMaterial& material, int index, float value);
QOR_EXPORT void SetColor(VisMaterial& material, int index, const QORMathVectorf& color);
// As many as the parameter has, of its type, with zeros after the last. One that is only a texture has none.
QOR_EXPORT void Set(VisMaterial& material, int index, const VisMaterialKind::Values& values);

// Whether the call succeeded.
QOR_EXPORT bool Check(HRESULT result, const char* call, const VisMaterial& material, int index);

// Gives a legacy material a copy of the parameter's texture, with its filters and wrappings. False, and no
// change, when it has none that can be an image.
QOR_EXPORT bool CopyTextureToLegacy(const VisMaterial& material, int index, bool keepAlpha,
                                    QORGraphicMaterial& legacy);
// The base colour as the ambient and diffuse one; or the parameter's texture, without alpha, on white.
QOR_EXPORT void CopyBaseColorToLegacy(const VisMaterial& material, int index, const QORMathVectorf& color,
                                      QORGraphicMaterial& legacy);

}  // namespace VisMaterialValues
