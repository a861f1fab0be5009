/** The kinds of work context that a note can be filed under. Mail, the web and a bare application are none. */
export const NOTE_CONTEXT_KINDS: readonly string[] = ['workspace', 'meeting'];
