/*
 * Drives the wizard through the real preload bridge and the real channel registration, on a fake
 * desktop with two displays. Calls made on the bridge therefore pass the argument schemas before
 * they reach the window code. The overlay and the tracker are spies, so the tests can read what
 * was sent, hidden or counted. Each test calls setUp for its own wizard, since the open window and
 * the started flag live inside it.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { createJarnOnboarding } from '../../../../preload/jarn-onboarding.ts'
import { fakeDesktop, laptop } from '../../../surfaces/desktop.testing.ts'
import { registerWizardOps } from './wizard-ops.ts'
import { createWizard, ONB_H, ONB_W } from './wizard-window.ts'

// Holds back the timer that hides the overlay after a flight, so hideIfUnused is not called late
// from an accepted one.
beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

/**
 * Starts where the 1440 wide laptop ends, so a window's x alone decides which display it is on.
 */
const external = {
  ...laptop,
  id: 2,
  builtIn: false,
  bounds: { x: 1440, y: 0, width: 1920, height: 1080 },
  workArea: { x: 1440, y: 25, width: 1920, height: 1055 },
}

function setUp() {
  const desktop = fakeDesktop([laptop, external])
  const send = vi.fn()
  const hideIfUnused = vi.fn()
  const track = vi.fn()
  const wizard = createWizard({
    platform: { ...desktop.platform, loginItem: { read: () => ({ wasOpenedAtLogin: true }) } as never },
    hardenPageContents() {},
    registerStealthWindow() {},
    overlay: { addLayer() {}, show: (display) => display ?? null, hideIfUnused, send },
    track,
    onOpened() {},
    onClosed() {},
  })
  registerWizardOps({
    messages: desktop.platform.messages,
    wizard,
    openSetup: async () => wizard.openWizardWindow(),
    saveStep() {},
    playVideo() {},
    completeOnboarding: async () => ({ ok: true }),
    walkThrough() {},
  })
  // Takes the newest window, which is the one already open when the wizard did not create another.
  function open(step?: number) {
    wizard.openWizardWindow(step)
    const opened = desktop.windows.at(-1)!
    return { ...opened, bridge: createJarnOnboarding(opened.client) }
  }
  return { desktop, wizard, open, send, track, hideIfUnused }
}

const flight = { x: 380, y: 100, size: 220, scale: 0.6, totalMs: 1000 }

// 3.9 is floored to 3 and counts as resumed because it is above 0. Opening again after the close
// creates a second window but tracks nothing, as the start is tracked once per wizard.
it('opens one window, and turns an open one to the step that is asked for', async () => {
  const { desktop, open, track, wizard } = setUp()
  const { window, bridge } = open(3.9)
  const { workArea } = laptop
  expect(window.bounds()).toEqual({
    x: (1440 - ONB_W) / 2,
    y: Math.round(workArea.y + (workArea.height - ONB_H) / 2.4),
    width: ONB_W,
    height: ONB_H,
  })
  const asked = vi.fn()
  bridge.onGoToStep(asked)
  open(2)
  open()
  expect(desktop.windows).toHaveLength(1)
  expect(asked.mock.calls).toEqual([[2]])
  await bridge.close()
  expect(wizard.isOnboardingOpen()).toBe(false)
  open()
  expect(track.mock.calls).toEqual([['onboarding_started', { step: 3, resumed: true }]])
})

// In the first row the character is 100 px below the window's top at 319, and the target is at 19,
// so 100 of 400 px lie inside. The overlay gets what is left of the 1000 ms. The start x of 720 is
// the window's 340 plus 380.
it.each([
  ['a third of the way', 100, 319, 500],
  ['almost nothing', 30, 519, 300],
  ['almost all of it', 900, 119, 750],
])('shares the flight by the way that is left: %s inside the window', async (_name, inside, top, leg1Ms) => {
  const { open, send } = setUp()
  const { window, bridge } = open()
  window.setBounds({ y: top })
  expect(await bridge.flyToNotch({ ...flight, y: inside })).toEqual({ ok: true, leg1Ms })
  expect(send.mock.calls[0]).toEqual([
    'overlay:exitFlight',
    expect.objectContaining({
      x: 720,
      y: top,
      toX: 720,
      toY: 19,
      startInMs: leg1Ms,
      durMs: 1000 - leg1Ms,
    }),
  ])
})

// At y 15 the window's top is already above the target at 19, so no flight is planned. At x 1900
// its centre is 2280, on the external display, and the overlay is not even shown. Lifting from y
// 300 adds 300 to the height; a second lift starts at 0 and adds nothing.
it('flies inside the window where the overlay can not take the character over', async () => {
  const { open, send, hideIfUnused } = setUp()
  const { window, facts, bridge } = open()
  window.setBounds({ y: 15 })
  expect(await bridge.flyToNotch(flight)).toEqual({ ok: false })
  window.setBounds({ x: 1900, y: 300 })
  expect(await bridge.flyToNotch(flight)).toEqual({ ok: false })
  await expect(bridge.flyToNotch({ ...flight, size: 0 })).rejects.toThrow()
  expect(send).not.toHaveBeenCalled()
  expect(hideIfUnused).toHaveBeenCalled()

  expect(await bridge.liftForExit()).toEqual({ lift: 300 })
  expect(window.bounds()).toMatchObject({ y: 0, height: ONB_H + 300 })
  expect(facts.clickThrough).toBe(true)
  expect(await bridge.liftForExit()).toEqual({ lift: 0 })
})
