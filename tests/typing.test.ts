/*
 * Types, taps and moves the pointer as a person would, and checks whether the keys reach the
 * island or the app behind it. Text in the Notes or Chat field shows what the app received, while
 * the focus and the active field of the island show the other side. Where timing matters, a
 * planned answer is held by a promise until the test has typed or moved the pointer. The tests
 * share one desktop and run in order, so text left in Chat by one test is expected or cleared by a
 * later one.
 */
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { beforeAll, expect, it } from 'vitest'
import { emptyInterpretation, wirePlan } from '../src/shared/loop/plan/wire-plan.ts'
import { answerWith } from './asks.testing.ts'
import { jarnForTests } from './jarn.testing.ts'
import { soon } from './soon.testing.ts'

const jarn = jarnForTests()
const note = () => jarn.onScreen<string>(`document.querySelector('[data-app=Notes] textarea').value`)
const message = () => jarn.onScreen<string>(`document.querySelector('[data-app=Chat] input').value`)
const type = (text: string) => jarn.person.call('typeText', { text })
/**
 * Asks the page of the island itself, so it is false while another app has the keys, even if the
 * island is in sight.
 */
const hasKeyboard = () => jarn.run('island.html', 'document.hasFocus()')
/** What is in the island's field that has the cursor. */
const written = () => jarn.run<string>('island.html', 'document.activeElement.value ?? ""')
/** Moves the pointer over the desktop for some seconds. */
async function movePointer(): Promise<void> {
  // Thirty steps of a tenth of a second, from x 300 to 590, make about three seconds of movement.
  for (let x = 300; x < 600; x += 10) {
    await jarn.person.call('movePointer', { x, y: 600 })
    await new Promise((resolve) => setTimeout(resolve, 100))
  }
}
const field = () =>
  jarn.run<string>('island.html', `document.querySelector('[placeholder^="Ask Jarn"]').value`)

/** Where a control of the island is on the screen. */
async function placeOf(selector: string) {
  // Turns the box into a plain object, so that its numbers can be handed from the page to the
  // test.
  const box = (element: string) => `document.querySelector('${element}').getBoundingClientRect().toJSON()`
  // The box of a control is measured from the corner of the island's frame, so the place of the
  // frame on the desktop is added. A frame at x 400 with a button at 20 that is 30 wide gives 400
  // + 20 + 15 = 435, the middle of the button.
  const window = await jarn.onScreen<DOMRect>(box('iframe[title="Jarn island"]'))
  const { x, y, width, height } = await jarn.run<DOMRect>('island.html', box(selector))
  return { x: window.x + x + width / 2, y: window.y + y + height / 2 }
}

beforeAll(async () => {
  for (const permission of ['accessibility', 'screen', 'microphone', 'input'] as const)
    await jarn.person.call('setPermission', { permission, word: 'granted' })
  await jarn.signIn()
})

it('raises no question of the system while an ask is typed over a browser that Jarn may not control yet', async () => {
  // Puts the permission back to the state in which the system would still ask the person, which is
  // what typing must not set off.
  await jarn.person.call('setPermission', { permission: 'automation', word: 'not-determined' })
  await jarn.press('Terminal', '#dock')
  await jarn.browse('http://shop.localhost/')
  await jarn.summon()
  const ask = 'open Notes, then type milk into Notes'
  // The reads begin after the third letter, and a person needs some seconds for the rest.
  for (const word of ask.split(/(?= )/)) {
    // The split keeps each space at the head of the next word, as in "open" and " Notes,", so the
    // pieces add up to the exact ask. The pause after each piece leaves time for an alert to
    // appear.
    await type(word)
    await new Promise((resolve) => setTimeout(resolve, 400))
    // The next word's space would press its button, and the rest of the word would be lost.
    expect(await jarn.onScreen(`document.querySelector('[role=alertdialog]')?.innerText`)).toBeUndefined()
  }
  expect(await field()).toBe(ask)
  // Leaves the field empty without sending the ask, as the next test expects to find nothing in
  // it.
  await jarn.person.call('pressKeys', { keys: 'cmd+a' })
  await type('x')
  await jarn.person.call('pressKeys', { keys: 'backspace' })
  await jarn.person.call('setPermission', { permission: 'automation', word: 'granted' })
})

