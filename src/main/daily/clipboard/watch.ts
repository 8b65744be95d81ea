import type { Clipboard } from '../../../platform/clipboard.ts'
import type { Power } from '../../../platform/power.ts'
import { betweenClipboardBorrows, clipboardBorrows } from '../../desktop/input/clipboard-borrow.ts'
import type { PasteboardBridge } from '../../desktop/input/pasteboard-bridge.ts'
import { createPoll } from '../../lifecycle/poll.ts'
import { hasConcealedClipboardFormat } from './concealed.ts'

const INTERVAL_MS = 1000
/** Nobody copies anything without a key or a click. */
const AT_REST_SECONDS = 3

/** No count of the system has this value, so the next look reads the clipboard again. */
const CHANGED_MEANWHILE = -1

interface WatchDeps {
  clipboard: Pick<Clipboard, 'readText'>
  bridge: PasteboardBridge
  power: Pick<Power, 'idleSeconds'>
  /** Whether the user lets Jarn look into other applications. */
  isAllowed(): boolean
  onCopy(text: string): void
}

/** Reports each text that the user copies, except concealed ones and those of Jarn's own pastes. */
export function createClipboardWatch({ clipboard, bridge, power, isAllowed, onCopy }: WatchDeps) {
  let seen: number | undefined
  let seenBorrows = 0
  let isLooking = false

  async function look(): Promise<void> {
    const state = await bridge.state({ types: true })
    // Jarn puts back what it found, but without the mark of a concealed text.
    const isOurs = seen === undefined || clipboardBorrows() !== seenBorrows
    seenBorrows = clipboardBorrows()
    if (!state || state.changeCount === seen) return
    seen = state.changeCount
    if (isOurs || hasConcealedClipboardFormat(state.types ?? [])) return
    const text = await clipboard.readText()
    // Otherwise the text may be that of a later, concealed copy.
    const after = await bridge.state()
    if (after?.changeCount === seen) onCopy(text)
    else seen = CHANGED_MEANWHILE
  }

  return createPoll(INTERVAL_MS, () => {
    // What is copied while this is off stays out of the history later too.
    if (!isAllowed()) seen = undefined
    if (isLooking || !isAllowed() || power.idleSeconds() >= AT_REST_SECONDS) return
    isLooking = true
    void betweenClipboardBorrows(look)
      .catch((error) => console.warn('[jarn-clipboard] the clipboard could not be read:', error))
      .finally(() => {
        isLooking = false
      })
  })
}
