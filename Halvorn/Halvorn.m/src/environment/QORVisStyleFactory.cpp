/*
 * Turns a table of text into the predefined styles and keeps the list of those on offer. Create
 * looks an identifier up in the table and feeds the blocks it finds into a new QORVisStyle. The
 * list isn't derived from the table but written out in Init, so a new style has to be entered in
 * both to be built and offered. Parchment, for one, stands in the table but not in the list, and
 * None the other way round.
 */
#include "environment/QORVisStyleFactory.h"

#include "System/QORGetEnv.h"
#include "environment/QORVisPresetTable.h"
#include "environment/QORVisStyle.h"

namespace {

// "fx" is an effect. The other kinds change the colour of the background; "with" are their arguments.
constexpr QORVisPresetTable Styles{R"(
Lavis
  fx:1 _shaderFile=PostEffect_OutlineFast.fx u_NormalStrength=10 u_NormalMin=0.5 u_NormalMax=1
    u_NormalStrength2=2
  fx:2 _shaderFile=PostEffect_Color_DiscretizeHSV.fx u_Hue=0 u_Saturation=0 u_Value=0.5 state:u_NumHue=255
    state:u_NumSaturation=255 state:u_NumValue=16
  fx:3 _shaderFile=PostEffect_Texture_Blur.fx _shaderFile2=PostEffect_Texture_Blur_YX.fx
    s_BlurMap=graphite.jpg u_Scale=8.6 u_Strength=0.022 state:u_Quality=4
  fx:4 _shaderFile=PostEffect_Texture_Mix.fx u_Alpha=1 s_BackgroundTexture=paper.jpg
  grey with=0
Watercolor < Lavis
  -fx:1 -fx:4 -grey
  fx:2 u_Saturation=0.47
  fx:4 _shaderFile=PostEffect_Texture_Mix.fx s_BackgroundTexture=paper.jpg u_Alpha=1
  hsv with=0,0.47,0.5

outline
  fx:outline _shaderFile=PostEffect_Outline.fx u_NormalStrength=1 u_NormalMin=0.1 u_NormalMax=1
    u_NormalStrength2=24 u_ZStrength=11 u_ZStrength2=6 u_ZMin=0.1 u_ZMax=1 u_ZFilterLimit=0.2
Graphite < outline
  fx:1 _shaderFile=PostEffect_GraphitePen.fx s_PenTexture=pen.jpg u_Scale=8.5 u_SMini=0.1 u_S0=0.53 u_S1=0.64
    u_S2=0.8 u_S3=1
  fx:2<outline _shaderFile=PostEffect_OutLine_Displacement.fx u_RatioVisibility=0.35
    s_DisplacementMap=pen_displacement_hard.jpg u_DisplacementScale=3.9 u_DisplacementStrength=0.500003
  fx:3<2 u_RatioVisibility=0.5 s_DisplacementMap=pen_displacement_soft.jpg u_DisplacementScale=4.4
    u_DisplacementStrength=10.2
  -fx:outline
  grey with=0
Ballpen < outline
  fx:1 _shaderFile=PostEffect_Color_Seuil_WithMax.fx u_Max=1 u_Min=0 u_SeuilMin=0.09 u_SeuilMax=0.63
  fx:2 _shaderFile=PostEffect_BallpointPen.fx s_PenTexture=pen.jpg u_Scale=5.7 u_SMini=0.09 u_S0=0.25 u_S1=0.5
    u_S2=0.75 u_S3=1
  fx:3<outline u_RatioVisibility=1
  fx:4 _shaderFile=PostEffect_Color_Mix_Mode2.fx u_Color=0,0,0.329412,1
  -fx:outline
  grey with=1 levels with=0.09,0.63,0,1 tint with=0,0,0.329412,1,1
Sketchy < outline
  fx:1 _shaderFile=PostEffect_Blur_Directional.fx _shaderFile2=PostEffect_Blur_Directional_YX.fx
    _recursivity=2 u_Size=4
  fx:2 _shaderFile=PostEffect_Color_Seuil.fx u_ValueMax=1 u_ValueMin=0.76 u_SeuilMin=0.41 u_SeuilMax=0.41
  fx:3<outline u_RatioVisibility=1
  fx:4 _shaderFile=PostEffect_Silhouette.fx state:u_Size=2 u_Color=0,0,0,0.505882
  fx:5 _shaderFile=PostEffect_Texture_Mix.fx s_BackgroundTexture=perlin.jpg u_Alpha=1
  fx:6 _shaderFile=PostEffect_Color_Mix2.fx u_Color1=0,0.470588,0.901961,0.219608 u_Color2=0,0,0,0.286275
  -fx:outline
  grey with=0 levels with=0.41,0.41,0.76,1 tint with=0.5,0.5,0.5,1,0
Toon < outline
  fx:1 _shaderFile=PostEffect_Color_Toon.fx u_V0=0 u_V1=0.4 u_V2=0.7 u_V3=1 u_S0=0.15 u_S1Min=0.151001
    u_S1Max=0.5 u_S2Min=0.501001 u_S2Max=0.8 u_S3=0.801001
  fx:2<outline _shaderFile=PostEffect_Outline_Toon.fx u_LuminanceLimit=0.2 u_RatioDark=1 u_RatioLight=0.2
  -fx:outline

Old
  fx:1 _shaderFile=PostEffect_EdgeDetection_Laplacian2.fx u_EdgeStrength=1
  fx:2 _shaderFile=PostEffect_Color_Desaturate.fx
  fx:3 _shaderFile=PostEffect_Lens_ColorBorder_Horizontal.fx u_Size=0.5 u_Color=0.219608,0.219608,0.219608,1
  fx:4<3 _shaderFile=PostEffect_Lens_ColorBorder_Vertical.fx
  fx:5 _shaderFile=PostEffect_Texture_Mix.fx s_BackgroundTexture=parchment.jpg u_Alpha=1
  fx:6 _shaderFile=PostEffect_Color_Mix.fx u_Color=0.67451,0.537255,0.384314,0.54902
  grey with=0 tint with=0.67451,0.537255,0.384314,0.54902,0
Engraving
  fx:1 _shaderFile=PostEffect_Engraving.fx state:u_LineSizeInPixel=4 u_EdgeStrength=2
  fx:2 _shaderFile=PostEffect_Color_Desaturate.fx
  grey with=0
Parchment
  fx:1 _shaderFile=PostEffect_Texture_Mix.fx s_BackgroundTexture=VisInfiniteEnv_Parchment.jpg u_Alpha=1
  fx:2 _shaderFile=PostEffect_Color_Desaturate.fx
  fx:3 _shaderFile=PostEffect_Color_Mix.fx u_Color=0.678431,0.537255,0.388235,1
  fx:4 _shaderFile=PostEffect_EdgeDetection_Laplacian2.fx u_EdgeStrength=0.99
  grey with=0 tint with=0.678431,0.537255,0.388235,1,0
ColorBoost
  fx:1 _shaderFile=PostEffect_Color_BrightnessContrast u_Brightness=0 u_Contrast=1.37
  fx:2 _shaderFile=PostEffect_Silhouette state:u_Size=1 u_Color=0,0,0,0.5
)"};

}  // namespace

