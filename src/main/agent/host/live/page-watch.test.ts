/*
 * Checks which page events stop a running ask, with a real event emitter and listener list around
 * a fake window. The counts add up through the test, so the order of the events matters.
 */
import { expect, it, vi } from 'vitest'
import { createEvents } from '../../../../platform/chromium/events.ts'
import type { PageEvents } from '../../../../platform/pages.ts'
import type { AppWindow } from '../../../../platform/windows.ts'
import { createListeners } from '../../../../shared/util/listeners.ts'
import type { LoopRunInput } from '../../loop/turn/deps.ts'
import { pageWatchHook } from './page-watch.ts'

it('stops the ask when another page listens or the page dies, and not when its page has loaded late', () => {
  const events = createEvents<PageEvents>()
  const window = { page: { on: events.on } } as unknown as AppWindow
  const listening = createListeners<[]>('listening')
  const stopActive = vi.fn()
  const hook = pageWatchHook(
    { getCharacterWindow: () => window, onCharacterListening: listening.add },
    stopActive,
  )
  // Has to run before the page events, because the hook subscribes to the page only when an ask
  // begins.
  hook.beforeAsk?.({} as LoopRunInput)
  events.emit('loaded')
  expect(stopActive).not.toHaveBeenCalled()
  listening.emit()
  expect(stopActive).toHaveBeenCalledTimes(1)
  events.emit('process-gone', { reason: 'crashed', exitCode: 1 })
  expect(stopActive).toHaveBeenCalledTimes(2)
})
