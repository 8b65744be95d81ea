/*
 * Runs the guide tool on fake dependencies and checks its receipt together with what reaches
 * `start`. `run` lays a case's fields over a valid tour step, so a case states only what differs.
 * It returns the receipt as a promise, which a test has to await before it looks at the calls of
 * `start`.
 */
import { expect, it, vi } from 'vitest'
import type { ToolRunContext } from '../../loop/tool-contract.ts'
import { guideTool } from './guide-tool.ts'

function run(step: object, { signal = new AbortController().signal, isHeard = true } = {}) {
  const start = vi.fn(async () => (isHeard ? { ok: true } : null))
  // `w9` is the target that names nothing, and `Mail` the one that cannot be brought forward.
  const focus = async (target: string) => (target === 'w9' ? null : { ok: target !== 'Mail', app: 'Notes' })
  const context = { ask_id: 'ask', signal, step: { action: 'tour', text: 'Notes', input: {}, ...step } }
  const maySearch = async (_askId: string, text: string) => !text.includes('garden')
  return { start, receipt: guideTool({ focus, maySearch, start }).run(context as ToolRunContext) }
}

it('starts a guide with each complete stop once', async () => {
  // Five entries leave two. The second repeats the first target in another case, the third stays
  // because it has an area, and the last two have no explanation.
  const stops = [
    { label: ' **Save** ', say: 'Saves\n`it`', title: 'save' },
    { target: 'save', explanation: 'Again' },
    { target: 'Save', explanation: 'The other', area: 'Sidebar' },
    { target: 'Open' },
    'Print',
  ]
  const { start, receipt } = run({ input: { stops } })
  expect(await receipt).toEqual({ ok: true, data: { task_state: 'started', stops: 2 } })
  expect(start).toHaveBeenCalledWith(
    {
      ask_id: 'ask',
      action: 'tour',
      text: 'Notes',
      app: 'Notes',
      stops: [
        { target: 'Save', explanation: 'Saves it' },
        { target: 'Save', explanation: 'The other', area: 'sidebar' },
      ],
    },
    expect.anything(),
  )
})

it('marks a text that may not be part of a web search', async () => {
  // The word "garden" makes the fake `maySearch` answer false.
  const { start, receipt } = run({ action: 'walk', text: 'Share “Plant the beans behind the garden shed”' })
  await receipt
  expect(start).toHaveBeenCalledWith(expect.objectContaining({ isPrivate: true }), expect.anything())
})

it.each([
  ['bad_action', { action: 'demo' }, {}],
  ['no_text', { text: ' ' }, {}],
  ['unknown_target', { target: 'w9' }, {}],
  ['focus_failed', { target: 'Mail' }, {}],
  ['cancelled', {}, { signal: AbortSignal.abort() }],
  ['no_host', {}, { isHeard: false }],
])('fails with %s', async (error, step, options) => {
  const { start, receipt } = run(step, options)
  expect(await receipt).toMatchObject({ ok: false, error })
  // A missing host shows only once `start` is called. The other failures have to return before
  // that, so that no guide appears.
  expect(start).toHaveBeenCalledTimes(error === 'no_host' ? 1 : 0)
})
