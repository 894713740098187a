/*
 * Forwards the switch and the line attributes of the section outline to the letter of a support.
 * The functions are static and keep nothing here, so what a setter passes on is up to the letter.
 * Setters take a const support too, as they only go through it to its letter.
 */
#pragma once

#include "support/QORSupport.h"
#include "support/l_QORSupport.h"

// The outline that the graphics hardware draws where sections cut the model.
class VisSectionProfileServices {
 public:
  static bool GetGPUSectionProfileActivation(const QORSupport& support) {
    return support.GetLetter().GetGPUSectionProfileActivation();
  }
  static void SetGPUSectionProfileActivation(const QORSupport& support, bool on) {
    support.GetLetter().SetGPUSectionProfileActivation(on);
  }
  static void GetGPUSectionProfileAttributes(const QORSupport& support, int& lineWidth, int& lineType,
                                             QORVisColorf& color) {
    support.GetLetter().GetGPUSectionProfileAttributes(lineWidth, lineType, color);
  }
  static void SetGPUSectionProfileAttributes(const QORSupport& support, int lineWidth, int lineType,
                                             QORVisColorf color) {
    support.GetLetter().SetGPUSectionProfileAttributes(lineWidth, lineType, color);
  }
};
