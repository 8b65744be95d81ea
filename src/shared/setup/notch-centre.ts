/** The middle of the notch, in pixels below the top of the primary display. */
export const NOTCH_CENTER_Y = 19
