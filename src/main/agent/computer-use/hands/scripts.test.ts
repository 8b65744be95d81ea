import { expect, it } from 'vitest'
import { FINISH, handsOnFakeScreen, use } from './hands.testing.ts'

const held = (command: string) => ({
  ok: false,
  danger: 'terminal',
  label: 'Terminal',
  error: 'terminal-input-refused: command-confirm: this command deletes your own files',
  consentHash: 'hash',
  command,
  reason: 'it deletes your own files',
})

it.each([
  ['rm a', true, { asked: 1, consents: 1, typed: 1 }],
  ['rm a', false, { asked: 1, consents: 0, typed: 0 }],
  [`echo ${'a'.repeat(400)}; rm a`, true, { asked: 0, consents: 0, typed: 0 }],
])('types a held command only after a yes to all of it (%#)', async (command, answer, expected) => {
  const typing = { ...use('type', { text: `${command}\n` }), toolset_name: 'computer' }
  const { screen, deps, ask, run } = handsOnFakeScreen([[typing], [FINISH]])
  screen.refusals.push(held(command))
  ask.mockResolvedValue(answer)
  await run()
  expect({
    asked: ask.mock.calls.length,
    consents: deps.computerAct.commandConsent.mock.calls.length,
    typed: screen.inputs.length,
  }).toEqual(expected)
})

it.each([
  [{ ok: true, app: 'Notes', effect: 'read', output: '3 notes' }, '3 notes', undefined],
  [{ ok: true, app: 'Notes', effect: 'read', output: '2 notes' }, '3 notes', true],
  [{ ok: true, app: 'Notes', effect: 'read', output: '2 notes' }, '', true],
  [{ ok: false, error: 'confirm-required', reason: 'it controls apps on your Mac' }, '3 notes', true],
] as const)(
  'after the script result %j and the expectation %j, a finish is unresolved: %s',
  async (result, expected, unresolved) => {
    const finish = use('finish', { wrap_up: 'Done.', script: { source: 'count notes', expect: expected } })
    const { ask, run } = handsOnFakeScreen([[finish], [finish]], {
      computerAct: { runAppScript: async () => result },
    })
    expect((await run()).unresolved).toBe(unresolved)
    expect(ask).not.toHaveBeenCalled()
  },
)
