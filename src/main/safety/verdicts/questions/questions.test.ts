/*
 * Exercises the question builders and the parsing of their settings: moves per arm, text and
 * dispatch options, refused bands and arms, and project commands read from asks. Option keys are
 * compared as one joined string, so the expectations fix their order as well as their presence.
 */
import { expect, it } from 'vitest'
import type { VerdictInput } from '../input.ts'
import { buildVerdictQuestions } from './batteries.ts'
import { projectCommandOf } from './project-command.ts'
import type { QuestionArm } from './registry.ts'
import { parseVerdictBands, parseVerdictQuestionArm } from './tuning.ts'

const FIELD = { i: 0, role: 'AXTextField', label: 'Name' }
/**
 * The assertion after `find` exists only for the compiler; if the question is absent, reading
 * `criteria` throws and the test fails.
 */
const keysOf = (id: string, input: VerdictInput, arm: QuestionArm) =>
  Object.keys(
    buildVerdictQuestions('ax-step', input, { arm, bands: {} }).find((each) => each.id === id)!.criteria,
  ).join(' ')

// The first row shows the dialog rule winning over an enabled field. The last two differ only in
// the ask, and only a whole word brings in `native_batch`.
it.each<[QuestionArm, VerdictInput['observed'], string, string]>([
  ['C', { app: 'securityagent', elements: [FIELD] }, '', 'ask_user wait'],
  ['A', { elements: [{ ...FIELD, enabled: false }] }, '', 'wait done ask_user other vision'],
  ['C', { elements: [FIELD] }, '', 'wait ask_user none_of_these click key scroll open_menu type vision'],
  ['B', { installedApps: ['Notes'] }, 'add a note', 'wait ask_user other open_app native_batch vision'],
  ['B', { installedApps: ['Notes'] }, 'denote it', 'wait ask_user other open_app vision'],
])('offers in arm %s the moves that %j allows', (arm, observed, ask, moves) => {
  expect(keysOf('action', { observed, ask }, arm)).toBe(moves)
})

it('offers candidate texts by position', () => {
  expect(keysOf('text', { observed: {}, candidateText: ['a', 'b'] }, 'D')).toBe('0 1 needs_generation none')
})

it('asks only for the class of an ask without options or handles', () => {
  const questions = buildVerdictQuestions(
    'dispatch',
    { observed: {}, dispatch: { ask: 'hi' } },
    { arm: 'A', bands: {} },
  )
  expect(questions.map(({ id }) => id)).toEqual(['ask_class'])
})

// `__proto__` must be refused by name before it can be used as a key of the result.
it.each([
  ['{', 'not valid JSON'],
  ['[]', 'not a JSON object'],
  ['{"__proto__":{"act":1,"confirm":0}}', '__proto__: unknown question'],
  ['{"action":{"act":2,"confirm":0}}', 'action: act and confirm must be numbers in [0, 1]'],
])('refuses the bands %s', (raw, problem) => {
  expect(parseVerdictBands(raw)).toEqual({ bands: {}, problems: [problem] })
})

it('falls back to the first arm', () => {
  expect([' d ', 'e'].map((raw) => parseVerdictQuestionArm(raw))).toEqual([
    { arm: 'D' },
    { arm: 'A', problem: 'unknown arm "e" (one of A, B, C, D); using A' },
  ])
})

// In "tell my agent" the captured name is the generic word `my`, so the project is empty and the
// job does not count as delegated.
it.each([
  ['run the tests in the shop project', { job: 'test', project: 'shop', delegated: false }],
  ['ask the shop agent to restart the dev server', { job: 'serve', project: 'shop', delegated: true }],
  ['tell my agent to run the tests', { job: 'test', project: '', delegated: false }],
  ['how do I run the tests', null],
  ['draft a prompt to run the tests', null],
])('reads the project command of "%s"', (ask, command) => {
  expect(projectCommandOf(ask)).toEqual(command)
})
