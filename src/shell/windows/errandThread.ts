// A thread for one call into the system's shell, which takes as long as the user or another program likes.
import os from 'node:os';
import { parentPort, workerData } from 'node:worker_threads';
import koffi from 'koffi';
import { ComError, ComObject, CoTaskMemFree, joinCom, leaveCom, method } from '../../win32/com.js';
import { type Handle, shell32 } from '../../win32/library.js';

export type Errand =
  /** Answers 0, or one of the codes `SE_ERR_…`. */
  | { readonly kind: 'open'; readonly target: string }
  /** Answers the chosen paths. */
  | { readonly kind: 'pickFolders'; readonly title: string; readonly owner: Handle };

const SHELLEXECUTEINFOW = koffi.struct('SHELLEXECUTEINFOW', {
  cbSize: 'uint32',
  fMask: 'uint32',
  hwnd: 'void *',
  lpVerb: 'str16',
  lpFile: 'str16',
  lpParameters: 'str16',
  lpDirectory: 'str16',
  nShow: 'int',
  hInstApp: 'intptr_t',
  lpIDList: 'void *',
  lpClass: 'str16',
  hkeyClass: 'void *',
  dwHotKey: 'uint32',
  hIcon: 'void *',
  hProcess: 'void *',
});
const ShellExecuteExW = shell32('int ShellExecuteExW(_Inout_ SHELLEXECUTEINFOW *request)');

const SEE_MASK = { NOASYNC: 0x100, FLAG_NO_UI: 0x400 };
const SW_SHOWNORMAL = 1;
/** What the code 0 also stands for. */
const SE_ERR_OOM = 8;

const CLSID_FileOpenDialog = 'dc1c5a9c-e88a-4dde-a5a1-60f82a20aef7';
const IID_IFileOpenDialog = 'd57c7288-d4ad-4768-be02-9d969532d960';
const SHOW = method('IFileOpenDialog.Show', 3, 'void *owner');
const SET_OPTIONS = method('IFileOpenDialog.SetOptions', 9, 'uint32 options');
const SET_TITLE = method('IFileOpenDialog.SetTitle', 17, 'str16 title');
const RESULTS = method('IFileOpenDialog.GetResults', 27, '_Out_ void **items');
const COUNT = method('IShellItemArray.GetCount', 7, '_Out_ uint32 *count');
const ITEM = method('IShellItemArray.GetItemAt', 8, 'uint32 index, _Out_ void **item');
const NAME = method('IShellItem.GetDisplayName', 5, 'uint32 form, _Out_ void **name');

const FOS = { NOCHANGEDIR: 0x8, PICKFOLDERS: 0x20, FORCEFILESYSTEM: 0x40, ALLOWMULTISELECT: 0x200 };
const SIGDN_FILESYSPATH = 0x8005_8000;
const CANCELLED = 0x8007_04c7;

const errand = workerData as Errand;
joinCom('single');
parentPort?.postMessage(errand.kind === 'open' ? open(errand.target) : pickFolders(errand.title, errand.owner));
leaveCom();

function open(target: string): number {
  const fMask = SEE_MASK.NOASYNC | SEE_MASK.FLAG_NO_UI;
  // A program that works in the folder of the installation keeps an update from replacing it.
  const lpDirectory = os.homedir();
  const request = {
    cbSize: koffi.sizeof(SHELLEXECUTEINFOW),
    fMask,
    lpFile: target,
    lpDirectory,
    nShow: SW_SHOWNORMAL,
    hInstApp: 0,
  };
  return ShellExecuteExW(request) ? 0 : request.hInstApp || SE_ERR_OOM;
}

function pickFolders(title: string, owner: Handle): string[] {
  using dialog = ComObject.create(CLSID_FileOpenDialog, IID_IFileOpenDialog);
  dialog.call(SET_OPTIONS, FOS.NOCHANGEDIR | FOS.PICKFOLDERS | FOS.FORCEFILESYSTEM | FOS.ALLOWMULTISELECT);
  dialog.call(SET_TITLE, title);
  try {
    dialog.call(SHOW, owner);
  } catch (error) {
    if (error instanceof ComError && error.result === CANCELLED) return [];
    throw error;
  }
  using items = dialog.object(RESULTS);
  return Array.from({ length: items.number(COUNT) }, (_, index) => {
    using item = items.object(ITEM, index);
    const name: Handle[] = [null];
    item.call(NAME, SIGDN_FILESYSPATH, name);
    const folder = koffi.decode.string16(name[0]);
    CoTaskMemFree(name[0]);
    return folder;
  });
}
