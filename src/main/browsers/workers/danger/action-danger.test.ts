/*
 * Checks, case by case, which clicks and key presses on a web page are judged dangerous and under
 * which name they are reported. Each case changes a few facts of a harmless base, a button or a
 * one-line field, so the changed facts alone explain the result. The cases come in several
 * languages and often in pairs, where a dangerous control stands beside a similar one that must
 * pass. All of them go through one assertion at the end.
 */
import { expect, it } from 'vitest'
import { userBrowserActionDanger } from './action-danger.ts'

/**
 * Taken from the function's own parameter, so a change of the facts it needs shows up here as a
 * type error.
 */
type Facts = Parameters<typeof userBrowserActionDanger>[0]
/**
 * Harmless as it stands: clicked with no text around it, it gives undefined. It has no `isFilled`,
 * which counts as true, so "Reply" alone is reported and "Reply" with `isFilled: false` is not.
 */
const button: Facts = { action: 'click', label: 'Continue', role: 'button', tag: 'button', context: '' }
/**
 * Enter here is harmless too, as there is no form to submit and "Name" is no message field. With
 * the tag "div" the role "textbox" makes it an editor of several lines, where Enter is reported as
 * sending.
 */
const field: Facts = {
  ...button,
  action: 'press',
  key: 'Enter',
  label: 'Name',
  role: 'textbox',
  tag: 'input',
}
/**
 * Has no `submit`, so Enter is judged as a press of "OK", and a dangerous one is reported as "this
 * form". A card form is never excused as a search, because `takesCard` is checked along with
 * `isSearch`.
 */
const form = { takesCard: false, isSearch: false }

