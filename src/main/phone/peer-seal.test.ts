/*
 * Checks that two seals with each other's public keys understand one another, and that a message
 * is refused when it is forged, altered, repeated or too far off in time. Each end has a clock
 * that the test moves by hand.
 */
import nacl from 'tweetnacl'
import { expect, test } from 'vitest'
import { base64, MAX_AGE_MS, PeerSeal } from './peer-seal.ts'

const desktop = nacl.box.keyPair()
const phone = nacl.box.keyPair()
const START = Date.UTC(2026, 0, 5)

/** Both ends of one conversation, each with its own clock. */
function bothEnds() {
  const clock = { desktop: START, phone: START }
  return {
    clock,
    here: new PeerSeal(base64(phone.publicKey), desktop, {}, () => clock.desktop),
    there: new PeerSeal(base64(desktop.publicKey), phone, {}, () => clock.phone),
  }
}

const message = { type: 'user.message', text: 'Öffne Notes 📝' }

test('opens what the other side sealed, in both directions', () => {
  const { here, there } = bothEnds()
  expect(here.open(there.seal(message))).toEqual(message)
  expect(there.open(here.seal(message))).toEqual(message)
})

test('refuses a message that another key sealed, that was changed, or that is malformed', () => {
  const { here, there } = bothEnds()
  const sealed = there.seal(message)
  const stranger = new PeerSeal(base64(desktop.publicKey), nacl.box.keyPair())
  const changed = Buffer.from(sealed.c, 'base64')
  // The first 16 bytes are the authenticator, so this flips one bit of the encrypted text behind
  // it.
  changed[20]! ^= 1
  for (const refused of [
    stranger.seal(message),
    { ...sealed, c: base64(changed) },
    { ...sealed, n: 'AAAA' },
    { ...sealed, c: '' },
    { n: 1, c: sealed.c },
    {},
  ])
    expect(here.open(refused)).toBeNull()
  // The altered copy had the same nonce. A refusal must not use that nonce up, or a forger could
  // block the real message.
  expect(here.open(sealed)).toEqual(message)
})

test('refuses a repeated message, also when its nonce is spelled differently', () => {
  const { here, there } = bothEnds()
  const sealed = there.seal(message)
  expect(here.open(sealed)).toEqual(message)
  expect(here.open(sealed)).toBeNull()
  // 24 bytes need no padding in Base64, so the extra "=" and the space below decode to the same
  // nonce.
  expect(here.open({ ...sealed, n: `${sealed.n}=` })).toBeNull()
  expect(here.open({ ...sealed, n: ` ${sealed.n}` })).toBeNull()
})

test.each([-1, 1])('refuses a message whose clock is too far away (%i)', (direction) => {
  const { clock, here, there } = bothEnds()
  clock.phone += direction * (MAX_AGE_MS + 1)
  const sealed = there.seal(message)
  expect(here.open(sealed)).toBeNull()
  // Once the clocks agree the same message opens, so the time alone was the reason for the
  // refusal.
  clock.desktop = clock.phone
  expect(here.open(sealed)).toEqual(message)
})

test('refuses a repeated message from a fast clock after many others', () => {
  const { clock, here, there } = bothEnds()
  clock.phone += MAX_AGE_MS
  const early = there.seal(message)
  expect(here.open(early)).toEqual(message)
  // The early message was sealed at START + 15 min by the fast clock. Now it is START + 15 min + 1
  // ms here, so its time alone would still let it in.
  clock.desktop += MAX_AGE_MS + 1
  // These 2001 messages push the count above the pruning limit. The early nonce has to stay,
  // because pruning goes by the time of sealing, not of arrival.
  for (let count = 0; count <= 2000; count++) here.open(there.seal(message))
  expect(here.open(early)).toBeNull()
})
