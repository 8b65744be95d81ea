/*
 * Builds in-memory fakes of the application and of its windows for tests. Both builders make an
 * event source of their own, give its `on` to the code under test and return its `emit`, so the
 * test decides when something happens. The window also keeps real visible and destroyed state,
 * which its methods change and announce.
 */
import { vi } from 'vitest'
import type { Application, ApplicationEvents } from '../../platform/application.ts'
import { createEvents } from '../../platform/chromium/events.ts'
import type { AppWindow, WindowEvents } from '../../platform/windows.ts'
import { createMessageLink } from '../ipc/message-link.testing.ts'
import type { PageName } from '../ipc/own-pages.ts'

/** A fake application whose events the test emits. */
export function fakeApplication(changes: Partial<Application> = {}) {
  const events = createEvents<ApplicationEvents>()
  // `changes` is spread last, so a test can replace any default. The cast turns off the check for
  // missing members.
  const application = {
    version: '1.4.0',
    packaged: true,
    whenReady: async () => {},
    on: events.on,
    beforeQuitting: vi.fn(),
    focus: vi.fn(),
    quit: vi.fn(),
    exit: vi.fn(),
    relaunch: vi.fn(),
    ...changes,
  } as unknown as Application
  return { application, emit: events.emit }
}

interface FakeWindowOptions {
  visible?: boolean
  link?: ReturnType<typeof createMessageLink>
  /** The page that it shows: the character's when missing. */
  name?: PageName
}

export type FakeWindow = ReturnType<typeof fakeWindow>

/** For tests: a window that can be shown, hidden and destroyed, and whose page can be sent to. */
export function fakeWindow({ visible = false, link = createMessageLink(), name }: FakeWindowOptions = {}) {
  const events = createEvents<WindowEvents>()
  const linked = link.connectPage(name)
  let destroyed = false
  // Emits only on a real change: showing a visible window again emits no second 'show'.
  function setVisible(next: boolean) {
    if (visible === next) return
    visible = next
    events.emit(next ? 'show' : 'hide')
  }
  const window = {
    id: linked.page.id,
    page: linked.page,
    isDestroyed: () => destroyed,
    // Destroying leaves `visible` as it was and emits 'closed' without 'hide', so this has to
    // check both.
    isVisible: () => !destroyed && visible,
    show: vi.fn(() => setVisible(true)),
    showInactive: vi.fn(() => setVisible(true)),
    hide: () => setVisible(false),
    focus: vi.fn(),
    destroy() {
      if (destroyed) return
      destroyed = true
      events.emit('closed')
    },
    on: events.on,
  } as unknown as AppWindow
  return { window, endpoint: linked.endpoint, emit: events.emit }
}
