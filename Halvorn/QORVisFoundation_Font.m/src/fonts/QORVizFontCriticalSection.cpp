#include "fonts/QORVizFontCriticalSection.h"

constinit QORMutex QORVizFontCriticalSection::_mutexFontCriticalSection;
