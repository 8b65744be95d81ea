import type { QuietState } from '../../../../shared/ipc/audio.ts'
import { settledWithin } from '../../../../shared/util/settled-within.ts'
import type { RunAx } from '../run-ax.ts'
import { createDucking, DUCK_TO, DUCK_TO_BLEED, type VolumeChange } from './ducking.ts'
import type { HeldPlayer, Players } from './players.ts'
import { type RecordStore, takeHoldRecord, writeHoldRecord } from './record.ts'

export const MAX_HOLD_MS = 5 * 60_000
/** The players stay paused this long after a release, in case the user speaks again. */
export const RESUME_COALESCE_MS = 1200
/** An ask may come with a window that was read while its players were still paused. */
export const LOOKS_PAUSED_MS = 8000
const MEETING_READ_CAP_MS = 2500
const PTT_CALL_NOTICE = 'You’re in a call, so I left your audio alone. The others may hear what you ask me.'

interface MediaHoldDeps {
  store: RecordStore
  players: Players
  runAx: RunAx
  runAxDetached(...args: string[]): void
  readMeeting(): Promise<QuietState>
  readBrowsersPlaying(): Promise<string[]>
  isBenchmarkLoopback(): Promise<boolean>
  notice(line: string): void
}

/** A calendar event, a camera or a call app in front does not by itself mean that sound must be left alone. */
const audioCallIsLive = ({ reasons }: QuietState) =>
  reasons.includes('mic') || (reasons.includes('camera') && reasons.includes('call-app'))

/** An empty name matches every player. */
function matches({ id }: HeldPlayer, appName: string): boolean {
  const [name, held] = [appName.trim().toLowerCase(), id.toLowerCase()]
  return held.includes(name) || name.includes(held)
}

