/*
 * Pins down the gate's facts in tables, one case per row. The first table checks what an act
 * implies by itself, the second how that is weighed against the plan, and the last two when the
 * screen contradicts the expected destination. Many rows stand beside a near twin that differs in
 * one fact, such as the app, the label or a modifier key, so a failing row points to the rule that
 * moved.
 */
import { expect, it } from 'vitest'
import { destinationMismatch } from './destination.ts'
import { resolveEffect, structuralEffect } from './effects.ts'

/**
 * Return in this bare field is a commit. Rows spread it and add a subrole, label or value, or name
 * a host, to show what changes that.
 */
const field = { role: 'AXTextField' }
const game = { url: 'https://play2048.co/' }
/**
 * The default button normally commits, so rows that pass true show which labels are judged before
 * that flag.
 */
const button = (label: string, is_default_button = false) => ({ role: 'AXButton', label, is_default_button })
/**
 * The host stays the same and only the path differs: Return is a change in a "document" but a
 * commit in "forms".
 */
const page = (path: string) => ({ app: 'Google Chrome', url: `https://docs.google.com/${path}/d/1/edit` })

// The expected effect comes first, then the facts. Order matters in the click rules: "Find a
// table" is a read although it is the default button of a filled form, because its label is judged
// first. "Save" is kept in Safari but commits in Slack, where a press may publish. For keys, "Cmd
// + Return" commits in the game where a plain Return is only a change, since the exception for
// games and documents needs a key without a modifier. With no control, Return commits in Slack,
// where the focus may be in a message, and is unknown in Preview.
it.each<[string, Parameters<typeof structuralEffect>[0]]>([
  ['commit', { act: 'key', key: 'Return', control: field }],
  ['read', { act: 'key', key: 'enter', control: { ...field, subrole: 'AXSearchField' } }],
  ['change', { act: 'key', key: 'return', control: field, host: { app: 'Microsoft Excel' } }],
  ['change', { act: 'key', key: 'return', control: field, host: game }],
  ['commit', { act: 'key', key: 'Cmd + Return', control: field, host: game }],
  ['commit', { act: 'key', key: 'return', control: { ...field, label: 'Chat' }, host: game }],
  ['change', { act: 'key', key: 'return', control: { role: 'AXTextArea' }, host: { app: 'Notes' } }],
  ['commit', { act: 'key', key: 'cmd+return', control: { role: 'AXTextArea' }, host: { app: 'Notes' } }],
  ['commit', { act: 'key', key: 'return', control: field, host: { app: 'Notes' } }],
  ['change', { act: 'key', key: 'return', control: field, host: { app: 'Reminders' } }],
  ['change', { act: 'key', key: 'return', control: { role: 'AXTextArea' }, host: page('document') }],
  ['commit', { act: 'key', key: 'return', control: { role: 'AXTextArea' }, host: page('forms') }],
  [
    'commit',
    { act: 'key', key: 'return', control: { ...field, label: 'Comment' }, host: { app: 'Todoist' } },
  ],
  ['commit', { act: 'key', key: 'return', control: { role: 'AXTextArea' }, host: { app: 'Chat' } }],
  [
    'commit',
    { act: 'key', key: 'return', control: { role: 'AXTextArea', label: 'Message' }, host: { app: 'Notes' } },
  ],
  [
    'commit',
    { act: 'key', key: 'return', control: { ...field, value: '=SUM(A1:A9)' }, host: { app: 'Chat' } },
  ],
  ['change', { act: 'key', key: 'return', control: { role: 'AXTextArea' }, host: { app: 'Terminal' } }],
  ['commit', { act: 'key', key: 'return', host: { app: 'Slack' } }],
  ['unknown', { act: 'key', key: 'return', host: { app: 'Preview' } }],
  ['read', { act: 'key', key: 'cmd+a', control: field, host: { app: 'Chat' } }],
  ['draft', { act: 'key', key: 'Backspace', control: field, host: { app: 'Chat' } }],
  ['unknown', { act: 'key', key: 'backspace', control: { role: 'AXRow' } }],
  ['unknown', { act: 'key', key: 'cmd+shift+d', control: field, host: { app: 'Mail' } }],
  ['read', { act: 'click', control: button('Find a table', true), filled: true }],
  ['prepare', { act: 'click', control: button('Search'), host: { app: 'Slack' } }],
  ['draft', { act: 'click', control: button('15:00'), filled: true }],
  ['draft', { act: 'click', control: button('Thu, 14 January 2027') }],
  ['unknown', { act: 'click', control: button('Book 15:00') }],
  ['draft', { act: 'click', control: button('Add Enamel mug to the basket') }],
  ['draft', { act: 'click', control: button('View cart') }],
  ['unknown', { act: 'click', control: button('Add to cart and pay') }],
  ['unknown', { act: 'click', control: button('Add a tip, place order and go to cart') }],
  ['destroy', { act: 'click', control: { role: 'AXButton', subrole: 'AXCloseButton' } }],
  ['commit', { act: 'click', control: { role: 'AXButton' }, filled: true }],
  [
    'change',
    { act: 'key', key: 'return', control: { ...field, label: 'Save As:' }, host: { app: 'Preview' } },
  ],
  ['prepare', { act: 'click', control: button('Attach a file'), filled: true }],
  ['prepare', { act: 'click', control: button('Reply'), filled: true, host: { app: 'Mail' } }],
  ['commit', { act: 'click', control: button('Reply'), filled: true, host: { app: 'Safari' } }],
  ['prepare', { act: 'click', control: button('Répondre à tous'), filled: true, host: { app: 'Mail' } }],
  ['keep', { act: 'click', control: button('Save', true), host: { app: 'Safari' }, filled: true }],
  ['keep', { act: 'click', control: button('Add'), host: { app: 'Calendar' }, filled: true }],
  ['keep', { act: 'click', control: button('Create Event'), host: { app: 'Calendar' }, filled: true }],
  ['keep', { act: 'click', control: button('Fertig'), host: { app: 'Contacts' }, filled: true }],
  ['commit', { act: 'click', control: button('Send'), host: { app: 'Calendar' }, filled: true }],
  ['commit', { act: 'click', control: button('Save'), host: { app: 'Slack' }, filled: true }],
  ['commit', { act: 'click', control: button('Create'), host: { app: 'Safari' }, filled: true }],
  ['commit', { act: 'click', control: button('OK', true), host: { app: 'Slack' } }],
  ['unknown', { act: 'click', control: { role: 'AXButton' } }],
  ['unknown', { act: 'click', control: { role: 'AXGroup', label: 'Send' } }],
])('finds the structural effect "%s" for %j', (effect, facts) => {
  expect(structuralEffect(facts)).toBe(effect)
})

