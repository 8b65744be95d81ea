/*
 * Checks whom a message goes to for a given name, number or mail address. The helper is replaced
 * by functions that return fixed contacts or a failure, so the cases cover choosing among people
 * and numbers, asking for access, and contacts that are turned off.
 */
import { expect, it, vi } from 'vitest'
import type { LocalReply } from './helper.ts'
import { createRecipientSearch } from './message-recipient.ts'

const MARA = { name: 'Mara Lindqvist', phones: [{ label: 'home', value: '1' }] }
const BEN = {
  name: 'Ben Okafor',
  phones: [
    { label: 'work', value: '2' },
    { label: 'Handy', value: '3', mobile: true },
  ],
}
const KIM = { name: 'Kim Reyes', phones: [{ label: 'home', value: '4' }, { value: '5' }] }
/**
 * Kim's name with Ben's two numbers, both marked as mobile, so that no single mobile number stands
 * out.
 */
const NEITHER_MOBILE = { ...KIM, phones: BEN.phones.map((phone) => ({ ...phone, mobile: true })) }
const OFF: LocalReply = { ok: false, error: 'contacts_off' }

// Each row holds what the user typed, the contacts or the failure the helper returns, and the
// expected result. People without a number don't count: "Mara" stays clear beside a Mara Chen who
// has none. A typed address is kept as it is, and gets a name only when exactly one contact comes
// back.
it.each<[string, object[] | LocalReply, object]>([
  ['Mara', [MARA], { address: '1', name: 'Mara Lindqvist' }],
  ['Mara', [MARA, { name: 'Mara Chen' }], { address: '1', name: 'Mara Lindqvist' }],
  ['Ben', [{ ...MARA, name: 'Benjamin Roth' }, BEN], { address: '3', name: 'Ben Okafor' }],
  ['Kim', [KIM], { unclear: expect.any(String), found: 'Kim Reyes: 4 (home), 5' }],
  ['Kim', [NEITHER_MOBILE], { unclear: expect.any(String), found: expect.any(String) }],
  [
    'Mara',
    [MARA, { ...MARA, name: 'Mara Chen' }],
    { unclear: expect.any(String), found: 'Mara Lindqvist: 1 (home)\nMara Chen: 1 (home)' },
  ],
  ['Zed', [], { unclear: 'The contacts have no number for this name.' }],
  ['Tom', [{ name: 'Tom Haines' }], { unclear: 'The contacts have no number for this name.' }],
  ['Ben', [{ ...MARA, name: 'Benjamin Roth' }], { address: '1', name: 'Benjamin Roth' }],
  ['me', [{ ...MARA, name: 'Melanie Fox' }], { unclear: 'The contacts have no number for this name.' }],
  ['Jo', [{ ...MARA, name: 'Jo Kim' }, BEN], { address: '1', name: 'Jo Kim' }],
  ['Mara', OFF, { unclear: expect.stringContaining('Contacts access is off') }],
  ['+44 7700 900123', [MARA], { address: '+44 7700 900123', name: 'Mara Lindqvist' }],
  ['+44 7700 900123', [], { address: '+44 7700 900123' }],
  ['+44 7700 900123', [MARA, BEN], { address: '+44 7700 900123' }],
  ['mara@example.com', OFF, { address: 'mara@example.com' }],
])('finds whom "%s" means among %j', async (to, contacts, expected) => {
  // Asking for access rejects here, so the row where "Mara" meets `OFF` also shows that the
  // rejection is swallowed and the second search decides.
  const find = createRecipientSearch(
    async () => (Array.isArray(contacts) ? { ok: true, contacts } : (contacts as LocalReply)),
    () => Promise.reject(new Error('It stayed off.')),
  )
  expect(await find(to)).toEqual(expected)
})

it('has the user asked for the contacts once a name needs them', async () => {
  // The mock changes this variable, so the search after the request sees the contacts while the
  // one before it saw `OFF`.
  let access: LocalReply = OFF
  const askForAccess = vi.fn(async () => {
    access = { ok: true, contacts: [MARA] }
  })
  const find = createRecipientSearch(async () => access, askForAccess)
  expect(await find('07700 900123')).toEqual({ address: '07700 900123' })
  expect(askForAccess).not.toHaveBeenCalled()
  expect(await find('Mara')).toEqual({ address: '1', name: 'Mara Lindqvist' })
})

it('reads no contacts that are turned off', async () => {
  // Either call would fail the test: the helper rejects, and `expect.fail` stands where access is
  // asked for.
  const find = createRecipientSearch(() => Promise.reject(new Error('was read')), expect.fail)
  expect(await find('07700 900123', { isTurnedOff: true })).toEqual({ address: '07700 900123' })
  expect(await find('Mara', { isTurnedOff: true })).toHaveProperty('unclear')
})
