import { POINTING } from '../../../../shared/overlay/pointing/thresholds.ts'
import { settledWithin } from '../../../../shared/util/settled-within.ts'
import type { PointingMark } from './mark.ts'

/** An ask from any other source, such as a typed or a scheduled one, neither claims a hold nor gets its mark. */
const SPOKEN_ASK_SOURCES = ['voice', 'realtime-tool']

interface Hold {
  epoch: number
  /** The ask that claimed it. */
  owner?: string
  releasedAt?: number
  /** Set while the mark is being made. */
  work?: Promise<unknown>
  mark?: PointingMark & { expiresAt: number }
}

const log = (line: string) => console.log(`[jarn-attach] ${line}`)

export type PointingHold = ReturnType<typeof createPointingHold>

/** Binds the mark of a push-to-talk hold to the one spoken ask that the hold produced. */
export function createPointingHold() {
  /** Undefined once it is closed. */
  let hold: Hold | undefined

  const livePointing = () => (hold?.mark && Date.now() <= hold.mark.expiresAt ? hold.mark : undefined)
  const untilMarkMade = (maxWaitMs: number) => settledWithin(hold?.work, maxWaitMs, undefined)
  const owns = (askId: string | undefined) => askId !== undefined && hold?.owner === askId

  function closeHold(reason: string): void {
    if (hold && (hold.work !== undefined || hold.mark)) log(`pointing hold ${hold.epoch} closed (${reason})`)
    hold = undefined
  }

  return {
    closeHold,

    openPointingHold(epoch: number): void {
      closeHold('a new hold began')
      hold = { epoch }
    },

    noteRelease(): void {
      if (hold) hold.releasedAt = Date.now()
    },

    /** `done` must not reject. */
    notePointingWork(done: Promise<unknown>): void {
      const working = hold
      if (working) working.work = done.then(() => delete working.work)
    },

    setPointingMark(mark: PointingMark): void {
      if (hold?.epoch === mark.epoch) hold.mark = { ...mark, expiresAt: Date.now() + POINTING.ttlMs }
      else log(`pointing mark from hold ${mark.epoch} dropped (its ask is gone)`)
    },

    notePointingAskStart(id: string, source: string): void {
      if (!hold || owns(id)) return
      if (hold.owner) closeHold('a later ask started')
      else if (!SPOKEN_ASK_SOURCES.includes(source)) return
      else if (Date.now() - (hold.releasedAt ?? Date.now()) > POINTING.claimMs)
        closeHold('its ask never came')
      else hold.owner = id
    },

    /** Whether the ask has a mark, or one is being made for it. */
    hasMarkFor: (askId: string): boolean => owns(askId) && Boolean(hold?.work ?? livePointing()),

    /** The mark, whether or not an ask has claimed it. */
    async pendingMark(maxWaitMs: number): Promise<PointingMark | undefined> {
      await untilMarkMade(maxWaitMs)
      return livePointing()
    },

    /** The ask's own mark. One that takes longer is dropped, so that it cannot reach a later ask. */
    async markFor(askId: string | undefined, maxWaitMs: number): Promise<PointingMark | undefined> {
      if (owns(askId)) await untilMarkMade(maxWaitMs)
      if (!owns(askId)) return undefined
      if (hold?.work !== undefined) closeHold('its ask read before the mark landed')
      return livePointing()
    },

    consume(askId: string): void {
      if (!owns(askId)) return
      if (hold?.mark) log(`pointing mark from hold ${hold.epoch} consumed`)
      hold = undefined
    },
  }
}
