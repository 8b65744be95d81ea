import { createHash } from 'node:crypto'
import type { Clipboard } from '../../../platform/clipboard.ts'
import type { PasteboardBridge } from '../../desktop/input/pasteboard-bridge.ts'
import { CONCEALED } from './concealed.ts'

/** Windows doesn't tell how often something was copied, so each different text counts as a copy. */
export function windowsClipboardState(
  clipboard: Pick<Clipboard, 'readText' | 'isConcealed'>,
): PasteboardBridge {
  // The text itself may be a password.
  let hash = ''
  let changeCount = 0

  return {
    async state({ types = false } = {}) {
      const next = createHash('sha256')
        .update(await clipboard.readText())
        .digest('hex')
      if (next !== hash) changeCount++
      hash = next
      const isConcealed = types && (await clipboard.isConcealed?.())
      return { changeCount, field: 'unreadable', types: isConcealed ? [CONCEALED] : [] }
    },
  }
}
