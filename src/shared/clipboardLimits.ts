/** More than any answer or list that the window offers to copy. */
export const MAX_CLIPBOARD_LENGTH = 200_000;
