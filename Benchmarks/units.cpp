// Sends materials that share ten textures through unit documents.
#include <chrono>
#include <cstdio>
#include <memory>
#include <vector>

#include "Image/QORPixelImage.h"
#include "System/QORHolder.h"
#include "materials/QORGraphicMaterial.h"
#include "materials/QORMaterialApplication.h"
#include "materials/VisMaterial.h"
#include "materials/VisMaterialApplication.h"
#include "materials/VisMaterialFactory.h"
#include "textures/IVisTexture.h"
#include "textures/VisTextureFactory.h"
#include "units/UnitImport.h"

namespace {

constexpr int TextureCount = 10, TextureSize = 256;

IVisTexturePtr MakeTexture(int seed) {
  const QORHolder<QORPixelImage> image(new QORPixelImage(TextureSize, TextureSize, RGB));
  // The cast keeps the low eight bits, so the bytes rise and wrap around: with seed 1 by one every
  // 64 bytes, with seed 10 ten times as fast. That makes the ten images differ.
  for (int i = 0; i < 3 * TextureSize * TextureSize; ++i)
    image->GetPixelsToModify()[i] = static_cast<unsigned char>(i * seed / 64);
  return VisTextureFactory::CreateTexture(image.get(), false, true);
}

double Measure(auto work) {
  const auto start = std::chrono::steady_clock::now();
  work();
  return std::chrono::duration<double, std::micro>(std::chrono::steady_clock::now() - start).count();
}

// Owns its applications, those made for sending as well as those that are read. A copy would
// delete them a second time.
struct Applications : std::vector<QORMaterialApplication*> {
  ~Applications() {
    for (const QORMaterialApplication* application : *this) delete application;
  }
};

struct Times {
  double writing, reading;
  size_t images;
};

Times Send(const std::vector<IVisTexturePtr>& textures, int count) {
  const VisMaterialFactory factory;
  Applications sent, read;
  for (int i = 0; i < count; ++i) {
    const QORHolder<VisMaterial> material(factory.CreateMaterial(factory.GetKVPBRModel_Latest()));
    material->SetParameterTexture(material->GetParameterIndex("albedo"), textures[i % TextureCount]);
    // The second texture changes every 7 materials and the first with each one, so the pairs vary:
    // material 0 has 0 and 0, material 17 has 7 and 2.
    material->SetParameterTexture(material->GetParameterIndex("normal"), textures[i / 7 % TextureCount]);
    const QORHolder<QORGraphicMaterial> wrapper(factory.CreateGraphicMaterialWrapper(material.get()));
    sent.push_back(new QORMaterialApplication(wrapper.get(), 1, VisMaterialApplication::NoLayer));
  }
  vis::unit::SerializedData document;
  Times times;
  times.writing = Measure([&] { ToStrov(sent.begin(), sent.end(), document, nullptr, {}); });
  // Reads what the line before has written, so the two can't change places.
  times.reading = Measure([&] { FromStrov(document, read, nullptr); });
  times.images = document.binaries.size();
  // The blocks of the document are freed by hand, and only after the reading, which needs them.
  for (const auto& block : document.binaries) ::operator delete(block.data);
  return times;
}

}  // namespace

// The reader traces on the standard output, so the table goes to the other.
int main() {
  std::vector<IVisTexturePtr> textures;
  for (int i = 0; i < TextureCount; ++i) textures.push_back(MakeTexture(i + 1));
  // The result is dropped: this run only takes the costs of a first use out of the next one.
  Send(textures, TextureCount);
  // Ten materials already use all ten textures. What a larger run takes beyond this is thus the
  // cost of the further materials, spread over 90 of them for a count of 100.
  const Times least = Send(textures, TextureCount);
  std::fputs("materials  µs to write one more  µs to read one more  images\n", stderr);
  for (const int count : {100, 10000}) {
    const Times times = Send(textures, count);
    const int more = count - TextureCount;
    std::fprintf(stderr, "%9d  %20.1f  %19.1f  %6zu\n", count, (times.writing - least.writing) / more,
                 (times.reading - least.reading) / more, times.images);
  }
}
