/*
 * Exercises `parseWirePlan` from raw plan to accepted steps or a refusal, together with the id
 * repair that runs before the checks. `planOf` builds a wire plan from partial steps, and
 * `accepted` parses it and throws on a refusal, so a case that expects a plan fails with the
 * reason. Fixed tables cover refusals and effects; property tests then feed generated ids and odd
 * values through the same path.
 */
import fc from 'fast-check'
import { expect, it } from 'vitest'
import { hasCycle } from './dependencies.ts'
import { isStepId } from './ids.ts'
import { planSignature } from './loop-plan.ts'
import { type PlanParseContext, parseWirePlan } from './parse-wire-plan.ts'
import { repairStepIds } from './repair-step-ids.ts'
import { LOOP_TOOL_NAMES } from './vocabulary.ts'
import { emptyInterpretation, type WireStep, wirePlan, wireStep } from './wire-plan.ts'

/**
 * `guide` is a known tool that is not offered here, so it tests the second half of the tool check.
 * Turn 2 is where the suffix `_t2` in later cases comes from.
 */
const CONTEXT: PlanParseContext = {
  tools: LOOP_TOOL_NAMES.filter((name) => name !== 'guide'),
  priorStepIds: [],
  artifactIds: [],
  turn: 2,
  situationIds: ['w1'],
  focusIds: [],
  priorPlans: [],
}

/**
 * The given step is spread last, so a case can override the numbered id and the tool.
 */
const planOf = (...steps: Partial<WireStep>[]) =>
  wirePlan({ steps: steps.map((step, index) => wireStep({ id: `step${index}`, tool: 'look', ...step })) })

function accepted(wire: unknown, context: Partial<PlanParseContext> = {}) {
  const result = parseWirePlan(wire, { ...CONTEXT, ...context })
  if (!result.ok) throw new Error(result.reason)
  return result.plan
}

it('trims a step, parses its input and leaves out what is empty', () => {
  // Blanks only decide whether a text counts as empty: `say` is dropped, while ` hi ` keeps its
  // blanks because it may be typed as it stands. The skill is merged into the parsed input.
  const wire = planOf({
    tool: 'computer',
    target: ' w1 ',
    text: ' hi ',
    input: '{"do":[]}',
    say: ' ',
    skill: 'notes/new',
  })
  expect(accepted(wire)).toEqual({
    steps: [
      {
        id: 'step0',
        tool: 'computer',
        target: 'w1',
        text: ' hi ',
        input: { do: [], skill: 'notes/new' },
        uses: [],
        after: [],
        wait_for: [],
        done_when: [],
        effect: 'read',
        channel: 'keys',
      },
    ],
    ack: '',
    reading: '',
    next: 'done',
  })
})

/**
 * The step acts on `t3`, but only `w1` is live. The steps themselves parse, so the refusal comes
 * from the interpretation.
 */
const staleReferent = {
  ...planOf({ target: 't3' }),
  interpretation: {
    ...emptyInterpretation('do', 'result'),
    referents: [{ phrase: 'it', id: 't3', from: 'thread', confidence: 'sure' }],
  },
}

// A null plan has an empty issue path, which falls back to `plan`. Seventeen steps are one more
// than the property test below gets accepted. Both `A b` ids repair to the same `a_b`, so the
// duplicate is reported in its repaired form, and a step that waits for itself is already a cycle.
it.each<[string, unknown]>([
  ['bad_shape:plan', null],
  ['bad_shape:next', { steps: [], next: 'later' }],
  ['too_many_steps', planOf(...Array(17).fill({}))],
  ['duplicate_id:a_b', planOf({ id: 'A b' }, { id: 'A b' })],
  ['cycle', planOf({ after: ['step0'] })],
  ['cycle', planOf({ after: ['step1'] }, { after: ['step0'] })],
  ['unknown_tool:guide', planOf({ tool: 'guide' })],
  ['bad_input:step0', planOf({ input: '{"a":' })],
  ['two_answers', planOf({ tool: 'answer' }, { tool: 'answer' })],
  ['bad_effect:step0', planOf({ effect: 'harmless' })],
  ['bad_check:looks_right', planOf({ done_when: [{ kind: 'looks_right', target: '', value: '' }] })],
  ['unknown_after:nowhere', planOf({ after: ['nowhere'] })],
  ['bad_referent:t3', staleReferent],
])('refuses with %s', (reason, wire) => {
  expect(parseWirePlan(wire, CONTEXT)).toEqual({ ok: false, reason })
})

// An action's least effect raises `read` or `change` but leaves a stronger label alone: `write`
// labelled `delete` stays `delete`. The action is trimmed and lowercased before the lookup, and an
// empty label starts as `read`.
it.each([
  ['files', 'trash', 'read', 'delete'],
  ['files', ' Write', 'read', 'change'],
  ['files', 'write', 'delete', 'delete'],
  ['files', 'list', 'read', 'read'],
  ['memory_write', 'save', '', 'change'],
])('gives a %s step "%s" labelled "%s" the effect %s', (tool, action, effect, expected) => {
  expect(accepted(planOf({ tool, action, effect })).steps[0]?.effect).toBe(expected)
})

