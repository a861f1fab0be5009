// Tells which window is in front, as one JSON object:
// {"screenRecordingPermission":…,"window":{"title":…,"owner":{"processId":…,"name":…,"path":…,"bundleId":…}}}
// with `window` null when no window is in front. Without the Screen Recording permission the title is empty.
import AppKit

// Only looks the permission up. Asking for a display stream instead would start the screen-capture service each time.
let permitted = CGPreflightScreenCaptureAccess()
if !permitted && CommandLine.arguments.contains("--request-permission") {
  // Shows the system's prompt once; what the user grants applies after a restart of the application.
  _ = CGRequestScreenCaptureAccess()
}

func frontWindow() -> [String: Any]? {
  guard let app = NSWorkspace.shared.frontmostApplication else { return nil }
  let options: CGWindowListOption = [.optionOnScreenOnly, .excludeDesktopElements]
  let windows = CGWindowListCopyWindowInfo(options, kCGNullWindowID) as? [[String: Any]] ?? []
  // The list goes from front to back; menus and overlays lie on other layers.
  let isOrdinary = { (window: [String: Any]) -> Bool in
    window[kCGWindowOwnerPID as String] as? pid_t == app.processIdentifier
      && window[kCGWindowLayer as String] as? Int == 0
  }
  guard let front = windows.first(where: isOrdinary) else { return nil }
  let owner: [String: Any] = [
    "processId": Int(app.processIdentifier),
    "name": app.executableURL?.lastPathComponent ?? app.localizedName ?? "",
    "path": app.executableURL?.path ?? "",
    "bundleId": app.bundleIdentifier ?? "",
  ]
  let title = permitted ? front[kCGWindowName as String] as? String ?? "" : ""
  return ["title": title, "owner": owner]
}

let answer: [String: Any] = ["screenRecordingPermission": permitted, "window": (frontWindow() as Any?) ?? NSNull()]
FileHandle.standardOutput.write(try JSONSerialization.data(withJSONObject: answer))