it('leaves the keyboard to the user’s app while the pointer rests at the notch, and takes it after a tap', async () => {
  await jarn.press('Notes', '#dock')
  // The cursor has to be in the note before the pointer moves, or the words typed later would
  // prove nothing about who has the keys.
  await soon(() => jarn.onScreen('document.activeElement.ariaLabel')).toBe('Note')
  await soon(jarn.shownWindows).not.toContain('Jarn island')
  const x = await jarn.onScreen<number>('innerWidth / 2')
  // The middle of the upper edge, two pixels down, is where the notch is.
  await jarn.person.call('movePointer', { x, y: 2 })
  await soon(jarn.shownWindows).toContain('Jarn island')
  await jarn.pointAtIsland()
  await jarn.person.call('typeText', { text: 'Buy lemons' })
  await soon(note).toContain('Buy lemons')
  // The island is open under the pointer, and yet the words went to Notes alone.
  expect(await field()).toBe('')

  await soon(jarn.keysHealth).toBe('ok')
  // The whole tap is repeated until the island has the focus, so one tap that comes too early does
  // not fail the test.
  await soon.passes(async () => {
    await jarn.holdKeys()
    await jarn.releaseKeys()
    await soon(() => jarn.run('island.html', 'document.hasFocus()')).toBe(true)
  })
  await jarn.person.call('typeText', { text: 'hello' })
  await soon(field).toBe('hello')
  expect(await note()).not.toContain('hello')
})

it('keeps an attached file and a timer that has ended in sight', async () => {
  await jarn.ask('set a timer for 6 seconds')
  await soon(jarn.island).toContain('Timer set for 6 seconds.')
  await jarn.press('Notes', '#dock')
  // The person works in Notes when the timer ends, and the island must still be in sight
  // afterwards.
  await jarn.person.call('typeText', { text: ' and bread' })
  await soon(jarn.shownWindows).toContain('Jarn island')
  await soon(jarn.island).toMatch(/Timer\s+Ended \d/)

  const path = join(jarn.folder, 'notes.txt')
  writeFileSync(path, 'Buy milk')
  await jarn.summon()
  await jarn.press('Attach files', 'island.html')
  await jarn.fill('Paths', '[role=alertdialog]', path)
  await jarn.press('Attach', '[role=alertdialog]')
  await soon(jarn.island).toContain('notes.txt')
  expect(await jarn.shownWindows()).toContain('Jarn island')
})

it('has the keyboard with the answer to a typed ask, and returns it when the answer closes', async () => {
  await jarn.press('Chat', '#dock')
  // Chat must have the cursor before the ask, since it is the field that should get the keys back.
  await soon(() => jarn.onScreen('document.activeElement.ariaLabel')).toBe('Message')
  await jarn.ask('what is 12 * 7')
  await soon(jarn.island).toContain('84')
  await soon(hasKeyboard).toBe(true)
  await type('and more')
  await soon(written).toBe('and more')
  // Escape closes the answer and drops "and more" with it. The next word has to arrive in Chat
  // without a click there.
  await jarn.person.call('pressKeys', { keys: 'escape' })
  await type('hello')
  await soon(message).toBe('hello')
  await soon(jarn.shownWindows).not.toContain('Jarn island')

  await jarn.ask('what is 12 * 8')
  await soon(jarn.island).toContain('96')
  await soon(hasKeyboard).toBe(true)
  // This time no key is pressed: the answer closes by itself, and " again" continues the message
  // to "hello again".
  await soon(jarn.shownWindows).not.toContain('Jarn island')
  await type(' again')
  await soon(message).toBe('hello again')

  // Whoever has gone on typing keeps the keyboard.
  const planning = Promise.withResolvers<void>()
  // The answer is held back until the person has typed in Chat again.
  jarn.model.queue({ ...answerWith('It is Lima.'), holdUntil: planning.promise })
  await jarn.ask('What is the capital of Peru?')
  // The system tells the age of the last input in whole seconds.
  await new Promise((resolve) => setTimeout(resolve, 2000))
  await type(' and')
  // The pointer moves after the last key, so the latest input is no longer a key. The typing
  // before it must still count.
  await jarn.person.call('movePointer', { x: 300, y: 600 })
  planning.resolve()
  await soon(jarn.island).toContain('It is Lima.')
  await type(' again')
  // Both pieces are in the message: "hello again", then " and" before the answer and " again"
  // after it.
  await soon(message).toBe('hello again and again')
})

