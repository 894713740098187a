/*
 * Holds the fixed words that material documents and parameter names are made of, so that writing
 * and reading use the same spelling. The serializer takes its keys and its wrapping and filter
 * words from here, and the macro below derives nearly all of them from their identifiers. A word
 * is part of the stored format: changing one means that documents written before no longer match
 * it.
 */
#pragma once

// The words of material documents and the names of parameters: g_X is "X".
struct VisMaterialStrings {
  static constexpr const char* g_Empty = "";
  // These are written out because their text differs from their identifier, which the macro can't
  // do.
  static constexpr const char* g_KVPBR2019x = "KVPBR";
  static constexpr const char* g_KVPBR2021x = "KVPBR 2021x";
  static constexpr const char* g_KVPBR2022x = "KVPBR 2022x";

// QORMaterialString(albedo) becomes g_albedo = "albedo": ## joins the identifier and # makes the
// text, so the two can't drift apart. Neither expands its argument, so a macro of the same name
// elsewhere doesn't alter the word.
#define QORMaterialString(text) static constexpr const char* g_##text = #text
  // Types of materials.
  QORMaterialString(EVisuPBR);
  QORMaterialString(Physical);
  QORMaterialString(Phong);

  // Keys of documents.
  QORMaterialString(type);
  // Holds a number or a list, for parameters that are written as objects.
  QORMaterialString(value);
  // An index into "textures". It differs from the parameter name Texture below only by its case,
  // which counts.
  QORMaterialString(texture);
  // All multipliers first, then all addends.
  QORMaterialString(MADCoefficients);
  QORMaterialString(UVSlot);
  QORMaterialString(materials);
  // With "materials", "textures" and "binaries" this names the lists at the root of a document.
  QORMaterialString(images);
  QORMaterialString(textures);
  QORMaterialString(binaries);
  QORMaterialString(mappings);
  QORMaterialString(uvSlots);
  QORMaterialString(slot);
  // A keyword can be used here because the macro only makes g_operator and a string out of it.
  QORMaterialString(operator);
  QORMaterialString(transform);
  // Six numbers: U axis, V axis and origin.
  QORMaterialString(uvTransform);
  QORMaterialString(uvTrfSemantic);
  // An index into "images", found in a texture's node.
  QORMaterialString(image);
  QORMaterialString(uWrap);
  QORMaterialString(vWrap);
  // Also tells the filter between levels, which magFilter never does when written.
  QORMaterialString(minFilter);
  QORMaterialString(magFilter);
  QORMaterialString(borderColor);

  // Wrappings and filters.
  QORMaterialString(REPEAT);
  QORMaterialString(CLAMP_TO_EDGE);
  QORMaterialString(CLAMP_TO_BORDER);
  QORMaterialString(MIRROR);
  QORMaterialString(MIRROR_ONCE);
  // The first word filters within a level and the last between levels. Reading relies on this
  // build: it tests the start of the name and looks for the part with MIPMAP.
  QORMaterialString(NEAREST_MIPMAP_NEAREST);
  QORMaterialString(NEAREST_MIPMAP_LINEAR);
  QORMaterialString(LINEAR_MIPMAP_NEAREST);
  QORMaterialString(LINEAR_MIPMAP_LINEAR);
  // The plain names mean no filtering between levels when they stand in minFilter.
  QORMaterialString(NEAREST);
  QORMaterialString(LINEAR);

  // Parameters of all models.
  QORMaterialString(IsAlphaTestEnabled);
  QORMaterialString(UseAlphaDiffuseChannel);

  // Of the basic model.
  QORMaterialString(AmbientColor);
  // The summary of a material spells this and other parameter names out itself, so a new spelling
  // has to be made there as well.
  QORMaterialString(DiffuseColor);
  QORMaterialString(SpecularColor);
  QORMaterialString(AmbientCoeff);
  QORMaterialString(DiffuseCoeff);
  QORMaterialString(SpecularCoeff);
  QORMaterialString(TransparencyCoeff);
  QORMaterialString(ReflectionCoeff);
  QORMaterialString(ShininessCoeff);
  QORMaterialString(Texture);
  QORMaterialString(TextureFunction);
  QORMaterialString(TextureMapping);
  QORMaterialString(ProjectionPlaneS);
  QORMaterialString(ProjectionPlaneT);
  QORMaterialString(ProjectionPlaneR);
  QORMaterialString(ProjectionPlaneQ);

