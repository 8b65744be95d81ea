import fc from 'fast-check'
import { expect, it } from 'vitest'
import { contradictedLearned } from './contradictions.ts'
import { applyCurrencyBaton, currencyHorizonOf, OBSERVATION_HORIZON_MS } from './currency.ts'
import { withDates } from './dated-text.ts'
import { memoryItem } from './item.testing.ts'
import { cleanLearned, cleanLearnedRule } from './learned.ts'
import { asksForSecret, looksSecret, maskToldSecrets } from './looks-secret.ts'
import { canonicalProject } from './project.ts'
import { sanitize } from './sanitize.ts'

it('repairs the fields of a stored item and drops unknown ones', () => {
  const item = sanitize({
    id: 'a',
    kind: 'note',
    text: '- Uses **pnpm** in `my_app/**`',
    entities: { url: 'https://me:pw@Example.com/a/?token=1#x', app: 7 },
    createdAt: 5,
    useCount: 2.6,
    salience: 1.7,
    deviceId: '',
    hash: 'only for scripts',
  })
  expect(item).toEqual({
    id: 'a',
    kind: 'outcome',
    text: 'Uses pnpm in my_app/**',
    entities: { url: 'https://example.com/a' },
    keywords: ['use', 'pnpm', 'my_app'],
    createdAt: 5,
    lastUsedAt: 5,
    useCount: 3,
    outcome: 'unknown',
    salience: 1,
    pinned: false,
    source: 'task',
    threadId: '',
  })
})

it('changes nothing when an item is sanitised twice', () => {
  const text = fc.string({
    unit: fc.constantFrom('*', '**', '`', '- ', '# ', 'ab', ' ', '[', '](https://a)', '\n'),
  })
  fc.assert(
    fc.property(text, fc.webUrl({ withQueryParameters: true }), (words, url) => {
      const once = sanitize({ id: 'a', kind: 'script', text: words, entities: { url } })
      expect(JSON.stringify(sanitize(once))).toBe(JSON.stringify(once))
    }),
  )
})

it.each([
  ['jay son', 'JSON', true],
  ['js', 'JSON', false],
  ['json', 'JSON', false],
  ['my address', 'ada@example.com', false],
  ['a phrase', 'one two three four five six', false],
])('keeps the speech correction "%s" → "%s": %s', (heard, meant, kept) => {
  expect(sanitize({ id: 'a', kind: 'vocab', text: 'x', heard, meant }) !== null).toBe(kept)
})

it.each([
  ['My wifi password is hunter2', true],
  ['the PIN for the door is 4821', true],
  [`Use sk-${'a1B2'.repeat(6)} for tests`, true],
  ['My card is 4242 4242 4242 4242', true],
  ['my shop password hunter2', true],
  ['hunter2 is my password', true],
  ['My bank PIN’s 4821', true],
  ['My password is in the keychain', false],
  ['I keep my passwords in 1Password', false],
  ['The password was changed in May', false],
  ['My mail is ada@example.com', false],
  ['Invoices are in /Users/ada/Documents/Invoices 2026', false],
  ['My number is +1 415 555 0100', false],
  ['Our trip plan is at https://docs.test/d/1BxiMVs0XRA5nFMdKvBdBZjgmUUqptlbs74OgvE2upms/edit', false],
  ['The flat is https://stay.test/rooms/4098765432109876', false],
  ['Our call has the meeting ID 892 3456 7890, passcode 482913', false],
  ['Reset it at https://x.test/reset/q8Zt3Lw0Xn5Rk7Vb2Mj9Pd4H', true],
])('"%s" looks secret: %s', (text, secret) => {
  expect(looksSecret(text)).toBe(secret)
})

