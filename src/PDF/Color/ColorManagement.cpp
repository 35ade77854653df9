#include "PDF/Color/ColorManagement.h"

#include <atomic>
#include <mutex>

#include "Common/Exception.h"
#include "PDF/Color/CMS/BuiltInProfiles.h"
#include "PDF/Color/CMS/LittleCMS.h"

namespace vnx::CMS {

namespace {

using PDF::Color::DeviceModel;

std::mutex setter_mutex;                                        // one setter at a time; they take milliseconds
std::mutex service_mutex;                                       // for the pointer only
auto& current_service = *new std::shared_ptr<const LittleCMS>;  // outlives the threads that convert at the exit
std::atomic<bool> is_on = false;
std::atomic<uint32_t> generation = 0;

void Publish(std::shared_ptr<const LittleCMS> service) {
    const std::lock_guard lock(service_mutex);
    current_service.swap(service);
    is_on = current_service != nullptr;
    ++generation;
}

}  // namespace

void SetColorManagement(bool on) {
    const std::lock_guard lock(setter_mutex);
    if (!on)
        return Publish(nullptr);
    Publish(std::make_shared<const LittleCMS>(LittleCMS::Profiles{GetBuiltInProfile(DeviceModel::e_gray),
                                                                  GetBuiltInProfile(DeviceModel::e_rgb),
                                                                  GetBuiltInProfile(DeviceModel::e_cmyk)}));
}

void SetDefaultProfile(DeviceModel model, std::span<const uint8_t> icc_data) {
    const std::lock_guard lock(setter_mutex);
    const auto service = GetService();
    if (!service)
        return;

    // With another number of channels, a row conversion would run past its buffers.
    ProfilePtr profile = ColorProfile::Open({icc_data.begin(), icc_data.end()});
    VNX_CHECK(profile && profile->GetComponentNum() == Channels(model), "Bad profile");
    LittleCMS::Profiles profiles = service->GetProfiles();
    profiles[int(model)] = std::move(profile);
    Publish(std::make_shared<const LittleCMS>(std::move(profiles)));
}

std::shared_ptr<const LittleCMS> GetService() {
    if (!is_on)
        return nullptr;
    const std::lock_guard lock(service_mutex);
    return current_service;
}

uint32_t GetGeneration() { return generation; }

}  // namespace vnx::CMS
