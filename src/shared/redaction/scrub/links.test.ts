import { expect, test } from 'vitest'
import { grantsAccess } from './links.ts'

const KEY = 'q8Zt3Lw0Xn5Rk7Vb2Mj9Pd4H'

test.each([
  ['a reset', `https://x.test/reset-password/${KEY}`],
  ['a reset in words that are written together', 'https://x.test/resetPassword?token=abcdefghij'],
  ['a forgotten password', `https://x.test/forgot?t=${KEY}`],
  ['a confirmation', 'https://x.test/users/confirm?code=482913'],
  ['a reset that only a field names', 'https://x.test/?reset_password_token=abcdefghij'],
  ['a sign-in page', `https://x.test/wp-login.php?key=${KEY}`],
  ['a sign-in host', `https://login.x.test/?k=${KEY}`],
  ['the return from a sign-in', `https://x.test/done?code=${KEY}`],
  ['a webhook', `https://hooks.chat.test/services/T02AB3CD4/${KEY}`],
  ['an API', `https://x.test/v2/${KEY}`],
  ['a sign-in, as some frameworks write it', `https://x.test/users/sign_in?t=${KEY}`],
  ['a magic link', `https://x.test/magic/${KEY}`],
  ['a sign-in by itself', `https://x.test/autologin/${KEY}`],
  ['a sign-in by mail', `https://x.test/authenticate?t=${KEY}`],
  ['a key for a repository', `https://${KEY}@code.test/a/b.git`],
  ['a key for a service', `https://x.test/maps?subscription-key=${KEY}`],
  ['a session', `https://x.test/?PHPSESSID=${KEY}`],
  ['a reset behind a redirect', `https://x.test/?to=https%3A%2F%2Fy.test%2Freset%2F${KEY}`],
])('%s grants access', (_, link) => expect(grantsAccess(link)).toBe(true))

test.each([
  ['an invitation', `https://x.test/invite/${KEY}`],
  ['a newsletter', `https://news.x.test/unsubscribe?token=${KEY}`],
  [
    'a title that speaks of a login',
    `https://notes.test/team/Login-Redesign-1a2b3c4d5e6f7a8b9c0d1a2b3c4d5e6f`,
  ],
  ['a ticket about a login', 'https://tickets.test/issue/LAR-123/login-fails-on-safari'],
  ['a shared video', 'https://video.test/share/48213?sid=3f2b8c1e-9d4a-4f6b-8e2c-1a7d5b9c0e3f'],
  ['a search', 'https://search.test/search?q=reset+the+router+7590&page=2'],
  ['a page about webhooks', 'https://docs.x.test/webhooks/overview?lang=en'],
  ['a repository named "api"', 'https://code.test/larkspur/api/issues/12'],
  ['a shared document', `https://docs.x.test/document/d/${KEY}/edit?tab=t.0`],
])('%s grants none', (_, link) => expect(grantsAccess(link)).toBe(false))
