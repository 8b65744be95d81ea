/*
 * Checks by tables of addresses which pages ask for a sign-in, and on which page a sign-in counts
 * as over.
 */
import { expect, it } from 'vitest'
import { isSignInUrl, signInDone } from './sign-in-pages.ts'

/**
 * Its "continue" value names mail.example.co.uk, whose site is example.co.uk, so a return to that
 * site ends the sign-in.
 */
const GOOGLE =
  'https://accounts.google.com/v3/signin/identifier?continue=https%3A%2F%2Fmail.example.co.uk%2Finbox'

it.each([
  [GOOGLE, true],
  ['https://login.microsoftonline.com/common/oauth2/authorize?client_id=1', true],
  ['https://github.com/session', true],
  ['https://shop.example.com/account/login', true],
  ['https://www.linkedin.com/authwall?trk=x', true],
  ['https://shop.example.com/logins-explained', false],
  ['https://github.com/sessions-app/code', false],
  ['file:///home/ada/login', false],
  ['', false],
])('%s asks for a sign-in: %s', (address, expected) => expect(isSignInUrl(address)).toBe(expected))

it.each([
  ['the site that asked', 'https://www.example.com/home', 'https://id.example.com/login', true],
  ['the site that the sign-in page names', 'https://example.co.uk/', GOOGLE, true],
  ['another site', 'https://ads.example.net/', GOOGLE, false],
  ['another customer of the same host', 'https://mallory.github.io/', 'https://ada.github.io/login', false],
  ['a second sign-in page', 'https://example.com/2fa', 'https://example.com/login', false],
])('a sign-in is over on %s: %#', (_, now, asked, expected) => expect(signInDone(now, asked)).toBe(expected))
