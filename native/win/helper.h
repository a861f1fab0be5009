// What the resident helpers for Windows share: questions in, JSON lines out, and who a process is.
#pragma once

#define WIN32_LEAN_AND_MEAN
#define NOMINMAX
#include <windows.h>
#include <appmodel.h>
#include <tlhelp32.h>

#include <cstdio>
#include <iostream>
#include <string>
#include <vector>

namespace helper {

// A JSON text in quotes, in UTF-8. Half a surrogate pair becomes a replacement character.
inline std::string quoted(const std::wstring& text) {
  std::string utf8;
  if (!text.empty()) {
    const int size = WideCharToMultiByte(CP_UTF8, 0, text.data(), static_cast<int>(text.size()), nullptr, 0, nullptr, nullptr);
    utf8.resize(size);
    WideCharToMultiByte(CP_UTF8, 0, text.data(), static_cast<int>(text.size()), utf8.data(), size, nullptr, nullptr);
  }
  std::string json = "\"";
  for (const char character : utf8) {
    if (character == '"' || character == '\\') {
      json += '\\';
      json += character;
    } else if (static_cast<unsigned char>(character) < 0x20) {
      char escaped[7];
      std::snprintf(escaped, sizeof escaped, "\\u%04x", character);
      json += escaped;
    } else {
      json += character;
    }
  }
  return json + "\"";
}

struct Process {
  std::wstring path;               // Empty when the process may not be opened.
  std::wstring packageFamilyName;  // Empty for a classic desktop program.
};

inline Process describeProcess(DWORD processId) {
  Process result;
  const HANDLE process = OpenProcess(PROCESS_QUERY_LIMITED_INFORMATION, FALSE, processId);
  if (process == nullptr) return result;
  std::vector<wchar_t> path(32768);
  DWORD pathLength = static_cast<DWORD>(path.size());
  if (QueryFullProcessImageNameW(process, 0, path.data(), &pathLength)) result.path.assign(path.data(), pathLength);
  wchar_t family[PACKAGE_FAMILY_NAME_MAX_LENGTH + 1];
  UINT32 familyLength = PACKAGE_FAMILY_NAME_MAX_LENGTH + 1;
  if (GetPackageFamilyName(process, &familyLength, family) == ERROR_SUCCESS) result.packageFamilyName = family;
  CloseHandle(process);
  return result;
}

// The image name as a process list shows it, which needs no access to the process.
inline std::wstring imageName(DWORD processId) {
  const HANDLE snapshot = CreateToolhelp32Snapshot(TH32CS_SNAPPROCESS, 0);
  if (snapshot == INVALID_HANDLE_VALUE) return {};
  PROCESSENTRY32W entry{};
  entry.dwSize = sizeof entry;
  std::wstring name;
  for (BOOL more = Process32FirstW(snapshot, &entry); more; more = Process32NextW(snapshot, &entry)) {
    if (entry.th32ProcessID != processId) continue;
    name = entry.szExeFile;
    break;
  }
  CloseHandle(snapshot);
  return name;
}

// Answers every line "query" with one line, until the standard input closes: with the tracker at the latest.
template <typename Answer>
int serve(Answer answer) {
  std::string line;
  while (std::getline(std::cin, line)) {
    if (!line.empty() && line.back() == '\r') line.pop_back();
    if (line == "query") std::cout << answer() << std::endl;
  }
  return 0;
}

}  // namespace helper
