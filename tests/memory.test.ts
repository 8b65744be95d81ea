/*
 * Takes one app instance through saving, recalling, correcting and forgetting notes, with
 * restarts, kills, a change of account and a full disk in between. The tests share the instance
 * and its memory, so their order matters: the locker note from the first is looked up among 2,000
 * later, and the yarn note must still be there after the kills. What was said is read from the
 * island, what was saved from the memory snapshot, and what the planner saw from the requests that
 * reached the model.
 */
import { spawnSync } from 'node:child_process'
import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { expect, it, onTestFinished } from 'vitest'
import { memoryItem } from '../src/shared/memory/item.testing.ts'
import { jarnForTests } from './jarn.testing.ts'
import { memoryOf } from './memory.testing.ts'
import { soon } from './soon.testing.ts'

const jarn = jarnForTests()
const memory = memoryOf(jarn)

it('moves a note that was saved signed out into the account', async () => {
  // Nobody has signed in yet, so this note lands in the signed-out store, which the last check of
  // this test reads again.
  expect(await memory.write({ items: [memoryItem('My locker is number 12')] })).toBe(true)
  await jarn.signIn()
  const { userId } = await jarn.run<{ userId: string }>('island.html', 'jarn.getSession()')
  expect(await memory.snapshot()).toMatchObject({
    scope: userId,
    items: [{ text: 'My locker is number 12' }],
  })
  // The note has to be moved, not copied: a copy left here would outlast the move into the
  // account.
  expect(jarn.read('memory/signed-out/items.json')).toBe('')
})

it('recalls a preference and a style after a restart, and only the new value after a correction', async () => {
  await memory.tell('Remember that I prefer pnpm', 'Saved in memory')
  await memory.tell('Be brief', 'Want me to keep that for next time?')
  await memory.tell('yes', 'Saved. Brief answers next time too.')
  await jarn.quit()
  await jarn.start()
  // The same words got an offer to keep the style the first time. Now that it is saved, the reply
  // must be the short one, without the offer.
  await memory.tell('Be brief', 'Got it: brief answers from here.')
  expect(await jarn.island()).not.toContain('Want me to keep')
  await jarn.askUntil('Recall pnpm', 'I remember: I prefer pnpm')

  // The correction never names pnpm, so the app has to find the older note that it replaces.
  await memory.tell('Remember that I now use yarn', 'Updated in memory.')
  await memory.tell('Which package manager do I use?', 'From saved memory')
  await soon(jarn.island).toContain('I now use yarn')
  expect(await jarn.island()).not.toContain('pnpm')
})

it('knows at the next start what it was told just before it quit', async () => {
  await memory.tell('Remember that my sister is called Ada', 'Saved in memory')
  // Nothing waits between the reply and the quit, so a save that was still pending when the reply
  // appeared would be lost here.
  await jarn.quit()
  await jarn.start()
  await jarn.askUntil('Recall my sister', 'I remember: my sister is called Ada')
})

it('dates a note about a weekday, and forgets it in the words that it was told', async () => {
  await memory.tell('Remember that Ben comes to dinner on Friday', 'Saved in memory')
  const dated = expect.stringMatching(/^Ben comes to dinner on Friday \(as of \d{4}-\d\d-\d\d\)$/i)
  expect(await memory.texts()).toContainEqual(dated)
  // The words lack the "(as of …)" ending that the saved text has, so the match must not depend on
  // it.
  await memory.forget('Ben comes to dinner on Friday')
  expect(await memory.texts()).not.toContainEqual(dated)
})

it('forgets the home city in the words that set it', async () => {
  await memory.tell('I live in Paris', 'your home city is Paris, France')
  // Another city must match nothing. If this removed Paris, the next forget would find no note.
  await memory.tell('Forget that I live in Berlin', 'I don’t have a saved note that matches that')
  await memory.forget('I live in Paris')
  await memory.tell('Where do I live?', "You haven't set a home city")
  expect(await memory.texts()).not.toContain('Your home city is Paris, France.')
})

