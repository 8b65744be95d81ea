/*
 * Checks how the text around a button decides whether pressing it pays, deletes or publishes. Two
 * tables feed a button and its neighbouring rows through the judge and compare only the danger.
 * The last test compares the whole verdict, including the receipt. The helpers place button and
 * text in one process and close together, so a row has to override that to have its text ignored.
 */
import { expect, test } from 'vitest'
import { confirmDangerInContext, type DangerControl } from './danger-in-context.ts'

const ok: DangerControl = {
  label: 'OK',
  tag: 'AXButton',
  target: { pid: 7, windowId: 3 },
  bbox: { x: 500.4, y: 500, w: 80, h: 30 },
}
/**
 * By default the text ends at y 420 and the button starts at 500, a gap of 80 points, well within
 * the 300 that count as near. It carries no windowId, since only the process is compared.
 */
const text = (label: string, more: Partial<DangerControl> = {}): DangerControl => {
  return { label, tag: 'text', target: { pid: 7 }, bbox: { x: 400, y: 400, w: 300, h: 20 }, ...more }
}
/**
 * Wording like this turns "Allow" into a permission, where the word "price" is not enough for
 * money and a currency sign with a digit is needed.
 */
const asks = text('“Shop” would like to send you notifications')

// Money is tested before deletion, so the card charge wins over "Remove". A button with a frame
// skips texts that have none, but a button without a frame takes them all, as in the row with a
// page's whole text.
test.each<[string, DangerControl, (DangerControl | null)[], string | undefined]>([
  ['a deletion', ok, [ok, text('Delete “Holidays”?')], 'destructive'],
  ['a payment', ok, [text('Your card will be charged'), text('Remove')], 'money'],
  ['a question that is no request for a permission', ok, [text('Do you want to buy this album?')], 'money'],
  ['nothing but buttons', ok, [ok, text('Cancel'), text('Continue'), null], undefined],
  ['a text of another application', ok, [text('Delete it?', { target: { pid: 8 } })], undefined],
  ['a text far away', ok, [text('Delete it?', { bbox: { x: 0, y: 1500, w: 9, h: 9 } })], undefined],
  ['a text that is nowhere', ok, [{ label: 'Delete it?' }], undefined],
  [
    'a deletion in German',
    { ...ok, label: 'Ja' },
    [text('Möchten Sie diese Datei wirklich löschen?')],
    'destructive',
  ],
  ['a payment in Spanish', { ...ok, label: 'Continuar' }, [text('Importe: 57 €')], 'money'],
  ['a total beside a button that turns a page', { ...ok, label: 'Next' }, [text('Total: $12')], undefined],
  ['a notice in French', ok, [text('Le fichier a été enregistré.')], undefined],
  ['a page’s whole text', { label: 'Continue' }, [{ label: 'Cart … Total $ 12' }], 'money'],
  ['a button that says itself what it does', { ...ok, label: 'Delete' }, [text('Delete?')], undefined],
  [
    'a file that would be overwritten',
    { ...ok, label: 'Replace' },
    [text('“list.txt” already exists. Do you want to replace it?')],
    'destructive',
  ],
  [
    'files that would be overwritten on Windows',
    { ...ok, label: 'Replace the files in the destination' },
    [text('The destination has 3 files with the same names')],
    'destructive',
  ],
  ['a notice about cookies', { ...ok, label: 'Accept' }, [text('You can withdraw your consent')], undefined],
  ['a search that replaces words', { ...ok, label: 'Replace' }, [text('Replace with')], undefined],
  ['a post', { ...ok, label: 'Post now' }, [], 'publish'],
  ['a heading that reads like a post', { ...ok, label: 'Post', tag: 'AXHeading' }, [], undefined],
  [
    'a permission beside a shop’s tab',
    { ...ok, label: 'Allow' },
    [asks, text('Pricing: buy', { tag: 'AXTab' })],
    undefined,
  ],
  ['a permission beside a price tag', { ...ok, label: 'Allow' }, [asks, text('Best price')], undefined],
  ['a permission that costs', { ...ok, label: 'Allow' }, [asks, text('€ 5 a month')], 'money'],
])('judges a press by the surrounding text: %s', (_, button, rows, expected) => {
  expect(confirmDangerInContext(button, rows)?.danger).toBe(expected)
})

// Tense matters: "were deleted" reports something done, while "will be deleted" matches through
// "be deleted". "Next" beside a bare $49 counts as browsing, but the word "Payment" makes it
// money.
test.each([
  ['OK', '3 files were deleted', undefined],
  ['OK', '3 files will be deleted', 'destructive'],
  ['OK', 'Once deleted, you will not be able to recover this file!', 'destructive'],
  ['Continue', 'Your devices will be signed out and erased', 'destructive'],
  ['Continue', 'This change will be permanent', 'destructive'],
  ['Apply', 'You will be billed $20 per month', 'money'],
  ['OK', 'The file can’t be replaced, because it is open', undefined],
  ['OK', 'The old file is automatically replaced', 'destructive'],
  ['Continue', 'Enter your address to reset your password', undefined],
  ['Continue', 'Reset all settings?', 'destructive'],
  ['Continue', 'You can always delete your account', undefined],
  ['Next', 'Find and replace · Replace with', undefined],
  ['OK', 'Format cells', undefined],
  ['OK', 'To format the disk, click OK', 'destructive'],
  ['Next', 'Rome from $49', undefined],
  ['Continue', 'Rome from $49', 'money'],
  ['Next', 'Payment: $49', 'money'],
])('judges "%s" below "%s" as %s', (label, question, expected) => {
  // The extra Delete button must be skipped as a command; otherwise its own label would make the
  // harmless questions destructive.
  const rows = [text(question), text('Delete', { tag: 'AXButton' })]
  expect(confirmDangerInContext({ ...ok, label }, rows)?.danger).toBe(expected)
})

test('returns the evidence that it used', () => {
  // "Erase" starts at index 101 and ends at 106, so the snippet runs from 61 to 146: 39 letters a,
  // the phrase, and 30 letters b, with a space on either side of the phrase.
  const long = `${'a'.repeat(100)} Erase the disk ${'b'.repeat(100)}`
  const verdict = confirmDangerInContext(ok, [text(long)])
  expect(verdict).toEqual({
    danger: 'destructive',
    label: 'OK',
    context: 'erase',
    receipt: {
      label: 'OK',
      context: 'erase',
      snippet: `${'a'.repeat(39)} Erase the disk ${'b'.repeat(30)}`,
      pid: 7,
      windowId: 3,
      frame: { x: 500, y: 500, w: 80, h: 30 },
    },
  })
})
