import { expect, it } from 'vitest'
import type { PlanInterpretation } from '../../../../shared/loop/plan/interpretation.ts'
import type { TabRow } from '../../../../shared/loop/situation.ts'
import { maySubmit } from './ordered-by-user.ts'

const FORM = { id: 't1', display: 'Contact form' }

it.each([
  ['the form in front', 'Fill it in and submit it', FORM, true],
  [
    'a form that the ask names',
    'Submit the form of Harbour Ferries',
    { id: 't9', display: 'Harbour Ferries' },
    true,
  ],
  ['another form', 'Fill in the form and submit it', { id: 't9', display: 'Contact form' }, false],
  ['no known form', 'Fill in the form and submit it', undefined, false],
  ['a person', 'Submit it', { kind: 'person', id: 't1', display: 'Mara Lind' }, false],
] as const)('for %s, "%s" names its place', (_, said, destination, may) => {
  const interpretation = { constraints: { ordered: 'send' }, destination } as PlanInterpretation
  const tabs = [{ id: 't1', app: 'Browser', active: true } as TabRow]
  expect(maySubmit(interpretation, said, { front: { app: 'Browser' }, tabs, sessions: [] })).toBe(may)
})
