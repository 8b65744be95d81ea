import type { ScreenTile } from '../../../../shared/crews/crew.ts'
import type { CrewWorkerContext } from '../../contract/worker-context.ts'

type ShownKind = 'terminal-view' | 'simulator-window'

/** How the user knows it. */
const NAMES: Readonly<Record<ShownKind, string>> = {
  'terminal-view': 'terminal',
  'simulator-window': 'iPhone',
}
const HELD: Readonly<Record<ShownKind, string>> = {
  'terminal-view': 'terminal',
  'simulator-window': 'simulator',
}

export type WorkerTile = ReturnType<typeof createWorkerTile>

/** The one tile of a worker, and the reasons why something is not in it. */
export function createWorkerTile({ link, holder, layout }: CrewWorkerContext) {
  const notShown: string[] = []
  let shown: ShownKind | undefined
  const note = (line: string): void => {
    if (!notShown.includes(line)) notShown.push(line)
  }

  return {
    layout,
    notShown,
    note,
    shows: () => shown,

    /** Whether the kind can be shown at all. Notes why not. */
    mayShow(kind: ShownKind): boolean {
      const unshown = `so the ${NAMES[kind]} runs unshown.`
      if (!layout) note(`No split-screen region for this crew, ${unshown}`)
      else if (shown && shown !== kind)
        note(`This worker's tile already shows its ${HELD[shown]}, ${unshown}`)
      else return true
      return false
    },

    /** Notes why there is no tile. */
    claim(kind: ShownKind): ScreenTile | undefined {
      const tile = layout?.claimTile(link.workerId, kind, holder)
      if (tile) shown = kind
      else {
        const why = layout?.tileRect(link.workerId)
          ? "This worker's tile already shows its browser window"
          : 'No free tile beside your window'
        note(`${why}, so the ${NAMES[kind]} runs unshown.`)
      }
      return tile
    },

    release(): void {
      if (shown) layout?.releaseTile(link.workerId, shown)
      shown = undefined
    },
  }
}
