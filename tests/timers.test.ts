/*
 * Follows timers and reminders from the ask to their end, as seen on the island, heard from the
 * voice, posted as notifications and stored on disk. The tests share one Jarn and run in order,
 * since the last one counts spoken lines over all voice sessions, including those of the first two
 * tests. Most checks wait for a state to come; where something must not happen, a fixed pause
 * comes first. The last test closes Jarn and edits the stored timers to let time pass.
 */
import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { beforeAll, expect, it } from 'vitest'
import type { TimerEntry } from '../src/shared/daily/timers/entry.ts'
import { answerWith } from './asks.testing.ts'
import { jarnForTests } from './jarn.testing.ts'
import { soon } from './soon.testing.ts'

/** Long enough for the page to have looked for a free moment several times. */
const SEVERAL_FLUSHES_MS = 2000

const jarn = jarnForTests({ withVoice: true })
beforeAll(async () => {
  for (const permission of ['accessibility', 'screen', 'microphone'] as const)
    await jarn.person.call('setPermission', { permission, word: 'granted' })
  await jarn.signIn()
  // Retried until the talk keys work, because a later test holds them.
  await soon.passes(async () => expect(await jarn.keysHealth()).toBe('ok'))
})

const { onScreen } = jarn
const setLocked = (locked: boolean) =>
  onScreen(`tellScreenNews(JSON.stringify({ kind: 'state', change: { locked: ${locked} } }))`)
const notifications = () => onScreen(`document.querySelector('.notifications')?.innerText ?? ''`)
/**
 * An empty text is read as an empty object, so there is a list even before a timer was stored.
 */
const storedTimers = (): TimerEntry[] => JSON.parse(jarn.read('timers.json') || '{}').timers ?? []
/**
 * Gives the reason of each firing: a log line with "t1 fired (closed" gives "closed" for the id
 * t1. No match gives an empty list, so the length is the number of firings.
 */
const fires = (id: string) => jarn.log().match(new RegExp(`(?<=${id} fired \\()[\\w-]+`, 'g')) ?? []
/** How often the voice has said the line, in all sessions so far. */
const timesSaid = (line: string) =>
  jarn.voice
    .sessions()
    .flatMap((session) => session.events('response.output_audio_transcript.done'))
    .filter(({ transcript }) => String(transcript).includes(line)).length

it('shows and says the end of a timer that was asked for', async () => {
  const shown = await jarn.recordIsland()
  await jarn.ask('Set a timer for ten seconds')
  await soon(shown).toContain('Timer set for 10 seconds.')
  await soon(shown).toContain('Your 10 second timer is done.')
  await soon(() => timesSaid('Your 10 second timer is done.')).toBe(1)
  expect(fires(storedTimers()[0]!.id)).toHaveLength(1)
})

it('says the end of a timer on an open line only after the keys are released', async () => {
  const line = 'Your 1 second timer for toast is done.'
  // The held keys keep the line open for the person's own words while the timer of one second runs
  // out.
  await jarn.holdKeys()
  // On an answer's card, the word is the placeholder of the reply field.
  await soon(() => jarn.run('island.html', 'document.body.innerHTML')).toContain('Listening…')
  const shown = await jarn.recordIsland()
  await jarn.run('index.html', `jarn.setTimer({ durationMs: 1000, label: 'toast' })`)
  await soon(shown).toContain(line)
  await sleep(SEVERAL_FLUSHES_MS)
  // The card already shows the line, and two seconds have passed, so silence here comes from the
  // held keys and not from a timer that still runs.
  expect(timesSaid(line)).toBe(0)
  await jarn.releaseKeys()
  await soon(() => timesSaid(line)).toBe(1)
})

