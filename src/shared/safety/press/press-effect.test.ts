/*
 * Checks what a press of a control is expected to do, first by its label alone, then by its role,
 * and finally by the text around it. The tables of labels compare the result of `pressEffect`
 * directly, including mild ones such as 'find' or 'keep'. The later tables go through
 * `seriousEffect`, which drops what `isSerious` rejects. Their fixtures describe a button and a
 * text close to it in the same application, so that a case has to state just what differs.
 */
import { expect, test } from 'vitest'
import type { LabelledElement } from './agreed-effect.ts'
import { isSerious, type PressedControl, pressEffect } from './press-effect.ts'

/**
 * An undefined result can mean no effect at all or one that is not serious, so the tables that use
 * this helper do not tell the two apart.
 */
function seriousEffect(control: PressedControl, rows: readonly (LabelledElement | null)[] = []) {
  const effect = pressEffect(control, rows)
  return isSerious(effect) ? effect : undefined
}

// An effect may have several rows, which differ in their labels alone. The two escaped spellings
// of "Delete" hold a Cyrillic letter and a zero-width space, which would be invisible here if
// typed directly; they must give the same result as the plain word. The undefined rows are near
// misses of the others: "Withdraw" is 'money', "Withdraw your consent" nothing.
test.each<[string | undefined, string[]]>([
  [
    'money',
    [
      'Pay now',
      'Refund',
      'Issue refund',
      'Withdraw',
      'Reserve',
      'Subscribe',
      'Köp nu',
      '注文を確定する',
      'Mit Karte zahlen',
    ],
  ],
  [
    'money',
    [
      'Passer la commande',
      'Autorizar la transferencia',
      'Megrendelés leadása',
      'Authorize payment',
      'Order now',
      'Confirm ride',
      'Top up €20',
    ],
  ],
  ['money', ['Instant book', 'Request booking', 'Rent', 'Rent this bike', 'Boeken']],
  ['money', ['I’ll reserve', 'Finish booking', 'Je réserve', 'Réservez', 'Rezerwuję', 'Reserva ahora']],
  [
    'delete',
    [
      'Delete',
      'D\u0435lete',
      'De\u200blete',
      'Move to Trash',
      'Eliminar cuenta',
      'Удалить',
      'Bestelling annuleren',
    ],
  ],
  [
    'delete',
    ['Don’t Save', 'Clear History…', 'Cancel subscription', 'Gespeicherte Suche löschen', 'Nicht sichern'],
  ],
  ['send', ['Send', 'Submit', 'Send again', 'Nachricht senden', 'Submit application']],
  [
    'publish',
    [
      'Post now',
      'Merge pull request',
      'Merge',
      'Squash and merge',
      'Approve',
      'Deploy',
      'Tweet',
      'Post…',
      'Make public',
    ],
  ],
  ['grant', ['Authorize app', 'Grant access']],
  [
    'prepare',
    ['New message', 'Next', 'Weiter', 'Open chat', 'Attach a file', 'Compose tweet', 'Neue Nachricht'],
  ],
  ['prepare', ['Go', 'Filter', 'Apply filters', 'Search & replace', 'Choose File', 'Browse…']],
  ['prepare', ['More options', 'Load more comments', 'Sort by price', 'Don’t Send', 'Nicht senden']],
  ['find', ['Find flights', 'Calculate', 'Translate', 'Check availability', 'Preview', 'See availability']],
  ['find', ['Suchen', 'Verbindungen suchen', 'Rechercher un vol', 'Buscar vuelos', 'Zoek een hotel']],
  [
    'choose',
    [
      '15:00',
      'Thu, 14 January 2027',
      'Add Enamel mug to the basket',
      'Remove Enamel mug from cart',
      'View cart',
      'Apply discount code',
    ],
  ],
  ['keep', ['Save', 'Save as draft', 'Save & close', 'Add event', 'Fertig', 'Done']],
  [
    undefined,
    ['Reply', 'Forward', 'Share', 'Comment', 'Invite people', 'Antworten', '5 Antworten', 'Send to Back'],
  ],
  [
    undefined,
    ['Rent per month', 'Rental cars', 'Alle boeken', 'Réserve naturelle', 'Mis reservas', 'Instant answers'],
  ],
  [undefined, ['Proceed to checkout', 'Undo Delete', 'Clear filters', 'Filter löschen', 'Suche löschen']],
  [
    undefined,
    ['Check in', 'Check-out', 'Find & book', 'Zoek en boek', 'Go live on Friday', 'Filter and apply'],
  ],
  [
    undefined,
    ['Merge cells', 'Reject all', 'Refund policy', 'Withdraw your consent', 'Was wir bieten', 'Bestellungen'],
  ],
  [undefined, ['Weiter zur Zahlung', 'Passer au paiement', 'In den Warenkorb', 'คำสั่งซื้อของฉัน', 'Đăng nhập']],
  [undefined, ['Ben: Kannst du mir das Geld für die Karten heute noch überweisen?']],
])('a button has the effect "%s": %j', (effect, labels) => {
  // Collects the labels that were judged differently, so a failure names all of them at once
  // instead of stopping at the first.
  expect(labels.filter((label) => pressEffect({ label, tag: 'AXButton' }) !== effect)).toEqual([])
})

