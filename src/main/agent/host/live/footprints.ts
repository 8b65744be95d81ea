import { setNewest } from '../../../../shared/util/set-newest.ts'
import type { StartedCommand } from '../../../coding/command-watch/watcher.ts'

const ASKS_KEPT = 4

/** What an ask touched on the desktop. Its tools write it; the tiling and the learning after the ask read it. */
export interface AskFootprint {
  readonly startedAt: number
  /** The windows that existed before the ask opened anything. */
  windowsBefore?: Promise<readonly { pid: number; id: number }[] | null>
  readonly openedApps: Set<string>
  /** The terminals that the ask worked in. */
  readonly ttys: Set<string>
  /** The commands that the ask left running, by their terminal. */
  readonly running: Map<string, StartedCommand>
  openedMeetingHost: boolean
  /** A step has acted since the screen was last looked at, so a page may still be loading. */
  mayLoadPage: boolean
  /** When the last computer step ended, which may have written in a page. */
  writtenAt: number
  /** The user asked for a layout, so the windows are not tiled afterwards. */
  tiledOnRequest: boolean
}

export type AskFootprints = ReturnType<typeof createAskFootprints>

/** Kept by ask id, because an ask that is ending can overlap the next one. */
export function createAskFootprints(now: () => number = Date.now) {
  const footprints = new Map<string, AskFootprint>()

  function begin(askId: string): AskFootprint {
    const footprint: AskFootprint = {
      startedAt: now(),
      openedApps: new Set(),
      ttys: new Set(),
      running: new Map(),
      openedMeetingHost: false,
      mayLoadPage: false,
      writtenAt: 0,
      tiledOnRequest: false,
    }
    setNewest(footprints, askId, footprint, ASKS_KEPT)
    return footprint
  }

  return { begin, of: (askId: string): AskFootprint => footprints.get(askId) ?? begin(askId) }
}
