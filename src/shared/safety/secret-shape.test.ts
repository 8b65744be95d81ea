import { expect, test } from 'vitest'
import { looksLikeSecret } from './secret-shape.ts'

const lower = 'a1b2c3d4e5'.repeat(4)

test.each([
  ['a blank text', '  ', false],
  ['a vendor key in a sentence', `use sk-${'a'.repeat(24)} please`, true],
  ['a web token', 'eyJhbGciOiJIUzI1.eyJzdWIi.c2ln', true],
  ['a private key marker', '-----BEGIN RSA PRIVATE KEY-----', true],
  ['a password assignment', 'DB_PASSWORD="hunter22"', true],
  ['a placeholder assignment', 'API_KEY=<your-key> token: YOUR_TOKEN', false],
  ['a real value after a placeholder', 'token=xxxxxxxx password=hunter22', true],
  ['40 characters of two classes', lower, false],
  ['36 characters of three classes', `A${lower.slice(0, 35)}`, true],
  ['35 characters of three classes', `A${lower.slice(0, 34)}`, false],
  ['a long token with hyphens', `${lower}-x`, false],
  ['a long token with underscores', `${lower}_x`, true],
  ['a long path', `src/A${lower}`, false],
  ['a long file name', 'Report_Final_2026_Version_12_With_All_Comments.pdf', false],
  ['a name of words and numbers', '2026-12-31_Larkspur_Goods_Invoice_No_4711_Final_v2', false],
  ['a random token in parts', 'aB3_dE5_fG7_hJ9_kL1_mN3_pQ5_rS7_tU9_vW1', true],
  ['a Windows path', String.raw`C:\Users\Anna\source\repos\storefront_v2`, false],
  ['the second half of one', String.raw`C:\Users\Anna Lind\source\repos\storefront_v2_2026_copy`, false],
  ['a password with a backslash', String.raw`xK9mP\2vL8qR4wT6nB3zH7cJ5dF1gS0aa+b=c`, true],
  ['a long call in code', 'photo.rename(photo.with_name(f"{taken:%Y-%m-%d_%H%M%S}.jpg"))', false],
  ['a long formula', '=SUMIFS(Sales!$C$2:$C$500,Sales!$A$2:$A$500,E2)', false],
  ['the start of a formula with a text', '=IFERROR(VLOOKUP(A2,Sheet2!A:D,3,FALSE),"Not found")', false],
  ['JSON without blanks', '{"firstName":"Ada","age":36,"city":"Paris"}', false],
  ['a random token in a call', `connect("A${lower}")`, true],
  ['a generated password with brackets', `xK9(mP2{vL8"qR4}wT6'nB3)zH7_cJ5+dF1=gS0`, true],
  ['an address with brackets', `https://maps.test/?q=(A${lower})`, false],
  ['an address with a call', `https://issues.test/?jql=assignee=currentUser()%20AND%20A${lower}`, false],
  ['the name of a second download', 'Quarterly_Report_2026_Version_12_Final_Draft(1).pdf', false],
  ['a title with "secret"', 'write a story called The Secret: Origins', false],
  ['a secret of letters in a setting', 'client_secret=correct-horse', true],
  ['a secret of letters in JSON', '{"client_secret": "correct-horse"}', true],
  ['a password that is a word', 'password: sunshine', true],
  ['a password of several words', 'Password: correct horse battery staple', true],
  ['a quoted sentence with "secret"', 'add the note "Secret: birthday party"', false],
  ['a compound with "secret"', 'what is a trade-secret: definition', false],
  ['the message about a wrong password', 'it says "Password: incorrect." Why?', false],
  ['the reason for a failed login', 'Password: forgotten', false],
  ['the state of a token', 'what does auth_token: missing mean', false],
  ['an invitation to a video call', 'join https://meet.test/j/81234567890?pwd=QUJDREVG.1', false],
  ['a password in another address', 'open https://shop.test/login?pwd=QUJDREVG.1', true],
])('classifies %s', (_, text, secret) => {
  expect(looksLikeSecret(text)).toBe(secret)
})
