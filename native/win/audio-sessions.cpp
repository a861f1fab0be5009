// Lists the capture sessions that are active now. It reads their state only: no audio client is ever activated, so no
// stream is opened and nothing is recorded.
//
// For each line "query": {"ok":true,"sessions":[{"pid":…,"path":…,"name":…,"packageFamilyName":…}]}
// or {"ok":false,"error":…}.
#include "helper.h"

#include <audiopolicy.h>
#include <mmdeviceapi.h>

#include <stdexcept>

namespace {

// Releases a COM object at the end of its scope.
template <typename T>
class Com {
 public:
  Com() = default;
  Com(const Com&) = delete;
  Com& operator=(const Com&) = delete;
  ~Com() {
    if (object_ != nullptr) object_->Release();
  }
  T* operator->() const { return object_; }
  T** out() { return &object_; }
  void** outVoid() { return reinterpret_cast<void**>(&object_); }

 private:
  T* object_ = nullptr;
};

void check(HRESULT result, const char* what) {
  if (SUCCEEDED(result)) return;
  char message[128];
  std::snprintf(message, sizeof message, "%s failed (0x%08lx)", what, static_cast<unsigned long>(result));
  throw std::runtime_error(message);
}

std::string describeSession(DWORD processId) {
  const helper::Process process = helper::describeProcess(processId);
  const std::wstring name =
      process.path.empty() ? helper::imageName(processId) : process.path.substr(process.path.find_last_of(L'\\') + 1);
  return "{\"pid\":" + std::to_string(processId) + ",\"path\":" + helper::quoted(process.path) +
         ",\"name\":" + helper::quoted(name) + ",\"packageFamilyName\":" + helper::quoted(process.packageFamilyName) + "}";
}

void addSessions(IMMDevice* device, std::string& sessions) {
  Com<IAudioSessionManager2> manager;
  // A device may be unplugged between two calls; the others still count.
  if (FAILED(device->Activate(__uuidof(IAudioSessionManager2), CLSCTX_ALL, nullptr, manager.outVoid()))) return;
  Com<IAudioSessionEnumerator> list;
  int count = 0;
  if (FAILED(manager->GetSessionEnumerator(list.out())) || FAILED(list->GetCount(&count))) return;
  for (int index = 0; index < count; index++) {
    Com<IAudioSessionControl> session;
    Com<IAudioSessionControl2> details;
    AudioSessionState state = AudioSessionStateInactive;
    DWORD processId = 0;
    if (FAILED(list->GetSession(index, session.out())) || FAILED(session->GetState(&state))) continue;
    if (state != AudioSessionStateActive) continue;
    if (FAILED(session->QueryInterface(__uuidof(IAudioSessionControl2), details.outVoid()))) continue;
    if (FAILED(details->GetProcessId(&processId)) || processId == 0) continue;
    if (!sessions.empty()) sessions += ",";
    sessions += describeSession(processId);
  }
}

std::string listSessions() {
  Com<IMMDeviceEnumerator> enumerator;
  check(CoCreateInstance(__uuidof(MMDeviceEnumerator), nullptr, CLSCTX_ALL, __uuidof(IMMDeviceEnumerator),
                         enumerator.outVoid()),
        "the device list");
  Com<IMMDeviceCollection> devices;
  check(enumerator->EnumAudioEndpoints(eCapture, DEVICE_STATE_ACTIVE, devices.out()), "EnumAudioEndpoints");
  UINT count = 0;
  check(devices->GetCount(&count), "GetCount");
  std::string sessions;
  for (UINT index = 0; index < count; index++) {
    Com<IMMDevice> device;
    if (SUCCEEDED(devices->Item(index, device.out()))) addSessions(device.operator->(), sessions);
  }
  return sessions;
}

std::string answer() {
  try {
    return "{\"ok\":true,\"sessions\":[" + listSessions() + "]}";
  } catch (const std::exception& error) {
    // The messages are our own and need no escaping.
    return std::string("{\"ok\":false,\"error\":\"") + error.what() + "\"}";
  }
}

}  // namespace

int main() {
  if (FAILED(CoInitializeEx(nullptr, COINIT_MULTITHREADED))) return 1;
  const int exitCode = helper::serve(answer);
  CoUninitialize();
  return exitCode;
}