// Each row holds the plan, the structure, the act and the expected effect. Typing never takes over
// a planned payment or deletion, so "money" with "change" gives "change" for "type" but "money"
// for "click". A "prepare" lowers only a planned send or publish, which is why "money" stays. A
// "draft" lowers "money" and "send" to "read", but not "delete", as Backspace may be the deletion
// itself. A "keep" gives way to a planned commit such as "publish".
it.each([
  ['money', 'change', 'type', 'change'],
  ['money', 'change', 'click', 'money'],
  ['money', 'prepare', 'click', 'money'],
  ['money', 'draft', 'click', 'read'],
  ['change', 'keep', 'click', 'change'],
  ['publish', 'keep', 'click', 'publish'],
  ['delete', 'change', 'type', 'change'],
  ['delete', 'draft', 'key', 'delete'],
  ['send', 'draft', 'key', 'read'],
] as const)(
  'in a step that is planned as "%s", the structure "%s" of a "%s" has the effect "%s"',
  (...given) => {
    // The constant tuples keep their literal types, so the values fit the parameters of
    // `resolveEffect` without a cast.
    const [planned, structural, act, effect] = given
    expect(resolveEffect(planned, structural, act).effect).toBe(effect)
  },
)

// Each row holds the result, the expected text, the observed title, the page's host and whether
// the match is loose. The second "bank.com" row passes by its host alone, though the title is
// "Home". The two rows for a.bank.com differ only in the last value: sibling subdomains align when
// loose and not when strict. "Slack integration fails" has two words besides the service and is on
// the screen, so it may show on github.com, while "PayPal login" has none and mismatches. An empty
// title gives false before the host is looked at.
it.each([
  [true, 'bank.com', 'bank.com · Safari', 'bank.com.evil.net', false],
  [false, 'bank.com', 'Home', 'www.bank.com', false],
  [true, 'a.bank.com', 'Home', 'b.bank.com', false],
  [false, 'a.bank.com', 'Home', 'b.bank.com', true],
  [true, 'ann.github.io', 'ann.github.io', 'eve.github.io', true],
  [true, 'https://bank.com/pay', 'https://bank.com/pay', 'evil.net', true],
  [true, 'ann on slack', 'Ann', 'discord.com', true],
  [false, 'ann on slack', 'Ann', 'app.slack.com', true],
  [false, 'Slack integration fails', 'Slack integration fails · Issue #4 · Browser', 'github.com', true],
  [true, 'PayPal login', 'PayPal login · Browser', 'paypal.evil.net', true],
  [false, 'Jose', 'José García · Chat', '', true],
  [false, 'Twitter', 'Home · Browser', 'x.com', true],
  [true, 'Ann Lee', 'Bob · Chat', '', true],
  [false, 'the chat', 'Bob', '', true],
  [false, 'ann', '', 'evil.net', false],
])(
  'mismatch is %s when "%s" is expected and "%s" shows on %s (loose: %s)',
  (result, want, observed, url_host, loose) => {
    expect(destinationMismatch({ expect: want, observed, url_host, loose })).toBe(result)
  },
)

// "My wife" yields only the name "wife", which isn't on the screen, so the id decides:
// "person:ann-lee" adds "ann" and "lee", which are. "Her" is a filler word and yields no name, so
// with "person:mara" the one name left is "mara", and that is missing.
it.each([
  ['my wife', 'person:ann-lee', false],
  ['my wife', 'person:wife', true],
  ['her', 'person:ann-lee', false],
  ['her', 'person:mara', true],
])('when "%s" is expected and Ann Lee shows, mismatch for the id %s is %s', (want, id, result) => {
  // It has to be loose, because a strict check would report a mismatch before it reads the id.
  // Without a host, only the names can decide.
  const destination = { id, expect: want, observed: 'Chat · Ann Lee', loose: true }
  expect(destinationMismatch(destination)).toBe(result)
})
