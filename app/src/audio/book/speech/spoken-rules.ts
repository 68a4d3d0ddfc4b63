/**
 * The version of the rules that turn written words into spoken ones. Raise it with every change of what they give: what
 * was recorded under older rules then stays recorded, and only new recordings follow the new ones.
 */
export const SPOKEN_RULES = 6

/** The version that last changed how a paragraph is cut into lines. */
export const LAST_CUT = 3
