import { expect, test } from 'vitest'
import { interpretationOf, loopStep } from '../../../../shared/loop/plan/builders.testing.ts'
import { runQuestion, sendCardText } from './card-texts.ts'

test.each([
  [{ target: 'w3' }, 'Run this? "make all"'],
  [{ target: 'Warp', input: { cwd: '~/site' } }, 'Run this in ~/site? "make all"'],
  [{ action: 'send', target: 's1' }, 'Type this into that session? "make all"'],
  [{ target: '~/site', input: { kind: 'codex' } }, 'Hand Codex this job in ~/site? "make all"'],
])('asks about the session step %j', (given, question) => {
  expect(runQuestion(loopStep('session', { text: 'make  all', ...given }))).toBe(question)
})

test.each([
  ['', 'Deleting the note Milk', 'Okay to delete the note Milk?'],
  ['Delete the three newest mails. Do not empty the bin.', '', 'Okay to delete the three newest mails?'],
  ['Select the note Milk and press Delete', 'Removing the note Milk', 'Okay to remove the note Milk?'],
  ['Press Remove lamp', 'Taking the lamp out of the basket', 'Okay to take the lamp out of the basket?'],
  ['', 'Tidying the notes', undefined],
  ["Press cmd+w and choose Don't Save", 'Closing Photoshop', undefined],
])('asks about the deletion %j, said as %j', (text, say, question) => {
  expect(runQuestion(loopStep('computer', { effect: 'delete', text, say }))).toBe(question)
})

test('asks about what is to be forgotten', () => {
  const step = loopStep('memory_write', { action: 'forget', effect: 'delete', text: 'my sister Nora' })
  expect(runQuestion(step)).toBe('Okay to forget your sister Nora?')
  const facts = ['Nora is my sister and lives in Oslo', 'Nora likes tea']
  expect(runQuestion(step, facts)).toBe('Okay to forget your sister Nora?')
  expect(runQuestion(step, facts.slice(0, 1))).toBe(`Okay to forget “${facts[0]}”?`)
})

test("a computer step's card shows its content, never its instructions", () => {
  const interpretation = interpretationOf({ content: [{ id: 'c', text: 'Hi Ann', from: 'user' }] })
  expect(sendCardText(loopStep('computer', { text: 'Click Send', content_ref: 'c' }), interpretation)).toBe(
    'Hi Ann',
  )
  expect(sendCardText(loopStep('computer', { text: 'Click Send' }), interpretation)).toBeUndefined()
})
