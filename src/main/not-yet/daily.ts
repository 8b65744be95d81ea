/**
 * Accepts calls to stop or clear the clipboard history without effect.
 */
export const daily = {
  stopDailyClipboardHistory() {},
  clearDailyClipboardHistory() {},
}
