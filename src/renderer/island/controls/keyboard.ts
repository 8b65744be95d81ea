import type { KeyboardEvent, PointerEvent } from 'react'

/** Enter without Shift. The Enter that confirms an input method's candidate does not count. */
export const isSendKey = (event: KeyboardEvent) =>
  event.key === 'Enter' && !event.shiftKey && !event.nativeEvent.isComposing

/** Escape, except one that takes back an input method's conversion. */
export const isCancelKey = (event: KeyboardEvent) => event.key === 'Escape' && !event.nativeEvent.isComposing

/** The island's window takes no keys until it is asked to, so a click alone would not focus a field. */
export function giveKeyboardTo(field: HTMLElement): void {
  const focus = () => field.focus({ preventScroll: true })
  window.jarnIsland.nudgeFocus(true).then(focus, focus)
}

export const takeKeyboard = ({ currentTarget }: PointerEvent<HTMLElement>): void =>
  giveKeyboardTo(currentTarget)
