// The menu bar item, the global shortcuts and what the system says of the user's presence. It decides nothing: it reads
// commands and writes events, one JSON object a line, as src/shell/mac/helperLines.ts describes them. It ends when its
// standard input closes.
import AppKit
import Carbon.HIToolbox

typealias Fields = [String: Any]

func tell(_ event: String, _ fields: Fields) {
  var line = fields
  line["event"] = event
  guard let json = try? JSONSerialization.data(withJSONObject: line) else { return }
  FileHandle.standardOutput.write(json + Data([10]))
}

func box(_ rect: NSRect) -> [String: Double] {
  return ["x": Double(rect.minX), "y": Double(rect.minY), "width": Double(rect.width), "height": Double(rect.height)]
}

func tellState() {
  let anyInput = CGEventType(rawValue: UInt32.max) ?? CGEventType.mouseMoved
  let session = CGSessionCopyCurrentDictionary() as? Fields ?? [:]
  let pointer = NSEvent.mouseLocation
  var state = Fields()
  state["idleSeconds"] = CGEventSource.secondsSinceLastEventType(.combinedSessionState, eventType: anyInput)
  state["screenLocked"] = session["CGSSessionScreenIsLocked"] as? Bool ?? false
  state["onConsole"] = session["kCGSSessionOnConsoleKey"] as? Bool ?? true
  state["dark"] = UserDefaults.standard.string(forKey: "AppleInterfaceStyle") == "Dark"
  state["pointer"] = ["x": Double(pointer.x), "y": Double(pointer.y)]
  state["screens"] = NSScreen.screens.map { ["whole": box($0.frame), "work": box($0.visibleFrame)] }
  tell("state", state)
}

// The state goes first: a window that opens now belongs where the pointer is now.
func tellChoice(_ event: String, _ id: Int) {
  tellState()
  tell(event, ["id": id])
}

func hearShortcut(_ next: EventHandlerCallRef?, _ event: EventRef?, _ data: UnsafeMutableRawPointer?) -> OSStatus {
  var key = EventHotKeyID()
  let status = GetEventParameter(
    event, EventParamName(kEventParamDirectObject), EventParamType(typeEventHotKeyID), nil,
    MemoryLayout<EventHotKeyID>.size, nil, &key)
  if status == noErr { tellChoice("shortcut", Int(key.id)) }
  return status
}

final class Desktop: NSObject {
  private var item: NSStatusItem?
  private var shortcuts: [EventHotKeyRef] = []
  private var activity: NSObjectProtocol?

  func start() {
    // Or the system would let the timer nap.
    activity = ProcessInfo.processInfo.beginActivity(
      options: .userInitiatedAllowingIdleSystemSleep, reason: "Tells whether the user is there")
    let timer = Timer(timeInterval: 1, repeats: true) { _ in tellState() }
    timer.tolerance = 0.3
    // In the common modes it also fires while the menu is open.
    RunLoop.main.add(timer, forMode: .common)

    var pressed = EventTypeSpec(eventClass: OSType(kEventClassKeyboard), eventKind: UInt32(kEventHotKeyPressed))
    InstallEventHandler(GetApplicationEventTarget(), hearShortcut, 1, &pressed, nil, nil)

    relay(NSWorkspace.willSleepNotification, "suspend")
    relay(NSWorkspace.didWakeNotification, "resume")
    relay(NSWorkspace.willPowerOffNotification, "shutdown")
    tellState()
  }

  func obey(_ line: String) {
    guard let command = (try? JSONSerialization.jsonObject(with: Data(line.utf8))) as? Fields else { return }
    let name = command["command"] as? String ?? ""
    if name == "tray" { showTray(command) }
    if name == "shortcuts" { takeShortcuts(command["shortcuts"] as? [[String: Int]] ?? []) }
  }

  @objc func chosen(_ sender: NSMenuItem) {
    tellChoice("menu", sender.tag)
  }

  private func relay(_ notification: Notification.Name, _ name: String) {
    _ = NSWorkspace.shared.notificationCenter.addObserver(forName: notification, object: nil, queue: nil) { _ in
      tell("power", ["name": name])
      // The system waits for this block, which gives the program a moment to close its intervals.
      if name == "suspend" { Thread.sleep(forTimeInterval: 0.5) }
    }
  }

  private func showTray(_ command: Fields) {
    guard let icon = command["icon"] as? String, let png = Data(base64Encoded: icon), let image = NSImage(data: png)
    else {
      if let shown = item { NSStatusBar.system.removeStatusItem(shown) }
      item = nil
      return
    }
    image.size = NSSize(width: 16, height: 16)
    image.isTemplate = command["template"] as? Bool ?? false
    let shown = item ?? NSStatusBar.system.statusItem(withLength: NSStatusItem.squareLength)
    shown.button?.image = image
    shown.button?.toolTip = command["tooltip"] as? String
    shown.menu = makeMenu(command["menu"] as? [Any] ?? [])
    item = shown
  }

  private func makeMenu(_ entries: [Any]) -> NSMenu {
    let menu = NSMenu()
    menu.autoenablesItems = false
    for each in entries {
      guard let entry = each as? Fields else {
        menu.addItem(NSMenuItem.separator())
        continue
      }
      let label = entry["label"] as? String ?? ""
      let accelerator = entry["accelerator"] as? String ?? ""
      let title = accelerator.isEmpty ? label : "\(label)    \(accelerator)"
      let row = NSMenuItem(title: title, action: nil, keyEquivalent: "")
      row.isEnabled = entry["enabled"] as? Bool ?? true
      row.state = (entry["checked"] as? Bool ?? false) ? .on : .off
      if let inner = entry["entries"] as? [Any] {
        row.submenu = makeMenu(inner)
      } else {
        row.tag = entry["id"] as? Int ?? 0
        row.target = self
        row.action = #selector(Desktop.chosen(_:))
      }
      menu.addItem(row)
    }
    return menu
  }

  private func takeShortcuts(_ wanted: [[String: Int]]) {
    for shortcut in shortcuts { UnregisterEventHotKey(shortcut) }
    shortcuts = []
    for each in wanted {
      guard let id = each["id"], let keyCode = each["keyCode"], let modifiers = each["modifiers"] else { continue }
      var taken: EventHotKeyRef?
      let key = EventHotKeyID(signature: 0x4E76_6C74, id: UInt32(id))
      let status = RegisterEventHotKey(UInt32(keyCode), UInt32(modifiers), key, GetApplicationEventTarget(), 0, &taken)
      if let shortcut = taken {
        shortcuts.append(shortcut)
      } else {
        tell("refused", ["id": id, "status": Int(status)])
      }
    }
  }
}

func serve() {
  let application = NSApplication.shared
  // No icon in the Dock and no menus of its own.
  application.setActivationPolicy(.accessory)
  let desktop = Desktop()
  DispatchQueue.main.async { desktop.start() }
  Thread.detachNewThread {
    while let line = readLine() {
      DispatchQueue.main.async { desktop.obey(line) }
    }
    exit(0)
  }
  application.run()
}

serve()
