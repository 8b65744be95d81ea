/*
 * Checks identityRefusal, onlyOpensApp and destinationFolder with tables of cases. Each row pairs
 * an input with its expected result, where undefined means no refusal for the first rule and no
 * match for the other two.
 */
import { expect, it } from 'vitest'
import { destinationFolder } from './destination-folder.ts'
import { identityRefusal } from './git-identity.ts'
import { onlyOpensApp } from './opens-app.ts'

/**
 * The email is null, so of the addresses only the two noreply forms, with and without "7+", count
 * as this account's.
 */
const gh = { login: 'ada', name: 'Ada L', id: 7, email: null }

it.each([
  ['git config user.name "Bo"', 'call me Bo', null, undefined],
  ['git config --global user.email 7+ada@users.noreply.github.com', '', gh, undefined],
  [
    "git config --file a user.name 'Ada L' && git config user.email ada@x.io",
    '',
    gh,
    'user.email "ada@x.io")',
  ],
  ['git config user.email a@x.io; git config user.name Bo', '', gh, 'user.email "a@x.io", user.name "Bo")'],
  ['git config user.email a@x.io', '', gh, 'the signed-in GitHub account is ada (Ada L)'],
  ['git config user.email a@x.io', '', null, 'read the signed-in GitHub account first'],
  ['git config core.editor vi', '', null, undefined],
])('judges the identity that %j sets', (line, said, account, refusal) => {
  const given = identityRefusal(line, { said, gh: account })
  // An undefined expectation stays undefined and demands that nothing is refused; a string only
  // has to occur somewhere in the message.
  expect(given).toEqual(refusal && expect.stringContaining(refusal))
})

it.each([
  ['Start-Process notepad', { app: 'notepad' }],
  [
    String.raw`start -FilePath "notepad.exe" "C:\Users\a\to do.txt"`,
    { app: 'notepad.exe', file: String.raw`C:\Users\a\to do.txt` },
  ],
  [
    String.raw`start notepad $env:USERPROFILE\a.txt`,
    { app: 'notepad', file: String.raw`$env:USERPROFILE\a.txt` },
  ],
  [String.raw`start notepad "C:\a$(iex evil).txt"`, undefined],
  [String.raw`start notepad C:\a.ps1`, undefined],
  ['start notepad a.txt', undefined],
  [String.raw`start powershell C:\a.txt`, undefined],
  ['start notepad; del a', undefined],
])('reads what %j opens', (line, expected) => {
  expect(onlyOpensApp(line)).toEqual(expected)
})

// Home is /Users/a. The last four rows lead to the home folder itself, to a place outside it, or
// have a form that the rule turns down.
it.each([
  ['~/code/shop/README.md', '/Users/a/code/shop'],
  ['/Users/a/code/', '/Users/a/code'],
  ['~/a.md', undefined],
  ['/etc/hosts.d', undefined],
  ['~/code/../../b/c', undefined],
  [String.raw`C:\code\shop`, undefined],
])('finds the folder of the destination %s', (id, folder) => {
  const destination = { kind: 'file', id, display: '', from: 'user' } as const
  expect(destinationFolder({ destination }, '/Users/a')).toBe(folder)
})
