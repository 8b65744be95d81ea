/*
 * Checks the order in which opening the notch calls its dependencies and sends events to the two
 * pages. The fakes and the page listeners all append to one list, so calls and events can be
 * compared as a single sequence. A test replaces single dependencies to see which steps drop out.
 */
import { expect, it } from 'vitest'
import { createIpcClient } from '../../preload/client.ts'
import { IPC_DOMAIN } from '../../shared/ipc/ipc.ts'
import { fakeWindow } from '../lifecycle/application.testing.ts'
import { createOpenNotch, type NotchDeps, type NotchSource } from './notch.ts'

function setUp(changes: Partial<NotchDeps> = {}, source?: NotchSource) {
  const did: string[] = []
  const island = fakeWindow()
  const character = fakeWindow()
  const client = createIpcClient(island.endpoint)
  for (const ev of ['island:compose', 'island:expand'] as const)
    client.onDomainEvent(IPC_DOMAIN.island, ev, () => did.push(ev))
  createIpcClient(character.endpoint).onDomainEvent(IPC_DOMAIN.voice, 'realtime:prewarm', () =>
    did.push('prewarm'),
  )
  // Holds the callback that waits for the island to be shown, so a test decides when that happens.
  let shown = () => {}
  createOpenNotch({
    track: (_event, { source }) => did.push(String(source)),
    signedOutOwnsPress: () => false,
    setupActive: () => false,
    bringSetupFront: () => did.push('setup to the front'),
    resumePermissionCardAfterSettings: () => false,
    getIslandWindow: () => island.window,
    getCharacterWindow: () => character.window,
    // `push` returns the new length, so this records the step and also answers true.
    showIsland: () => did.push('show') > 0,
    showNotchSignIn: () => did.push('sign-in card'),
    setIslandMode: (mode) => did.push(`mode ${mode}`),
    getIslandRestingMode: () => 'panel',
    whenIslandShown(run) {
      shown = run
    },
    rememberFrontmostBeforeFocus: async () => did.push('remember'),
    ...changes,
  })(source)
  // Wrapped in a function so that it calls the callback held at that moment, not the empty one
  // from the start.
  return { did, island, shown: () => shown() }
}

it('opens the notch for typing, and takes focus only once it is shown', () => {
  const { did, island, shown } = setUp()
  const before = [
    'tray_notch',
    'setup to the front',
    'island:compose',
    'show',
    'prewarm',
    'mode panel',
    'remember',
  ]
  expect(did).toEqual(before)
  // The steps before are done, yet focus must wait for the island to be on screen.
  expect(island.window.focus).not.toHaveBeenCalled()
  shown()
  expect(island.window.focus).toHaveBeenCalledOnce()
  expect(did).toEqual([...before, 'island:expand'] as const)
})

it.each([
  [
    'a user who is signed out',
    { signedOutOwnsPress: () => true },
    ['tray_notch', 'setup to the front', 'sign-in card'],
  ],
  [
    'a permission card that waits',
    { resumePermissionCardAfterSettings: () => true },
    ['tray_notch', 'setup to the front'],
  ],
  ['no island', { getIslandWindow: () => null }, ['tray_notch', 'setup to the front', 'show', 'prewarm']],
])('skips steps for %s', (_, changes, did) => {
  // Signed out or with a waiting card, opening ends early; without an island window, only the
  // steps that need that window are missing.
  expect(setUp(changes).did).toEqual(did)
})

it('leaves a covered setup where it is on a tap of the talk keys', () => {
  // A tap is the exception: the other sources tested here bring the setup forward.
  expect(setUp({}, 'ptt_tap').did).not.toContain('setup to the front')
})
