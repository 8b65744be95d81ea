import { expect, it } from 'vitest'
import { saveChoiceOf } from './save-reply.ts'

it.each([
  ['1', 'save'],
  ['Yes, save it please', 'save'],
  ['Ja', 'save'],
  ['Save and close', 'save'],
  ['no, don’t save it', 'discard'],
  ['Nope.', 'discard'],
  ['Just close it without saving', 'discard'],
  ['throw the changes away', 'discard'],
  // These may refuse the closing, so no changes are lost.
  ['No, leave it open', 'cancel'],
  ['never mind', 'cancel'],
  ['Nein, noch nicht', 'cancel'],
  ['Laisse tomber', 'cancel'],
  ['What changed in it?', undefined],
  ['Save it as Shopping', undefined],
])('takes "%s" as %s', (reply, choice) => {
  expect(saveChoiceOf(reply)).toBe(choice)
})