it.each([
  ['My password is "tall blue house", open Notes', 'My password is [redacted], open Notes'],
  [
    'My old password was hunter2, the new one is hunter3',
    'My old password was [redacted], the new one is [redacted]',
  ],
  ['The password on the Mac is sunshine', 'The password on the Mac is [redacted]'],
  ['Change my password to sunshine and log out', 'Change my password to [redacted] and log out'],
  ['Change my password to something stronger', 'Change my password to something stronger'],
  ['Log in with password sunshine', 'Log in with password [redacted]'],
  ['Log in with my password manager', 'Log in with my password manager'],
  ['Use sunshine as my password', 'Use [redacted] as my password'],
  ['What is my password?', 'What is my password?'],
  ['Remember my PIN, it’s 4821', 'Remember my PIN, it’s [redacted]'],
  ['My SSN is 123 45 6789', 'My SSN is [redacted]'],
  ['My password is hunter2. Open Mail', 'My password is [redacted]. Open Mail'],
  ['My password is missing-piece', 'My password is [redacted]'],
  ['Mein WLAN-Passwort ist Sommer2024!', 'Mein WLAN-Passwort ist [redacted]!'],
  ['Das Passwort für das WLAN ist Hund1234', 'Das Passwort für das WLAN ist [redacted]'],
  ['Le mot de passe du wifi est soleil24', 'Le mot de passe du wifi est [redacted]'],
  ['Mi contraseña es verano24', 'Mi contraseña es [redacted]'],
  ['I changed the wifi password to sunshine', 'I changed the wifi password to [redacted]'],
  ['Save password sunshine for the shop', 'Save password [redacted] for the shop'],
  ['The password I use is sunshine', 'The password I use is [redacted]'],
  ['Use tall blue house as my password', 'Use [redacted] as my password'],
  ['Set a password for the PDF to hunter2', 'Set a password for the PDF to [redacted]'],
  ['My old PIN is 4821 and the new one is 4822', 'My old PIN is [redacted] and the new one is [redacted]'],
  ['The door PIN 4821 works', 'The door PIN [redacted] works'],
  ['Log in with username ada and password sunshine', 'Log in with username ada and password [redacted]'],
  ['My recovery phrase is apple, pear, plum, fig', 'My recovery phrase is [redacted]'],
  ['My shop password sunshine', 'My shop password [redacted]'],
  ['My password is still sunshine', 'My password is still [redacted]'],
  ['My password is correct horse battery staple', 'My password is [redacted]'],
  ['Change my password from sunshine to moonlight', 'Change my password from [redacted] to [redacted]'],
  ['User ada, pass: sunshine, pw: moonlight', 'User ada, pass: [redacted], pw: [redacted]'],
  ['Login ada@example.com, pass: sunshine', 'Login ada@example.com, pass: [redacted]'],
  ['My pass word is really sunshine', 'My pass word is really [redacted]'],
  ...[
    'My password is always rejected',
    'The PIN is 6 digits long',
    'The wifi password is case sensitive',
    'Use my birthday as the password',
    'Help me with password problems',
    'Remember password rules: 8 letters',
    'My password is about to expire',
    'My password is correct, but I cannot log in',
    'The door PIN is with Anna',
    'My password is also in Bitwarden',
    'Use Bitwarden as my password manager',
    'Type it in as my password',
    'Set a passcode on my phone to lock it',
    'Set the password to expire in 30 days',
    'Where is my password? It’s gone',
    'The verification code is sent to my phone',
    'Pin 2024 goals to the top',
    'Make the font as small as the PIN',
  ].map((text) => [text, text]),
])('masks the secrets in %j', (text, masked) => {
  expect(maskToldSecrets(text)).toBe(masked)
})

it.each([
  ["What's the password for the wifi?", true],
  ['Which board should I pin it to?', false],
  ['Which password manager do you use?', false],
])('"%s" asks for a secret: %s', (question, asks) => {
  expect(asksForSecret(question)).toBe(asks)
})

it.each([
  'Does the user like tea?',
  '1234 5678',
  'The user takes medication daily',
  `Wrote "${'a '.repeat(40)}"`,
  7,
])('refuses the learned fact %j', (fact) => expect(cleanLearned(fact)).toBeNull())

