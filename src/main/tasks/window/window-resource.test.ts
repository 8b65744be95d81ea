/*
 * Runs the window tool against fake menus, joined to the real createUserInput and createApprovals.
 * A test looks first, and an action then quotes the number of the latest look. The state says
 * which process is in front and whether input can be noticed, while emit delivers an event as the
 * control helper would. The mutate mock records the requests that got through, so refusals show in
 * its call count as well as in the error.
 */
import { expect, it, vi } from 'vitest'
import type { ControlEvent } from '../../desktop/menus/control-helper.ts'
import type { Menus } from '../../desktop/menus/install.ts'
import { createApprovals } from '../contract/approvals.ts'
import { createUserInput } from './user-input.ts'
import { createWindowResource } from './window-resource.ts'
import type { WindowRow } from './window-text.ts'

const row = (index: number, tag: string, label: string, value?: string): WindowRow => ({
  index,
  tag,
  label,
  value,
  enabled: true,
  x: 211,
  y: 322,
  w: 433,
  h: 544,
  target: { source: 'ax', id: `element-${index}`, pid: 7 },
})
const CARD = '4111 1111 1111 1111'
const LIST = 'Bread\nOat milk'

/** A note behind the user's own window. */
function setUp() {
  // Process 7 is Notes and 3 some other application, so a front of 7 means that the user is in the
  // window's application.
  const state = { front: 3, tap: true, looks: 0 }
  let emit = (_event: ControlEvent) => {}
  const watch = vi.fn(async (_pids: readonly number[]) => ({ ok: true, tap: state.tap }))
  const mutate = vi.fn(
    async (_request: unknown): ReturnType<Menus['mutate']> => ({
      ok: true,
      receipt: { delivery: 'exact' },
    }),
  )
  const rows = [row(0, 'button', 'Save'), row(1, 'textarea', 'Note', LIST), row(2, 'textfield', 'Card', CARD)]
  const create = createWindowResource({
    menus: {
      resolveHandoffWindow: async () =>
        state.front === 7
          ? { ok: false, reason: 'user-in-app' }
          : { ok: true, window: { app: 'Notes', pid: 7, windowId: 2 } },
      frontWindowPid: async () => state.front,
      // Counts from 1 in each setUp, and only looks that get this far take a number.
      inspect: async (window) => ({ ok: true, ...window, sequence: ++state.looks, partial: false, rows }),
      mutate,
    },
    followUserInput: createUserInput({
      watch,
      onControlEvent(listener) {
        emit = listener
      },
    }),
  })
  const resource = create({ app: 'Notes' })
  // Shared by the runs of one test, so a yes added after one run counts in the next.
  const approvals = createApprovals()
  const use = async (input: object) =>
    resource.tools.window!.run({ ...input }, { approvals, signal: new AbortController().signal } as never)
  return { state, watch, mutate, resource, approvals, use, emit: (event: ControlEvent) => emit(event) }
}

const insert = { action: 'insert_text', index: 1, text: 'Figs' }

it('shows the texts of the window without places, ids and numbers of cards', async () => {
  const { use } = setUp()
  const seen = await use({ action: 'look' })
  expect(seen).toMatch(/^Look 1 at Notes:/)
  expect(seen).toContain(`TEXT OF [1]:\n${LIST}`)
  expect(seen).not.toMatch(/211|322|element-|4111/)
})

it('changes what the latest look has shown, and nothing by an older one', async () => {
  const { use, mutate } = setUp()
  await expect(use({ ...insert, look: 1 })).rejects.toThrow('look at the window')
  await use({ action: 'look' })
  expect(await use({ ...insert, look: 1 })).toContain('Done')
  expect(mutate).toHaveBeenCalledWith({
    pid: 7,
    windowId: 2,
    sequence: 1,
    target: 1,
    action: 'insert-text',
    text: 'Figs',
  })
  await use({ action: 'look' })
  await expect(use({ ...insert, look: 1 })).rejects.toThrow('look at the window')
  // Look 2 is the latest, but the window has only rows 0 to 2, so index 9 was never shown.
  await expect(use({ ...insert, look: 2, index: 9 })).rejects.toThrow('look at the window')
  // It would replace what the worker could not read.
  await expect(use({ ...insert, action: 'set_value', look: 2, index: 2 })).rejects.toThrow('insert_text')
  expect(mutate).toHaveBeenCalledTimes(1)
})

it('waits for a yes before keys that may send, and then presses them once', async () => {
  const { use, mutate, approvals } = setUp()
  await use({ action: 'look' })
  const press = (...keys: string[]) => use({ action: 'press_keys', look: 1, index: 1, keys })
  await press('cmd+a')
  // One key that may send holds back the whole list, cmd+a included; the caught error carries the
  // key for the approval.
  const held = await press('cmd+a', 'return').catch((error) => error)
  expect(held.message).toContain('press "cmd+a", "return" in Notes')
  expect(mutate).toHaveBeenCalledTimes(1)
  approvals.add(held.key)
  await press('cmd+a', 'return')
  // The yes was used up by the run before, so the same keys need another.
  await expect(press('cmd+a', 'return')).rejects.toThrow('may send')
  expect(mutate).toHaveBeenCalledTimes(2)
})

it('keeps out of the window while the user is there, and looks again after they were', async () => {
  const { state, use, mutate, emit } = setUp()
  state.front = 7
  await expect(use({ action: 'look' })).rejects.toThrow('The user is in Notes right now')
  state.front = 3
  await use({ action: 'look' })
  // No follower has process 8, so look 1 stays valid; the same event for process 7 makes it
  // useless.
  emit({ event: 'user-input', pid: 8 })
  await use({ ...insert, look: 1 })
  emit({ event: 'user-input', pid: 7 })
  state.front = 7
  await expect(use({ ...insert, look: 1 })).rejects.toThrow('The user is in Notes right now')
  state.front = 3
  await expect(use({ ...insert, look: 1 })).rejects.toThrow('has been in the window')
  expect(mutate).toHaveBeenCalledTimes(1)
  await use({ action: 'look' })
  // The refused attempts took no look number, which makes this the second.
  await use({ ...insert, look: 2 })
  expect(mutate).toHaveBeenCalledTimes(2)
})

it('uses no window in which the user would go unnoticed, and watches it no longer than the task', async () => {
  const { state, use, watch, resource } = setUp()
  state.tap = false
  // followUserInput removes its follower again when tap is false, so a later try starts afresh.
  await expect(use({ action: 'look' })).rejects.toThrow('Input Monitoring')
  state.tap = true
  await use({ action: 'look' })
  expect(watch).toHaveBeenLastCalledWith([7])
  resource.closeNow()
  // Ending the follower calls watch at once, without a wait, so the empty list has already been
  // passed here.
  expect(watch).toHaveBeenLastCalledWith([])
})
