/** What an ask may wait for: access that macOS gives, or the user's choice to let Jarn read messages. */
export const LOCAL_ACCESS_SOURCES = ['calendar', 'reminders', 'contacts', 'messages_read'] as const
export type LocalAccessSource = (typeof LOCAL_ACCESS_SOURCES)[number]
export type LocalAccessState = 'granted' | 'not-determined' | 'denied' | 'restricted' | 'unknown'

export interface LocalAccessResult {
  ok: boolean
  state: LocalAccessState
  /** A sentence for the user. */
  error?: string
  /** The user has to use the switch there, and Jarn waits for it. */
  openedSettings?: true
}

/** An ask that waits until the user has given an access. */
export interface LocalAccessNotice {
  source: LocalAccessSource
  /** The label of the card's button. */
  button: string
}

/** Reading messages has a switch of Jarn's own. */
export const MESSAGES_READ_OFFER =
  'Reading your messages is off. Want me to turn it on? Tap Allow or say yes.'
