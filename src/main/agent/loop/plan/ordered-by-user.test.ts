import { expect, it } from 'vitest'
import type { PlanInterpretation } from '../../../../shared/loop/plan/interpretation.ts'
import type { TabRow } from '../../../../shared/loop/situation.ts'
import { isOrderedByUser } from './ordered-by-user.ts'

const FORM = { id: 't1', display: 'Contact form' }
const MARA = { id: 'person:mara', display: 'Mara Lind' }

it.each([
  ['Could you fill in the form and submit it?', 'send', FORM, true],
  ['Fill it in and click on Submit', 'send', FORM, true],
  ['Press Send', 'send', FORM, false],
  ['Write a release note, then publish it', 'publish', FORM, true],
  [
    'Fill in the form of Harbour Ferries and submit it',
    'send',
    { id: 't9', display: 'Harbour Ferries' },
    true,
  ],
  ['Fill in the form and submit it', 'send', { id: 't9', display: 'Contact form' }, false],
  ['Fill in the form and submit it', 'send', undefined, false],
  ['Tell Mara that I am late', 'send', MARA, false],
  ['Send Mara the list', 'send', MARA, false],
  ['Post on the forum that I am late', 'publish', FORM, false],
  ['Fill in the form but don’t submit it', 'send', FORM, false],
  ['Submit the form', 'publish', FORM, true],
  ['Tell Mara to fill in the form and submit it', 'send', FORM, false],
  ['Type “fill it in and submit it” into the contact form', 'send', FORM, false],
  ['Submit it', 'send', { ...MARA, kind: 'person', id: 't1' }, false],
  ['Fill it in and submit it once I have read it', 'send', FORM, false],
  ['Fill it in, show me, then submit it', 'send', FORM, false],
  ['Submit the form but show me first', 'send', FORM, false],
  ['Submit the form and tell me the number', 'send', FORM, true],
  ['Submit the form and tell me the total first', 'send', FORM, false],
  ['Fill it in and submit it, but let me know before you do', 'send', FORM, false],
  ['Submit the form and tell Mara', 'send', FORM, false],
  ["Submit it. Actually, don't", 'send', FORM, false],
  ['Fill it in and submit it, no, save it', 'send', FORM, false],
  ['Fill it in and submit it tomorrow', 'send', FORM, false],
  ['Submit it if it is free', 'send', FORM, false],
  ['Submit the form and tell me if it worked', 'send', FORM, true],
  ['Submit it, but ask before paying', 'send', FORM, false],
  ["If it asks for a phone number, don't give one, and submit it", 'send', FORM, true],
  ['Just submit it, no need to ask', 'send', FORM, true],
  ['Could you submit the form instead of saving it?', 'send', FORM, false],
  ['Submit it, but I want to read it first', 'send', FORM, false],
  ['Submit it at 5', 'send', FORM, false],
  ['Submit it this evening', 'send', FORM, false],
  ['Submit it as long as it is free', 'send', FORM, false],
  ['Submit it — no, save it', 'send', FORM, false],
  ['Submit it. Stop', 'send', FORM, false],
  ["Submit doesn't work", 'send', FORM, false],
  ['Submit the form? What does that do', 'send', FORM, false],
  ["Don't fill it in and submit it", 'send', FORM, false],
  ["Fill it in and submit it when you're done", 'send', FORM, true],
  ['Submit it as soon as possible', 'send', FORM, true],
  ['Submit it as soon as you can log in', 'send', FORM, false],
  ['Submit it as is', 'send', FORM, true],
  ['Submit it or save it as a draft', 'send', FORM, false],
  ['Submit it (not now)', 'send', FORM, false],
  ['Submit it with my approval', 'send', FORM, false],
  ['Submit it this weekend', 'send', FORM, false],
  ['Submit it at half past five', 'send', FORM, false],
  ["Submit it when you're done and I have checked it", 'send', FORM, false],
  ['Submit it around noon', 'send', FORM, false],
  ['Explain how to fill it in and submit it', 'send', FORM, false],
  ['Submit the form from page 2 given my details', 'send', FORM, false],
  ['Fill in my name and email and submit it', 'send', FORM, true],
  ["Fill it in, I'll check it, and then submit it", 'send', FORM, false],
  ['Help me fill it in and submit it', 'send', FORM, false],
  ['Submit the form Friday morning', 'send', FORM, false],
  ['Submit it during the break', 'send', FORM, false],
  ['Submit it for my review', 'send', FORM, false],
  ['Publish it on the forum', 'publish', FORM, true],
  ['Push it to Friday', 'publish', FORM, false],
  ['Submit the form and save the receipt', 'send', FORM, true],
  ['Please submit the contact form now', 'send', FORM, true],
] as const)('"%s" orders a %s to %j: %s', (said, ordered, destination, isOrdered) => {
  const interpretation = { constraints: { ordered }, destination } as PlanInterpretation
  const tabs = [{ id: 't1', app: 'Browser', active: true } as TabRow]
  expect(isOrderedByUser(interpretation, said, { front: { app: 'Browser' }, tabs, sessions: [] })).toBe(
    isOrdered,
  )
})
