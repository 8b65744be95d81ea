import { expect, it, vi } from 'vitest'
import type { AppActions, FireResult } from '../../../app-knowledge/actions/fire.ts'
import type { ToolRunContext } from '../../loop/tool-contract.ts'
import { commandStep } from './command-step.ts'

function stepWith({
  sideEffect = 'none',
  result = { fired: true, evidence: 'new-row', failed: false } as FireResult,
}) {
  const fire = vi.fn(async () => result)
  const find = (id: string) => (id === 'known' ? { sideEffect } : undefined)
  const run = (command: string, context: Partial<ToolRunContext> = {}) =>
    commandStep(
      {
        step: { input: { command, params: { text: 'milk', count: 2 } } },
        situation: { ask: { said: 'note milk' } },
        ...context,
      } as unknown as ToolRunContext,
      { find, fire } as unknown as AppActions,
    )
  return { fire, run }
}

it('runs the stored command with the given values', async () => {
  const { fire, run } = stepWith({})
  expect(await run('known')).toMatchObject({ ok: true })
  const request = expect.objectContaining({ params: { text: 'milk', count: '2' }, ask: 'note milk' })
  expect(fire).toHaveBeenCalledWith({ sideEffect: 'none' }, request)
  expect(await run('another')).toMatchObject({ ok: false, error: 'bad_input' })
})

it.each(['commits', 'unknown'])(
  'runs a command that %s only after a yes, and never before a stop',
  async (sideEffect) => {
    const { fire, run } = stepWith({ sideEffect })
    expect(await run('known')).toMatchObject({ error: 'needs_confirm' })
    const stop = { interpretation: { constraints: { stop_before: 'send' } } } as Partial<ToolRunContext>
    expect(await run('known', { confirmed: true, ...stop })).toMatchObject({ error: 'held' })
    expect(fire).not.toHaveBeenCalled()
    expect(await run('known', { confirmed: true })).toMatchObject({ ok: true })
  },
)

it.each([
  ['creates', { ok: false, error: 'not_allowed' }, 0],
  ['none', { ok: true }, 1],
])(
  'with the side effect "%s", a command that nobody has ordered ends as %j',
  async (sideEffect, receipt, runs) => {
    const { fire, run } = stepWith({ sideEffect })
    const holdUnordered = vi.fn(async () => ({ ok: false, error: 'not_allowed' }))
    expect(await run('known', { holdUnordered })).toMatchObject(receipt)
    expect(fire).toHaveBeenCalledTimes(runs)
    if (runs === 0) expect(holdUnordered).toHaveBeenCalledWith({ does: 'add', text: 'milk 2' })
    holdUnordered.mockResolvedValue(undefined as never)
    expect(await run('known', { holdUnordered })).toMatchObject({ ok: true })
  },
)

it.each<[FireResult, object]>([
  [
    { fired: true, failed: false },
    { ok: true, data: { unread: true } },
  ],
  [
    { fired: true, failed: true },
    { ok: false, error: 'no_effect' },
  ],
  [
    { fired: false, reason: 'missing-param', param: 'text' },
    { ok: false, error: 'missing_param', out: expect.stringContaining('the param text') },
  ],
])('reports %j as %j', async (result, receipt) => {
  expect(await stepWith({ result }).run('known')).toMatchObject(receipt)
})
