/*
 * Checks the two pure helpers behind the setup card: reading a first name out of what the user
 * said, and choosing the step to go on with after a restart.
 */
import { expect, it } from 'vitest'
import { extractName } from './extract-name.ts'
import { resumeSetupStep } from './use-setup-step.ts'

it.each([
  { said: 'My name is anna-lena schmidt.', name: 'Anna-lena' },
  { said: 'Hi, I’m José!', name: 'José' },
  { said: 'Sam', name: 'Sam' },
  { said: 'Um', name: '' },
  { said: 'Jarn', name: '' },
  { said: 'what do you need it for', name: '' },
])('reads the name "$name" in "$said"', ({ said, name }) => {
  expect(extractName(said)).toBe(name)
})

// A saved step counts only with a session and a name: "perms" becomes "name" without a name and
// "signin" without a session.
it.each([
  { saved: 'privacy', signedIn: true, hasName: true, step: 'privacy' },
  { saved: 'perms', signedIn: true, hasName: false, step: 'name' },
  { saved: 'perms', signedIn: false, hasName: true, step: 'signin' },
  { saved: 'unknown', signedIn: true, hasName: true, step: 'signin' },
])(
  'resumes at $step after $saved (signed in $signedIn, name $hasName)',
  ({ saved, signedIn, hasName, step }) => {
    expect(resumeSetupStep(saved, signedIn, hasName)).toBe(step)
  },
)