it('repairs step ids and the links to them, but not texts', () => {
  // `1st` gets a leading `s` because an id must begin with a letter, and `--` has nothing left but
  // that `s`. The last three share their first 13 characters, so the later two get a shorter stem
  // and a number.
  const ids = [
    'Step 1',
    '1st',
    '--',
    'Open the settings page',
    'Open the settings app',
    'Open the settings tab',
  ]
  const { steps } = repairStepIds(
    planOf(...ids.map((id) => ({ id, after: ['Step 1'], uses: ['1st'], text: 'Step 1' }))),
  )
  expect(steps.map(({ id }) => id)).toEqual([
    'step_1',
    's1st',
    's',
    'open_the_sett',
    'open_the_se2',
    'open_the_se3',
  ])
  expect(steps[2]).toMatchObject({ after: ['step_1'], uses: ['s1st'], text: 'Step 1' })
  // Identity matters here: a plan with sound ids comes back as the same object, not as a copy.
  const sound = planOf({})
  expect(repairStepIds(sound)).toBe(sound)
})

it('relinks references to a repaired id', () => {
  // A single line `:1` is written back as the range `1-1`, and the blanks inside the marker go.
  const input = '{"q":"{{ out:readNote:1 }}"}'
  const wire = planOf({ id: 'readNote' }, { text: '{{out:readNote}}', input, after: ['readNote'] })
  const content = [{ id: 'note', text: '{{out:readNote}}', from: 'step', source_step: '' }]
  const plan = accepted({ ...wire, interpretation: { ...emptyInterpretation('do', 'result'), content } })
  expect(plan.steps[1]).toMatchObject({ text: '{{out:readnote}}', input: { q: '{{out:readnote:1-1}}' } })
  expect(plan.interpretation?.content).toMatchObject([{ text: '{{out:readnote}}' }])
})

it("reads a reused id as this plan's step only downstream of it", () => {
  const reader = {
    uses: ['a'],
    text: '{{out:a:1-2}}',
    input: '{"q":["{{out:a}}"]}',
    done_when: [{ kind: 'command_ok', target: 'a', value: '' }],
  }
  // With `a` and `old` used in earlier turns, this plan's `a` becomes `a_t2`. The third step
  // reaches it through `b` and reads the new one; the last step has no link to it and still means
  // the earlier `a`. The link to `old` is dropped, since that step has ended.
  const wire = planOf(
    { id: 'a', done_when: reader.done_when },
    { id: 'b', after: ['a', 'old'] },
    { ...reader, after: ['b'] },
    reader,
  )
  const readerOf = (id: string) => ({
    uses: [id],
    text: `{{out:${id}:1-2}}`,
    input: { q: [`{{out:${id}}}`] },
    done_when: [{ target: id }],
  })
  expect(accepted(wire, { priorStepIds: ['a', 'old'] }).steps).toMatchObject([
    { id: 'a_t2', done_when: [{ target: 'a_t2' }] },
    { after: ['a_t2'] },
    readerOf('a_t2'),
    readerOf('a'),
  ])
})

it('refuses a repeated change, and a repeated read only when nothing ran in between', () => {
  // A changing plan is looked up among all earlier plans, a reading plan only against the latest.
  // Reversing the order puts the change last, so just the read is allowed again.
  const [change, read] = [planOf({ tool: 'computer', effect: 'send' }), planOf({})]
  const priorPlans = [change, read].map((wire) => planSignature(accepted(wire)))
  const okAfter = (plans: string[]) =>
    [change, read].map((wire) => parseWirePlan(wire, { ...CONTEXT, priorPlans: plans }).ok)
  expect(okAfter(priorPlans)).toEqual([false, false])
  expect(okAfter(priorPlans.toReversed())).toEqual([false, true])
})

it('gives any acyclic plan fresh, distinct, well-formed ids and keeps its links', () => {
  // The fixed ids provoke clashes: `a_t2` is what a reused `a` would become in turn 2, `A` repairs
  // to `a`, and the two long ones share a beginning.
  const id = fc.oneof(
    fc.string(),
    fc.constantFrom('a', 'a_t2', 'a_t22', 's', 'A', 'abcdefghijklmnop', 'abcdefghijk'),
  )
  fc.assert(
    fc.property(fc.uniqueArray(id, { maxLength: 16 }), fc.array(id), (ids, priorStepIds) => {
      // Each step waits for the one before it, and the first for nothing, so the chain has no
      // cycle.
      const wire = planOf(
        ...ids.map((id, index) => ({ id, after: ids.slice(Math.max(0, index - 1), index) })),
      )
      const { steps } = accepted(wire, { priorStepIds })
      expect(steps.filter((step) => !isStepId(step.id) || priorStepIds.includes(step.id))).toEqual([])
      expect(new Set(steps.map((step) => step.id)).size).toBe(ids.length)
      expect(steps.slice(1).map(({ after }) => after)).toEqual(steps.slice(0, -1).map((step) => [step.id]))
      expect(hasCycle(steps)).toBe(false)
    }),
  )
})

it('never throws, whatever a member of the plan holds', () => {
  const plan = { ...planOf({}), interpretation: emptyInterpretation('do', 'result') }
  const key = fc.constantFrom(...Object.keys({ ...plan, ...plan.steps[0], ...plan.interpretation }))
  // Refusal and acceptance both pass; just an exception fails. `constructor` and `__proto__` probe
  // lookups by name, such as an action in the table of the `files` tool, where inherited members
  // could be found.
  fc.assert(
    fc.property(key, fc.oneof(fc.jsonValue(), fc.constantFrom('constructor', '__proto__')), (name, value) => {
      parseWirePlan({ ...plan, [name]: value }, CONTEXT)
      parseWirePlan({ ...plan, steps: [{ ...plan.steps[0], tool: 'files', [name]: value }] }, CONTEXT)
      parseWirePlan({ ...plan, interpretation: { ...plan.interpretation, [name]: value } }, CONTEXT)
    }),
  )
})
