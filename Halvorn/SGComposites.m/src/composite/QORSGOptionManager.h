/*
 * Keeps the numeric options in one list, from which both the enum here and the table of values are
 * generated, so that their order can't drift apart. The list takes a macro with two parameters, a
 * name and a default, and applies it to each entry in turn. It puts no separators between entries,
 * so the macro passed in must bring its own comma. A new option needs just one more entry.
 */
#pragma once

#include "System/QORSysTypes.h"

// Numeric options of the machinery that loads and draws large data, with their defaults. The environment
// variable of an option's name overrides its default.
#define QORSGStaticOptions(Option)                                                                           \
  Option(LDH_BV_QUERY, 1) Option(LDHBlueBoxOpacity, 0) Option(LDHBlueBoxAsRep, 0) Option(                    \
      LDHBlueBoxColorRed, 0) Option(LDHBlueBoxColorGreen, 0.1f) Option(LDHBlueBoxColorBlue, 0.6f)            \
      Option(LDH_QMVMT, 0) Option(LDH_ASYNC_OPEN, 1) Option(LDH_ONE_VIEWER, 0) Option(LDH_UNLOAD_QMV, 1)     \
          Option(LDH_TARGET_FPS, 15) Option(LDH_MIN_MEM_UNLOAD, 0) Option(LDH_MAX_MEM_LOAD, 95) Option(      \
              LDH_BV_QUERY_MAXSIZE, 100000) Option(LDH_DL_QUERY_MINSIZE, 20)                                 \
              Option(LDH_DL_QUERY_MAXSIZE, 20) Option(LDH_LOADJOB_MAXSIZE, 20) Option(                       \
                  LDH_UNLOADJOB_MAXSIZE, 1000) Option(LDH_IOJOB_MAXSIZE, 1000) Option(LDH_NB_IOTHREADS, 8)   \
                  Option(LDH_FACTOR_NBJOBS, 0.2f) Option(LDH_FACTOR_NBJOBS_POSITIVE, 0) Option(              \
                      LDH_FACTOR_NBJOBS_NEGATIVE, 0) Option(LDH_MAXFRAMETIMEDEVIATION_POSITIVE, 0)           \
                      Option(LDH_MAXFRAMETIMEDEVIATION_NEGATIVE, 0) Option(LDH_FRAMETIME_COUNTFORAVERAGE, 0) \
                          Option(LDH_FRAMETIME_DEV, 0.05f) Option(LDH_ANIM_DRAW, 1) Option(LDH_ANIM_WORK, 8) \
                              Option(LDH_IDLE_MODE, 1) Option(LDH_TBB_ParallelLoad, 0)                       \
                                  Option(LDH_LOADINDICATOR, 0) Option(LDH_MIPMIP, 0) Option(LDH_MEASURES, 0) \
                                      Option(LDH_ALL_VISIBLE, 0) Option(LDH_ENDAFTER, -1)                    \
                                          Option(LDH_NO_HEADERBOX, 0) Option(LDH_DUMP_TEXT_DICT, 0)          \
                                              Option(LDH_DUMP_JOB_SIZES, 0)                                  \
                                                  Option(LDH_PROGRESSIVE_DOWNLOAD, 1) Option(LDH_LATE_DL, 0)

// Takes the name and drops the default. Numbers follow the order of the list: LDH_BV_QUERY is 0,
// LDHBlueBoxOpacity 1, LDHBlueBoxAsRep 2. An entry put in the middle shifts those behind it, so
// code that uses the numbers must be rebuilt. The count comes last and thus equals the number of
// options, which makes it the array size and the upper bound for queries.
#define QOROptionName(Name, Default) Name,
enum QORSGStaticOptionEnum : int32_t { QORSGStaticOptions(QOROptionName) QORSGStaticOptionCount };
#undef QOROptionName

// Fails, and leaves the value alone, when there is no such option.
QOR_EXPORT HRESULT GetSGOptionValueFromDefaultContext(QORSGStaticOptionEnum option, float& value);
