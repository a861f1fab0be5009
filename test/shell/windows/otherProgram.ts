// A program with one window, of the class and with the title on its command line.
import koffi from 'koffi';
import { type Handle, kernel32, user32 } from '../../../src/win32/library.js';
import { SetForegroundWindow } from '../../../src/win32/windowList.js';

const [className, title] = process.argv.slice(2);
const WS_OVERLAPPEDWINDOW_VISIBLE = 0x10cf_0000;

const system = kernel32<Handle>('void *GetModuleHandleW(str16 name)')('user32.dll');
const procedure = kernel32<Handle>('void *GetProcAddress(void *module, str name)')(system, 'DefWindowProcW');
koffi.struct('PLAINCLASS', {
  style: 'uint32',
  procedure: 'void *',
  unused: koffi.array('uint64', 6),
  className: 'str16',
});
user32('uint16 RegisterClassW(PLAINCLASS *windowClass)')({ procedure, className });
const window = user32<Handle>(
  'void *CreateWindowExW(uint32, str16, str16, uint32, int, int, int, int, void *, void *, void *, void *)',
)(0, className, title, WS_OVERLAPPEDWINDOW_VISIBLE, 100, 100, 400, 300, null, null, null, null);
SetForegroundWindow(window);

const GetMessageW = user32('int GetMessageW(_Out_ void *message, void *window, uint32 lowest, uint32 highest)');
const DispatchMessageW = user32('intptr_t DispatchMessageW(void *message)');
const message = Buffer.alloc(48);
while (GetMessageW(message, null, 0, 0) > 0) DispatchMessageW(message);
