/**
 * Offers a call to prewarm the loop that does nothing.
 */
export const loop = { prewarmLoop() {} }
