/** Follows what Jarn promises when the promise could not be written to the disk. */
export const UNSAVED_LINE = 'I could not save that, so it holds only until Jarn quits.'
