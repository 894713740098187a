#pragma once

class QORGraphicMaterial;
class QORRender;
class QORRep;

// While it lives, a render shows materials in any view mode, and takes those that it is given, whatever an
// annotation imposes: effects that place what they draw need their own. The former state comes back.
class QORShowMaterials {
 public:
  explicit QORShowMaterials(QORRender& render);
  ~QORShowMaterials();
  QORShowMaterials(const QORShowMaterials&) = delete;
  QORShowMaterials& operator=(const QORShowMaterials&) = delete;

 private:
  void SetOwner(QORRep* owner);

  QORRender& _render;
  const int _areShown;
  QORGraphicMaterial* const _material;
  QORRep* const _owner;  // of an imposed material
};