test('"Reply", "Share" and the like send only what was written before', () => {
  const labels = [
    'Reply',
    'Forward',
    'Share',
    'Comment',
    'Add comment',
    'Leave a reply',
    'Invite people',
    'Invite external guests',
    'Antworten',
    'Répondre',
  ]
  // `isFilled` makes the difference: "Reply", "Share" and "Antworten" are expected to have no
  // effect in the table above, where it is not set.
  expect(labels.filter((label) => pressEffect({ label, isFilled: true }) !== 'send')).toEqual([])
})

// The columns are role, label and expected effect. A link called "Post" or "Senden" counts for
// nothing, yet "Move to Trash" and "Place your order" keep their effect in a link. Roles appear
// with and without "AX", since both spellings occur.
test.each<[string, string, string | undefined]>([
  ['image', 'Send', 'send'],
  ['AXGroup', 'Post comment', 'send'],
  ['statictext', 'Send us a postcard', undefined],
  ['text', 'Pay now', 'money'],
  ['image', 'Delete', 'delete'],
  ['image', '送信', 'send'],
  ['link', 'Post', undefined],
  ['link', 'Senden', undefined],
  ['link', 'Buy again', undefined],
  ['link', 'Boeken', undefined],
  ['link', 'Move to Trash', 'delete'],
  ['link', 'How to delete cookies', undefined],
  ['AXLink', 'Place your order', 'money'],
  ['AXHeading', 'Post', undefined],
  ['textfield', 'Pay to', undefined],
])('an element of the role "%s" called "%s" has the effect "%s"', (tag, label, effect) => {
  expect(seriousEffect({ tag, label })).toBe(effect)
})

/**
 * The shared button covers 500.4 to 580.4 across and 500 to 530 down. Cases spread it and replace
 * single fields, so moving it changes which texts are near.
 */
const ok: LabelledElement = {
  label: 'OK',
  tag: 'AXButton',
  target: { pid: 7, windowId: 3 },
  bbox: { x: 500.4, y: 500, w: 80, h: 30 },
}
/**
 * `more` is spread last and replaces whole fields: a case that passes `target` or `bbox` has to
 * give the complete object.
 */
const text = (label: string, more: Partial<LabelledElement> = {}): LabelledElement => {
  // The default box ends at 420 and the button begins at 500. They overlap across, so the gap is
  // 80 points, well within the 300 that `near` allows.
  return { label, tag: 'text', target: { pid: 7 }, bbox: { x: 400, y: 400, w: 300, h: 20 }, ...more }
}
/**
 * Worded to ask for a permission, so "Allow" beside it is a 'grant' unless a price with a digit
 * stands there too.
 */
