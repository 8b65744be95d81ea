/*
 * Checks the two steps between the lead's reply and a crew that can run: `parseCrewPlan` reads the
 * reply, and `validateCrewPlan` refuses or tidies the plan. The tables hold one broken plan or
 * reply per row, and the refusals are also followed into the text that the lead gets.
 */
import { expect, it } from 'vitest'
import type { CrewWorkerSpec } from '../../../shared/crews/plan.ts'
import { CREW_PLAN_TOOL, parseCrewPlan } from '../../../shared/crews/plan-tool.ts'
import { worker } from '../manager/crews.testing.ts'
import type { CrewCapabilities } from './capabilities.ts'
import { crewPlanCorrection } from './plan-messages.ts'
import { validateCrewPlan } from './validate-plan.ts'

/**
 * Workers get a browser and a terminal but no simulator, which is what makes the `Missing surface`
 * row fail.
 */
const CAPABILITIES: CrewCapabilities = {
  browser: { mode: 'headless', fallbackReason: 'no-browser' },
  simulator: { available: false, reason: 'no Xcode' },
}
const validate = (...workers: CrewWorkerSpec[]) => validateCrewPlan({ single: false, workers }, CAPABILITIES)

// The first column is both the title and the problem expected. A plan may raise others as well,
// since the check is only that this one is among them. `README.md` and `./README.md` clash because
// names are tidied before they are compared.
it.each([
  ['No workers', []],
  ['Too many workers', ['a', 'b', 'c', 'd', 'e'].map((id) => worker(id))],
  ['Several writers', [worker('a', { writer: true }), worker('b', { writer: true })]],
  ['Id used twice', [worker('a'), worker('a')]],
  ['Invalid id', [worker('../a')]],
  ['Unknown surface', [worker('a', { surfaces: ['desk'] })]],
  ['Missing surface', [worker('a', { surfaces: ['simulator'] })]],
  ['Unknown producer', [worker('a', { needs: ['b:x.md'] })]],
  ['Invalid place', [worker('a', { places: ['README.md'] }), worker('b', { places: ['./README.md'] })]],
  ['Invalid place', [worker('a', { places: ['.git/hooks/pre-commit'] })]],
  ['Invalid need', [worker('a'), worker('b', { needs: ['a:../x.md'] })]],
  ['Workers that wait for each other', [worker('a', { needs: ['a:x'] })]],
  [
    'Workers that wait for each other',
    [worker('a', { needs: ['c:x'] }), worker('b', { needs: ['a:x'] }), worker('c', { needs: ['b:x'] })],
  ],
])('refuses a plan: %s', (problem, workers) => {
  // An accepted plan yields an empty list here, so a missing refusal fails the test.
  const verdict = validate(...workers)
  expect(verdict.ok ? [] : verdict.problems.map((each) => each.problem)).toContain(problem)
  expect(crewPlanCorrection(verdict)).toContain(problem)
})

it('tells a producer of the files that others need, under tidy names', () => {
  const verdict = validate(
    worker('a', { label: 'A label that is far too long to be shown', produces: ['./shots/*.png'] }),
    worker('b', { needs: ['a:@crew/a/notes.md', 'a:shots/1.png'] }),
  )
  const [a, b] = verdict.ok ? verdict.plan.workers : []
  expect(a).toMatchObject({ label: 'A label that is far too…', produces: ['shots/*.png', 'notes.md'] })
  expect(b!.needs).toEqual(['a:notes.md', 'a:shots/1.png'])
})

const call = (input: unknown) => ({ type: 'tool_use', id: '1', name: CREW_PLAN_TOOL, input })
/**
 * Without these two lists, the last row below also shows that the parser fills them in.
 */
const { needs: _needs, produces: _produces, ...bare } = worker('a')

// Null means that the reply is no plan at all. An empty input does count as one, with no workers,
// and it is left to `validateCrewPlan` to refuse it.
it.each([
  ['no call', [{ type: 'text', text: 'Sure' }], null],
  ['two calls', [call({}), call({})], null],
  ['a list for the input', [call([])], null],
  ['a text for `single`', [call({ single: 'true' })], null],
  ['a worker without surfaces', [call({ workers: [{ ...bare, surfaces: undefined }] })], null],
  ['a text for `writer`', [call({ workers: [{ ...bare, writer: 'yes' }] })], null],
  ['nothing else', [call({})], { single: false, workers: [] }],
  [
    'an unknown role',
    [call({ single: true, workers: [{ ...bare, role: 'designer', writer: false }] })],
    { single: true, workers: [worker('a')] },
  ],
])('reads a reply with %s', (_what, content, plan) => {
  expect(parseCrewPlan(content)).toEqual(plan)
})
