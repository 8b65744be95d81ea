import { expect, it } from 'vitest'
import type { PlanInterpretation } from '../../../../shared/loop/plan/interpretation.ts'
import { keepOrderIfSaid } from './ordered-by-user.ts'

it.each([
  ['Tell Mara that I am late', 'send', true],
  ['Could you fill in the form and submit it?', 'send', true],
  ['In Chat, let Mara know', 'send', true],
  ['Write a release note, then publish it', 'publish', true],
  ['Tell me what this page says', 'send', false],
  ['Did anyone message me?', 'send', false],
  ['Draft a reply and don’t send it', 'send', false],
  ['Reply to Mara', 'publish', false],
] as const)('"%s" orders a %s: %s', (said, ordered, isKept) => {
  const interpretation = { constraints: { ordered, same_tab: true } } as PlanInterpretation
  expect(keepOrderIfSaid(interpretation, said)?.constraints).toEqual({
    same_tab: true,
    ...(isKept && { ordered }),
  })
})
