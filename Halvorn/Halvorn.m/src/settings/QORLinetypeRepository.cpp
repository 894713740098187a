#include "settings/QORLinetypeRepository.h"

#include <iterator>

void QORGetLinetype(int lineType, unsigned short* pattern, unsigned short* ratio, unsigned short* type,
                    QORVizDisplayContext*) {
  struct Look {
    unsigned short pattern, ratio, type;
  };
  static constexpr Look looks[] = {{0xFFFF, 1, 1}, {0x3333, 4, 1}, {0x7777, 4, 1}, {0x0C3F, 2, 1},
                                   {0x5757, 8, 1}, {0xCCCC, 1, 1}, {0x7FFB, 4, 1}, {0xFFFF, 1, 1},
                                   {70, 1, 2},     {71, 1, 2},     {72, 1, 2},     {73, 1, 2},
                                   {74, 1, 2},     {83, 1, 2},     {84, 1, 2},     {212, 1, 2},
                                   {213, 1, 2},    {67, 1, 2},     {66, 1, 2}};
  const Look& look =
      lineType >= 1 && lineType <= static_cast<int>(std::size(looks)) ? looks[lineType - 1] : looks[0];
  *pattern = look.pattern;
  *ratio = look.ratio;
  *type = look.type;
}