it('takes every word that is typed below quick answers, and after moves of the pointer', async () => {
  await jarn.press('Chat', '#dock')
  await soon(() => jarn.onScreen('document.activeElement.ariaLabel')).toBe('Message')
  // Kept to show at the end that no letter of the many replies has slipped into Chat.
  const before = await message()
  await jarn.ask('what is 12 * 2')
  for (let times = 3; times <= 11; times++) {
    // Each round waits for the answer to the round before. With times at 3 it waits for 24, the
    // answer to 12 * 2, and then asks for 12 * 3. The last answer, 132, is awaited after the loop.
    await soon(jarn.island).toContain(`${12 * (times - 1)}`)
    await soon(hasKeyboard).toBe(true)
    await type(`what is 12 * ${times}`)
    await soon(written).toBe(`what is 12 * ${times}`)
    await jarn.person.call('pressKeys', { keys: 'enter' })
  }
  await soon(jarn.island).toContain('132')

  const springfield = 'How many people live in Springfield?'
  const question = 'Which Springfield do you mean?'
  const clarify = { interpretation: emptyInterpretation('clarify', 'answer'), ask: { question, options: [] } }
  // The first round asks a question back and the second answers the reply to it, so the keys are
  // checked after both kinds of card.
  for (const [words, reply, shown] of [
    [springfield, { json: wirePlan(clarify) }, question],
    ['Oregon', answerWith('About 62,000 people.'), 'About 62,000 people.'],
  ] as const) {
    const planning = Promise.withResolvers<void>()
    jarn.model.queue({ ...reply, holdUntil: planning.promise })
    await soon(hasKeyboard).toBe(true)
    await type(words)
    await soon(written).toBe(words)
    await jarn.person.call('pressKeys', { keys: 'enter' })
    // Runs while the reply is still held, so the card comes up after some seconds of movement with
    // no key pressed.
    await movePointer()
    planning.resolve()
    await soon(jarn.island).toContain(shown)
  }
  await soon(hasKeyboard).toBe(true)
  expect(await message()).toBe(before)
})

it('sends no message for a reply that begins with a digit', async () => {
  const sent = () => jarn.onScreen<string>(`document.querySelector('[data-app=Chat] .log').innerText`)
  const clear = async () => {
    for (const keys of ['cmd+a', 'backspace']) await jarn.person.call('pressKeys', { keys })
  }
  await jarn.press('Chat', '#dock')
  await soon(() => jarn.onScreen('document.activeElement.ariaLabel')).toBe('Message')
  // Removes what the earlier tests left in the message, so that it can later be compared with
  // "hello" alone.
  await clear()
  const before = await sent()
  await jarn.ask('send hello in Chat')
  await soon(jarn.cardButtons).toBeDefined()
  await soon(hasKeyboard).toBe(true)
  // Keys that are pressed right after the card has come up may be meant for another app.
  await new Promise((resolve) => setTimeout(resolve, 2000))
  // A card's button can be chosen by its digit, so a reply with 1 at its head must stay text and
  // not press the first button.
  await type('11 is better')
  await soon(written).toBe('11 is better')
  await clear()
  await type('1')
  await soon(written).toBe('1')
  // Even a lone "1" has done nothing yet: the log is unchanged and "hello" still waits in the
  // field of Chat. Enter is what makes it the answer.
  expect([await sent(), await message()]).toEqual([before, 'hello'])
  await jarn.person.call('pressKeys', { keys: 'enter' })
  await soon(sent).toContain('You\nhello')
})

