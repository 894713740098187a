// The impositions of QORRender: what a rep forces on all that is drawn below it.

#include <utility>

#include "graph/QORSupportTypes.h"
#include "render/QORRender.h"

namespace {

// Values of the colour states.
enum {
  NotInherited,
  Inherited,
  InheritedHighlight,
  // Set by a colour or alpha push while materials are viewed, when the pushed attributes are
  // lowlighted but not highlighted.
  InheritedLowlight,
  // Set when the last highlight ends over a lowlighted colour that is still imposed, while
  // materials are viewed. The end of that colour then leaves EndedFromHighlight instead of
  // NotInherited.
  BackFromHighlight,
  EndedFromHighlight = 8
};

// A set that carries both flags does not pass, so PushColor and PushAlpha send its own colour
// rather than the lowlight one.
bool IsLowlightedOnly(const QORGraphicAttributeSet& attributes) {
  return attributes.Has(QORGraphicAttributeSet::Lowlighted) &&
         !attributes.Has(QORGraphicAttributeSet::Highlighted);
}

}  // namespace

// Each imposition has a counter, and its release bit is twice its push bit. Only the push that
// finds a counter at 0 and the release that brings it back to 0 can change what is drawn; nested
// ones just count, so pushes and releases must pair up. A release needs a non-null attribute set
// as well, or its counter stays up, though Pop2DMode alone reads that set.
void QORRender::InheritAttributes(const QORGraphicAttributeSet* attributes, int flags) {
  if (!attributes || flags == 0) return;

  if (flags & QORInheritThickness && _lineWidthCounter++ == 0) {
    SetCurrentAttribute(*attributes);
    _inheritedThickness = attributes->GetThickness();
    SetLineAttributes(_inheritedThickness, attributes->GetLineType());
    _lineWidthInheritance = Inherited;
  }
  if (flags & QORInheritLineType && _lineTypeCounter++ == 0) {
    SetCurrentAttribute(*attributes);
    _inheritedLineType = attributes->GetLineType();
    SetLineAttributes(attributes->GetThickness(), _inheritedLineType);
    _lineTypeInheritance = Inherited;
  }
  // These count when they are in force: what they set depends on the counters of the others and their own.
  if (flags & QORInheritColor) {
    if (_colorCounter == 0) PushColor(*attributes, _inheritedColor, _colorInheritance);
    ++_colorCounter;
  }
  if (flags & QORInheritASMColor) {
    if (_asmColorCounter == 0) PushColor(*attributes, _inheritedASMColor, _asmColorInheritance);
    ++_asmColorCounter;
  }
  if (flags & QORInheritAlpha) {
    if (_alphaCounter == 0) PushAlpha(*attributes);
    ++_alphaCounter;
  }
  // Colour has been counted by now. A call that imposes both therefore makes PushHighlight keep
  // the colour that PushColor has just saved, instead of saving one itself.
  if (flags & QORInheritHighlight) {
    if (_highlightCounter == 0) PushHighlight(*attributes);
    ++_highlightCounter;
  }

  // No earlier thickness is brought back. The imposed one is written into the current attribute
  // and sent again, so that both agree until another set is taken. The line type below works
  // alike.
  if (flags & 2 * QORInheritThickness && --_lineWidthCounter == 0) {
    _lineWidthInheritance = NotInherited;
    _currentAttribute.TakeThickness(_inheritedThickness);
    SetLineAttributes(_inheritedThickness, _currentAttribute.GetLineType());
  }
  if (flags & 2 * QORInheritLineType && --_lineTypeCounter == 0) {
    _lineTypeInheritance = NotInherited;
    _currentAttribute.SetLineType(_inheritedLineType);
    SetLineAttributes(_currentAttribute.GetThickness(), _inheritedLineType);
  }
  // Highlight is released first, because PopColor and PopASMColor stop after counting while one is
  // in force. In the other order, a call that releases both would leave _inheritedColor as it was.
  if (flags & 2 * QORInheritHighlight) PopHighlight();
  if (flags & 2 * QORInheritColor) PopColor();
  if (flags & 2 * QORInheritASMColor) PopASMColor();
  if (flags & 2 * QORInheritAlpha) PopAlpha();
  if (flags & QORInherit2DMode) {
    if (_2DModeInheritanceCounter == 0) Push2DMode(*attributes);
    ++_2DModeInheritanceCounter;
  }
  if (flags & 2 * QORInherit2DMode) Pop2DMode(*attributes);
}

