// Tells which window is in front.
//
// For each line "query": {"window":{"title":…,"owner":{"processId":…,"name":…,"path":…}}}, or {"window":null} when no
// window is in front.
#include "helper.h"

namespace {

constexpr wchar_t kFrameHost[] = L"ApplicationFrameHost.exe";

std::wstring fileName(const std::wstring& path) {
  return path.substr(path.find_last_of(L'\\') + 1);
}

std::wstring withoutExe(const std::wstring& name) {
  const size_t stem = name.size() < 4 ? 0 : name.size() - 4;
  return stem > 0 && _wcsicmp(name.c_str() + stem, L".exe") == 0 ? name.substr(0, stem) : name;
}

struct FrameContent {
  DWORD frameProcessId;
  DWORD processId;
};

// Store applications live in a frame that belongs to the system; the first window of another process is theirs.
BOOL CALLBACK findContent(HWND window, LPARAM parameter) {
  auto* content = reinterpret_cast<FrameContent*>(parameter);
  DWORD processId = 0;
  GetWindowThreadProcessId(window, &processId);
  if (processId == 0 || processId == content->frameProcessId) return TRUE;
  content->processId = processId;
  return FALSE;
}

std::string answer() {
  const HWND window = GetForegroundWindow();
  DWORD processId = 0;
  if (window == nullptr || GetWindowThreadProcessId(window, &processId) == 0) return "{\"window\":null}";

  helper::Process process = helper::describeProcess(processId);
  if (_wcsicmp(fileName(process.path).c_str(), kFrameHost) == 0) {
    FrameContent content{processId, 0};
    EnumChildWindows(window, findContent, reinterpret_cast<LPARAM>(&content));
    if (content.processId != 0) {
      processId = content.processId;
      process = helper::describeProcess(processId);
    }
  }
  const std::wstring image = process.path.empty() ? helper::imageName(processId) : fileName(process.path);

  // For a window of another process this reads what the system keeps and never waits for that process.
  std::vector<wchar_t> title(GetWindowTextLengthW(window) + 1);
  const int titleLength = GetWindowTextW(window, title.data(), static_cast<int>(title.size()));

  return "{\"window\":{\"title\":" + helper::quoted(std::wstring(title.data(), titleLength)) +
         ",\"owner\":{\"processId\":" + std::to_string(processId) + ",\"name\":" + helper::quoted(withoutExe(image)) +
         ",\"path\":" + helper::quoted(process.path) + "}}}";
}

}  // namespace

int main() {
  return helper::serve(answer);
}
