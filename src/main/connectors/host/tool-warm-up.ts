import type { ConnectorConnection } from '../../../shared/connectors/connection.ts'
import type { ConnectorHost } from '../contract/connector-host.ts'

/** A warm-up of the same connections counts as fresh for this long. */
export const WARM_MIN_GAP_MS = 60_000
const INTENTS: readonly unknown[] = ['ptt', 'microphone', 'typing']

export interface ToolWarmUpDeps {
  host(): Pick<ConnectorHost, 'connections' | 'allTools'>
  /** The wait before a spoken ask's warm-up, which leaves the start of the recording undisturbed. */
  deferMs: number
  now?(): number
  /** Called with the time that a listing took. */
  sample?(elapsedMs: number, toolCount: number): void
}

/** Changes when a usable connection is added, removed or signed in again. Empty when there is none. */
const warmIdentity = (connections: readonly ConnectorConnection[]): string =>
  connections
    .filter(({ needsReauth }) => !needsReauth)
    .map(({ id, connectedAt }) => `${id} ${connectedAt}`)
    .sort()
    .join('\n')

export type WarmUpOutcome = 'none' | 'joined' | 'fresh' | 'warmed' | 'failed'

/** Returns a function that lists the services' tools as soon as the user starts to speak or type. It never rejects. */
export function createConnectorWarm({ host, deferMs, now = Date.now, sample }: ToolWarmUpDeps) {
  let underWay: Promise<WarmUpOutcome> | undefined
  let last: { identity: string; at: number } | undefined

  async function run(): Promise<WarmUpOutcome> {
    try {
      const current = host()
      const identity = warmIdentity(current.connections())
      if (!identity) return 'none'
      const startedAt = now()
      if (last?.identity === identity && startedAt - last.at < WARM_MIN_GAP_MS) return 'fresh'
      const tools = await current.allTools()
      last = { identity, at: now() }
      sample?.(last.at - startedAt, tools.length)
      return 'warmed'
    } catch {
      return 'failed'
    }
  }

  return async function warm(intent: unknown): Promise<WarmUpOutcome> {
    if (!INTENTS.includes(intent)) return 'none'
    if (intent !== 'typing') {
      await new Promise<void>((resolve) => {
        setTimeout(resolve, Math.max(0, deferMs)).unref()
      })
    }
    if (underWay !== undefined) {
      await underWay
      return 'joined'
    }
    underWay = run()
    try {
      return await underWay
    } finally {
      underWay = undefined
    }
  }
}
