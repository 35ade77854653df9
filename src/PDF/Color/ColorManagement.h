#pragma once

#include <cstdint>
#include <memory>
#include <span>

#include "PDF/Color/DeviceModel.h"

/// The process-wide switch for colour management. It is off at first, and colours convert by formulas.
/// All of this may be called while other threads convert: they finish with what they began with.
namespace vnx::CMS {

class LittleCMS;

/// Switching on, also when it is on already, starts from the built-in profiles.
void SetColorManagement(bool on);

/// Replaces the profile that stands for a device space; throws "Bad profile".
/// Does nothing while colour management is off.
void SetDefaultProfile(PDF::Color::DeviceModel model, std::span<const uint8_t> icc_data);

/// The service at this moment; null while colour management is off, and finding that out costs one atomic load.
std::shared_ptr<const LittleCMS> GetService();

/// Changes with each of the setters above: tables of converted colours are good while it stays the same.
uint32_t GetGeneration();

}  // namespace vnx::CMS
