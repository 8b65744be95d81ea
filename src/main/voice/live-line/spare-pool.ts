import type { MintedSecret } from '../../../shared/ipc/voice.ts'
import type { MintIdentity, TokenEdge } from './token-edge.ts'

/** A secret with no more than this time left is not handed out. */
const FRESHNESS_FLOOR_MS = 60_000
/** A spare is replaced this long before it reaches the floor. */
const REFRESH_LEAD_MS = 15_000
const WARM_LEAD_MS = 5000
/** Keeps a pre-warm from competing with the connect of the line that used the last secret. */
const PREWARM_DELAY_MS = 1500
const ACTIVATION_GAP_MS = 20_000
const TIMER_MAX_MS = 900_000

interface Slot {
  spare?: { secret: MintedSecret; identity: MintIdentity }
  inFlight: boolean
  prewarmTimer?: NodeJS.Timeout
  refreshTimer?: NodeJS.Timeout
}

const seconds = (ms: number) => Math.round(ms / 1000)

const holdsLastingSpare = ({ spare }: Slot) =>
  spare !== undefined && spare.secret.expiresAt - Date.now() > FRESHNESS_FLOOR_MS + REFRESH_LEAD_MS

/** Arms nothing for a time that has passed or is far ahead. */
function timerAt(time: number, run: () => void): NodeJS.Timeout | undefined {
  const delayMs = time - Date.now()
  return delayMs > 0 && delayMs <= TIMER_MAX_MS ? setTimeout(run, delayMs).unref() : undefined
}

/** Keeps at most one secret for each kind of line, minted ahead of need. */
export function createSparePool(edge: TokenEdge, readMintIdentity: () => Promise<MintIdentity>) {
  const slots: Record<'ptt' | 'handsFree', Slot> = {
    ptt: { inFlight: false },
    handsFree: { inFlight: false },
  }
  const slotOf = (pttMode: boolean) => (pttMode ? slots.ptt : slots.handsFree)
  let poolEpoch = 0
  let activatedAt = Number.NEGATIVE_INFINITY
  let warmTimer: NodeJS.Timeout | undefined

  function scheduleWarmBeforeExpiry(expiresAt: number): void {
    clearTimeout(warmTimer)
    warmTimer = timerAt(expiresAt - FRESHNESS_FLOOR_MS - WARM_LEAD_MS, () =>
      edge.warmTokenEdge('secret about to go stale'),
    )
  }

  function scheduleSpareRefresh(pttMode: boolean, expiresAt: number): void {
    const slot = slotOf(pttMode)
    clearTimeout(slot.refreshTimer)
    slot.refreshTimer = timerAt(expiresAt - FRESHNESS_FLOOR_MS - REFRESH_LEAD_MS, () => {
      // A timer can fire a millisecond early, when the spare would still count as lasting.
      slot.spare = undefined
      void runPrewarm(pttMode, 'spare about to go stale')
    })
  }

  async function runPrewarm(pttMode: boolean, reason: string): Promise<void> {
    const slot = slotOf(pttMode)
    if (!holdsLastingSpare(slot)) slot.spare = undefined
    if (slot.spare || slot.inFlight) return
    slot.inFlight = true
    const [startedAt, epoch] = [Date.now(), poolEpoch]
    try {
      const identity = await readMintIdentity()
      const result = await edge.callTokenEdge(identity, pttMode, true)
      if (epoch !== poolEpoch) {
        console.log('[jarn-realtime] pre-warm landed after the pool was discarded; its secret is dropped')
      } else if (result.kind === 'secret' && result.secret.expiresAt > Date.now()) {
        slot.spare = { secret: result.secret, identity }
        scheduleWarmBeforeExpiry(result.secret.expiresAt)
        scheduleSpareRefresh(pttMode, result.secret.expiresAt)
        console.log(
          `[jarn-realtime] client secret pre-warmed in ${Date.now() - startedAt}ms (ptt=${pttMode}, ${reason})`,
        )
      } else if (result.kind !== 'declined') {
        console.log(
          `[jarn-realtime] pre-warm did not produce a spare (${result.kind}) — the next connect mints normally`,
        )
      }
    } finally {
      slot.inFlight = false
    }
  }

  function schedulePrewarm(pttMode: boolean, reason: string): void {
    const slot = slotOf(pttMode)
    if (slot.spare || slot.prewarmTimer) return
    slot.prewarmTimer = setTimeout(() => {
      slot.prewarmTimer = undefined
      void runPrewarm(pttMode, reason)
    }, PREWARM_DELAY_MS).unref()
  }

  function discardSpares(): void {
    poolEpoch += 1
    if (slots.ptt.spare || slots.handsFree.spare)
      console.log('[jarn-realtime] pre-warmed client secret(s) discarded')
    for (const slot of Object.values(slots)) {
      clearTimeout(slot.prewarmTimer)
      clearTimeout(slot.refreshTimer)
      slot.spare = slot.prewarmTimer = slot.refreshTimer = undefined
    }
  }

  return {
    scheduleWarmBeforeExpiry,
    invalidateRealtimeTokenCache: discardSpares,

    /** Empties the slot, and returns its secret if that is still usable. */
    takeSpare(pttMode: boolean, identity: MintIdentity): MintedSecret | undefined {
      const slot = slotOf(pttMode)
      const { spare } = slot
      if (!spare) return undefined
      slot.spare = undefined
      const leftMs = spare.secret.expiresAt - Date.now()
      if (leftMs <= FRESHNESS_FLOOR_MS) {
        console.log(
          `[jarn-realtime] pre-warmed secret was stale (${seconds(leftMs)}s left, floor ${seconds(FRESHNESS_FLOOR_MS)}s) — minting`,
        )
        return undefined
      }
      if (
        spare.identity.distinctId !== identity.distinctId ||
        spare.identity.voiceStyle !== identity.voiceStyle
      ) {
        console.log('[jarn-realtime] pre-warmed secret was minted for a different account/voice — minting')
        return undefined
      }
      console.log(
        `[jarn-realtime] pre-warmed client secret USED (ptt=${pttMode}, ${seconds(leftMs)}s left) — no mint on the hot path`,
      )
      return spare.secret
    },

    schedulePrewarm(pttMode: boolean, reason: string): void {
      if (!slotOf(pttMode).inFlight) schedulePrewarm(pttMode, reason)
    },

    /** Replaces the secrets that are kept or on their way, because what a line is told at its start has changed. */
    renewSpares(reason: string): void {
      const kinds = [true, false].filter((pttMode) => {
        const { spare, inFlight, prewarmTimer } = slotOf(pttMode)
        return spare || inFlight || prewarmTimer
      })
      discardSpares()
      for (const pttMode of kinds) schedulePrewarm(pttMode, reason)
    },

    /** Starts a push-to-talk pre-warm at once, unless one is needless or was started a moment ago. */
    prewarmNow(reason: string): boolean {
      const { ptt } = slots
      if (holdsLastingSpare(ptt) || ptt.inFlight || ptt.prewarmTimer) return false
      if (Date.now() - activatedAt < ACTIVATION_GAP_MS) return false
      activatedAt = Date.now()
      void runPrewarm(true, reason)
      return true
    },
  }
}
