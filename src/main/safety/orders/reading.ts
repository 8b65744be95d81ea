import type { OrderKind } from '../../../shared/backend/protocol/order-kinds.ts'
import type { OrdersReading } from '../../../shared/backend/protocol/orders.ts'
import { settledWithin } from '../../../shared/util/settled-within.ts'

/** What the user's own words order, as a model reads them that sees nothing else. */
export type OrderReading = Readonly<OrdersReading>

/**
 * Takes what the user said, the latest last, and what they said in earlier asks, to which it may refer. Resolves to null
 * when there is no reading.
 */
export type ReadOrders = (said: readonly string[], before: readonly string[]) => Promise<OrderReading | null>

/** What the user said, and the address of the page that was in front. */
export interface Said {
  text: string
  page?: string
}

/** How long an act waits for the reading. */
const WAIT_MS = 4000

export type Readings = ReturnType<typeof createReadings>

/** Has the words of one ask read when that is first needed, and again when the user has said more. */
export function createReadings(said: readonly Said[], before: readonly string[], readOrders: ReadOrders) {
  let latest: { words: number; reading: Promise<OrderReading | null> } | undefined

  function start(): Promise<OrderReading | null> {
    if (latest?.words === said.length) return latest.reading
    const texts = said.map(({ text }) => text)
    const earlier = before.filter((text) => text.trim() && !texts.includes(text))
    const reading = readOrders(texts, earlier).catch(() => null)
    const call = { words: said.length, reading }
    latest = call
    // The next planner call tries again.
    void reading.then((result) => {
      if (!result && latest === call) latest = undefined
    })
    return reading
  }

  /** Resolves to null when the reading fails or takes too long. */
  const get = () => settledWithin(start, WAIT_MS, null)

  return {
    start: () => void start(),
    get,
    /** Whether the words order this. Without a reading, they order nothing. */
    orders: async (kind: OrderKind): Promise<boolean> => (await get())?.orders.includes(kind) ?? false,
  }
}