  // Of the KVPBR models.
  QORMaterialString(subtype);
  QORMaterialString(albedo);
  QORMaterialString(specularTint);
  QORMaterialString(roughness);
  QORMaterialString(anisotropy);
  QORMaterialString(anisotropyRotation);
  QORMaterialString(metallic);
  QORMaterialString(specular);
  QORMaterialString(transparency);
  QORMaterialString(sheen);
  QORMaterialString(sheenColor);
  QORMaterialString(sheenRoughness);
  QORMaterialString(normal);
  QORMaterialString(displacement);
  QORMaterialString(clearcoat);
  QORMaterialString(clearcoatRoughness);
  QORMaterialString(clearcoatNormal);
  QORMaterialString(cutoutOpacity);
  QORMaterialString(emissionColor);
  QORMaterialString(emissionValue);
  QORMaterialString(emissionMode);
  QORMaterialString(emissionEnergyNormalization);
  QORMaterialString(flakeColor);
  QORMaterialString(flakeCoverage);
  QORMaterialString(flakeSize);
  QORMaterialString(flakeRoughness);
  QORMaterialString(flipFlop);
  QORMaterialString(flipFlopColor);
  QORMaterialString(thinWalled);
  QORMaterialString(ior);
  QORMaterialString(abbeNumber);
  QORMaterialString(attenuationColor);
  QORMaterialString(attenuationDistance);
  QORMaterialString(subsurfaceColor);
  QORMaterialString(subsurfaceAnisotropy);
  QORMaterialString(translucency);

  // Those that the specular-glossiness model adds.
  QORMaterialString(DiffuseAlphaMultiplier);
  QORMaterialString(glossiness);
  // A name that ends in UvTransform belongs to the parameter named before that ending.
  QORMaterialString(glossinessUvTransform);
  QORMaterialString(diffuse);
  QORMaterialString(diffuseUvTransform);
  QORMaterialString(fresnelCoefficient);
  QORMaterialString(fresnelCoefficientUvTransform);
  QORMaterialString(emissive);
  QORMaterialString(emissiveUvTransform);
  QORMaterialString(edgeColor);
  QORMaterialString(edgeColorUvTransform);
  QORMaterialString(edgeColorBias);
  QORMaterialString(edgeColorBiasUvTransform);
  // The parameter itself, transparency, stands among the KVPBR names; a second entry would declare
  // the same member twice and not compile. The same goes for anisotropy and displacement.
  QORMaterialString(transparencyUvTransform);
  QORMaterialString(opacity);
  QORMaterialString(opacityUvTransform);
  QORMaterialString(anisotropyUvTransform);
  QORMaterialString(anisotropyAngle);
  QORMaterialString(anisotropyAngleUvTransform);
  QORMaterialString(bumpScale);
  QORMaterialString(bumpScaleUvTransform);
  QORMaterialString(displacementUvTransform);
  QORMaterialString(RepeatU);
  QORMaterialString(RepeatV);
  QORMaterialString(Flakes);
  // Not the flakeColor above: one letter separates the two names, and they are different
  // parameters.
  QORMaterialString(flakesColor);
  QORMaterialString(flakesWeight);
  QORMaterialString(flakesStrength);
  QORMaterialString(flakesScale);
  QORMaterialString(flakesBump);
  QORMaterialString(flakesRoughness);
  QORMaterialString(flakesDensity);
  QORMaterialString(pearlFlakesColor);
  QORMaterialString(pearlFlakesBump);
  QORMaterialString(pearlFlakesDensity);
  QORMaterialString(Coating);
  QORMaterialString(ProceduralCoating);
  QORMaterialString(coatingFresnelCoefficient);
  QORMaterialString(coatingGlossiness);
  QORMaterialString(coatingBump);
  QORMaterialString(coatingScale);
  QORMaterialString(NormalMapConventionPositiveY);
  QORMaterialString(normalMap);
  QORMaterialString(normalMapUvTransform);
  QORMaterialString(heightMap);
  QORMaterialString(heightMapUvTransform);
  QORMaterialString(coatingNormalMap);
  QORMaterialString(coatingNormalMapUvTransform);
  QORMaterialString(occlusionMap);
  QORMaterialString(occlusionMapUvTransform);
#undef QORMaterialString
};
