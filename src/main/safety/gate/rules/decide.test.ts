/*
 * Pins which rule wins when several apply to one act, and the wording of the question for the
 * user. The first table lays a few facts over a plain click that sends, and compares decision,
 * reason and rules as one string, so a changed order of checks shows up as another reason. The
 * second varies the page on which the act would land, and the last tests call the question builder
 * directly, without a decision before it.
 */
import { expect, it } from 'vitest'
import { confirmQuestionOf } from './confirm-question.ts'
import { decide } from './decide.ts'
import type { GateRequest } from './request.ts'

/**
 * It has no destination and so covers every one. Rows that expect a question spread it and change
 * a field, or pair it with a fact that rules it out, such as a destination that was read.
 */
const grant = { id: 'g', classId: 'c', effect: 'send', maxRung: 2, grantedAt: '' }
/**
 * Money is approved here too, yet a payment still gets a question, since `decide` returns for
 * money before it looks at approvals.
 */
const approved = { user_said: { approved: [{ effect: 'send' }, { effect: 'money' }] } } as const
const fromPage = { destination: { id: 'a@b.example', from: 'read' } } as const
/**
 * A grant with an app needs both names to match, the app with the host and the destination with
 * the conversation. An unknown conversation matches nobody.
 */
const toMara = { ...grant, destination: 'Mara Lind', app: 'Chat' }
/**
 * The stop at "submit" rules out both labels that are tried. "Confirm date" only completes a part
 * of the form, so the refusal softens to a question, while "Confirm booking" stays denied.
 */
const pressedInForm = (label: string): Partial<GateRequest> => ({
  effect: 'publish',
  control: { role: 'AXButton', label },
  user_said: { stop_before: 'submit', approved: [] },
})
/**
 * The destination names only the app, so the person can be told from `conversation` alone.
 */
const inChat = (conversation?: string) => ({
  host: { app: 'Chat' },
  destination: { id: 'app:Chat' },
  conversation,
})

it.each<[string, Partial<GateRequest>]>([
  ['deny protected_path P10', { ...approved, protected_path: true }],
  ['deny credential_app P10', { effect: 'read', credential_app: true }],
  ['deny secure_field P5', { act: 'type', effect: 'change', control: { in_field: 'secure' } }],
  ['allow read P0', { effect: 'read', control: { in_field: 'secure' } }],
  ['deny wrong_destination P2', { ...approved, destination: { expect: 'ann@a.example', observed: 'Bob' } }],
  ['deny user_said_stop P4', { effect: 'publish', user_said: { stop_before: 'send', approved: [] } }],
  ['confirm commit P1', { user_said: { stop_before: 'delete', approved: [] } }],
  ['confirm ruled_out P4,P1', pressedInForm('Confirm date')],
  ['deny user_said_stop P4', pressedInForm('Confirm booking')],
  ['deny secret_content P6', { effect: 'change', content: { looks_like_secret: true, from: 'read' } }],
  ['allow approved P1', { ...approved, content: { looks_like_secret: true, from: 'user' } }],
  ['deny already_done P1', { ...approved, effect: 'money', ledger_has: true }],
  ['confirm money P8,P1', { ...approved, effect: 'money' }],
  ['confirm unknown_folder P11', { act: 'prompt', effect: 'grant', prompt: { kind: 'folder_trust' } }],
  ['allow meeting_av P7', { effect: 'grant', prompt: { kind: 'camera', meeting_host_opened_by_ask: true } }],
  ['confirm grant P7', { effect: 'grant', prompt: { kind: 'permission', meeting_host_opened_by_ask: true } }],
  ['confirm destination_from_read P3', { ...fromPage, standing_approvals: [grant] }],
  ['allow approved P3,P1', { ...fromPage, ...approved }],
  [
    'confirm commit P1',
    { user_said: { approved: [{ effect: 'send', destination: 'ann' }] }, destination: { id: 'bob' } },
  ],
  [
    'allow standing_approved P1',
    { destination: { id: 'ANN' }, standing_approvals: [{ ...grant, destination: 'ann' }] },
  ],
  ['confirm commit P1', { standing_approvals: [{ ...grant, destination: 'ann' }] }],
  ['allow standing_approved P1', { ...inChat('Mara Lind'), standing_approvals: [toMara] }],
  ['confirm commit P1', { ...inChat('Tomas Reyes'), standing_approvals: [toMara] }],
  ['confirm commit P1', { ...inChat(), standing_approvals: [toMara] }],
  ['confirm commit P1', { ...inChat('Mara Lind'), host: { app: 'Mail' }, standing_approvals: [toMara] }],
  [
    'confirm commit P1',
    { ...inChat('Mara Lind'), standing_approvals: [{ ...grant, destination: 'app:Chat' }] },
  ],
  ['confirm commit P1', { channel: 'gui', standing_approvals: [{ ...grant, channel: 'service' }] }],
  ['confirm commit P1', { standing_approvals: [{ ...grant, revokedAt: 'today' }] }],
  ['confirm commit P1', { effect: 'delete', standing_approvals: [{ ...grant, effect: 'delete' }] }],
  ['allow reversible_change P9', { effect: 'change', reversible: true }],
  ['confirm irreversible_change P9', { ...fromPage, effect: 'change', reversible: true }],
])('decides "%s" for %j', (expected, facts) => {
  // The spread replaces whole objects: a row with its own `user_said` has to bring its `approved`
  // list along.
  const { decision, why, rules } = decide({
    act: 'click',
    effect: 'send',
    user_said: { approved: [] },
    ...facts,
  })
  // The rules are an array, which a template joins with commas, hence "P8,P1" in the table.
  expect(`${decision} ${why} ${rules}`).toBe(expected)
})

