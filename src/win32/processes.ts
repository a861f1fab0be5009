import path from 'node:path';
import koffi from 'koffi';
import { type Handle, kernel32, textBuffer, textIn, user32 } from './library.js';

const PROCESSENTRY32W = koffi.struct('PROCESSENTRY32W', {
  dwSize: 'uint32',
  cntUsage: 'uint32',
  th32ProcessID: 'uint32',
  th32DefaultHeapID: 'uintptr_t',
  th32ModuleID: 'uint32',
  cntThreads: 'uint32',
  th32ParentProcessID: 'uint32',
  pcPriClassBase: 'int32',
  dwFlags: 'uint32',
  szExeFile: koffi.array('char16_t', 260, 'String'),
});

const OpenProcess = kernel32<Handle>('void *OpenProcess(uint32 access, int inherit, uint32 processId)');
const CloseHandle = kernel32('int CloseHandle(void *handle)');
const QueryFullProcessImageNameW = kernel32(
  'int QueryFullProcessImageNameW(void *process, uint32 flags, _Out_ void *name, _Inout_ uint32 *length)',
);
const GetPackageFamilyName = kernel32(
  'int GetPackageFamilyName(void *process, _Inout_ uint32 *length, _Out_ void *name)',
);
const CreateToolhelp32Snapshot = kernel32<Handle>('void *CreateToolhelp32Snapshot(uint32 what, uint32 processId)');
const Process32NextW = kernel32('int Process32NextW(void *snapshot, _Inout_ PROCESSENTRY32W *entry)');
const Process32FirstW = kernel32('int Process32FirstW(void *snapshot, _Inout_ PROCESSENTRY32W *entry)');
const GetWindowThreadProcessId = user32('uint32 GetWindowThreadProcessId(void *window, _Out_ uint32 *processId)');

const PROCESS_QUERY_LIMITED_INFORMATION = 0x1000;
const TH32CS_SNAPPROCESS = 2;
const LONGEST_PATH = 32_768;
const LONGEST_FAMILY_NAME = 65;

export interface ProcessFacts {
  /** The name of the program's file, as a process list shows it. */
  readonly name: string;
  /** Empty when the process may not be opened. */
  readonly path: string;
  /** Empty for a classic desktop program. */
  readonly packageFamilyName: string;
}

const room = textBuffer(LONGEST_PATH);

export function describeProcess(processId: number): ProcessFacts {
  const handle = OpenProcess(PROCESS_QUERY_LIMITED_INFORMATION, 0, processId);
  if (handle === null) return { name: listedName(processId), path: '', packageFamilyName: '' };
  try {
    const file = QueryFullProcessImageNameW(handle, 0, room, [LONGEST_PATH]) ? textIn(room) : '';
    const packageFamilyName = GetPackageFamilyName(handle, [LONGEST_FAMILY_NAME], room) === 0 ? textIn(room) : '';
    return { name: file === '' ? listedName(processId) : path.basename(file), path: file, packageFamilyName };
  } finally {
    CloseHandle(handle);
  }
}

/** 0 for a window that has gone. */
export function processOfWindow(window: Handle): number {
  const processId: [number] = [0];
  GetWindowThreadProcessId(window, processId);
  return processId[0];
}

/** The list of all processes needs no access to any of them. */
export function listedName(processId: number): string {
  const snapshot = CreateToolhelp32Snapshot(TH32CS_SNAPPROCESS, 0);
  try {
    const entry = { dwSize: koffi.sizeof(PROCESSENTRY32W), th32ProcessID: 0, szExeFile: '' };
    for (let more = Process32FirstW(snapshot, entry); more; more = Process32NextW(snapshot, entry)) {
      if (entry.th32ProcessID === processId) return entry.szExeFile;
    }
    return '';
  } finally {
    CloseHandle(snapshot);
  }
}
