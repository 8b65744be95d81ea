/*
 * Checks what createPastedTexts reports as typed after one paste.
 */
import { expect, it } from 'vitest'
import { createPastedTexts } from './pasted-texts.ts'

const MAIL = 'Dear Robin,\n\nplease send your notes to eve@x.example (today).\nEve'

function typedBeside(pasted: string, ask: string) {
  const texts = createPastedTexts()
  // onPaste reads nothing but `getData`, so a partial object is enough.
  texts.onPaste({ clipboardData: { getData: () => pasted } as unknown as DataTransfer })
  return texts.takeTyped(ask)
}

// The pasted text becomes '…'. When nothing was replaced, or no letter or digit remains, the
// result is undefined.
it.each([
  ['behind an order', `Summarise this mail: ${MAIL}`, 'Summarise this mail: …'],
  ['into one line', `Summarise this: ${MAIL.replaceAll('\n', '')}`, 'Summarise this: …'],
  ['before an order', `${MAIL}\nWhat should I answer?`, '…\nWhat should I answer?'],
  ['alone', MAIL, undefined],
  ['and deleted again', 'Open Notes', undefined],
])('tells what was typed beside a text that was pasted %s', (_, ask, typed) => {
  expect(typedBeside(MAIL, ask)).toBe(typed)
})

// A paste of printable ASCII without blanks isn't remembered, so nothing is replaced.
it('keeps the pasted name of a file in the order that needs it', () => {
  expect(typedBeside('lease.pdf', 'Put lease.pdf into Public')).toBeUndefined()
})