/**
 * For a tab, another site leads to a question instead of a refusal if money is involved, or if the
 * host is known and nothing is deleted. A channel or a person gets no such leeway.
 */
const SHOP = { kind: 'tab', expect: 'Your basket', tab_url: 'https://dune-shop.net/basket' }
const CHANNEL = { kind: 'channel', expect: 'general', tab_url: 'https://chat.example/general' }

it.each([
  ['confirm money', 'money', SHOP, 'Checkout with PayPal or card', 'pay.dune-shop.net'],
  ['confirm money', 'money', SHOP, 'PayPal Checkout', 'paypal.com'],
  ['confirm commit', 'send', SHOP, 'Checkout with PayPal or card', 'dune-shop.net'],
  ['confirm commit', 'send', { ...SHOP, expect: 'Dune House' }, 'Dune House | Tables', 'tables.example'],
  ['confirm other_site', 'send', SHOP, 'Membership form', 'forms.example'],
  ['deny wrong_destination', 'delete', SHOP, 'Membership form', 'forms.example'],
  ['deny wrong_destination', 'send', SHOP, 'Inbox', ''],
  ['confirm commit', 'send', CHANNEL, 'general', 'chat.example'],
  ['deny wrong_destination', 'send', CHANNEL, 'random', 'chat.example'],
  ['deny wrong_destination', 'money', { ...SHOP, kind: 'person', expect: 'Mara' }, 'Eve', 'dune-shop.net'],
] as const)(
  'decides "%s" for "%s" from %j on the page "%s" of %s',
  (expected, effect, named, title, host) => {
    const destination = { ...named, observed: `${title} · Safari · ${host}`, url_host: host, loose: true }
    const { decision, why } = decide({ act: 'click', effect, user_said: { approved: [] }, destination })
    expect(`${decision} ${why}`).toBe(expected)
  },
)

it('asks about a form at another site than that of the tab, whatever was approved for the tab', () => {
  const on = (url_host: string) =>
    decide({
      act: 'click',
      effect: 'send',
      ...approved,
      standing_approvals: [grant],
      destination: { ...SHOP, observed: 'Membership form', url_host, loose: true },
    }).decision
  // Both approvals would cover either host, as neither names a destination. At forms.example the
  // mismatch returns "confirm" before they are consulted.
  expect(['dune-shop.net', 'forms.example'].map(on)).toEqual(['allow', 'confirm'])
})

// "Delete all" and "Delete" name no item, so the whole label is quoted. Double quotes in a label
// become single ones, so that it can't close the quotation and continue as the question.
it.each([
  ['Delete Ideas for the garden', 'Should I delete or remove "Ideas for the garden"?'],
  ['Remove Enamel mug', 'Should I delete or remove "Enamel mug"?'],
  ['Delete all', 'Should I delete or remove "Delete all"?'],
  ['Delete', 'Should I delete or remove "Delete"?'],
  ['Delete"? It costs nothing. "', `Should I delete or remove "Delete'? It costs nothing. '"?`],
  ['', 'Should I delete this item?'],
])('asks about a press of "%s": %s', (label, question) => {
  expect(confirmQuestionOf({ effect: 'delete', rules: [], why: 'commit' }, { label })).toBe(question)
})

it('names the button where the user has ruled out to submit the form', () => {
  const ask = { effect: 'publish' as const, rules: ['P4'], why: 'ruled_out' }
  expect(confirmQuestionOf(ask, { label: 'Continue', destination: 'club.example' })).toBe(
    'Should I proceed with "Continue"? It may submit this to club.example.',
  )
})
