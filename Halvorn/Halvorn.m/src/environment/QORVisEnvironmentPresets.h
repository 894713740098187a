#pragma once

#include "environment/QORVisPresetTable.h"

// The predefined environments with a name of their own. The factory knows the kinds of blocks. Unless a row
// says otherwise, a ground lies below the scene, ambient light has the colour that is given, and the base of
// a background ("base.") has the colour of its sky.
inline constexpr QORVisPresetTable QORVisEnvironmentPresets{R"(
Neutral
  ownSettings
  ground _activation=0 _positionMode=QORVisPositionHalfManualWithZBuffer _colorMode=QORVisColorAutomatic
DefaultGrid
  ownSettings
  ground _gridNum=30 _subGridNum=3 _colorMode=QORVisColorAutomatic _fadingStrength=1 _backgroundGeneration=0
  light _geometryActivation=0

# Studios are lit by their map; the key light only casts shadows. In recorded sessions lamps light them.
studio
  uniformGI _color=153,153,153
  ao adjusted=1 _radius=4 _adaptativeMaxRadius=0.118 _adaptativeMinRadius=0.007 _attenuation=0.954
    _samplingQuality=3 _slotAngle=14.8 _contrast=2.4|1.96
  envMap _mode=2/1 _ambientColor=1,1,1 _diffuseColor=1,1,1 _specularColor=1,1,1
  light:key _intensity=0/0.4 _kDiff=0.78 _kSpec=0.95 _shadowBlurSize=3 _shadowMapSize=4
    _shadowColor=0,0,0,152|0,0,0,90
  light:fill1 if=0/1 _direction=0,0.953939,-0.3 _intensity=0.36 _kDiff=0.78 _kSpec=0.95 _shadowActivation=0
  light:fill2<fill1 _direction=-0.812449,-0.499926,-0.3
  light:fill3<fill1 _direction=0.808579,-0.506163,-0.3
  ground _altitudeRatio=0 _lightColorActivation=0 _gridActivation=0
Shiny < studio
  envMap _cubeMap=studio_dark_mirror_Specular_Map_OVL.dds
    _diffuseCubeMap=studio_dark_mirror_Diffuse_Map_OVL.dds
  light:key _intensity=0/0.36
  light:fill* _shadowBlurSize=0
  sky base._color=0,0,255 _color=160,160,160 _skyLineCol=0,0,0 _skyLineType=2|1
  ground _fadingStrength=2|4 _radiusRatio=1.96 _radiusFadingMode=1|0 _color=160,160,160 _mirrorCoef=0.656566
    _mirrorBlur=1 _mirrorScaleFactor=0.8 _backgroundGeneration=0
AdvancedShiny < Shiny
  uniformGI _coef=0.22 _color=100,100,100
  ao adjusted=0 _radius=6 _contrast=2.45
  light:key _intensity=0.76 _kDiff=0.6 _kSpec=0.8
  light:fill* _intensity=0.56 _kDiff=0.6 _kSpec=0 _shadowBlurSize=4
  sky _skyLineType=1
  ground _mirrorCoef=0.69697
WhiteMirror < studio
  ao _adaptativeMinRadius=0.005 _attenuation=0.932 _contrast=2.47|1.82
  ssr _activeOnGround=1
  envMap _cubeMap=WhiteMirror_IBL_Specular.dds _diffuseCubeMap=WhiteMirror_IBL_Diffuse.dds
  light:key _intensity=0/0.42
  light:fill* _intensity=0.38
  sky _color=255,255,255 _skyLineCol=255,255,255
  ground _mirrorCoef=0.636364 _radiusRatio=0.3
CleanSpace WhiteReview < studio
  ssr
  envMap _cubeMap=WhiteReview_IBL_Specular.dds _diffuseCubeMap=WhiteReview_IBL_Diffuse.dds
  sky _color=255,255,255 _skyLineCol=220,220,220
  ground _colorBackgound=220,220,220
DarkReview < WhiteReview
  envMap _cubeMap=studio_dark_review_Specular_Map_OVL.dds
    _diffuseCubeMap=studio_dark_review_Diffuse_Map_OVL.dds
  sky _color=90,90,90 _skyLineCol=50,50,50
  ground _color=67,67,67 _colorBackgound=50,50,50
NaturalSketch < studio
  -ao -light:fill*
  envMap _cubeMap=studio_white_review_Specular_Map_OVL.dds
    _diffuseCubeMap=studio_white_review_Diffuse_Map_OVL.dds
  light:key _intensity=0/0.16
  lamp:1 _direction=0.5,-0.5,-0.707107 _intensity=0.52
  lamp:2 _direction=-0.683012,-0.183015,-0.707107 _intensity=0.26
  lamp:3 _direction=0.5,-0.5,0.707107 _intensity=0.26
  sky _color=250,250,250 _skyLineCol=235,235,235
  ground _color=230,230,230 _gridActivation=1 _colorBackgound=230,230,230

white < studio
  uniformGI _coef=0.95
  light:fill1 _kDiff=0.77 _kSpec=0.45
  light:fill2 _kDiff=0.78 _kSpec=0.52
  light:fill3 _kDiff=0.79 _kSpec=0.49
  sky _color=255,255,255 _skyLineCol=236,236,237 _skyLineRatio=60
  ground _fadingStrength=2|1 _radialRatioFading=11 _radiusRatio=1.12 _color=255,255,255,247
    _mirrorCoef=0.3|0.161616 _mirrorBlur=1 _mirrorScaleFactor=0.5 _skyLineFading=44
    _colorBackgound=236,236,237
PureWhite < white
  ssr _activeOnGround=1
  envMap _cubeMap=PureWhite_IBL_Specular.dds|PureWhite_IBL_Specular.dds~studio_pure_white_Specular_Map_OVL.dds
    _diffuseCubeMap=PureWhite_IBL_Diffuse.dds|PureWhite_IBL_Diffuse.dds~studio_pure_white_Diffuse_Map_OVL.dds
  light:key _intensity=0 _kDiff=0.01 _kSpec=0 _shadowBlurSize=4 _shadowMapSize=3
    _shadowColor=0,0,0,178|0,0,0,90
  light:top if=0/1 _direction=0.009999,0.009999,-0.9999 _intensity=0.4 _shadowBlurSize=17 _shadowMapSize=2
    _shadowColor=0,0,0,17
  lamp _color=120,120,120 _intensity=0.22 _kDiff=0.33 _kSpec=0
  ground _lightColorActivation=1 _altitudeRatio=5
Ferrowin < white
  ao adjusted=0
  envMap _cubeMap=studio_white_review_Specular_Map_OVL.dds
    _diffuseCubeMap=studio_white_review_Diffuse_Map_OVL.dds
  light:key _direction=0.01,0.01,-1
  sun _intensity=0 _kDiff=0.01 _kSpec=0 _angle=0 _angleHalo=0
  lamp _color=120,120,120 _intensity=0.22 _kDiff=0.33 _kSpec=0
  ground _mirrorCoef=0.161616
Studio < white
  -light:fill*
  ao adjusted=0
  ssr _activeOnGround=1
  envMap _cubeMap=Environment_CUBEMap_OfficeSpace_512_OVL.dds
    _diffuseCubeMap=studio_pure_white_Diffuse_Map.dds
  light:key _intensity=0
  lamp:warm _direction=0.883779,0.413691,-0.218621 _color=240,180,140 _intensity=0.6
  lamp:cold _direction=-0.865806,0.442989,0.232682 _color=64,80,90 _intensity=0.65
  light:top _direction=0.009999,0.009999,-0.9999 _intensity=0.5 _shadowActivation=0
  lamp:eye _color=120,120,120 _intensity=0.3
PureWhiteMobile < white
  -uniformGI -ao -light:fill*
  envMap _mode=2 _cubeMap=studio_pure_white_Specular_Map_Mobile_OVL.dds
    _diffuseCubeMap=studio_pure_white_Diffuse_Map_Mobile.dds
  light:key _intensity=0.16
  lamp
  sky _skyLineCol=210,210,210
  ground _mirrorCoef=0 _colorBackgound=210,210,210
NeoPureWhite WhiteExperience < white
  -sky -envMap -light:fill*
  ao adjusted=0
  ssr _activeOnGround=1
  ibl _specularMap=NeoPureWhite_IBL_Specular.dds _diffuseMap=NeoPureWhite_IBL_Diffuse.dds
  light:key _intensity=0
  shader _shaderFile=Ambiance_Background_CubeMap s_SkyMap=NeoPureWhite_Background.dds u_Offset=0
    option:OFFSET_ACTIVATION=0,1 option:FORCE_NOALPHA=0,1
  mainColor _color=222,227,230
  ground _mirrorCoef=0.3 _backgroundGeneration=0

# Plain skies over a grid.
automaticMap
  envMap _cubeMap=Automatic _cubeMapSize=2
LightBlue < automaticMap
  uniformGI _color=77,77,77
  light _intensity=0.12 _kDiff=1 _kSpec=1
  lamp _direction=0.337858,-0.376259,-0.862718 _kDiff=0.74 _kSpec=0.74 _shadowBlurSize=0 _shadowMapSize=2
    _shadowColor=255,255,255
  sky _color=133,205,228 _skyLineCol=237,250,255
  ground _altitudeRatio=1 _radialRatioFading=0 _radiusRatio=1.89 _color=133,205,228 _lightColorActivation=0
    _skyLineFading=30 _colorBackgound=140,216,240,36 _gridCol=237,250,255 _subGridCol=237,250,255,128
DarkBlue < LightBlue
  envMap _cubeMap=studio_blue_design_Specular_Map.dds _cubeMapSize=0
  light _color=240,250,255 _shadowColor=0,26,46,77
  lamp _color=240,250,255 _direction=0.341664,-0.373715,-0.862324
  sky _color=0,39,64 _skyLineCol=22,72,115
  ground _color=0,94,153 _radiusRatio=4 _skyLineFading=10 _colorBackgound=0,39,64 _gridCol=0,106,172
    _subGridCol=0,106,172,128
DarkGrey < LightBlue
  light _shadowColor=0,0,0,77
  lamp _intensity=0.96 _direction=0.341664,-0.373715,-0.862324
  sky _color=162,162,162 _skyLineCol=127,127,127
  ground _color=162,162,162 _fadingStrength=4 _radialRatioFading=20 _radiusRatio=1 _skyLineFading=0
    _colorBackgound=127,127,127 _gridCol=38,38,38 _subGridCol=77,77,77,128
LightGrey < LightBlue
  envMap _cubeMap=studio_white_review_Specular_Map.dds _cubeMapSize=0
  uniformGI _coef=0.94
  lamp _intensity=0.94 _direction=0.337858,-0.376259,-0.862717 _shadowMapSize=0
  sky _color=188,188,188 _skyLineCol=255,255,255
  ground _color=188,188,188 _colorBackgound=188,188,188,36
DarkBlueForTKZ
  envMap _cubeMap=studio_blue_design_Specular_Map.dds
  facticeGI _kAmb=0.31 _kAmbEye=0 _kAmbLight=0
  light:1 _direction=-0.129754,-0.622217,-0.772017 _intensity=0.98 _kDiff=0.93 _shadowActivation=0
  light:2<1 _direction=0.129018,0.62126,0.772911 _color=224,255,255 _intensity=0.96
  sky _color=0,39,64 _skyLineCol=0,94,153
  ground _color=0,0,34 _colorBackgound=0,71,115
StrovaxPlayer
  facticeGI
  light _shadowActivation=0
  sky _color=133,205,228 _skyLineCol=237,250,255
  ground _color=133,205,228 _backFaceActivation=1 _colorBackgound=140,216,240,36 _gridActivation=0
PELMORALiveSimulation
  facticeGI _coef=1.03 _kAmb=0.3 _kAmbEye=0 _kAmbLight=0
  light:1 _direction=-0.129221,-0.62418,-0.77052 _intensity=0.9 _kDiff=0.91 _kSpec=0.3
  light:2<1 _direction=0.129248,0.623109,0.771382 _color=224,255,255 _shadowActivation=0
  uniform base._color=219,226,230
  sky _color=219,226,230 _skyLineCol=245,249,250,234
  ground _color=245,249,250 _colorBackgound=219,226,230

design
  uniformGI _color=153,153,153
  envMap _ambientColor=1,1,1 _diffuseColor=1,1,1 _specularColor=1,1,1
  light _intensity=0.2|0.16 _kDiff=1|0.72 _kSpec=1|0.81 _shadowActivation=0 _shadowBlurSize=1 _shadowMapSize=4
    _shadowColor=0,0,0,210
  lamp:1 _direction=0.5,-0.5,-0.707107 _intensity=0.6|0.52 _kDiff=1|0.72 _kSpec=1|0.81 _shadowMapSize=0
    _shadowColor=255,255,255
  lamp:2<1 _direction=-0.683012,-0.183015,-0.707107 _intensity=0.3|0.26
  lamp:3<2 _direction=0.5,-0.5,0.707107
  ground _backFaceActivation=1 _fadingStrength=15 _groundActivation=0 _gridNum=5 _gridCol=127,127,127
    _subGridCol=127,127,127,127
WhiteDesign < design
  envMap _cubeMap=studio_white_design_Specular_Map.dds _diffuseCubeMap=studio_white_design_Diffuse_Map.dds
  sky _color=250,250,250 _skyLineCol=235,235,235
  ground _color=230,230,230 _colorBackgound=230,230,230
BlueDesign < design
  envMap _cubeMap=studio_blue_design_Specular_Map.dds _diffuseCubeMap=studio_blue_design_Diffuse_Map.dds
  sky _color=101,140,164 _skyLineCol=62,106,133
  ground _color=60,102,128 _colorBackgound=60,102,128 _gridCol=255,255,255,135
DarkDesign < design
  envMap _cubeMap=studio_dark_design_Specular_Map.dds _diffuseCubeMap=studio_dark_design_Diffuse_Map.dds
  sky _color=70,70,70 _skyLineCol=50,50,50
  ground _color=45,45,45 _colorBackgound=45,45,45

# Scenes of their own.
Neon < automaticMap
  sky:1 _color=150,160,255 _skyLineCol=0,0,0
  sky:2<1 base._direction=0.01,0,1 base._color=120,120,255,128 _skyLineCol=0,0,0,0
  facticeGI _kAmb=1 _kAmbEye=0.5
  ground _colorMode=QORVisColorManual _subGridCol=0,0,0,120 _fadingStrength=4 _color=220,220,255
    _mirrorCoef=0.5 _backgroundGeneration=0 _lightColorActivation=0
  light:0 _direction=0,0,1 _color=120,120,255,128 _intensity=1.4 _kSpec=0 _shadowActivation=0 _lampSwitch=0
  light:1<0 _direction=1,0,0.5 _intensity=0.5
  light:2<1 _direction=0,1,0.5
  light:3<1 _direction=-1,0,0.5
  light:4<1 _direction=0,-1,0.5
Summer < automaticMap
  cube base._color=200,200,255 base._direction=0,0,1
    _textureFiles[0]=VisInfiniteBackground5.jpg _textureFiles[1]=VisInfiniteBackground6.jpg
    _textureFiles[2]=VisInfiniteBackground1.jpg _textureFiles[3]=VisInfiniteBackground3.jpg
    _textureFiles[4]=VisInfiniteBackground2.jpg _textureFiles[5]=VisInfiniteBackground4.jpg
  light _direction=1,1,-1
  facticeGI _kAmb=1
  ground _colorMode=QORVisColorManual _color=220,220,255 _gridCol=0,0,100,160 _subGridCol=0,0,100,60
    _kDiff=1.4 _backgroundGeneration=0
Icy < automaticMap
  sky base._direction=0,0,1 _color=160,160,255 _skyLineCol=255,255,255
  sun _angle=7 _colHalo=255,255,230
  facticeGI _kAmbEye=0.5 _kAmbLight=0.25
  ground _colorMode=QORVisColorManual _mirrorCoef=0.4 _mirrorBlur=8 _mirrorScaleFactor=0.5 _gridActivation=0
Fullness
  sky _color=255,255,255 _skyLineCol=244,244,255 _skyLineType=3 _skyLineRatio=54 _skyIntensity=1.03
  light:key _intensity=0.74 _shadowColor=11,0,72,112 _shadowBlurSize=20
  light:1 _direction=0,1,0 _intensity=0.24 _shadowActivation=0
  light:2<1 _direction=0,-1,0
  light:3<1 _direction=1,0,0
  light:4<1 _direction=-1,0,0
  uniformGI _coef=1.37 _color=100,100,110
  ao _contrast=1.215
  ground _colorBackgound=189,189,255 _gridActivation=0
Underwater < automaticMap
  sky _color=0,0,172 _skyLineCol=223,235,255 _skyLineType=3 _skyLineRatio=61
  light:0 _direction=0,0,1 _color=178,255,255 _intensity=1.38 _shadowActivation=0
  light:1 _direction=0,0.951019,-0.309132 _intensity=0.54 _shadowActivation=0
  light:2<1 _direction=0,-0.953869,-0.300225 _intensity=0.5
  light:3<1 _direction=0.953869,0,-0.300225 _intensity=0.52
  light:4<3 _direction=-0.953868,0,-0.300225
  lamp _direction=8.65798e-7,-0.70277,0.711417 _color=198,255,255 _intensity=0.24
  uniformGI _coef=1.17 _color=100,104,114
  ao _radius=10 _contrast=1.02
  ground _color=195,239,255 _mirrorCoef=0.111111 _gridActivation=0
Playground < automaticMap
  cube base._color=0,0,0 base._direction=1,0,0
    _textureFiles[0]=Playground_top.png _textureFiles[1]=Playground_bottom.png
    _textureFiles[2]=Playground_front.png _textureFiles[3]=Playground_back.png
    _textureFiles[4]=Playground_right.png _textureFiles[5]=Playground_left.png
  sun _direction=-0.275868,-0.0786989,-0.957968 _intensity=1.4 _angle=2 _angleHalo=10 _colHalo=255,255,224
  light:1 _color=59,71,97 _kDiff=0.24 _kSpec=0 _shadowActivation=0
  light:2<1 _direction=0,0,1 _color=96,85,75 _intensity=0.36 _kDiff=0.95
  uniformGI _coef=1.27
  ground _color=40,36,32 _kAmb=0 _gridActivation=0 _backgroundGeneration=0
CrystalLab < automaticMap
  cube base._color=132,149,165 _textureFiles[0]=CrystalLab_top.jpg _textureFiles[1]=CrystalLab_bottom.jpg
    _textureFiles[2]=CrystalLab_near.jpg _textureFiles[3]=CrystalLab_near.jpg
    _textureFiles[4]=CrystalLab_near.jpg _textureFiles[5]=CrystalLab_near.jpg
  light:0 _direction=0,0,1 _color=214,227,241 _intensity=0.62 _shadowActivation=0
  light:1<0 _direction=0,0.953426,0.301626 _intensity=0.4
  light:2<1 _direction=-0.81483,-0.495002,0.301704
  light:3<1 _direction=0.80619,-0.5094,0.300948
  uniformGI _color=113,120,127
  ao _shadowsColor=22,24,25 _usePlane=0
  ground _color=249,255,255 _lightColorActivation=0 _mirrorCoef=0.171717 _kAmb=0 _gridActivation=0
    _backgroundGeneration=0

# Lit by photographs.
photographAO
  ao _radius=4 _adaptativeMaxRadius=0.118 _adaptativeMinRadius=0.005 _attenuation=0.984 _contrast=3
    _samplingQuality=3 _slotAngle=14 _blurLevel=7
photograph < photographAO
  ssr
  light:1 _kDiff=1 _kSpec=1 _shadowBlurType=QuadraticBlur _shadowGroundMapSize=4 _shadowType=MixShadows
    _lampSwitch=0 _radiusForSoftShadow=0.14
  ground _fadingStrength=30 _radius=5000 _lightColorActivation=0 _mirrorCoef=0.5 _mirrorBlur=1
    _mirrorBlurAlphaMode=1 _mirrorScaleFactor=0.8 _mirrorFilterFireFly=1 _mirrorFilterFireFlyThreshold=0.2
    _backgroundGeneration=0 _gridActivation=0
  catcher
  bloom _intensity=0.22 _texturesLevel=6
  photographic _burnHighlights=0.12
  exposure _value=1
DarkMirror < photograph
  ibl _specularMap=DarkMirror_IBL_Specular.dds _diffuseMap=DarkMirror_IBL_Diffuse.dds
    _specularScaleFactor=0.6 _diffuseScaleFactor=0.6
  ssr _activeOnGround=1
  light:1 _direction=0.588439,0,-0.808542 _intensity=0.52 _shadowMapSize=4 _shadowBlurSize=75
    _shadowColor=0,0,0,130
  light:2<1 _direction=-0.588439,0,-0.808542
  shader _shaderFile=Ambiance_Background_CubeMap u_Intensity=1 u_Offset=0 s_SkyMap=DarkMirror_CubeMap.dds
    option:OFFSET_ACTIVATION=0,0 option:FORCE_NOALPHA=0,0
dome < photograph
  shader _shaderFile=Ambiance_Background_Dome_CubeMap u_Intensity=1 u_GroundScale=1 u_ShootHeight=0.2
    u_SceneHeight=0.2
  light:1 _intensity=0.8 _shadowMapSize=6 _shadowColor=0,0,0
  bloom _intensity=0.1 _texturesLevel=4
Indoor < dome
  ibl _specularMap=Indoor_IBL_Specular.dds _diffuseMap=Indoor_IBL_Diffuse.dds
    _specularScaleFactor=0.6 _diffuseScaleFactor=0.6
  shader s_SkyMap=Indoor_CubeMap.dds
  light:1 _direction=0,-0.96118,-0.27592 _shadowActivation=0 _shadowBlurSize=256 _shadowType=GroundShadow
  light:2<1 _direction=0,-0.516689,-0.856173 _intensity=0.4 _shadowActivation=1 _shadowMapSize=3
    _shadowBlurSize=99 _shadowGroundMapSize=3 _shadowColor=0,0,0,162
  light:3<1 _direction=0,0.506721,-0.86211 _intensity=0.4 _shadowMapSize=3 _shadowBlurType=ConstantBlur
    _shadowBlurSize=8
  ground _lightColorActivation=1 _mirrorCoef=0.4 _mirrorBlur=5 _mirrorBlurNum=4 _mirrorScaleFactor=0.5
    _mirrorFilterFireFlyThreshold=0.5
  photographic _crushBlacks=0.5 _burnHighlights=0.01
City < dome
  ibl _specularMap=City_IBL_Specular.dds _diffuseMap=City_IBL_Diffuse.dds _diffuseScaleFactor=0.6
  shader s_SkyMap=City_CubeMap.dds
  light:1 _direction=-0.727313,0.0017119,-0.686304 _intensity=0.4 _shadowBlurSize=92 _shadowColor=0,0,0,196
  ground _color=182,182,182 _mirrorCoef=0 _mirrorFilterFireFly=0
  bloom _texturesLevel=6
  photographic _crushBlacks=0.24 _burnHighlights=0.08
  exposure _value=1.7
Road < dome
  ibl _specularMap=Road_IBL_Specular.dds _diffuseMap=Road_IBL_Diffuse.dds
    _specularScaleFactor=0.8 _diffuseScaleFactor=0.8
  shader u_GroundScale=2.26 u_ShootHeight=0.17 u_SceneHeight=0.43 s_SkyMap=Road_CubeMap.dds
  light:1 _direction=-0.46785,0.847623,-0.250302 _shadowBlurSize=15 _shadowGroundMapSize=3
  ground _radiusRatio=0.64 _mirrorCoef=0 _mirrorFilterFireFly=0
  bloom _intensity=0.058
  photographic _crushBlacks=0.2 _burnHighlights=0.17
  exposure _value=0.8

desert < photographAO
  uniformGI _color=0,0,0 _automaticColor=1
  ao _radius=6 _adaptativeMaxRadius=0.1 _adaptativeMinRadius=0.001 _attenuation=1 _contrast=1.8
    _slotAngle=14.8 _blurLevel=10
  ibl _specularMap=Outdoor_IBL_Specular.dds _diffuseMap=Outdoor_IBL_Diffuse.dds
  light _direction=0.182353,-0.741268,-0.645963 _shadowBlurType=QuadraticBlur _shadowType=MixShadows
    _shadowColor=0,0,0,230
  ground _altitudeRatio=0 _gridActivation=0
Outdoor Heat < desert
  mainColor _color=235,244,255
  ibl _specularScaleFactor=0.6 _diffuseScaleFactor=0.5
  ssr
  light _color=254,226,193 _intensity=6 _kDiff=1 _kSpec=1 _shadowMapSize=6 _shadowGroundMapSize=4
    _lampSwitch=0
  shader _shaderFile=Ambiance_Background_CubeMap u_Intensity=1 u_Offset=0.006003 s_SkyMap=Outdoor_CubeMap.dds
    option:OFFSET_ACTIVATION=0,1 option:FORCE_NOALPHA=1,1
  ground _intensity=1.4 _fadingStrength=20 _groundRadiusRatio=2.51189 _color=237,221,212|125,86,64
    _lightColorActivation=0 _skyLineFading=2 _colorBackgound=218,187,167|181,131,98
  groundShader _shaderFile=Ambiance_Ground_NoisyPhysical_Tessellation _tesselation=100 _prePassZ=1
    _useGroundBe=1 s_BaseColorMap=Outdoor_Ground_Diffuse.jpg s_DisplacementMap=Outdoor_Ground_Height.jpg
    s_MaterialMap=Outdoor_Ground_MainMap.jpg s_NormalMap=Outdoor_Ground_Normal.png
    s_RoughnessMap=Outdoor_Ground_Specular.jpg u_BumpScale=-1 u_DisplacementDelta=-0.012
    u_DisplacementStrength=0.032 rgb:u_FresnelCoef=0,0,0 uv:u_MainMatrix_UVTransfo=10,10,0,0,0
    uv:u_Matrix1_UVTransfo=1.4,1.4,0,0,44.2 uv:u_Matrix2_UVTransfo=1.7,1.6,0.01,0.78,0
  bloom _intensity=0.22 _texturesLevel=5 _blurSize=4.4 _blurNumSamples=4
  photographic _crushBlacks=1 _burnHighlights=0.01
  gamma if=0|1 _activation=1
OutdoorOVL < desert
  uniform base._color=0,0,0
  shader base._color=255,255,255 base._direction=0,0,-1 _shaderFile=Ambiance_Background_Sun.js
  light _intensity=30 _shadowMapSize=4
  ground _type=eSphere _color=199,182,171 _groundRadiusRatio=10 _colorBackgound=34,31,29
  bloom _intensity=0.091 _blurNumPass=2 _blurNumSamples=9
  filmic
  media reflectedLightAttenuation=1

# What all environments of the "OVL_" family share; the factory adds what differs.
OVL_ < photographAO
  commonGI _coef=0.95 _color=153,153,153
  catcher
  gamma if=0|1 _activation=1
)"};