it('posts a notification while the screen is locked, which opens the island when it is clicked', async () => {
  await setLocked(true)
  // The news of the lock has to arrive before the timer is set, or its single second could end
  // while the screen still counts as unlocked.
  await soon(() => jarn.run('index.html', 'jarn.resultCheckQuiet()')).toMatchObject({ locked: true })
  await jarn.run('index.html', `jarn.setTimer({ durationMs: 1000, label: 'stretch', reminder: true })`)
  await soon(notifications).toContain('This is your reminder to stretch.')
  await setLocked(false)
  const shown = await jarn.recordIsland()
  await jarn.press('Reminder This is your reminder to stretch.', '.notifications')
  await soon(shown).toContain('This is your reminder to stretch.')
})

it('adds a later reminder to Reminders once the person allows it', async () => {
  await jarn.ask('Remind me tomorrow at 9 to send the invoice')
  const explanation = 'macOS is asking whether Jarn may use Calendar and Reminders.'
  await soon(jarn.island).toContain(explanation)
  await jarn.press('Allow', '.alert')
  const alert = `document.querySelector('.alert')?.textContent ?? ''`
  // Two alerts with an "Allow" button follow each other. Waiting for the text of the second keeps
  // the next press from landing on the first.
  await soon(() => jarn.onScreen(alert)).toContain('access your reminders')
  await jarn.press('Allow', '.alert')
  await soon(jarn.island).toContain('I added “send the invoice” to Reminders, due tomorrow at 9 AM.')
  await soon(jarn.island).not.toContain(explanation)
  const items = readFileSync(join(jarn.home, 'Library/Reminders/items.jsonl'), 'utf8')
  // Parsing the whole file as one value works only while it holds a single line, so this also
  // proves that one reminder was added.
  const { due, alarm, ...reminder } = JSON.parse(items)
  expect(reminder).toEqual({ title: 'send the invoice', list: 'Reminders' })
  expect([due, alarm]).toEqual([expect.stringMatching(/T09:00:00$/), due])

  // Only the planner knows what "it" is.
  await jarn.ask('remind me to buy it')
  await soon(jarn.island).toContain('When should I remind you?')
  jarn.model.queue(answerWith('What do you want to buy?'))
  await jarn.ask('tomorrow at six')
  await soon(jarn.island).toContain('What do you want to buy?')
  // The answer about the time is joined to the first ask in brackets, so the planner gets both.
  // Nothing may be added to Reminders before it is known what to buy.
  expect(jarn.model.requests('plan').at(-1)?.ask).toBe('remind me to buy it (tomorrow at six)')
  expect(readFileSync(join(jarn.home, 'Library/Reminders/items.jsonl'), 'utf8')).toBe(items)
})

it('fires a timer once when it came due while Jarn was closed', async () => {
  await jarn.ask('Set a tea timer for ten minutes')
  await soon(jarn.island).toContain('Timer set for 10 minutes: tea.')
  await jarn.quit()
  // An hour passes.
  const timers = storedTimers().map((timer) => ({ ...timer, dueAt: timer.dueAt - 3_600_000 }))
  // Written while Jarn is closed, so the next launch reads it. A timer of ten minutes moved back
  // by an hour was due about fifty minutes ago.
  writeFileSync(join(jarn.userData, 'timers.json'), JSON.stringify({ version: 1, timers }))

  await jarn.person.call('launchJarn', {})
  // The line goes by itself, on a slow machine before all pages are up. Shortly after midnight it also names the day.
  await soon(jarn.island).toMatch(
    /Your 10 minute timer for tea went off (?:on .+ )?at .* while I was closed\./,
  )
  await soon(() => timesSaid('while I was closed')).toBe(1)
  // A second restart shows that the late timer was removed from the store and does not fire again.
  await jarn.quit()
  await jarn.start()
  expect(await jarn.run('index.html', 'jarn.listTimers()')).toEqual([])
  expect(fires(timers.at(-1)!.id)).toEqual(['closed'])
  // Each line was said once in all sessions together, so neither restart has repeated an old one.
  expect(['10 second timer', 'toast', 'while I was closed'].map(timesSaid)).toEqual([1, 1, 1])
})