/** Pauses the user's media and lowers the volume while Jarn listens, and undoes both unless the user took over. */
export function createMediaHold(deps: MediaHoldDeps) {
  const { store, players } = deps
  /** Null while no hold is in force. An empty list is a hold that paused nothing. */
  let heldPlayers: HeldPlayer[] | null = null
  /** The players that the last hold has resumed. */
  let resumed: { players: HeldPlayer[]; at: number } = { players: [], at: 0 }
  /** Null in a call. */
  let duckTarget: number | null = null
  let queue = Promise.resolve()
  let pausesPending = 0
  let pauseEpoch = 0
  let releaseTimer: NodeJS.Timeout | undefined
  let maxHoldTimer: NodeJS.Timeout | undefined
  let callNoticed = false

  const writeRecord = () => writeHoldRecord(store, heldPlayers ?? [], volume.ducked())
  const volume = createDucking({ ...deps, onChange: (): void => writeRecord() })

  function enqueue(step: () => unknown): Promise<void> {
    queue = queue.then(step).then(
      () => {},
      (error) => console.warn('[jarn-media] a step failed:', error),
    )
    return queue
  }

  function setHeld(held: HeldPlayer[] | null): void {
    heldPlayers = held
    writeRecord()
  }

  function disarmTimers(): void {
    clearTimeout(releaseTimer)
    clearTimeout(maxHoldTimer)
    releaseTimer = undefined
    maxHoldTimer = undefined
  }

  async function duck(): Promise<void> {
    if (duckTarget !== null) await volume.duckSystemAudio(duckTarget)
  }

  async function doPause(): Promise<void> {
    if (heldPlayers) return
    const meeting = await settledWithin(deps.readMeeting, MEETING_READ_CAP_MS, null)
    if (meeting && audioCallIsLive(meeting)) {
      heldPlayers = []
      duckTarget = null
      if (!callNoticed) deps.notice(PTT_CALL_NOTICE)
      callNoticed = true
      console.log(`[jarn-media] in a call (${meeting.reasons.join(', ')}): no pause, no duck`)
      return
    }
    callNoticed = false
    resumed.players = []
    const [bleed] = await Promise.all([deps.readBrowsersPlaying(), players.pausePlaying().then(setHeld)])
    if (bleed.length > 0) {
      console.log(
        `[jarn-media] browser audio playing (${bleed.join(', ')}): cannot pause it, ducking deeper; transcript may carry it`,
      )
    }
    duckTarget = bleed.length > 0 ? DUCK_TO_BLEED : DUCK_TO
    await duck()
  }

  async function doResume(): Promise<void> {
    await volume.restoreSystemAudio()
    // Until they play again, "pause the music" must find them as held and not as paused.
    if (heldPlayers?.length) {
      resumed = { players: heldPlayers, at: Date.now() }
      await players.resume(heldPlayers)
    }
    setHeld(null)
  }

  async function resumeMediaAfterVoice({ immediate = false } = {}): Promise<void> {
    if (pausesPending > 0 && !immediate && !releaseTimer) {
      const epoch = pauseEpoch
      void enqueue(() => epoch === pauseEpoch && void resumeMediaAfterVoice())
      return
    }
    if (immediate || (!heldPlayers && !volume.ducked())) {
      disarmTimers()
      return enqueue(doResume)
    }
    if (releaseTimer) return
    void enqueue(volume.restoreSystemAudio)
    releaseTimer = setTimeout(
      () => void resumeMediaAfterVoice({ immediate: true }),
      RESUME_COALESCE_MS,
    ).unref()
  }

  function drop(appName: string): void {
    resumed.players = resumed.players.filter((player) => !matches(player, appName))
    const dropped = heldPlayers?.filter((player) => matches(player, appName)) ?? []
    if (!heldPlayers || dropped.length === 0) return
    const rest = heldPlayers.filter((player) => !dropped.includes(player))
    setHeld(rest.length > 0 ? rest : null)
    console.log(
      `[jarn-media] cancelled voice resume for ${dropped.map(({ id }) => id).join(', ')} (user paused)`,
    )
  }

  return {
    resumeMediaAfterVoice,

    /** Resolves with nothing when the output has no volume that can be set. */
    async changeVolume(next: (before: number) => number): Promise<VolumeChange | undefined> {
      let change: VolumeChange | undefined
      await enqueue(async () => {
        change = await volume.changeVolume(next)
      })
      return change
    },

    /** Begins or extends the hold. Resolves when the pause has been carried out. */
    pauseMediaForVoice(): Promise<void> {
      clearTimeout(releaseTimer)
      releaseTimer = undefined
      void enqueue(() => heldPlayers && duck())
      clearTimeout(maxHoldTimer)
      maxHoldTimer = setTimeout(() => {
        console.log('[jarn-media] the hold outlasted its longest window; releasing it as a safety net')
        void resumeMediaAfterVoice({ immediate: true })
      }, MAX_HOLD_MS).unref()
      pauseEpoch += 1
      pausesPending += 1
      return enqueue(() =>
        doPause().finally(() => {
          pausesPending -= 1
        }),
      )
    },

    /** Jarn answers within a conversation: the players stay paused, and the answer has the user's own volume. */
    holdMediaForAnswer(): void {
      clearTimeout(releaseTimer)
      releaseTimer = undefined
      void enqueue(volume.restoreSystemAudio)
    },

    /** Jarn has gone to another place in what this held player plays, which the release must not take for the user's doing. */
    forgetHeldPosition(appName: string): void {
      if (heldPlayers?.some((player) => matches(player, appName)))
        setHeld(heldPlayers.map((player) => (matches(player, appName) ? { id: player.id } : player)))
    },

    /**
     * The user asked to pause this player or started something new on it, so the release must not resume it. A resume
     * that already runs is over when this resolves.
     */
    cancelVoiceMediaResume(appName: string): Promise<void> {
      drop(appName)
      return enqueue(() => drop(appName))
    },

    isVoiceHoldingPlayer: (appName: string) =>
      heldPlayers?.some((player) => matches(player, appName)) ?? false,

    /** Whether music plays that a window may show as paused, because the user has just spoken. */
    onlyLooksPaused: (): boolean =>
      !!heldPlayers?.length || (resumed.players.length > 0 && Date.now() - resumed.at < LOOKS_PAUSED_MS),

    /** For quitting, when nothing can be awaited. */
    releaseMediaHoldSync(): void {
      const ids = heldPlayers?.map(({ id }) => id) ?? []
      const ducked = volume.ducked()
      disarmTimers()
      if (ids.length === 0 && !ducked) return
      heldPlayers = null
      volume.setDucked(undefined)
      if (ducked) deps.runAxDetached('audiovol', String(ducked.priorVolume))
      if (ids.length > 0) players.resumeAtQuit(ids)
    },

    async recoverStrandedMedia(): Promise<void> {
      const { held = [], ducked } = takeHoldRecord(store) ?? {}
      if (held.length === 0 && !ducked) return
      if (ducked)
        console.log(`[jarn-media] restoring volume stranded by a previous run → ${ducked.priorVolume}`)
      if (held.length > 0) {
        const ids = held.map(({ id }) => id).join(', ')
        console.log(`[jarn-media] recovering media stranded by a previous run: ${ids}`)
      }
      heldPlayers = held
      volume.setDucked(ducked)
      await resumeMediaAfterVoice({ immediate: true })
    },
  }
}
