/**
 * Offers a call to invalidate the audio output that does nothing.
 */
export const audio = { invalidateOutput() {} }