// RGBAColor as index means that the colour itself is in the second word; any other index is sent
// as it is.
void QORRender::SendColor(const QORGraphicAttributeSet& attributes) {
  if (attributes.GetColor() == QORGraphicAttributeSet::RGBAColor)
    SetForegroundRGBA(attributes.GetSecondWord());
  else
    SetForeground(attributes.GetColor());
}

void QORRender::SendSavedColor() {
  if (_savedColorIndex == QORGraphicAttributeSet::RGBAColor)
    SetForegroundRGBA(_savedColor);
  else
    SetForeground(_savedColorIndex);
}

// The low byte of _savedColor is the alpha, which PushAlpha looks after, so it survives here. With
// 0x11223380 saved, a second word of 0xAABBCCFF gives 0xAABBCC80.
void QORRender::SaveColor(const QORGraphicAttributeSet& attributes) {
  _savedColor = (attributes.GetSecondWord() & ~0xFFu) | (_savedColor & 0xFF);
  _savedColorIndex = attributes.GetColor();
}

// Everything but the alpha.
void QORRender::UseSavedColor() {
  _currentAttribute = QORGraphicAttributeSet(
      _currentAttribute.GetFirstWord(), (_savedColor & ~0xFFu) | (_currentAttribute.GetSecondWord() & 0xFF));
  _currentAttribute.SetColor(_savedColorIndex);
}

// Serves both the colour and the ASM colour, which differ only in the set and the state passed by
// reference. The caller raises the counter afterwards.
void QORRender::PushColor(const QORGraphicAttributeSet& attributes, QORGraphicAttributeSet& inherited,
                          int& state) {
  inherited = attributes;
  SetCurrentAttribute(attributes);
  if (IsLowlightedOnly(attributes)) {
    if (_highlightCounter == 0) {
      SaveColor(attributes);
      if (ViewMode(QORViewMaterials)) {
        state = InheritedLowlight;
        _lowlightPending = true;
      }
    }
    SetForeground(QORColorLowlight);
    _currentAttribute.SetColor(QORColorLowlight);
  } else {
    SendColor(attributes);
    if (_highlightCounter == 0) SaveColor(attributes);
    UseSavedColor();
  }
  // A state that is already set stays, such as InheritedLowlight from above or InheritedHighlight
  // when a highlight is in force.
  if (state == NotInherited) state = Inherited;
}

void QORRender::PushAlpha(const QORGraphicAttributeSet& attributes) {
  SetCurrentAttribute(attributes);
  const bool alone = _colorCounter == 0 && _asmColorCounter == 0 && _highlightCounter == 0;
  // This must come before SaveColor, which keeps the low byte it finds. Together they save the
  // whole second word when no colour or highlight is imposed.
  _savedColor = (_savedColor & ~0xFFu) | attributes.GetAlpha();
  if (IsLowlightedOnly(attributes)) {
    if (alone) {
      SaveColor(attributes);
      if (ViewMode(QORViewMaterials)) _colorInheritance = InheritedLowlight;
    }
    SetForeground(QORColorLowlight);
    _currentAttribute.SetColor(QORColorLowlight);
  } else {
    SendColor(attributes);
    if (alone) SaveColor(attributes);
    _currentAttribute.SetColor(_savedColorIndex);
  }
  _alphaInheritance = Inherited;
}

// Overwrites both colour states, whatever they were, so PopHighlight has to rebuild them from the
// counters.
void QORRender::PushHighlight(const QORGraphicAttributeSet& attributes) {
  SetCurrentAttribute(attributes);
  _colorInheritance = _asmColorInheritance = NotInherited;
  SetForeground(QORColorHighlight);
  _colorInheritance = _asmColorInheritance = InheritedHighlight;
  // Without an imposed colour, the set's own colour and alpha are saved for PopHighlight to return
  // to. With one, the saved colour is already the imposed one and must not be lost.
  if (_colorCounter == 0) {
    SendColor(attributes);
    _savedColor = attributes.GetSecondWord();
    _savedColorIndex = attributes.GetColor();
  } else {
    SendSavedColor();
  }
  _currentAttribute.SetColor(QORColorHighlight);
}

void QORRender::PopHighlight() {
  if (--_highlightCounter != 0) return;
  _colorInheritance = _asmColorInheritance = NotInherited;
  SendSavedColor();
  _currentAttribute = QORGraphicAttributeSet(_currentAttribute.GetFirstWord(), _savedColor);
  _currentAttribute.SetColor(_savedColorIndex);
  if (_colorCounter != 0) {
    // The pending mark is used up here, so a second highlight over the same colour ends in plain
    // Inherited.
    const bool lowlight = _lowlightPending && ViewMode(QORViewMaterials);
    _colorInheritance = lowlight ? BackFromHighlight : Inherited;
    if (lowlight) _lowlightPending = false;
  }
  if (_asmColorCounter != 0) _asmColorInheritance = Inherited;
}

