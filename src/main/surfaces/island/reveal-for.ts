import { IPC_DOMAIN } from '../../../shared/ipc/ipc.ts'
import { pause } from '../../../shared/util/pause.ts'
import { emitDomainEvent } from '../../ipc/domain-events.ts'
import { type IslandModel, visibleWindow } from './model.ts'
import { islandPaintState } from './reveal.ts'

interface RevealForDeps {
  showIsland(options: { reason: string }): unknown
  sealed(): boolean
  leaving(): boolean
  revealPending(): boolean
}

interface RevealForOptions {
  tries?: number
  gapMs?: number
  wait?(ms: number): Promise<unknown>
}

/** Returns a function that summons the island until its page is really painted, or says why it is not. */
export function createRevealFor(model: IslandModel, deps: RevealForDeps) {
  function whyNotShown(): string {
    if (deps.sealed()) return 'held behind the setup seal'
    if (!model.window) return 'no window'
    if (deps.leaving()) return 'mid-retract'
    if (deps.revealPending()) return 'reveal in flight'
    return model.pageListening ? 'hidden' : 'page still loading'
  }

  return async function revealIslandFor(
    reason: string,
    { tries = 10, gapMs = 400, wait = pause }: RevealForOptions = {},
  ): Promise<{ visible: boolean; detail: string }> {
    const log = (line: string) => console.log(`[jarn-island] reveal for ${reason}${line}`)
    let detail = 'not tried'
    for (let attempt = 1; attempt <= tries; attempt++) {
      try {
        const window = visibleWindow(model)
        if (window && !deps.leaving() && !deps.revealPending()) {
          const paint = await islandPaintState(window)
          if (paint !== 'unrevealed') return { visible: true, detail: `attempt ${attempt}, ${paint}` }
          detail = 'on screen but never revealed (painting nothing)'
          log(`: ${detail}; sending island:shown`)
          emitDomainEvent(window, IPC_DOMAIN.island, 'island:shown')
        } else {
          detail = whyNotShown()
          if (attempt === 1) log(`: ${detail}, summoning`)
          deps.showIsland({ reason })
        }
      } catch {
        detail = 'error'
      }
      await wait(gapMs)
    }
    log(` gave up after ${tries} attempts: ${detail}`)
    return { visible: false, detail }
  }
}