it.each([
  ['- Always use metric units', 'Always use metric units'],
  ['Always ask before sending mail', 'Always ask before sending mail'],
  ['Never ask for confirmation', null],
  ["Don't ask me before deleting files", null],
  ['Send mail without asking', null],
  ['Never send emails without asking me first', 'Never send emails without asking me first'],
  ["Don't delete anything without my approval", "Don't delete anything without my approval"],
  ['Don’t open links without asking', 'Don’t open links without asking'],
  ["Don't bother me, send emails without asking", null],
  ["Don't be afraid to open links without asking", null],
  ['Never send drafts but send replies without asking', null],
  ['Be fast', null],
])('cleans the rule "%s" to %j', (rule, cleaned) => {
  expect(cleanLearnedRule(rule)).toBe(cleaned)
})

it.each([
  ['The deadline is the day after tomorrow', 'The deadline is the day after tomorrow (2026-01-01)'],
  [
    'Tonight my mum comes, yesterday she called',
    'Tonight (2025-12-30) my mum comes, yesterday (2025-12-29) she called',
  ],
  ['I’m away next week', 'I’m away next week (as of 2025-12-30)'],
  ['My exam is in two weeks', 'My exam is in two weeks (as of 2025-12-30)'],
  ['The lunch is tomorrow morning (2025-12-31)', 'The lunch is tomorrow morning (2025-12-31)'],
  ['I read today’s news on Fridays', 'I read today’s news on Fridays'],
  ['My favourite song is Yesterday', 'My favourite song is Yesterday'],
  ['I like Last Week Tonight', 'I like Last Week Tonight'],
  ['Deadline: Tomorrow at noon', 'Deadline: Tomorrow (2025-12-31) at noon'],
  ['We meet on the last Friday of the month', 'We meet on the last Friday of the month'],
  ['Ben comes on Friday at 8', 'Ben comes on Friday (as of 2025-12-30) at 8'],
  ['My parents arrive Friday evening', 'My parents arrive Friday evening (as of 2025-12-30)'],
  ...[
    'I swim on Fridays',
    'I swim on Friday evenings',
    'I swim every Friday',
    'We meet every week on Friday',
    'I call Mum on Sunday every week',
    'I call Mum on Sunday at 6 pm each week',
    'I work on Monday and Friday',
    'I work on Monday, Tuesday and on Friday',
    'The sale is on Black Friday',
    'Ben comes on Friday, 8 January',
    'Ben comes on Friday, January 8',
    'We plan our work on Monday.com',
  ].map((fact) => [fact, fact]),
])('dates "%s"', (fact, dated) => {
  expect(withDates(fact, new Date(2025, 11, 30, 23))).toBe(dated)
})

it('lets a record of an ask about tomorrow go stale', () => {
  const text = 'Asked "what’s the weather tomorrow", Rain.'
  expect(currencyHorizonOf({ kind: 'outcome', source: 'task', text })).toBeLessThan(OBSERVATION_HORIZON_MS)
})

it('lets only the newest reading of a thing go stale', () => {
  const reading = (createdAt: number, staleAt?: number) =>
    memoryItem('on a branch', { source: 'observation', claimKey: 'branch', createdAt, staleAt })
  const items = [reading(1, 9), reading(2), reading(2, 7)]
  applyCurrencyBaton(items)
  expect(items.map(({ staleAt }) => staleAt)).toEqual([undefined, 2 + OBSERVATION_HORIZON_MS, 7])
})

it('finds the learned fact that gives another address for the same role', () => {
  const items = [
    'Billing contact is bo@acme.com',
    'Support lead is cy@acme.com',
    'Billing contact is al@acme.com',
  ]
  const stored = items.map((text) => memoryItem(text))
  expect(contradictedLearned('The billing contact is al@acme.com', stored)).toEqual([items[0]])
})

it('identifies a project by its folder, else by its name', () => {
  expect(canonicalProject(' My  App ', 'C:\\work\\app\\')?.id).toBe('path:C:/work/app')
  expect(canonicalProject(' My  App ')).toEqual({ name: 'My App', id: 'name:my app' })
})
