/*
 * Speaks to Jarn while the talk keys are held, and checks that a heard name leads to the one that
 * was meant. Both tests share one signed-in Jarn. The second teaches a correction in conversation,
 * restarts Jarn, and expects the next question to be ended under the corrected name.
 */
import { beforeAll, expect, it } from 'vitest'
import { jarnForTests } from './jarn.testing.ts'
import { soon } from './soon.testing.ts'

const RECEIPT_LINGER_MS = 8000

const jarn = jarnForTests()
beforeAll(async () => {
  for (const permission of ['accessibility', 'screen', 'microphone'] as const)
    await jarn.person.call('setPermission', { permission, word: 'granted' })
  await jarn.signIn()
})

async function holdAndSay(text: string) {
  // Checked before each hold, also right after a restart. The text has to be said between hold and
  // release.
  await soon(jarn.keysHealth).toBe('ok')
  await jarn.holdKeys()
  await jarn.say(text)
  await jarn.releaseKeys()
}

it('opens the installed app that the heard name means', async () => {
  await holdAndSay('open rechner')
  await jarn.untilEnded('Open Calculator')
})

it('writes a name right after it was corrected and confirmed, also after a restart', async () => {
  await holdAndSay('Who is Marlow')
  await jarn.untilEnded('Who is Marlow')
  await holdAndSay('Not Marlow but Marisol')
  await jarn.untilEnded('Not Marlow but Marisol')
  // An answer stays on the island, so the question waits until the receipt of an action has gone.
  await holdAndSay('open notes')
  await soon(jarn.island, RECEIPT_LINGER_MS).toContain("Should I remember that 'Marlow' means Marisol?")
  await holdAndSay('yes')
  await soon(jarn.island).toContain("Got it. 'Marlow' means Marisol from now on.")

  await jarn.quit()
  await jarn.start()
  await holdAndSay('Where is Marlow')
  await jarn.untilEnded('Where is Marisol')
  // The transcription still says Marlow, so the name was corrected after it, although Marisol was
  // among its key terms.
  expect(jarn.speech.transcriptions().at(-1)).toMatchObject({
    text: 'Where is Marlow',
    keyterms: expect.arrayContaining(['Marisol']),
  })
})
