/*
 * Handles a quit chord that has been refused. `runStart` notes which windows are open, and
 * `blockedChord` later compares the current windows with them to learn whether the run opened the
 * front one. From that and the ask, a plan picks a replacement chord, a Quit command or nothing.
 */
import type { ExecActionResult } from '../../../../../shared/ipc/computer-acts.ts'
import type { AppRef } from '../../../../desktop/focus/same-app.ts'
import { osascriptOnStdin } from '../../../../desktop/guards/osascript.ts'
import { askQuitsApp, blockedChordPlan, frontWindowOpenedByRun } from '../../../../desktop/input/quit-plan.ts'
import type { RunState } from '../../focus/run-state.ts'
import { MAC_QUIT_SCRIPT } from '../../page-ops/scripts.ts'
import type { Desktop } from '../deps.ts'

/** Turns a blocked quit chord into the quit that the user asked for, or closes the window that the run opened. */
export function createBlockedChord({ platform, windows, input }: Desktop, run: RunState) {
  // Holds the promise, so `runStart` needn't wait and `blockedChord` awaits the list. Until the
  // first run starts, the set is empty.
  let runStartWindows = Promise.resolve(new Set<number>())
  const listWindows = async () =>
    (await windows.listWindows({ fresh: true, quiet: true, axProbe: false })).windows

  return {
    runStart(): void {
      runStartWindows = listWindows().then((rows) => new Set(rows.map(({ id }) => id)))
    },

    /** Null when the chord stays refused. */
    async blockedChord(combo: string, front: AppRef): Promise<ExecActionResult | null> {
      const { ask } = run
      // The windows are listed only if the ask doesn't already ask to quit the app.
      const runOpenedFrontWindow =
        !askQuitsApp(ask, front.name) &&
        frontWindowOpenedByRun(await listWindows(), front, await runStartWindows)
      const plan = blockedChordPlan(combo, { ask, front, runOpenedFrontWindow })
      if (!plan) return null
      const log = (what: string, ok: boolean) =>
        console.log(`[jarn-desktop] blocked ${combo}: ${what} → ${ok ? 'ok' : 'FAILED'}`)
      if (plan.kind === 'remap') {
        // A failed press keeps its own result, and `remapped` still tells the caller which chord
        // was sent.
        const pressed = await input.pressKeyComboOpen(plan.combo)
        log(`not a quit the user asked for; pressed ${plan.combo} to close the window instead`, pressed.ok)
        return { ...pressed, remapped: { from: combo, to: plan.combo } }
      }
      const { ok } = await osascriptOnStdin(platform.os, MAC_QUIT_SCRIPT, [plan.app])
      log(`the ask asks to quit "${plan.app}"; sent its Quit command`, ok)
      return ok ? { ok, quitApp: plan.app } : { ok, error: `quit-failed: could not quit ${plan.app}` }
    },
  }
}