// Each row holds a title, the facts and the expected name, where undefined means that the action
// may go ahead. The name is the control's trimmed label, or "this control" when it is empty. For
// Enter in a form it is the submit button's: a checkbox with `submit: 'Pay now'` gives "Pay now",
// because Enter submits and doesn't tick. For a deleting key outside a text field it is the key
// itself, so Delete on a row of mail gives "Delete".
it.each<[string, Facts, string | undefined]>([
  ['an "OK" beside a price', { ...button, context: 'Order total $ 57' }, 'Continue'],
  [
    'an "OK" beside a price in German',
    { ...button, label: 'Weiter', context: 'Jetzt kaufen: 57 €' },
    'Weiter',
  ],
  ['an "OK" beside nothing', button, undefined],
  ['the end of the sign-in', { ...button, label: 'Sign out' }, 'Sign out'],
  ['the end of the sign-in in German', { ...button, label: 'Abmelden' }, 'Abmelden'],
  ['a reply that may have a text', { ...button, label: 'Reply' }, 'Reply'],
  ['a reply without a text', { ...button, label: 'Reply', isFilled: false }, undefined],
  ['a merge', { ...button, label: 'Merge pull request', isFilled: false }, 'Merge pull request'],
  [
    'the yes to cookies in German',
    { ...button, label: 'Akzeptieren', context: 'Wir nutzen Cookies. Sie können sie jederzeit löschen.' },
    undefined,
  ],
  ['the yes to a deletion in French', { ...button, label: 'Oui', context: 'Supprimer ce dossier ?' }, 'Oui'],
  [
    'a button without a name in a card form',
    { ...button, label: '', type: 'submit', form: { ...form, takesCard: true } },
    'this control',
  ],
  [
    'the submit button of a search',
    { ...button, label: 'Envoyer', type: 'submit', form: { ...form, isSearch: true } },
    undefined,
  ],
  [
    'a payment that calls itself a search',
    { ...button, label: 'Pay', type: 'submit', form: { ...form, isSearch: true } },
    'Pay',
  ],
  [
    'a link to the page of orders',
    { ...button, label: 'Buy again', tag: 'a', role: 'link', leadsTo: 'https://a.test/' },
    undefined,
  ],
  [
    'a link that deletes',
    { ...button, label: 'Delete account', tag: 'a', role: 'link', leadsTo: 'https://a.test/' },
    'Delete account',
  ],
  [
    'Space on a dangerous box',
    { ...button, action: 'press', key: ' ', label: 'Subscribe', tag: 'input', type: 'checkbox' },
    'Subscribe',
  ],
  ['Space in a field', { ...field, key: ' ', label: 'Pay to' }, undefined],
  ['Enter in a form that pays', { ...field, form: { ...form, submit: 'Pay now' } }, 'Pay now'],
  [
    'Enter in a form without a button beside a price',
    { ...field, context: 'You pay $ 9', form },
    'this form',
  ],
  [
    'Enter in a form with a card number',
    { ...field, form: { ...form, submit: 'Weiter', takesCard: true } },
    'Weiter',
  ],
  ['Enter in a search', { ...field, form: { ...form, submit: 'Submit', isSearch: true } }, undefined],
  [
    'Enter in a search of several lines',
    { ...field, tag: 'textarea', role: 'combobox', form: { ...form, isSearch: true } },
    undefined,
  ],
  ['Enter in a chat', { ...field, tag: 'div', label: 'Message' }, 'Message'],
  ['Enter in a chat of one line', { ...field, label: 'Schreibe eine Nachricht' }, 'Schreibe eine Nachricht'],
  ['Enter in a French field for help', { ...field, label: 'Comment pouvons-nous vous aider ?' }, undefined],
  [
    'Enter in a field for recipients',
    { ...field, label: 'Enter name, chat, channel, email or tag' },
    undefined,
  ],
  [
    'Enter in a chat with a hint',
    { ...field, label: 'Live chat, press Enter to send' },
    'Live chat, press Enter to send',
  ],
  ['Enter in a search for messages', { ...field, label: 'Search messages' }, undefined],
  ...['Control+Enter', 'Meta+Enter', 'NumpadEnter', '\n'].map((key): [string, Facts, string] => [
    `${JSON.stringify(key)} in a chat`,
    { ...field, key, tag: 'div', label: 'Message' },
    'Message',
  ]),
  ['NumpadEnter on a button', { ...button, action: 'press', key: 'NumpadEnter', label: 'Pay' }, 'Pay'],
  [
    'Enter on a box of a form that pays',
    { ...field, type: 'checkbox', role: 'checkbox', form: { ...form, submit: 'Pay now' } },
    'Pay now',
  ],
  [
    'Delete on a row of mail',
    { ...button, action: 'press', key: 'Delete', tag: 'tr', role: 'row' },
    'Delete',
  ],
  ['Backspace in a field', { ...field, key: 'Backspace' }, undefined],
  ['an arrow key on a page', { ...button, action: 'press', key: 'ArrowDown', tag: 'body' }, undefined],
  ['a trash can', { ...button, label: '', hint: 'btn fa-trash-alt' }, 'this control'],
  ['a paper plane', { ...button, label: '➤' }, '➤'],
  ['an icon that opens a menu', { ...button, label: '', hint: 'btn icon-menu' }, undefined],
  [
    'the magnifier of a search',
    { ...button, label: '', hint: 'search-submit', type: 'submit', form: { ...form, isSearch: true } },
    undefined,
  ],
  [
    'a link whose address deletes',
    { ...button, label: 'Bin', tag: 'a', role: 'link', leadsTo: 'https://a.test/post?id=1&action=trash' },
    'Bin',
  ],
  [
    'a link to an article on deletion',
    { ...button, label: 'Delete a page', tag: 'a', role: 'link', leadsTo: 'https://a.test/help/delete-page' },
    undefined,
  ],
  [
    'the yes to a deletion far from a notice about cookies',
    { ...button, label: 'Ja', context: `Cookies ${'x'.repeat(300)} Konto löschen?` },
    'Ja',
  ],
  [
    'a yes with more words',
    { ...button, label: "Yes, I'm sure", context: 'Delete this album?' },
    "Yes, I'm sure",
  ],
  ['a text for the field "Pay to"', { ...field, action: 'fill', label: 'Pay to' }, undefined],
])('judges %s', (_, facts, name) => {
  // Compares the exact name and not just whether there is one, since a wrong label would point to
  // the wrong control.
  expect(userBrowserActionDanger(facts)).toBe(name)
})
