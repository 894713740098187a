/*
 * Keeps the drawing state of a cloud in fields and passes changes on to two materials as shader
 * parameters. Values from SetParameter are remembered for ShowsTheSame and go on through Tell;
 * sizes, counts and the projection have fields of their own and use Tell as well. Volumes and
 * palette entries are rows of a float image that is uploaded as a texture, with a count that says
 * how many rows are valid. SetRORIZEffect creates the materials; sizes, volumes and palette may be
 * set before that, since it hands them over from the fields.
 */
#include "clouds/QORPointCloudEffect.h"

#include <algorithm>
#include <cstring>

#include "Image/QORPixelImage.h"
#include "materials/QORGraphicMaterial.h"
#include "textures/IVisTexture.h"
#include "textures/VisTextureFactory.h"

namespace {

// A row of queries has 8 * 4 = 32 floats: the identifier starts pixel 0, the kind starts pixel 1,
// and 24 floats remain from pixel 2 on, just enough for the six planes of a frustum.
constexpr int QueryWidth = 8, MaxQueries = 30, LargestQueryIdentifier = 3;
// A row of the palette holds the range in its first pixel and the colour in its second.
constexpr int PaletteWidth = 2, MaxPaletteSize = 32;
constexpr int FloatsOfPixel = 4;
constexpr float FrustumKind = 1, BoxKind = 2, SphereKind = 3;
constexpr int Technique = 0;  // the first parameter

}  // namespace

// Tables.

void QORPointCloudEffect::FreeImage::operator()(QORPixelImage* image) const {
  // The image is let go through Release and not deleted, hence a deleter of its own for the
  // unique_ptr.
  image->Release();
}

// The texture is created from the image, so the image must stay declared before it in the class.
QORPointCloudEffect::Table::Table(int width, int height)
    : width(width),
      image(new QORPixelImage(width, height, RGBA_f)),
      texture(VisTextureFactory::CreateTexture(image.get(), false, true)) {}

// Rows follow each other without gaps: row 3 of the queries starts at float 3 * 8 * 4 = 96. A row
// equal to the height gives the end of the table, which HasSameRows uses for a full one.
float* QORPointCloudEffect::Table::GetRow(int row) const {
  return image->GetFloatingPixelsToModify() + row * width * FloatsOfPixel;
}

void QORPointCloudEffect::Table::Update() {
  // If no texture could be made, the rows still change in the image.
  if (texture) texture->Update(image.get(), 1, false, false);
}

// Compares the floats exactly. Both tables need the same width, and the other one at least as many
// valid rows; a count of zero is always equal.
bool QORPointCloudEffect::Table::HasSameRows(const Table& other, int count) const {
  return std::equal(GetRow(0), GetRow(count), other.GetRow(0));
}

// Materials.

QORPointCloudEffect::QORPointCloudEffect()
    : _queries(QueryWidth, MaxQueries), _palette(PaletteWidth, MaxPaletteSize) {}
QORPointCloudEffect::QORPointCloudEffect(const QORUnicodeString& file, const char* technique,
                                         std::initializer_list<Request> requests)
    : QORPointCloudEffect() {
  // The materials have to exist before the technique is set, because SetTechnique passes over
  // missing ones and stores nothing.
  SetRORIZEffect(file);
  SetTechnique(technique);
  for (const auto& [layout, name, type] : requests) RequestData(layout, name, type);
}
QORPointCloudEffect::~QORPointCloudEffect() = default;

void QORPointCloudEffect::SetRORIZEffect(const QORUnicodeString& file) {
  // The same file keeps the present materials, with all that was set in them.
  if (file == _file) return;
  _file = file;
  const auto make = [this](const QORUnicodeString& name, const Sizes& sizes) {
    QORHolder<QORGraphicMaterial> material(new QORGraphicMaterial);
    material->setShaderFileName(QORString(name.ConvertToChar()), nullptr);
    material->SetMaterialPropertiesActivation(1);
    material->setParameterFloat(material->getParameter("u_MinPointSize"), sizes.min);
    material->setParameterFloat(material->getParameter("u_MaxPointSize"), sizes.max);
    material->setParameterFloat(material->getParameter("u_OrthoPointSize"), sizes.ortho);
    material->SetParameterTexture(material->getParameter("QueriesTexture"), _queries.texture);
    material->SetParameterTexture(material->getParameter("RGBPaletteTexture"), _palette.texture);
    return material;
  };
  _material = make(file, _points);
  // Block clouds differ from the rest: their impostors are drawn with the effect of point clouds.
  // Any other file serves both materials.
  _impostorMaterial = make(file == "BlockCloudEffect" ? "PointCloudEffect" : file, _impostors);
  // Fresh materials know nothing of the projection and the counts, so they are told again from the
  // fields. Without the counts the shaders would not know how many rows of the tables are valid.
  TellMaterials("u_ProjectionConic", static_cast<float>(_projectionConic));
  TellMaterials("u_NBQueries", static_cast<float>(_queryCount));
  TellMaterials("u_PaletteSize", static_cast<float>(_paletteSize));
}

