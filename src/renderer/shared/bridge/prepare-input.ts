/** "release" follows "ptt" and "microphone" when the user has finished speaking. */
export type InputIntent = 'ptt' | 'microphone' | 'release' | 'typing'

/** Tells the main process that input is about to come, so that it can warm up. Never waits and never throws. */
export function prepareInput(intent: InputIntent): void {
  // A failed warm-up only makes the first ask slower.
  const send = async () => window.jarn.prepareInput(intent)
  send().catch(() => {})
}

const PREPARE_FROM_CHARS = 3

/** To be called with a text field's value when it changes. */
export function prepareForTyped(text: string): void {
  if (text.trim().length >= PREPARE_FROM_CHARS) prepareInput('typing')
}