const asks = text('“Shop” would like to send you notifications')

// The columns are the name of the case, the button, the rows around it and the expected effect.
// The text far away begins at 1500, which is 970 points below the button. A text without a box is
// ignored beside a button that has one, but the case of a page's whole text gives neither a box,
// so distance plays no part.
test.each<[string, LabelledElement, (LabelledElement | null)[], string | undefined]>([
  ['a deletion', ok, [ok, text('Delete “Holidays”?')], 'delete'],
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
    'delete',
  ],
  ['a payment in Spanish', { ...ok, label: 'Continuar' }, [text('Importe: 57 €')], 'money'],
  ['a total beside a button that turns a page', { ...ok, label: 'Next' }, [text('Total: $12')], undefined],
  ['a notice in French', ok, [text('Le fichier a été enregistré.')], undefined],
  ['a page’s whole text', { label: 'Continue' }, [{ label: 'Cart … Total $ 12' }], 'money'],
  [
    'a file that would be overwritten',
    { ...ok, label: 'Replace' },
    [text('“list.txt” already exists. Do you want to replace it?')],
    'delete',
  ],
  [
    'files that would be overwritten on Windows',
    { ...ok, label: 'Replace the files in the destination' },
    [text('The destination has 3 files with the same names')],
    'delete',
  ],
  ['a notice about cookies', { ...ok, label: 'Accept' }, [text('You can withdraw your consent')], undefined],
  ['a request for cookies', { ...ok, label: 'Accept' }, [text('Allow us to use cookies?')], undefined],
  ['a search that replaces words', { ...ok, label: 'Replace' }, [text('Replace with')], undefined],
  ['a post', { ...ok, label: 'Post now' }, [], 'publish'],
  ['a heading that reads like a post', { ...ok, label: 'Post', tag: 'AXHeading' }, [], undefined],
  [
    'a permission beside a shop’s tab',
    { ...ok, label: 'Allow' },
    [asks, text('Pricing: buy', { tag: 'AXTab' })],
    'grant',
  ],
  ['a permission beside a price tag', { ...ok, label: 'Allow' }, [asks, text('Best price')], 'grant'],
  ['a permission that costs', { ...ok, label: 'Allow' }, [asks, text('€ 5 a month')], 'money'],
])('judges a press by the surrounding text: %s', (_, button, rows, expected) => {
  expect(seriousEffect(button, rows)).toBe(expected)
})

// Neighbouring rows change one thing at a time. "Rome from $49" is 'money' for "Continue" but
// nothing for "Next", which also turns pages; with "Payment: $49" even "Next" pays.
test.each([
  ['OK', '3 files were deleted', undefined],
  ['OK', '3 files will be deleted', 'delete'],
  ['OK', 'Once deleted, you will not be able to recover this file!', 'delete'],
  ['Continue', 'Your devices will be signed out and erased', 'delete'],
  ['Continue', 'This change will be permanent', 'delete'],
  ['Apply', 'You will be billed $20 per month', 'money'],
  ['OK', 'The file can’t be replaced, because it is open', undefined],
  ['OK', 'The old file is automatically replaced', 'delete'],
  ['Continue', 'Enter your address to reset your password', undefined],
  ['Continue', 'Reset all settings?', 'delete'],
  ['Continue', 'You can always delete your account', undefined],
  ['Next', 'Find and replace · Replace with', undefined],
  ['OK', 'Format cells', undefined],
  ['OK', 'To format the disk, click OK', 'delete'],
  ['Next', 'Rome from $49', undefined],
  ['Continue', 'Rome from $49', 'money'],
  ['Next', 'Payment: $49', 'money'],
])('judges "%s" below "%s" as %s', (label, question, expected) => {
  // The "Delete" button is in every case on purpose: labels of other buttons must not be read as
  // text, or the cases that expect undefined would become 'delete'.
  const rows = [text(question), text('Delete', { tag: 'AXButton' })]
  expect(seriousEffect({ ...ok, label }, rows)).toBe(expected)
})
