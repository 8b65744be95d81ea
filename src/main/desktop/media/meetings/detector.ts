import type { MeetingSignals } from '../../../../shared/desktop/helper/commands.ts'
import type { QuietState } from '../../../../shared/ipc/audio.ts'
import { screenShareApps } from './screen-share.ts'
import { type MeetingOptions, meetingReasons } from './signals.ts'

/** How long the answer stays quiet after its last reason has gone. */
export const MEETING_HOLD_MS = 60_000
export const MEETING_CACHE_MS = 3000
const MEETING_QUIET_NOTICE = 'You’re in a call, so I’ll stay quiet and show my answers here.'

interface DetectorDeps {
  read(): Promise<MeetingSignals | null>
  listWindows(): Promise<readonly { app: string; title: string }[]>
  notice(line: string): void
}

function createQuietMemory() {
  let positiveAt = Number.NEGATIVE_INFINITY
  return (reasons: string[]): QuietState => {
    if (reasons.length > 0) {
      positiveAt = Date.now()
      return { quiet: true, reasons }
    }
    const quiet = Date.now() - positiveAt < MEETING_HOLD_MS
    return { quiet, reasons: quiet ? ['recent'] : [] }
  }
}

/** Decides whether the assistant should stay quiet. No method rejects. */
export function createMeetingDetector({ read, listWindows, notice }: DetectorDeps) {
  const meetingState = createQuietMemory()
  const busyState = createQuietMemory()
  /** The latest read. It does not expire while it is in flight. */
  let latest: { signals: Promise<MeetingSignals | null>; expiresAt: number } | undefined
  let told = false

  function readSignals(): Promise<MeetingSignals | null> {
    if (latest && Date.now() < latest.expiresAt) return latest.signals
    const started = { signals: read().catch(() => null), expiresAt: Number.POSITIVE_INFINITY }
    void started.signals.then(() => {
      started.expiresAt = Date.now() + MEETING_CACHE_MS
    })
    latest = started
    return started.signals
  }

  function announceMeetingQuiet({ quiet, reasons }: QuietState): void {
    if (quiet && !told) {
      console.log(`[jarn-meeting] in a call (${reasons.join(', ')}): voice held, told the user why`)
      notice(MEETING_QUIET_NOTICE)
    }
    told = quiet
  }

  return {
    /** Whether a call is going on. Unless `announce` is false, the user is told once for each quiet stretch. */
    async inMeeting(options: MeetingOptions & { announce?: boolean } = {}): Promise<QuietState> {
      const state = meetingState(meetingReasons(await readSignals(), options))
      if (options.announce !== false) announceMeetingQuiet(state)
      return state
    },

    /** Whether a call is going on or the screen is being shared. */
    async busy(options?: MeetingOptions): Promise<QuietState> {
      const [signals, windows] = await Promise.all([readSignals(), listWindows().catch(() => [])])
      const sharing = screenShareApps(windows).length > 0 ? ['screen-share'] : []
      return busyState([...meetingReasons(signals, options), ...sharing])
    },
  }
}
