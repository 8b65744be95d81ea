import { setTimeout as sleep } from 'node:timers/promises'
import { beforeAll, expect, it } from 'vitest'
import { jarnForTests } from './jarn.testing.ts'
import { soon } from './soon.testing.ts'

const RECEIPT_LINGER_MS = 8000

const jarn = jarnForTests({ beyond: ['knock'] })
beforeAll(async () => {
  for (const permission of ['microphone', 'accessibility', 'screen'] as const)
    await jarn.person.call('setPermission', { permission, word: 'granted' })
  await jarn.signIn()
  await soon.passes(async () => expect(await jarn.keysHealth()).toBe('ok'))
})

const openApps = () =>
  jarn.person.call('run', {
    script: `[...document.querySelectorAll('.window[data-app]')].map(({ dataset }) => dataset.app)`,
  })
const microphoneUsers = () => jarn.person.call('microphoneUsers')
const transcribed = () => jarn.speech.transcriptions().map(({ text }) => text)

it('opens Calculator when the person holds the keys and says so at once', async () => {
  await jarn.holdAndSay('open the calculator')
  await soon(transcribed).toContain('Open the calculator')
  await soon(openApps).toContain('Calculator')
  await jarn.untilEnded('Open the calculator')
  await soon(microphoneUsers).toEqual([])
})

it('sends nothing for a silent hold', async () => {
  const before = transcribed()
  await jarn.holdKeys()
  await soon(jarn.island).toContain('Listening…')
  // A hold with less audio is dropped without being judged.
  await sleep(1000)
  await jarn.releaseKeys()
  await soon(jarn.log).toContain('nothing was transcribed')
  await soon(jarn.island).not.toContain('Listening…')
  await soon(microphoneUsers).toEqual([])
  expect(transcribed()).toEqual(before)
  expect(await jarn.island()).not.toContain("couldn't hear")
})

it('shows captions during a hold, and sends nothing once the island is closed', async () => {
  const before = transcribed()
  await jarn.holdKeys()
  // Captions connect only after the press, and miss what is said before.
  await soon.passes(async () => {
    await jarn.say('open the terminal')
    expect(await jarn.island()).toMatch(/terminal/i)
  })
  await jarn.press('Close', 'island.html')
  await soon(jarn.log).toContain('ptt turn cancelled (notch-stop)')
  await jarn.releaseKeys()
  await soon(microphoneUsers).toEqual([])
  expect(transcribed()).toEqual(before)
})

/**
 * Speaks into the page's own microphone, which captures in real time and loses sound on a busy machine. Like a
 * person who was misunderstood, it says the words again.
 */
async function sayUntilUnderstood(text: string, openTurn: () => Promise<unknown>) {
  const turnsOver = () =>
    jarn.log().match(/stt result|nothing was transcribed|ptt turn cancelled/g)?.length ?? 0
  for (let attempt = 0; attempt < 10 && !transcribed().includes(text); attempt++) {
    const before = turnsOver()
    await openTurn()
    // On a busy machine a turn that ends by itself can be over before anything was said.
    await soon(async () => (await microphoneUsers()).length > 0 || turnsOver() > before).toBe(true)
    await jarn.say(text)
    await soon(turnsOver).toBeGreaterThan(before)
  }
  expect(transcribed().at(-1)).toBe(text)
}

const written = () => jarn.run<string>('island.html', `document.querySelector('input')?.value ?? ''`)

/** Clicks the microphone in the ask field, and speaks until the words stand there. */
async function dictate(words: string, heard: RegExp) {
  await jarn.summon()
  await jarn.press('Click to talk', 'island.html')
  await soon(async () => (await microphoneUsers()).length).toBeGreaterThan(0)
  // On a busy machine some sound is lost, and the words are said again.
  await soon.passes(async () => {
    await jarn.say(words)
    expect(await written()).toMatch(heard)
  })
}

it('stops listening in the ask field at Escape, and keeps the words', async () => {
  await dictate('Open Notes', /notes/i)
  await jarn.person.call('pressKeys', { keys: 'escape' })
  await soon(microphoneUsers).toEqual([])
  await jarn.say('Open the browser')
  await jarn.summon()
  expect(await written()).toMatch(/notes/i)
  expect(await written()).not.toMatch(/browser/i)
  expect(await openApps()).not.toContain('Notes')
  for (const keys of ['cmd+a', 'backspace']) await jarn.person.call('pressKeys', { keys })
  expect(await written()).toBe('')
})

it('writes what is said into the ask field, and sends it at the next click', async () => {
  const asksEnded = () => jarn.log().split('"ask.end"').length
  const endedBefore = asksEnded()
  // What stands in the field is no text of the page.
  const shown = await jarn.recordIsland()
  await dictate('Open the browser', /browser/i)
  expect(await shown()).not.toMatch(/browser/i)
  await jarn.press('Send what you said', 'island.html')
  await soon(shown).toMatch(/open the browser/i)
  await soon(microphoneUsers).toEqual([])
  await soon(written).toBe('')
  // The island does not show that it listens while an ask runs.
  await soon(asksEnded).toBeGreaterThan(endedBefore)
  await soon(() => jarn.run('island.html', `!!document.querySelector('.notch[data-mode=working]')`)).toBe(
    false,
  )
})

it('ends a turn that a double knock opened when the person stops talking, and then closes the microphone', async () => {
  await jarn.run('island.html', 'jarnIsland.knock.setEnabled(true)')
  await soon(jarn.log).toContain('[jarn-knock] listening')
  const turnsOpened = () => jarn.log().split('hands-free turn open').length
  await sayUntilUnderstood('Please open notes', async () => {
    const shown = await jarn.recordIsland()
    const before = turnsOpened()
    // A knock during an ask is ignored, such as the ask of a turn that was misheard.
    await soon(async () => {
      await jarn.knock(2)
      return turnsOpened()
    }).toBeGreaterThan(before)
    // Below an answer that is still on show, the reply field says it.
    const inFields = () =>
      jarn.run<string[]>(
        'island.html',
        `[...document.querySelectorAll('input, textarea')].map((field) => field.placeholder)`,
      )
    await soon(async () => `${await shown()} ${await inFields()}`).toContain('Listening…')
  })
  expect(jarn.log()).toContain('end of speech, sending')
  await soon(openApps).toContain('Notes')
  await soon(microphoneUsers).toEqual([])
})

it('lets the character page connect to no other address than the speech service', async () => {
  const blocked = await jarn.run(
    'index.html',
    `new Promise((resolve) => {
      addEventListener('securitypolicyviolation', ({ blockedURI }) => resolve(blockedURI))
      new WebSocket('ws://127.0.0.1:9/elsewhere')
    })`,
  )
  expect(blocked).toContain('/elsewhere')
})

async function holdAndSay(text: string) {
  await soon(jarn.keysHealth).toBe('ok')
  await jarn.holdAndSay(text)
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
  const shown = await jarn.recordIsland()
  await holdAndSay('yes')
  await soon(shown).toContain("Got it. 'Marlow' means Marisol from now on.")

  await jarn.quit()
  await jarn.start()
  await holdAndSay('Where is Marlow')
  await jarn.untilEnded('Where is Marisol')
  expect(jarn.speech.transcriptions().at(-1)).toMatchObject({
    text: 'Where is Marlow',
    keyterms: expect.arrayContaining(['Marisol']),
    // The system is in English, and the person has set Dutch beside it.
    language: null,
  })
})
