import { expect, test } from 'vitest'
import { BOOT_ARG_PREFIX, type BootArgs, DEFAULT_SETUP, formatBootArgs, parseBootArgs } from './boot-args.ts'

const { theme, sentry, auth, setup } = BOOT_ARG_PREFIX

test.each<BootArgs>([
  { theme: 'light', sentryEnabled: true, signedIn: null, setup: DEFAULT_SETUP },
  {
    theme: 'dark',
    sentryEnabled: false,
    signedIn: false,
    setup: { active: true, stage: 2, stageName: 'demos' },
  },
])('parses the arguments that the window was created with: %o', (boot) => {
  expect(parseBootArgs(['/electron', '--type=renderer', ...formatBootArgs(boot)])).toEqual(boot)
})

test.each<[string[], Partial<BootArgs>]>([
  [[`${theme}blue`], {}],
  [[`${theme}dark`, `${theme}blue`], { theme: 'dark' }],
  [[`${theme}dark`, `${theme}light`], { theme: 'light' }],
  [[`${sentry}true`], { sentryEnabled: true }],
  [[`${sentry}yes`], { sentryEnabled: false }],
  [[`${auth}maybe`], { signedIn: null }],
  [[`${setup}{"active":"yes"}`], {}],
  [[`${setup}null`, `${setup}{`], {}],
  [
    [`${setup}{"active":true,"stage":"2","stageName":"end"}`, `${setup}{`],
    { setup: { active: true, stage: 0, stageName: 'intro' } },
  ],
])('parses the malformed arguments %j as %o', (argv, boot) => {
  expect(parseBootArgs(argv)).toEqual(boot)
})
