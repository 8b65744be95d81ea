import type { MarketingConsent } from '../../../shared/backend/protocol/attribution.ts'
import { RetryTimer } from '../../storage/retry-timer.ts'
import type { AnalyticsStorage } from './client.ts'

const MARKETING_CONSENT_KEY = 'jarn_marketing_consent'

type Storage = Pick<AnalyticsStorage, 'get' | 'set'>

/** Writes the user's latest choice until it is stored. */
class ConsentWriter {
  /** Counts the choices. */
  revision = 0
  latest: { value: MarketingConsent; at: string } | undefined
  /** True until the latest choice is stored. */
  blocked = false
  /** Settles when the writes so far have run. */
  written = Promise.resolve()
  readonly #storage: Storage
  readonly #retry = new RetryTimer(() => void this.write())

  constructor(storage: Storage) {
    this.#storage = storage
  }

  /** After the writes so far. */
  write(): Promise<void> {
    this.written = this.written.then(() => this.writeNow())
    return this.written
  }

  async writeNow(): Promise<void> {
    const choice = this.latest
    if (!choice) return
    try {
      await this.#storage.set(MARKETING_CONSENT_KEY, choice)
      if (this.latest === choice) this.blocked = false
      this.#retry.succeeded()
    } catch {
      this.#retry.schedule()
    }
  }
}

const writers = new Map<Storage, ConsentWriter>()

function writerOf(storage: Storage): ConsentWriter {
  const writer = writers.get(storage) ?? new ConsentWriter(storage)
  writers.set(storage, writer)
  return writer
}

/** Changes with every choice; 0 before the first of this run. */
export const consentRevision = (storage: Storage): number => writerOf(storage).revision

/** Records the choice. A grant whose revision is older than a later choice is dropped. */
export async function recordMarketingConsent(
  storage: Storage,
  value: MarketingConsent,
  expectedRevision?: number,
): Promise<void> {
  const writer = writerOf(storage)
  if (value === 'granted' && expectedRevision !== undefined && expectedRevision !== writer.revision) return
  writer.revision += 1
  writer.blocked = true
  writer.latest = { value, at: new Date().toISOString() }
  await writer.write()
}

/** Whether marketing is allowed. Any unclear state counts as no; a user who was never asked counts as yes. */
export async function readMarketingConsent(storage: Storage): Promise<MarketingConsent> {
  const writer = writerOf(storage)
  await writer.written
  const { revision } = writer
  try {
    const stored = (await storage.get(MARKETING_CONSENT_KEY)) as { value?: unknown } | null | undefined
    if (writer.blocked || writer.revision !== revision) return 'denied'
    return stored === undefined || stored?.value === 'granted' ? 'granted' : 'denied'
  } catch {
    return 'denied'
  }
}

/**
 * Writes this run's choice again, because the store may hold it only in memory. It does not wait, since the
 * process may exit next.
 */
export function saveMarketingConsents(): void {
  for (const writer of writers.values()) void writer.writeNow()
}
