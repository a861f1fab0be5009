// Prints 1 while any process holds the default input device open, else 0. No stream is opened, so nothing can be
// recorded and no permission is needed.
import CoreAudio
import Foundation

func property<Value>(_ selector: AudioObjectPropertySelector, of object: AudioObjectID, initial: Value) -> Value? {
  var address = AudioObjectPropertyAddress(
    mSelector: selector,
    mScope: kAudioObjectPropertyScopeGlobal,
    mElement: 0)
  var value = initial
  var size = UInt32(MemoryLayout<Value>.size)
  let status = withUnsafeMutablePointer(to: &value) {
    AudioObjectGetPropertyData(object, &address, 0, nil, &size, $0)
  }
  return status == noErr ? value : nil
}

let system = AudioObjectID(kAudioObjectSystemObject)
let unknown = AudioObjectID(kAudioObjectUnknown)
let device = property(kAudioHardwarePropertyDefaultInputDevice, of: system, initial: unknown) ?? unknown
if device == unknown {
  // A Mac without any microphone.
  print("0")
  exit(0)
}
guard let running = property(kAudioDevicePropertyDeviceIsRunningSomewhere, of: device, initial: UInt32(0)) else {
  FileHandle.standardError.write(Data("the input device does not tell its state\n".utf8))
  exit(1)
}
print(running != 0 ? "1" : "0")
