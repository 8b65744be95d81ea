import { expect, test } from 'vitest'
import type { FocusedElement } from './focused-element.ts'
import { submitKeyFor, submitReachesField, typingVerdict } from './typing-verdict.ts'

const page = { host: '', path: '', ask: '' }
const focus = (role: string, subrole = ''): FocusedElement => ({
  none: false,
  role,
  subrole,
  autocomplete: false,
})
const nothing = { ...focus(''), none: true }
const ok = { ok: true, submitKey: 'Return' }

test('allows typing unless the field has lost focus or is a password field', () => {
  const judge = (focused: FocusedElement | null, appHadTextFocus: boolean, app = 'Notes') =>
    typingVerdict(focused, app, page, { appHadTextFocus })
  expect([judge(null, true), judge(nothing, false), judge(focus('AXTextField'), true)]).toEqual([ok, ok, ok])
  expect(judge(nothing, true)).toEqual({
    ok: false,
    reason: 'no-focus',
    error:
      'focus-lost: nothing in Notes has keyboard focus, so nothing was typed. Click the field you want to type into, then type again.',
  })
  expect(judge(nothing, true, '')).toMatchObject({
    error: expect.stringContaining('nothing in the front app has'),
  })
  for (const secure of [focus('AXTextField', 'axsecuretextfield'), focus('AXSecureTextField')])
    expect(judge(secure, false)).toMatchObject({ reason: 'secure-field', line: expect.any(String) })
})

const issue = '/jarn/desktop/issues/12'

test.each([
  ['AXTextArea', 'www.GitHub.com', '/', 'Comment that it works', 'cmd+Return'],
  ['AXTextArea', 'git.example', issue, 'Reply to Mara', 'cmd+Return'],
  ['AXTextArea', 'github.com', issue, 'Write a comment but don’t post it', 'Return'],
  ['AXTextArea', 'github.com', issue, 'Draft a reply', 'Return'],
  ['AXTextArea', 'github.com', issue, 'Look up the version', 'Return'],
  ['AXTextArea', 'notgithub.com', '/', 'Post it', 'Return'],
  ['AXTextField', 'github.com', issue, 'Post it', 'Return'],
])('submits a %s on %s%s for "%s" with %s', (role, host, path, ask, key) => {
  expect(submitKeyFor({ role }, { host, path, ask })).toBe(key)
})

test.each([
  ['textfield', undefined, focus('AXTextField'), true],
  ['textfield', undefined, focus('AXTextArea'), false],
  ['textarea', undefined, { ...focus('AXGroup'), editable: true }, true],
  ['textarea', undefined, focus('AXSearchField'), false],
  ['button', undefined, focus('AXTextField'), false],
  ['textfield', undefined, nothing, false],
  ['textfield', undefined, null, false],
  ['textarea', false, focus('AXTextArea'), false],
  ['button', true, null, true],
] as const)(
  'decides whether a submit reaches a %s (helper: %s, focus: %o)',
  (tag, seen, focused, reaches) => {
    expect(submitReachesField(tag, seen, focused)).toBe(reaches)
  },
)