// The constructor of the style is private, and this class reaches it as a friend.
// QORVisStyle::Create relies on the null for an unknown identifier to go on to the stored styles.
QORVisStyle* QORVisStyleFactory::Create(const QORString& id) {
  const auto blocks = Styles.Find(id.CastToCharPtr(), {});
  if (!blocks) return nullptr;
  auto* const style = new QORVisStyle(id);
  // The order counts for the effects, since AddEffect puts each at the end of the chain. Modifiers
  // go to a list of their own, so their place among the effects makes no difference.
  for (const QORVisPresetTable::Block& block : *blocks) {
    // An fx block becomes the data of an effect. Any other kind names a modifier: hsv
    // with=0,0.47,0.5 asks for the kind hsv with these three numbers. If no modifier comes back,
    // the style ignores the null.
    if (block.GetKind() == "fx")
      style->AddEffect(block.Make<QORVisEffectData>());
    else
      style->AddBgColorModifier(QORVisColorModifier::Create(block.GetKind(), block.GetNumbers("with")));
  }
  return style;
}

const QORListValQORString& QORVisStyleFactory::Init() {
  // The lambda runs once, at the first call, and C++ guards this against several threads. The list
  // is never deleted, so references to it hold until the process ends, even while static objects
  // are destroyed.
  static const QORListValQORString* const instance = [] {
    auto* const ids = new QORListValQORString;
    for (const char* const id :
         {"None", "Graphite", "Ballpen", "Lavis", "Watercolor", "Toon", "Sketchy", "Engraving", "Old"})
      ids->Append(id);
    // Asked once per process, so a variable that is set later doesn't change the list. Its
    // presence counts, not its value. Create doesn't look at it and builds the style either way.
    if (QORGetEnv("VIS_COLOR_BOOST")) ids->Append("ColorBoost");
    return ids;
  }();
  return *instance;
}

const QORListValQORString& QORVisStyleFactory::GetPredefinedList(const QORString& context) {
  static const QORListValQORString& none = *new QORListValQORString;
  // Comes before the look at the context, so the list is built, and the environment variable read,
  // even if the first call is for Visu.
  const QORListValQORString& all = Init();
  return context == "Visu" ? none : all;
}
