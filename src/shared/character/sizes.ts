/** The edge of the square character window at scale 1. */
export const CHARACTER_WINDOW_EDGE = 90
/** The duration of the page's change of scale. The window shrinks after it. */
export const CHARACTER_SCALE_MS = 420
