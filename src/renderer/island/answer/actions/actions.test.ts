/*
 * Pins the wording that buttons and confirm questions take from a demo ask, and the two conditions
 * on a prompt document: it must match the answer, and its address must use https.
 */
import { expect, it } from 'vitest'
import { promptDocActions } from './actions.ts'
import { actionLabel, answerConfirm } from './labels.ts'
import { promptDocFor } from './prompt-doc.ts'

// The rows take different exits of actionLabel: a lead-in is stripped, a particle drops the
// object, a long phrase keeps its last word, a comma ends the phrase, an overlong word leaves the
// bare verb, and a start that is no verb gives "Do it".
it.each([
  ['Please show me how to take a screenshot.', 'Take screenshot'],
  ['turn off dark mode', 'Turn off'],
  ['open the quarterly sales report in Numbers', 'Open report'],
  ['add milk, then eggs', 'Add milk'],
  ['open supercalifragilisticexpialidocious', 'Open'],
  ['3 ways to do it', 'Do it'],
  ['the usual', 'Do it'],
])('labels the demo ask "%s" as "%s"', (ask, label) => {
  expect(actionLabel(ask)).toBe(label)
})

it.each([
  ['open my drafts', undefined],
  ['delete my drafts.', { risk: 'destructive', question: 'Delete your drafts?', label: 'Delete' }],
  ['get rid of my drafts', { risk: 'destructive', question: 'Get rid of your drafts?', label: 'Get rid' }],
  ['I want you to buy it', { risk: 'money', question: 'Go ahead with this?', label: 'Buy' }],
])('asks for confirmation of "%s" only when it is risky', (ask, confirm) => {
  expect(answerConfirm(ask)).toEqual(confirm)
})

it('takes a prompt document only for its own answer, and opens only https addresses', () => {
  // The padded answer still matches, because both sides are trimmed before they are compared.
  const secondaryFor = (openUrl: string) =>
    promptDocActions(promptDocFor(' Do this. ', { answer: 'Do this.', targetLabel: 'Claude', openUrl })!)
      .secondary.label
  expect(['https://example.com', 'http://example.com'].map(secondaryFor)).toEqual(['Open in Claude', 'Close'])
  expect(promptDocFor('Another answer', { answer: 'Do this.' })).toBeUndefined()
})
