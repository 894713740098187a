/*
 * Turns the streamed record of a physical material into a specular-glossiness material and makes
 * this holder hold it. One callback reads the record's text into the parameters, the other puts
 * its images on them, and both share isTextured.
 */
#include "materials/VisMaterialPhysMaterialHolder.h"

#include "System/QORCheck.h"
#include "System/QORHolder.h"
#include "format/QORResourceQMVContainer.h"
#include "materialmodels/VisPhysicalMaterialReader.h"
#include "materials/QORPhysicalSection.h"
#include "materials/VisMaterial.h"
#include "materials/VisMaterialFactory.h"
#include "materials/l_VisMaterialModel.h"
#include "textures/IVisTexture.h"
#include "textures/VisTextureFactory.h"

void VisMaterialPhysMaterialHolder::UnStream(QORStreamer& streamer) {
  const VisMaterialFactory factory;
  const VisMaterialModel* const pModel =
      factory.GetSpecularGlossinessModel_Versioned(VisMaterialModelVersion::e21x);
  // Without the model nothing has been read yet, so the stream is given up and the holder stays as
  // it was.
  if (!QORCheckPointer(pModel)) return streamer.SetCorrupted();
  const QORHolder<VisMaterial> material(factory.CreateMaterialFromREPhysicalMaterial(pModel));
  QORGraphicMaterial::UnStream(streamer);
  // Follows the base's UnStream, so that the activation is the record's own. Deactivated
  // properties set the flag to 1.
  material->SetParameterValue1i(l_VisMaterialModel::eUseGASColor, !GetMaterialPropertiesActivation());

  VisPhysicalMaterialReader::TextureFlags isTextured;
  const auto configure = [&](const char* text) {
    float version = 0;
    VisPhysicalMaterialReader::ReadBuffer(text, version, *material, _mapping, isTextured);
    return version;
  };
  QORPhysicalSection::Read(streamer, configure, [&](const QORPhysicalSection::Texture& texture) {
    const int index = material->GetParameterIndex(texture.channel.CastToCharPtr());
    bool isTexturable = false;
    if (index >= 0) material->IsParameterTexturable(index, isTexturable);
    // An entry already in isTextured decides; without one the image is accepted. An unknown
    // channel has a negative index and ends here too.
    if (!isTexturable || !isTextured.try_emplace(index, true).first->second) return;
    QORResourceQMVContainer* const resources = streamer.GetResourceQMVContainer();
    material->SetParameterTexture(
        index, resources ? resources->GetTextureOf(*texture.image)
                         : VisTextureFactory::CreateTexture(texture.image.Get(), true, true));
  });
  SetVisMaterial(material.get());
}