void QORPointCloudEffect::SetTechnique(const char* technique) {
  if (!technique) return;
  for (QORGraphicMaterial* const material : {_material.get(), _impostorMaterial.get()})
    if (material) material->setParameterString(Technique, technique, 1);
}

bool QORPointCloudEffect::HasSameTechnique(const QORPointCloudEffect& other) const {
  const char *own = nullptr, *others = nullptr;
  // Without materials there is no technique to compare, so an effect that has none matches no
  // other.
  if (!_material || !other._material) return false;
  _material->getParameterString(Technique, own);
  other._material->getParameterString(Technique, others);
  return own && others && std::strcmp(own, others) == 0;
}

bool QORPointCloudEffect::ShowsTheSame(const QORPointCloudEffect& other) const {
  // One-sided on purpose of the comparison: the own parameters must cover those of the other
  // effect, but may have more. With own {a, b} and other {a}, equal in a, the answer is true; the
  // other way round it is false.
  const auto includes = [](const Parameters& own, const Parameters& others) {
    return std::ranges::all_of(others, [&](const auto& parameter) {
      const auto found = own.find(parameter.first);
      return found != own.end() && found->second == parameter.second;
    });
  };
  // The counts are compared before the rows, so that the same number of rows is valid in both
  // tables.
  return IsOfSameKind(other) && _queryCount == other._queryCount && _paletteSize == other._paletteSize &&
         _queries.HasSameRows(other._queries, _queryCount) &&
         _palette.HasSameRows(other._palette, _paletteSize) &&
         includes(_pointParameters, other._pointParameters) &&
         includes(_impostorParameters, other._impostorParameters);
}

HRESULT QORPointCloudEffect::SetParameter(const char* data, eLayout layout, const char* name,
                                          eShaderType shader) {
  std::array<float, 4> values = {};
  // The range check also guards the size computed below: within it one to four floats are copied,
  // which fit into the array.
  if (!data || !name || layout < Float || layout > Color) return E_FAIL;
  // For Float3 that is 14 - 12 + 1 = 3 floats; the fourth stays zero, so that equal values also
  // compare equal in ShowsTheSame.
  std::memcpy(values.data(), data, (layout - Float + 1) * sizeof(float));
  // The value is remembered even if there is no material yet and Tell fails.
  if (shader & PointShader) _pointParameters.insert_or_assign(name, values);
  if (shader & ImpostorShader) _impostorParameters.insert_or_assign(name, values);
  return Tell(values, layout, name, shader);
}

HRESULT QORPointCloudEffect::Tell(const std::array<float, 4>& v, eLayout layout, const char* name,
                                  eShaderType shader) {
  // Success means that at least one of the addressed materials exists, not that it has a parameter
  // of this name.
  HRESULT result = E_FAIL;
  const auto set = [&](QORGraphicMaterial* material) {
    if (!material) return;
    const int index = material->getParameter(name);
    if (layout == Float) material->setParameterFloat(index, v[0]);
    if (layout == Float2) material->setParameterFloat2(index, v[0], v[1]);
    if (layout == Float3) material->setParameterFloat3(index, v[0], v[1], v[2]);
    if (layout == Color) material->setParameterColor(index, v[0], v[1], v[2], v[3]);
    result = S_OK;
  };
  // The shader type is a set of bits: BothShaders, 3, contains PointShader, 1, and ImpostorShader,
  // 2.
  if (shader & PointShader) set(_material.get());
  if (shader & ImpostorShader) set(_impostorMaterial.get());
  return result;
}

void QORPointCloudEffect::TellMaterials(const char* name, float value) {
  Tell({value}, Float, name, BothShaders);
}

// Sizes.

void QORPointCloudEffect::SetSize(float& size, float value, const char* name, eShaderType shader) {
  // An unchanged size costs no call to the material. A new one is stored even without materials,
  // and SetRORIZEffect passes it on when it makes them.
  if (value == size) return;
  size = value;
  Tell({value}, Float, name, shader);
}

void QORPointCloudEffect::SetMinPointSize(float size) {
  SetSize(_points.min, size, "u_MinPointSize", PointShader);
}
void QORPointCloudEffect::SetMaxPointSize(float size) {
  SetSize(_points.max, size, "u_MaxPointSize", PointShader);
}
void QORPointCloudEffect::SetOrthoPointSize(float size) {
  SetSize(_points.ortho, size, "u_OrthoPointSize", PointShader);
}
void QORPointCloudEffect::SetImpostorMinPointSize(float size) {
  // The parameter has the same name as for the points; the shader type alone directs it to the
  // other material.
  SetSize(_impostors.min, size, "u_MinPointSize", ImpostorShader);
}
void QORPointCloudEffect::SetImpostorMaxPointSize(float size) {
  SetSize(_impostors.max, size, "u_MaxPointSize", ImpostorShader);
}
void QORPointCloudEffect::SetImpostorOrthoPointSize(float size) {
  SetSize(_impostors.ortho, size, "u_OrthoPointSize", ImpostorShader);
}

void QORPointCloudEffect::SetProjectionConic(int conic) {
  if (conic == _projectionConic) return;
  _projectionConic = conic;
  TellMaterials("u_ProjectionConic", static_cast<float>(conic));
}

