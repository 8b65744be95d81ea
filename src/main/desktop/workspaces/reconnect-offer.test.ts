/*
 * Tests the offer that appears when a display returns, from the display change to the message that
 * the page receives. Fake timers stand in for the debounce and the cooldown, and a fake desktop
 * reports the changes. `plug` changes the displays at once, while `connect` also waits until the
 * change has settled.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { Display } from '../../../platform/screen.ts'
import type { DisplayIdentity } from '../../../shared/ipc/windows.ts'
import type { ReconnectChip, SavedWorkspace } from '../../../shared/workspaces/workspaces.ts'
import { fakeDesktop, laptop as laptopDisplay } from '../../surfaces/desktop.testing.ts'
import { installWorkspaceReconnectOffer } from './reconnect-offer.ts'
import { toWorkspaceDisplay } from './workspace-records.ts'
import { laptop, testDisplay } from './workspaces.testing.ts'

// The fixed start time lets the cases below give the time of a restore relative to 1e12.
beforeEach(() => void vi.useFakeTimers({ now: 1e12 }))
afterEach(() => void vi.useRealTimers())

const second = testDisplay(2, { x: 1440, y: 0, w: 1000, h: 800 })
const third = testDisplay(3, { x: 2440, y: 0, w: 1000, h: 800 })

/**
 * The only window lies on the given display, which is what ties the workspace to it; the laptop is
 * merely listed.
 */
const workspaceOn = (
  display: DisplayIdentity,
  more: Partial<SavedWorkspace> & { id: string },
): SavedWorkspace => ({
  name: more.id,
  createdAt: 0,
  updatedAt: 0,
  tabs: [],
  terminals: [],
  geometryCaptured: true,
  apps: [
    {
      name: 'Notes',
      bundle: '',
      role: 'app',
      windows: [{ x: 0, y: 0, w: 9, h: 9, display: display.id, displayKey: display.key }],
    },
  ],
  displays: [laptop, display].map(toWorkspaceDisplay),
  ...more,
})

function offersForTests(workspaces: SavedWorkspace[], restored?: { id: string; at: number }) {
  const desktop = fakeDesktop()
  const page = desktop.platform.windows.create({ width: 1, height: 1, page: { bootArguments: [] } })
  // Collects each message in order; null means that the offer was withdrawn.
  const chips: (ReconnectChip | null)[] = []
  desktop.windows[0]!.client.onDomainEvent('jarn:domain:workspaces', 'workspaces:reconnect', (chip) =>
    chips.push(chip),
  )
  let connected: DisplayIdentity[] = [laptop]
  installWorkspaceReconnectOffer({
    screen: desktop.platform.screen,
    currentDisplayIdentities: async () => connected,
    listWorkspaces: () => workspaces,
    lastRestoredWorkspace: () => restored,
    isDeskDisplayId: (id) => id === 99,
    getWindow: () => page,
  })
  // `connected` is replaced before the change is announced, because the withdrawal check reads the
  // identities right after it.
  function plug(...displays: DisplayIdentity[]) {
    connected = [laptop, ...displays]
    desktop.setDisplays([laptopDisplay, ...displays.map(({ id }): Display => ({ ...laptopDisplay, id }))])
  }
  return {
    chips,
    plug,
    async connect(...displays: DisplayIdentity[]) {
      plug(...displays)
      // 5 s is longer than the 2.5 s that displays must be quiet before an offer is made.
      await vi.advanceTimersByTimeAsync(5000)
    },
  }
}

const chip = (display: DisplayIdentity, workspace: string): ReconnectChip => ({
  displayKey: display.key,
  display: display.label,
  workspaceId: workspace,
  workspace,
})

test('makes one offer when a display is reconnected, and withdraws it on disconnect', async () => {
  const { chips, connect } = offersForTests([
    workspaceOn(second, { id: 'Thesis' }),
    workspaceOn(third, { id: 'Mail' }),
  ])
  // Both displays have a workspace, but one settled change brings one chip, for the first display
  // that matches.
  await connect(second, third)
  expect(chips).toEqual([chip(second, 'Thesis')])
  // Unplugging the other display leaves the chip alone.
  await connect(second)
  expect(chips.length).toBe(1)
  await connect()
  expect(chips.at(-1)).toBeNull()

  // Reconnecting it makes no new offer for a while.
  await connect(second)
  expect(chips.length).toBe(2)
  // The cooldown has passed after this, but time alone brings no offer: the display has to be
  // unplugged and connected again.
  await vi.advanceTimersByTimeAsync(10 * 60_000)
  await connect()
  await connect(second)
  expect(chips.at(-1)).toEqual(chip(second, 'Thesis'))
})

test('nothing is offered while a display still changes', async () => {
  const { chips, plug, connect } = offersForTests([workspaceOn(second, { id: 'Thesis' })])
  // Each change comes 2 s after the last and restarts the 2.5 s wait, so 10 s pass without an
  // offer.
  for (let change = 0; change < 5; change++) {
    plug(second)
    await vi.advanceTimersByTimeAsync(2000)
  }
  expect(chips).toEqual([])
  await connect(second)
  expect(chips).toEqual([chip(second, 'Thesis')])
})

// A restore 1e9 ms ago, about 11.6 days, doesn't outweigh the newer `updatedAt`, but one from 1 s
// ago does. The last workspace has stored another id and no key for its display, so neither of
// them can make the match.
test.each<[string, SavedWorkspace[], { id: string; at: number } | undefined, string]>([
  [
    'the newest',
    [workspaceOn(second, { id: 'old', updatedAt: 1 }), workspaceOn(second, { id: 'new', updatedAt: 2 })],
    { id: 'old', at: 1e12 - 1e9 },
    'new',
  ],
  [
    'the one that was opened a short time ago',
    [workspaceOn(second, { id: 'old', updatedAt: 1 }), workspaceOn(second, { id: 'new', updatedAt: 2 })],
    { id: 'old', at: 1e12 - 1000 },
    'old',
  ],
  [
    'one whose display is known by its looks',
    [workspaceOn({ ...second, id: 7, key: '', uuid: '' }, { id: 'keyless' })],
    undefined,
    'keyless',
  ],
])('offers %s', async (_rule, workspaces, restored, offered) => {
  const { chips, connect } = offersForTests(workspaces, restored)
  await connect(second)
  expect(chips).toEqual([chip(second, offered)])
})

// The display with id 99 is never noted as added. The mirrored one and the one without a key are
// dropped when the offer is prepared, and the last one gets that far but has no workspace.
test.each<[string, DisplayIdentity]>([
  ['repeats another', { ...second, mirrorOf: 1 }],
  ['can’t be known again', { ...second, key: '' }],
  ['belongs to Jarn', { ...second, id: 99 }],
  ['no workspace was on', third],
])('a display that %s brings no offer', async (_case, display) => {
  const { chips, connect } = offersForTests([workspaceOn(second, { id: 'Thesis' })])
  await connect(display)
  expect(chips).toEqual([])
})
