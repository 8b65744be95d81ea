import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { AppWindow } from '../../../platform/windows.ts'
import type { IslandState } from '../../../shared/island/state.ts'
import type { TourTarget } from '../../../shared/setup/tour.ts'
import { TOUR_HANDOFF_LINE, TOUR_LINES } from '../../../shared/setup/tour-lines.ts'
import { createListeners } from '../../../shared/util/listeners.ts'
import { createConnectionsStop } from './connections-stop.ts'
import { createWalkthrough } from './start-walkthrough.ts'
import { runClosingWalkthrough } from './walkthrough.ts'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

/**
 * isWanted gets the live list of lines, so a case can withdraw the tour after a given number of
 * them.
 */
async function walk(isShown: (target: TourTarget) => boolean, isWanted = (_said: string[]) => true) {
  const visits: (TourTarget | null)[] = []
  const said: string[] = []
  const done = runClosingWalkthrough({
    clearScreen() {},
    isWanted: () => isWanted(said),
    async speak(line) {
      said.push(line)
    },
    async tourTo(target) {
      visits.push(target)
      return target !== null && isShown(target)
    },
  })
  await vi.runAllTimersAsync()
  await done
  return { visits, said }
}

it('looks twice for a control that is missing, and says the lines of the others', async () => {
  const { visits, said } = await walk((target) => target !== 'skills')
  // The last visit is null, which join writes as an empty string, hence the comma at the end.
  expect(visits.join()).toBe('input,live,skills,skills,roadmap,workspaces,connections,history,profile,')
  // Eight controls less the missing skills make seven lines, and the handoff line is the eighth.
  expect(said).toHaveLength(8)
  expect(said).not.toContain(TOUR_LINES['t-skills'])
  expect(said.at(-1)).toBe(TOUR_HANDOFF_LINE)
  // When even the first control is missing twice, the walk gives up: no other control is tried and
  // no handoff is said.
  expect(await walk(() => false)).toEqual({ visits: ['input', 'input', null], said: [] })
})

it('leaves the island to a tour that begins meanwhile', async () => {
  const { visits, said } = await walk(
    () => true,
    ({ length }) => length < 2,
  )
  // There is no null at the end, because that would close the tour that has taken over.
  expect(visits).toEqual(['input', 'live'])
  expect(said).toHaveLength(2)
})

it.each([
  ['speaks', { listening: true }, [TOUR_LINES['t-input']]],
  ['closes the island', null, [TOUR_LINES['t-input']]],
  ['only looks at it', { level: 1 }, [TOUR_LINES['t-input'], TOUR_LINES['t-live']]],
])('ends the walkthrough when the user %s', async (_name, patch, expected) => {
  const updates = createListeners<[IslandState]>('update')
  const dismissals = createListeners<[]>('dismissal')
  const said: string[] = []
  const { startWalkthrough } = createWalkthrough({
    clearScreen() {},
    // Caps a run that nobody ends at two lines, which is what the case with only a level expects.
    isWanted: () => said.length < 2,
    tourTo: async () => true,
    async speak(line) {
      said.push(line)
      // The user acts while the first line is being said, so a run that ends has said just that
      // one. A null patch stands for closing the island.
      if (patch) updates.emit(patch)
      else dismissals.emit()
    },
    getIslandWindow: () => null,
    onIslandUpdate: updates.add,
    onIslandDismissed: dismissals.add,
  })
  const done = startWalkthrough()
  await vi.runAllTimersAsync()
  await done
  expect(said).toEqual(expected)
  // Both listeners must be gone after an early end as well as after a natural one.
  expect([updates.size, dismissals.size]).toEqual([0, 0])
})

it.each([
  ['closes the Connections window that it opened', false],
  ['leaves a Connections window open that the user had opened', true],
])('%s', (_name, wasOpen) => {
  const onTop = vi.fn()
  const window = { setAlwaysOnTop: onTop, moveToTop() {}, isDestroyed: () => false } as unknown as AppWindow
  const closed = vi.fn()
  const stop = createConnectionsStop({
    // The stage ignores the 'closed' subscription, so leave runs only where the test calls it.
    getStageWindow: () => ({ on() {} }) as unknown as AppWindow,
    revealConnectionsWindow: () => (wasOpen ? window : null),
    openConnectionsWindow: () => window,
    closeConnectionsWindow: closed,
  })
  stop.enter()
  // The second enter finds the window already held and must not raise it again.
  stop.enter()
  expect(onTop.mock.calls).toEqual([[true, 'screen-saver', 3]])
  stop.leave()
  // Likewise, the second leave finds nothing held, so the window is closed or lowered once.
  stop.leave()
  expect(closed).toHaveBeenCalledTimes(wasOpen ? 0 : 1)
  // A window that was open gets two calls, true on entering and false on leaving; one opened for
  // the tour gets only the first and is then closed.
  expect(onTop).toHaveBeenCalledTimes(wasOpen ? 2 : 1)
})