it('leaves the keys to Chat after Escape on a card, and answers the ask that follows a tap of the talk keys', async () => {
  // Gives one more than the number of sent messages. Only equality is checked later, so the extra
  // one does not matter.
  const sent = () =>
    jarn.onScreen<number>(`document.querySelector('[data-app=Chat] .log').innerText.split('You\\n').length`)
  await soon(jarn.keysHealth).toBe('ok')
  await jarn.press('Chat', '#dock')
  const before = await sent()
  await jarn.ask('send hello in Chat')
  await soon(jarn.cardButtons).toBeDefined()
  await soon(hasKeyboard).toBe(true)
  await jarn.person.call('pressKeys', { keys: 'escape' })
  await soon(jarn.shownWindows).not.toContain('Jarn island')
  // The card was dismissed and not answered, so the words belong to the message in Chat and
  // nothing is sent.
  await type(' there')
  await soon(message).toContain(' there')

  // A tap is given a second to take effect before the focus is read, and is made again if the
  // island has not got it.
  await soon(async () => {
    await jarn.holdKeys()
    await jarn.releaseKeys()
    await new Promise((resolve) => setTimeout(resolve, 1000))
    return (await hasKeyboard()) === true
  }).toBe(true)
  await type('what is 12 * 8')
  await jarn.person.call('pressKeys', { keys: 'enter' })
  await soon(jarn.island).toContain('96')
  // Enter went to the island, since a press in Chat would have sent the waiting message and raised
  // the number.
  expect(await sent()).toBe(before)

  await soon(hasKeyboard).toBe(true)
  // The words close the island, and must not end up in Chat either.
  await type('be quiet')
  await jarn.person.call('pressKeys', { keys: 'enter' })
  await soon(jarn.shownWindows).not.toContain('Jarn island')
  expect(await sent()).toBe(before)
})

it('tells that it is at work after a tap of the keys, and gives its question the keyboard', async () => {
  const log = () => jarn.onScreen<string>(`document.querySelector('[data-app=Chat] .log').innerText`)
  // Waits until the island has lost the focus, so that a later change of it can come only from
  // what the test does next.
  const clickIntoChat = async () => {
    await jarn.press('Message', '[data-app=Chat]')
    await soon(hasKeyboard).toBe(false)
  }
  const tap = async () => {
    await jarn.holdKeys()
    await jarn.releaseKeys()
  }
  await soon(jarn.keysHealth).toBe('ok')
  await jarn.press('Chat', '#dock')
  await clickIntoChat()
  // The message of the test before is still in the field and would mix with what is written there
  // now.
  for (const keys of ['cmd+a', 'backspace']) await jarn.person.call('pressKeys', { keys })
  const planning = Promise.withResolvers<void>()
  // Keeps Jarn at work for as long as the taps are tried.
  jarn.model.queue({ ...answerWith('It is Lima.'), holdUntil: planning.promise })
  await jarn.ask('What is the capital of Peru?')
  await clickIntoChat()
  await soon(async () => {
    await tap()
    return (await jarn.island()).includes('Still at work. Hold the keys to talk.')
  }).toBe(true)
  // The notice has nothing to answer, so it leaves the keys with Chat, unlike the question further
  // down.
  expect(await hasKeyboard()).toBe(false)
  planning.resolve()
  await soon(jarn.island).toContain('It is Lima.')

  const before = await log()
  await jarn.ask('send tulips in Chat')
  await soon(jarn.cardButtons).toBeDefined()
  await clickIntoChat()
  // The question is open but Chat has the keys after the click. A tap is what brings them to the
  // island.
  await soon(async () => {
    await tap()
    return hasKeyboard()
  }).toBe(true)
  // Keys that are pressed right after the card has come up may be meant for another app.
  await new Promise((resolve) => setTimeout(resolve, 2000))
  await type('yes')
  await soon(written).toBe('yes')
  await jarn.person.call('pressKeys', { keys: 'enter' })
  await jarn.untilEnded('send tulips in Chat')
  // Cuts off the log as it was before, so older messages do not count. If "yes" had gone to Chat,
  // the list would hold it beside "tulips".
  expect((await log()).slice(before.length).match(/tulips|yes/g)).toEqual(['tulips'])
})

it('stays open under the pointer after "thanks", and takes the next words', async () => {
  await jarn.press('Chat', '#dock')
  await jarn.ask('what is 12 * 14')
  await soon(jarn.island).toContain('168')
  // The resting pointer is what keeps the panel open once it is empty.
  await jarn.pointAtIsland()
  await soon(hasKeyboard).toBe(true)
  await type('thanks')
  await jarn.person.call('pressKeys', { keys: 'enter' })
  // The emptied field shows that "thanks" was taken, and the wait below starts from there.
  await soon(written).toBe('')
  await soon(hasKeyboard).toBe(true)
  // An empty panel closes after three seconds.
  await new Promise((resolve) => setTimeout(resolve, 4000))
  expect(await hasKeyboard()).toBe(true)
  await type('what is 12 * 5')
  await jarn.person.call('pressKeys', { keys: 'enter' })
  await soon(jarn.island).toContain('60')
})

