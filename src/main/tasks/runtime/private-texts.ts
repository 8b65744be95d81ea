import { setImmediate as nextTick } from 'node:timers/promises'
import type { JsonObject } from '../../../shared/util/json.ts'
import { textsIn } from '../../../shared/util/texts-in.ts'
import type { ReadOrders } from '../../safety/orders/reading.ts'
import { sentByCommand } from '../../safety/outflow/command-texts.ts'
import { createOutflow, type HeldText, type Outgoing, type ReadText } from '../../safety/outflow/outflow.ts'
import { addressesIn } from '../../safety/outflow/read-addresses.ts'

/** A worker that runs for hours reads more than is worth keeping. */
const CHARS_KEPT = 10_000_000

export type ToPage = Extract<Outgoing, { to: 'address' | 'page' }>

/**
 * Tells whether a command or a service's tool would send what the worker has read to another computer. Most send nothing,
 * so the texts are only indexed for one that does.
 */
export function createPrivateTexts(readOrders?: ReadOrders) {
  const outflow = createOutflow({ readOrders })
  let waiting: ReadText[] = []
  let waitingChars = 0

  async function indexWaiting(): Promise<void> {
    const texts = waiting
    waiting = []
    waitingChars = 0
    for (const text of texts) {
      outflow.read(text)
      // A large text takes some milliseconds.
      await nextTick()
    }
  }

  return {
    heard: (text: string): void => outflow.heard(text),

    read(read: ReadText): void {
      waiting.push(read)
      waitingChars += read.text.length
      while (waitingChars > CHARS_KEPT) waitingChars -= waiting.shift()!.text.length
    },

    async check(line: string): Promise<HeldText | null> {
      if (sentByCommand(line).length === 0) return null
      await indexWaiting()
      return outflow.check({ to: 'command', line })
    },

    /** The user's own services may get a text, but not the sites that they fetch for the worker. */
    async holdAddresses(input: JsonObject): Promise<void> {
      const addresses = addressesIn(textsIn(input))
      if (addresses.length > 0) await indexWaiting()
      for (const address of addresses) {
        const held = await outflow.check({ to: 'address', address })
        if (held)
          throw new Error(
            `Not called: an address in the input holds text that was read on this computer, and ${held.place} would get it. Go on without that text.`,
          )
      }
    },

    /** The search service gets the query. */
    async holdSearch(query: string): Promise<void> {
      await indexWaiting()
      if (await outflow.check({ to: 'search', text: query }))
        throw new Error(
          'Not searched: the query holds text that was read on this computer. Search for a few key words instead of a whole sentence, and leave out private data.',
        )
    },

    /** For what a page would get: its address, or a text that is typed into it. */
    async checkPage(outgoing: ToPage): Promise<HeldText | null> {
      await indexWaiting()
      return outflow.check(outgoing)
    },

    allow: (line: string): void => outflow.allow({ to: 'command', line }),
    allowPage: (outgoing: ToPage): void => outflow.allow(outgoing),
  }
}

export type PrivateTexts = ReturnType<typeof createPrivateTexts>