// Data.

void QORPointCloudEffect::RequestData(oocpc::visu::Layout layout, const char* name, oocpc::visu::Type type) {
  // Appends to the names and the layouts together; a name requested twice is listed twice, as
  // nothing filters duplicates.
  if (!name) return;
  _requestedData.emplace_back(name);
  _requestedLayout.push_back({0, 0, 0, name, layout, type});
}

bool QORPointCloudEffect::AddQuery(int identifier, float kind, std::span<const float> first,
                                   std::span<const float> second) {
  // A refused volume changes neither the rows nor the count.
  if (identifier > LargestQueryIdentifier || _queryCount >= MaxQueries) return false;
  float* const row = _queries.GetRow(_queryCount++);
  // Shapes fill different numbers of floats, a box 3 + 3 and a sphere 3 + 1, so the rest of the
  // row is set to zero first.
  std::fill_n(row, QueryWidth * FloatsOfPixel, 0.0f);
  row[0] = static_cast<float>(identifier);
  row[FloatsOfPixel] = kind;
  std::ranges::copy(first, row + 2 * FloatsOfPixel);
  // The second part starts at float 3 * 4 = 12: there lies the upper corner of a box, the radius
  // of a sphere, or the second plane of a frustum.
  std::ranges::copy(second, row + 3 * FloatsOfPixel);
  _queries.Update();
  TellMaterials("u_NBQueries", static_cast<float>(_queryCount));
  return true;
}

bool QORPointCloudEffect::AddFrustumQuery(const Planes& planes, int identifier) {
  // The planes lie in one block of 24 floats. The first fills floats 8 to 11 of the row, the other
  // five, 20 floats, fill 12 to 31.
  return AddQuery(identifier, FrustumKind, planes[0], {planes[1], 20});
}

bool QORPointCloudEffect::AddBoxQuery(const float min[3], const float max[3], int identifier) {
  return AddQuery(identifier, BoxKind, {min, 3}, {max, 3});
}

bool QORPointCloudEffect::AddSphereQuery(const float center[3], float radius, int identifier) {
  return AddQuery(identifier, SphereKind, {center, 3}, {&radius, 1});
}

void QORPointCloudEffect::ClearQueries() {
  // Clears all 30 rows, not just those in use, and the next volume starts at row 0 again.
  std::fill_n(_queries.GetRow(0), QueryWidth * MaxQueries * FloatsOfPixel, 0.0f);
  _queries.Update();
  _queryCount = 0;
  TellMaterials("u_NBQueries", 0);
}

void QORPointCloudEffect::ClearPalette() {
  // The old rows stay in the texture. They don't count any more, and new elements overwrite them
  // from row 0 on.
  _paletteSize = 0;
  TellMaterials("u_PaletteSize", 0);
}

bool QORPointCloudEffect::AddPaletteElement(float min, float max, unsigned color) {
  if (_paletteSize >= MaxPaletteSize) return false;
  float* const row = _palette.GetRow(_paletteSize++);
  row[0] = min, row[1] = max;
  // Shifts the wanted byte down and scales it to 0 to 1. For 0x0080FF red is 255 / 255 = 1, green
  // 128 / 255, about 0.5, and blue 0.
  for (int i = 0; i < 3; ++i) row[FloatsOfPixel + i] = static_cast<float>(color >> 8 * i & 0xFF) / 255;
  _palette.Update();
  TellMaterials("u_PaletteSize", static_cast<float>(_paletteSize));
  return true;
}

// Volumes.

void QORPointCloudEffect::SetFrustum(const Planes& planes) {
  std::memcpy(_frustum, planes, sizeof _frustum);
}
void QORPointCloudEffect::GetFrustum(Planes& planes) const {
  std::memcpy(planes, _frustum, sizeof _frustum);
}

void QORPointCloudEffect::FrustumQuery(const Planes& planes) {
  // The stored frustum stays as it was given; the shift below goes to the materials alone, so
  // GetFrustum answers the original planes.
  SetFrustum(planes);
  QORMathVector shift;
  if (_isTransformed) _transformation.GetTranslation(shift);
  for (int i = 0; i < 6; ++i) {
    std::array<float, 4> plane;
    std::ranges::copy(planes[i], plane.begin());
    // Moves the plane by adding the product of normal and shift to its offset. With the normal (1,
    // 0, 0), the offset -5 and a shift of 3 along x the offset becomes 3 - 5 = -2, so x = 2 now
    // lies on the plane that was at x = 5.
    plane[3] = static_cast<float>(plane[1] * shift.y + plane[0] * shift.x + plane[2] * shift.z + plane[3]);
    // The shader counts its planes from 1: u_Frustum1 to u_Frustum6.
    const std::string name = "u_Frustum" + std::to_string(i + 1);
    Tell(plane, Color, name.c_str(), BothShaders);
  }
}

// Takes effect with the next FrustumQuery; planes that the materials already have are not moved.
void QORPointCloudEffect::SetTransformation(bool on, const QOR4x4Matrix& transformation) {
  _isTransformed = on;
  _transformation = transformation;
}