it('asks back without taking the keys from a message, and has the keyboard with the answer to the reply', async () => {
  const question = 'Which Springfield do you mean?'
  const clarify = { interpretation: emptyInterpretation('clarify', 'answer'), ask: { question, options: [] } }
  const planning = Promise.withResolvers<void>()
  jarn.model.queue(
    { json: wirePlan(clarify), holdUntil: planning.promise },
    answerWith('About 62,000 people.'),
  )
  await jarn.press('Chat', '#dock')
  await jarn.fill('Message', '[data-app=Chat]', 'I come')
  await jarn.ask('How many people live in Springfield?')
  // The pause must start after the ask has reached the planner, so that the two seconds pass while
  // the plan is held.
  await soon(() => jarn.model.requests('plan').length).toBeGreaterThan(0)
  // The system tells the age of the last input in whole seconds.
  await new Promise((resolve) => setTimeout(resolve, 2000))
  const isAsked = async () => (await jarn.island()).includes(question)
  let expected = 'I come'
  do {
    await type('!')
    expected += '!'
    planning.resolve()
  } while (!(await isAsked()))
  await type(' soon')
  await soon(message).toBe(`${expected} soon`)

  // The reply field is clicked at its place on the screen, as the question has left the keys with
  // Chat and the person has to fetch them.
  const reply = await placeOf('[aria-label="Your answer"]')
  await jarn.person.call('movePointer', reply)
  await jarn.person.call('click', reply)
  await soon(() => jarn.run('island.html', 'document.hasFocus()')).toBe(true)
  await type('Oregon')
  await jarn.person.call('pressKeys', { keys: 'enter' })
  await soon(jarn.island).toContain('About 62,000 people.')
  await soon(() => jarn.run('island.html', 'document.hasFocus()')).toBe(true)
  await type('and')
  await jarn.person.call('pressKeys', { keys: 'escape' })
  await soon(jarn.shownWindows).not.toContain('Jarn island')
  // Neither the reply nor "and" has reached the message.
  expect(await message()).toBe(`${expected} soon`)

  // The word that was left below the answer is no part of the next ask.
  await jarn.summon()
  // The leftover word is still shown, but the first letter typed replaces it, so the field holds
  // the new ask alone.
  expect(await field()).toBe('and')
  await type('what is 12 * 9')
  await soon(field).toBe('what is 12 * 9')
  await jarn.person.call('pressKeys', { keys: 'enter' })
  await soon(jarn.island).toContain('108')
})

it('closes by the "×" below a tooltip, and takes all timers that have ended off the panel with one', async () => {
  await jarn.summon()
  // The pointer rests on the button until its tooltip is open, because the tooltip is what may lie
  // above the "×".
  await jarn.person.call('movePointer', await placeOf('[aria-label="Attach files"]'))
  const tooltip = `document.querySelector('[role=tooltip][data-open]')?.textContent`
  await soon(() => jarn.run('island.html', tooltip)).toBe('Attach files')
  // Clicks at a point on the screen, so the click reaches whatever lies on top there.
  await jarn.person.call('click', await placeOf('[aria-label=Close]'))
  await soon(jarn.shownWindows).not.toContain('Jarn island')

  const timers = Array.from({ length: 15 }, (_, index) => `tea ${index}`)
  for (const label of timers)
    await jarn.run('index.html', `jarn.setTimer({ durationMs: 1000, label: '${label}' })`)
  await jarn.summon()
  // Gives an empty text while no timer has ended, so the check below fails quietly and is tried
  // again.
  const closeName = () =>
    jarn.run<string>('island.html', `document.querySelector('[aria-label^="Close tea"]')?.ariaLabel ?? ''`)
  // The timers end one after another, and the name of the button grows with them. It has to name
  // all fifteen before it is pressed.
  await soon.passes(async () => {
    const name = await closeName()
    for (const label of timers) expect(name).toContain(label)
  })
  // Fifteen timers share one entry, so one press clears them together.
  expect((await jarn.island()).match(/Ended/g)).toHaveLength(1)
  await jarn.press(await closeName(), 'island.html')
  await soon(jarn.island).not.toContain('Ended')
})
