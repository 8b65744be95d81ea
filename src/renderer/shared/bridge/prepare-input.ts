export type InputIntent = 'ptt' | 'microphone' | 'typing'

/** Tells the main process that input is about to come, so that it can warm up. Never waits and never throws. */
export function prepareInput(intent: InputIntent): void {
  // A failed warm-up only makes the first ask slower.
  const send = async () => window.jarn.prepareInput(intent)
  send().catch(() => {})
}
