/*
 * Turns the name of a texture, material or effect into the path of a file and makes an object from
 * it. The search works on pieces of the name: the user's folders are tried with a path rebuilt
 * from its last components, the graphic path with the bare file name. The functions that create
 * something give null when the file isn't found, and what they make belongs to the caller.
 */
#include "materials/QORVisMaterialServices.h"

#include "System/QORFiles.h"
#include "System/QORHolder.h"
#include "System/QORString.h"
#include "materials/QORGraphicMaterial.h"
#include "textures/IVisTexturePtr.h"
#include "textures/QORTexturePixelImage.h"
#include "textures/VisTextureFactory.h"

namespace {

// Cuts the last component off, with the separator before it.
std::string TakeLast(std::string_view& path) {
  // Called repeatedly it walks up the path: "a/b/c.rgb" gives "c.rgb", then "b", then "a", then
  // empty texts.
  const size_t slash = path.rfind('/');
  const size_t begin = slash == path.npos ? 0 : slash + 1;
  const std::string last(path.substr(begin));
  path = path.substr(0, begin == 0 ? 0 : begin - 1);
  return last;
}

std::string AsFolder(const std::string& name) {
  // A missing folder stays empty, or the joined path would get a stray slash.
  return name.empty() ? name : name + "/";
}

// Where the user's folders have the file.
std::string GetUserPath(std::string_view path, int kind) {
  const std::string file = TakeLast(path);
  // The order counts, as each call shortens the path for the next.
  const std::string parent = AsFolder(TakeLast(path)), grandparent = AsFolder(TakeLast(path));
  if (kind == QORVisMaterialServices::Texture) return "texturesOVL/" + parent + file;
  if (kind == QORVisMaterialServices::Material) return "materialsOVL/" + parent + file;
  if (kind != QORVisMaterialServices::RawTexture) return {};

  const size_t dot = file.rfind('.');
  const std::string extension = dot == file.npos ? std::string() : file.substr(dot + 1);
  if (extension == "rgb" || extension == "dds") return "texturesOVL/" + parent + file;
  // Both "wood/oak.jpg" and "wood/rgba/oak.rgba" give "texturesOVL/wood/rgba/oak.rgba": a file
  // already in such a folder takes the name of the folder above instead of a second "rgba".
  const bool isInside = extension == "rgba" && parent == "rgba/";
  return "texturesOVL/" + (isInside ? grandparent : parent) + "rgba/" + file.substr(0, dot) + ".rgba";
}

bool Find(const std::string& relativePath, const char* variable, QORString& path) {
  QORUnicodeString found;
  // Zero means found. Otherwise the path stays as it was, which lets callers try the next place.
  if (QORGetFilePathFromOfficialVariable(QORUnicodeString(relativePath), variable, found) != 0) return false;
  path = QORString(found);
  return true;
}

QORTexturePixelImage* ReadTexture(const QORString& path) {
  const QORHolder<QORPixelImage> image(QORPixelImage::CreateFromFile(path, QORReadWrite, 0));
  return image ? new QORTexturePixelImage(*image) : nullptr;
}

}  // namespace

HRESULT QORVisMaterialServices::FindFullPath(QORString& path, int kind) {
  if (path.IsEmpty()) return E_FAIL;
  // Only forward slashes are understood by TakeLast. The caller's path keeps this change even if
  // nothing is found.
  path.ReplaceSubString("\\", "/");
  if (QORFileAccess(path.ConvertToUnicode(), 4) == 0) return S_OK;

  const std::string_view name(path.CastToCharPtr(), path.GetLength());
  // The candidates are copies made before the search, because name only views the text of path,
  // which a successful Find replaces.
  const std::string userPath = GetUserPath(name, kind);
  std::string_view rest = name;
  const std::string file = TakeLast(rest);
  // The first hit ends the search, so a file of the user hides one of the same name in the graphic
  // path. Only materials are also looked for under "shaders".
  const bool isFound = Find(userPath, "QORUserSettingPath", path) || Find(file, "QORGraphicPath", path) ||
                       (kind == Material && Find("shaders/" + file, "QORGraphicPath", path));
  return isFound ? S_OK : E_FAIL;
}

IVisTexturePtr QORVisMaterialServices::CreateEnvironmentTexture(QORString path) {
  // A path with a folder goes to the factory even when the search fails; a bare name that isn't
  // found gives null.
  if (FAILED(FindTextureFullPath(path, Texture)) && path.FindPosition("/") < 0) return nullptr;
  return VisTextureFactory::CreateTextureFromFile(path.CastToCharPtr(), true, true);
}

QORTexturePixelImage* QORVisMaterialServices::CreateTexture(const char* name, unsigned search) {
  QORString path(name);
  // With search 0 the name is used as it stands, as a path to open.
  if (path.IsEmpty() || (search != 0 && FAILED(FindFullPath(path, Texture)))) return nullptr;
  return ReadTexture(path);
}

QORTexturePixelImage* QORVisMaterialServices::CreateTextureFromRessources(const char* name) {
  QORString path;
  if (!name || !*name || !Find("textures/" + std::string(name), "QORGraphicPath", path)) return nullptr;
  return ReadTexture(path);
}

QORGraphicMaterial* QORVisMaterialServices::CreateShaderFromRessources(const char* name) {
  if (!name || !*name) return nullptr;
  const std::string file = "cg/" + std::string(name);
  QORString path;
  if (!Find(file, "QORGraphicPath", path)) {
    path = (QORGetResourceDirectory() + "/" + file).c_str();  // those of the library itself
    if (QORFileAccess(path.ConvertToUnicode(), 4) != 0) return nullptr;
  }
  auto* const material = new QORGraphicMaterial;
  // Stands in for the picture that the effect will be given.
  const QORHolder<QORTexturePixelImage> image(new QORTexturePixelImage(2, 2, RGB));
  material->SetTextureImage(image.get());
  material->SetMaterialPropertiesActivation(1);
  material->setShaderFileName(path, nullptr);
  // Comes last, when the picture, the activation and the file name of the effect are all in place.
  material->GenerateShader();
  return material;
}
