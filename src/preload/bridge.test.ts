/*
 * Installs the real bridge in a faked page and plays the main process against it.
 * `createMessageLink` joins both sides in memory: tests register operations on `messages`, push
 * events to `page`, and look at the exposed objects or at the root element. Handlers have to be
 * registered before `install` when the bridge asks for something as it starts.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { soon } from '../../tests/soon.testing.ts'
import { registerDomainOn, registerDomainOp } from '../main/ipc/domain-channels.ts'
import { emitDomainEvent } from '../main/ipc/domain-events.ts'
import { createMessageLink } from '../main/ipc/message-link.testing.ts'
import { formatBootArgs } from '../shared/ipc/boot-args.ts'
import { IPC_DOMAIN } from '../shared/ipc/ipc.ts'
import { type BridgeObjects, installBridge } from './bridge.ts'

// The stubs for `document`, `window` and `MutationObserver` are global and would otherwise leak
// into the next test.
afterEach(() => vi.unstubAllGlobals())

/** A page whose root element appears only after the bridge has started, as in the web engine. */
function openPage(bootArguments: string[] = []) {
  const root = { dataset: {} as Record<string, string> }
  const document = { documentElement: null as typeof root | null, readyState: 'loading' }
  // Does nothing until an observer is constructed, so `install` also works if the bridge never
  // makes one.
  let changed = () => {}
  vi.stubGlobal('document', document)
  vi.stubGlobal('window', { addEventListener: vi.fn() })
  vi.stubGlobal(
    'MutationObserver',
    class {
      constructor(callback: (changes: unknown[], observer: unknown) => void) {
        // Keeps just the latest observer's callback, so the test decides when the page's change is
        // noticed.
        changed = () => callback([], this)
      }
      observe() {}
      disconnect() {}
    },
  )
  const link = createMessageLink()
  const { page, endpoint, exposed } = link.connectPage('character', bootArguments)
  return {
    messages: link.messages,
    page,
    root,
    install() {
      // The order matters: the bridge starts while `documentElement` is still null, then the root
      // appears, then the observer is told. Setting the root earlier would skip the wait that this
      // setup is for.
      installBridge(endpoint)
      document.documentElement = root
      changed()
      return exposed as BridgeObjects
    },
  }
}

test('applies the boot theme at once, then the current theme', async () => {
  const setup = { active: false, stage: 0, stageName: 'intro' } as const
  const boot = formatBootArgs({ theme: 'light', sentryEnabled: true, signedIn: null, setup })
  const { messages, page, root, install } = openPage(boot)
  // Answers "dark" while the boot arguments say "light", so the two sources can be told apart.
  registerDomainOp(messages, IPC_DOMAIN.settings, 'jarn:theme:get', { callers: ['character'] }, () => 'dark')

  expect(install().jarnSentry.enabled).toBe(true)
  // Checked without waiting: the answer to the theme request arrives through a promise and can't
  // have been applied yet.
  expect(root.dataset.theme).toBe('light')
  await soon.passes(() => expect(root.dataset.theme).toBe('dark'))
  emitDomainEvent(page, IPC_DOMAIN.settings, 'jarn:themeChanged', 'light')
  expect(root.dataset.theme).toBe('light')
})

test('always replies to a request for diagnostics', async () => {
  const { messages, page, install } = openPage()
  const replies: unknown[] = []
  registerDomainOn(
    messages,
    IPC_DOMAIN.memory,
    'jarn:diag:collect:reply',
    { callers: ['character'] },
    (_event, reply) => replies.push(reply),
  )
  const { jarn } = install()
  // The handler answers with one entry per id, so the first reply shows that the ids reached it.
  const stop = jarn.onDiagCollect(async (askIds) => askIds.map((id) => `about ${id}`))
  const ask = (request?: object) =>
    emitDomainEvent(page, IPC_DOMAIN.memory, 'jarn:diag:collect', request as never)
  ask({ reqId: 'r1', askIds: ['a', 'b'] })
  // No `reqId`, and `askIds` is a string instead of a list: the reply has an empty id and the
  // handler sees an empty list.
  ask({ askIds: 'a' })
  ask()
  await soon.passes(() => expect(replies).toHaveLength(3))
  // Without this the first handler would answer the next request as well, and there would be five
  // replies instead of four.
  stop()
  jarn.onDiagCollect(() => {
    throw new Error('no ring')
  })
  // A numeric id comes back as the string "3", and the handler that throws still yields a reply,
  // with an empty object as its detail.
  ask({ reqId: 3, askIds: [] })
  await soon.passes(() => expect(replies).toHaveLength(4))
  expect(replies).toEqual([
    { reqId: 'r1', detail: ['about a', 'about b'] },
    { reqId: '', detail: [] },
    { reqId: '', detail: [] },
    { reqId: '3', detail: {} },
  ])
})

test('submits no ask details when no item is selected', async () => {
  const { messages, install } = openPage()
  registerDomainOp(
    messages,
    IPC_DOMAIN.memory,
    'jarn:diag:submit',
    { callers: ['character'] },
    (_event, options) => options as never,
  )
  // The registered operation returns its options, so this compares what the bridge sent when
  // called with no argument.
  expect(await install().jarn.submitDiagReport()).toEqual({ note: '', userSaidInstead: '', include: [] })
})

test('knows the setup state before the first answer, and follows it', async () => {
  const setup = { active: true, stage: 1, stageName: 'setup' } as const
  const { page, install } = openPage(
    formatBootArgs({ theme: 'light', sentryEnabled: true, signedIn: null, setup }),
  )
  const { jarnSetup } = install()
  // No setup operation is registered here, so the state can only come from the boot arguments.
  expect(jarnSetup.getSync()).toEqual(setup)
  const over = { active: false, stage: 0, stageName: 'intro' } as const
  emitDomainEvent(page, IPC_DOMAIN.setup, 'setup:state', over)
  // No wait is needed: the event updates the stored state before `emitDomainEvent` returns.
  expect(jarnSetup.getSync()).toEqual(over)
})
