/** The design canvas of the stage. It is scaled to fit the display and centred. */
export const CANVAS = { width: 1512, height: 982 } as const

/** The setup card on the canvas. As an ordinary window, the stage shows only this part. */
export const CARD = { left: 256, top: 170, width: 1000, height: 642 } as const