it('shows the planner nothing of a forgotten fact, also after a restart', async () => {
  await memory.tell('Remember that my canoe is called Wobbly', 'Saved in memory')
  // After this recall, the name also stands in an earlier reply, and that must not reach the
  // planner after the forget either.
  await jarn.askUntil('Recall my canoe', 'I remember: my canoe is called Wobbly')
  await memory.forget('my canoe is called Wobbly')
  await jarn.quit()
  await jarn.start()
  // Earlier requests may rightly hold the name, so only those made from here on are looked at.
  const before = jarn.model.requests().length
  await memory.ask('Recall my paddle')
  const texts = jarn.model
    .requests()
    .slice(before)
    .map(({ text }) => text)
  // Shows that the planner was asked at all. With no requests, the check below would pass without
  // proving anything.
  expect(texts.join()).toContain('Recall my paddle')
  expect(texts.join()).not.toContain('Wobbly')
})

it('saves what the backend learned from an ask', async () => {
  jarn.model.queue({
    kind: 'learn',
    json: { facts: ['The user rows on Sundays'], rules: ['Always give distances in miles'] },
  })
  await memory.ask('Recall boats instead')
  await soon(memory.texts).toEqual(
    expect.arrayContaining(['The user rows on Sundays', 'Always give distances in miles']),
  )
})

it('has every confirmed note after it was killed while saving and syncing', async () => {
  const confirmed: string[] = []
  async function saveUntilKilled(round: number) {
    for (let count = 0; count < 100; count++) {
      const text = `Round ${round} note ${count}`
      // Only a confirmed write counts. A note whose write was cut off by the kill may be there or
      // not, and the test claims neither.
      if (await memory.write({ items: [memoryItem(text)] })) confirmed.push(text)
    }
  }
  for (const round of [1, 2]) {
    // Not awaited, so that the kill falls among the writes. The catch takes the error of the call
    // that the kill breaks off.
    const saving = saveUntilKilled(round).catch(() => {})
    await sleep(Math.random() * 1000)
    await jarn.kill('SIGKILL')
    // The loop must have ended before the restart, or it could go on writing to the new process
    // and change the list during the check.
    await saving
    await jarn.start()
    expect(await memory.texts()).toEqual(expect.arrayContaining(['I now use yarn', ...confirmed]))
  }
})

it('gives the planner the one memory that fits the ask, out of 2,000', async () => {
  // Fills up to 2,000 items in all: with 30 there already, 1,970 parcels are added.
  const items = Array.from({ length: 2000 - (await memory.snapshot()).items.length }, (_, at) =>
    memoryItem(`Parcel ${at} is late`, { createdAt: Date.now() }),
  )
  expect(await memory.write({ items })).toBe(true)
  await jarn.askUntil('Recall the locker', 'I remember: My locker is number 12')
})

it('shows a second account none of it', async () => {
  const credentials = `'bob@example.com', 'a good secret'`
  await jarn.run('index.html', `jarn.signOut().then(() => jarn.signUpWithPassword(${credentials}))`)
  // Opens the links from the mails in place of the new user, before the sign-in below.
  for (const { link } of await jarn.service.mail()) await fetch(link)
  await jarn.run('index.html', `jarn.signInWithPassword(${credentials})`)
  await memory.ask('Recall yarn')
  await soon(jarn.island).toContain('I remember nothing about that.')
  expect(await memory.texts()).toEqual([])
  const sessionTitles = `jarn.getSession().then(({ userId }) =>
    JSON.parse(localStorage.getItem('jarn.sessions.' + userId)).map(({ title }) => title))`
  await soon(() => jarn.run('index.html', sessionTitles)).toEqual(['Recall yarn'])
})

it('does not say that it saved a note while the disk is full', async ({ skip }) => {
  const folder = join(jarn.userData, 'memory', (await memory.snapshot()).scope)
  mkdirSync(folder, { recursive: true })
  const mount = (options: string) =>
    spawnSync('mount', ['-t', 'tmpfs', '-o', options, 'jarn-memory', folder]).status === 0
  if (!mount('size=64k')) skip('only root can make a disk that is full')
  onTestFinished(() => void spawnSync('umount', ['-l', folder]))
  // The filler is larger than the disk, 100,000 bytes against 65,536, so the write uses up the
  // space and then throws.
  expect(() => writeFileSync(join(folder, 'filler'), Buffer.alloc(100_000))).toThrow('ENOSPC')

  await memory.ask('Note that I like tea')
  await soon(jarn.island).toContain('nothing is remembered')
  expect(await memory.texts()).toEqual([])
  // The remount keeps the filler but raises the size to 1,048,576 bytes, so the next note has
  // room.
  expect(mount('remount,size=1m')).toBe(true)
  expect(await memory.ask('Note that I like green tea')).toMatchObject({ state: 'verified' })
})
