import { type HelperFolders, locateHelper } from '../helpers.js';
import { HelperMissingError, ResidentHelper } from '../residentHelper.js';
import { parseWindow, type WindowQuery } from './windowQuery.js';

const HELPER_NAME = 'active-window.exe';

/** Reads the window in front through a resident helper program: a process start per read would cost too much. */
export function createWindowsWindowQuery(folders: HelperFolders): WindowQuery {
  const file = locateHelper(HELPER_NAME, folders);
  if (file === null) throw new HelperMissingError(HELPER_NAME);
  const helper = new ResidentHelper({ name: HELPER_NAME, locate: () => file });
  return async () => parseWindow(HELPER_NAME, await helper.query());
}
