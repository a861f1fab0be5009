// Tells which WLAN this Mac is connected to, as one JSON object: {"location":…,"wifi":…,"ssid":…,"security":…}.
// macOS names networks only to a bundle with location access; the position itself is never asked for.
import AppKit
import CoreLocation
import CoreWLAN

let longestPrompt: TimeInterval = 60
let manager = CLLocationManager()

func location() -> String {
  if !CLLocationManager.locationServicesEnabled() { return "servicesOff" }
  switch manager.authorizationStatus {
  case .authorizedAlways, .authorizedWhenInUse: return "authorized"
  case .denied: return "denied"
  case .restricted: return "restricted"
  default: return "notDetermined"
  }
}

/// Shows the system's prompt and waits until the user has decided, or for as long as a prompt may take.
func requestPermission() {
  let deadline = Date(timeIntervalSinceNow: longestPrompt)
  manager.requestWhenInUseAuthorization()
  while location() == "notDetermined" && Date() < deadline {
    RunLoop.main.run(until: Date(timeIntervalSinceNow: 0.2))
  }
}

func label(of security: CWSecurity) -> String {
  switch security {
  case .none: return "Open"
  case .WEP, .dynamicWEP: return "WEP"
  case .wpaPersonal: return "WPA-Personal"
  case .wpaPersonalMixed: return "WPA/WPA2-Personal"
  case .wpa2Personal, .personal: return "WPA2-Personal"
  case .wpaEnterprise: return "WPA-Enterprise"
  case .wpaEnterpriseMixed: return "WPA/WPA2-Enterprise"
  case .wpa2Enterprise, .enterprise: return "WPA2-Enterprise"
  case .wpa3Personal: return "WPA3-Personal"
  case .wpa3Enterprise: return "WPA3-Enterprise"
  case .wpa3Transition: return "WPA2/WPA3-Personal"
  default: return ""
  }
}

func readNetwork() -> [String: String] {
  guard let interface = CWWiFiClient.shared().interface() else { return ["wifi": "none"] }
  guard interface.powerOn() else { return ["wifi": "off"] }
  guard let ssid = interface.ssid() else { return ["wifi": "disconnected"] }
  return ["wifi": "connected", "ssid": ssid, "security": label(of: interface.security())]
}

// The prompt belongs to an application; this one has neither a Dock icon nor windows.
NSApplication.shared.setActivationPolicy(.accessory)
if location() == "notDetermined" && CommandLine.arguments.contains("--request-permission") {
  requestPermission()
}
var answer = readNetwork()
answer["location"] = location()
FileHandle.standardOutput.write(try JSONSerialization.data(withJSONObject: answer))