void QORRender::PopColor() {
  // A release without a push is ignored here. Under a highlight only the counter falls, and the
  // highlight stays on show.
  if (_colorCounter <= 0 || --_colorCounter != 0 || _highlightCounter != 0) return;
  _inheritedColor = QORGraphicAttributeSet(0, 255);
  if (_colorInheritance == BackFromHighlight) {
    _colorInheritance = EndedFromHighlight;
    _lowlightPending = false;
  } else {
    _colorInheritance = NotInherited;
  }
  SendSavedColor();
  UseSavedColor();
}

void QORRender::PopASMColor() {
  if (--_asmColorCounter != 0 || _highlightCounter != 0) return;
  _inheritedASMColor = QORGraphicAttributeSet(0, 255);
  _asmColorInheritance = NotInherited;
  SendSavedColor();
  UseSavedColor();
}

void QORRender::PopAlpha() {
  if (--_alphaCounter != 0) return;
  _alphaInheritance = NotInherited;
  SendSavedColor();
  const bool alone = _colorCounter == 0 && _asmColorCounter == 0 && _highlightCounter == 0;
  // The alpha comes from _savedColor either way. With 0x10203040 saved and 0x556677FF current, the
  // result is 0x10203040 when nothing else is imposed, else 0x55667740.
  const uint32_t colors = alone ? _savedColor : _currentAttribute.GetSecondWord();
  _currentAttribute =
      QORGraphicAttributeSet(_currentAttribute.GetFirstWord(), (colors & ~0xFFu) | (_savedColor & 0xFF));
  _currentAttribute.SetColor(_savedColorIndex);
}

// The outermost one shows its attributes as if nothing were imposed.
void QORRender::Push2DMode(const QORGraphicAttributeSet& attributes) {
  // SetCurrentAttribute must see zero counters and NotInherited states; the real values return
  // right after it, so that later releases still match their pushes.
  const int highlightCounter = std::exchange(_highlightCounter, 0);
  const int colorCounter = std::exchange(_colorCounter, 0);
  const int asmColorCounter = std::exchange(_asmColorCounter, 0);
  const int colorInheritance = std::exchange(_colorInheritance, NotInherited);
  const int asmColorInheritance = std::exchange(_asmColorInheritance, NotInherited);
  _currentAttribute.SetLowlightMode(0);
  SetCurrentAttribute(attributes);
  _highlightCounter = highlightCounter;
  _colorCounter = colorCounter;
  _asmColorCounter = asmColorCounter;
  _colorInheritance = colorInheritance;
  _asmColorInheritance = asmColorInheritance;
}

// A driver has ignored all colours meanwhile: what is imposed now, or else the current one, is told again.
void QORRender::Pop2DMode(const QORGraphicAttributeSet& attributes) {
  if (--_2DModeInheritanceCounter != 0) return;
  // With its counter at 0, the push is taken for an outermost one and carried out in full; the
  // true depth is put back afterwards. Highlight goes before ASM colour, and that before colour,
  // so just one of them is told again.
  if (_highlightCounter != 0) {
    const int counter = std::exchange(_highlightCounter, 0);
    InheritAttributes(&attributes, QORInheritHighlight);
    _highlightCounter = counter;
  } else if (_asmColorCounter != 0) {
    const int counter = std::exchange(_asmColorCounter, 0);
    const int state = std::exchange(_asmColorInheritance, NotInherited);
    // A copy, because PushColor assigns to _inheritedASMColor while it still reads the set it was
    // given.
    const QORGraphicAttributeSet imposing = _inheritedASMColor;
    InheritAttributes(&imposing, QORInheritASMColor);
    _asmColorCounter = counter;
    _asmColorInheritance = state;
  } else if (_colorCounter != 0) {
    const int counter = std::exchange(_colorCounter, 0);
    const int state = std::exchange(_colorInheritance, NotInherited);
    const QORGraphicAttributeSet imposing = _inheritedColor;
    InheritAttributes(&imposing, QORInheritColor);
    _colorCounter = counter;
    _colorInheritance = state;
  } else if (_currentAttribute.Has(QORGraphicAttributeSet::Highlighted)) {
    SetForeground(QORColorHighlight);
  } else if (_currentAttribute.Has(QORGraphicAttributeSet::Lowlighted)) {
    SetForeground(QORColorLowlight);
  } else {
    SendColor(_currentAttribute);
  }
}
