/** The most local days that one question may cover. */
export const MAX_ASK_DAYS = 31;

export const MAX_QUESTION_CHARS = 2_000;

/** A longer period gets every day in brief. */
export const FULL_DETAIL_DAYS = 7;
