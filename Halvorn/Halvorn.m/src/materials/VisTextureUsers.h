#pragma once

class IVisTexture;
class IVisTexturePtr;
class VisMaterial;

// Knows which materials have a texture, so that they hear of new texels.
namespace VisTextureUsers {
// Counted: a material may have one texture several times. Nothing happens without a texture.
void Add(const IVisTexturePtr& texture, VisMaterial& material);
void Remove(const IVisTexturePtr& texture, VisMaterial& material);
// On the thread that has changed the texture.
void TellNewTexels(const IVisTexture& texture);
}  // namespace VisTextureUsers
