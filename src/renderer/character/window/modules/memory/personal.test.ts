/*
 * Runs whole conversations about notes and answer styles through an opened window, against a main
 * process played by `windowOn`. The tests look at three places: what the island shows, what
 * reached the `disk` object, and which asks were sent on as requests. An ask that the page answers
 * itself adds no request, so the request list tells who handled it. Wipes, account switches and a
 * full disk are played by changing `disk` or its snapshot.
 */
import { expect, it } from 'vitest'
import { IPC_DOMAIN } from '../../../../../shared/ipc/ipc.ts'
import { MEMORY_IPC } from '../../../../../shared/ipc/memory.ts'
import { stepResult } from '../../../../../shared/loop/plan/builders.testing.ts'
import { memoryItem } from '../../../../../shared/memory/item.testing.ts'
import { isStatement, type MemoryItem } from '../../../../../shared/memory/item.ts'
import { openWindow } from '../../app.testing.ts'

/** The window, with a main process that keeps its memory in `disk`. */
async function windowOn(disk: { items: MemoryItem[]; isFull?: boolean } = { items: [] }) {
  // Rises with each write, even a refused one, and with each wipe, so a snapshot sent after a wipe
  // is newer than what the page has loaded.
  let revision = 1
  const snapshot = (scope = 'ada') => ({ items: disk.items, revision, scope, legacyImported: true })
  const page = await openWindow(({ answer }) => {
    answer(IPC_DOMAIN.memory, MEMORY_IPC.load, () => snapshot())
    answer(IPC_DOMAIN.memory, MEMORY_IPC.write, ({ items = [] }) => {
      // A full disk keeps its old items and answers `ok: false`, which is how the page learns that
      // a save failed.
      if (!disk.isFull) disk.items = items
      return { ok: !disk.isFull, revision: ++revision }
    })
  })
  return {
    ...page,
    disk,
    notes: () => disk.items.filter(isStatement).map(({ text }) => text),
    async say(ask: string) {
      await page.ask(ask)
      return page.island().answer
    },
    // Without a scope the snapshot stays with "ada" and plays a wipe. With "bob" it plays the
    // switch to another account whose memory is empty.
    empty(scope?: string) {
      disk.items = []
      revision++
      page.main.emit(IPC_DOMAIN.memory, MEMORY_IPC.changed, snapshot(scope))
    },
  }
}

it('has a kept style in the personal context of an ask after a restart', async () => {
  const first = await windowOn()
  await first.say('Be brief')
  expect(first.island().answerChips).toEqual(['Keep it', 'Just for now'])
  expect(await first.say('yes')).toBe('Saved. Brief answers next time too.')
  // Neither the style nor the "yes" to its question went to the loop.
  expect(first.requests()).toEqual([])
  first.app.dispose()

  // The second window gets only the items on the first one's disk, so the style in its context
  // must come from what "yes" saved.
  const { app, ask, island } = await windowOn({
    items: [...first.disk.items, memoryItem('My telescope is red')],
  })
  await ask('where is my telescope')
  const { memory } = await app.personal.personalContextForAsk('where is my telescope')
  expect(memory).toMatch(
    /Delivery preferences .*\n- Keep answers brief\..*Background facts.*telescope is red/s,
  )
  expect(island().contextChips).toMatchObject([{ text: 'My telescope is red' }])
})

it('sends the style for now in place of the saved one', async () => {
  const saved = memoryItem('Keep answers brief.', { kind: 'preference', claimKey: 'style:brevity' })
  const { ask, end, requests, say } = await windowOn({ items: [saved] })
  await ask('open Notes')
  await end()
  await say('more detail from now on')
  await say('just for now')
  await ask('open Maps')
  // The first request went out before the change and has the saved style. The second has the style
  // for now alone, not both.
  expect(requests().map(({ style }) => style)).toEqual([['Keep answers brief.'], ['Give detailed answers.']])
})

it('asks after a task whether to keep the style that it named', async () => {
  const page = await windowOn()
  // One ask names a style and starts a task, so the question about keeping the style has to wait
  // until the task is over.
  await page.ask('no emojis, open Notes')
  await page.end()
  page.app.controller.session.endGuideSession()
  await page.reply('Keep it')
  expect([page.island().intent, page.notes()]).toEqual([
    'Saved. No emojis next time too.',
    ['Leave emojis out of answers.'],
  ])
})

it('leaves "more detail" to the loop after an answer, and a lasting style to the page', async () => {
  const { say, answer, end, requests } = await windowOn()
  // No answer has been given yet that could be reworded, so the page takes this as a style. The
  // same words after the quasar answer go to the loop.
  expect(await say('more detail')).toMatch(/^Got it: detailed answers/)
  await say('what is a quasar')
  answer('The bright core of a galaxy.')
  await end()
  await say('more detail')
  // Just these two went to the loop; the first "more detail" was settled in the page.
  expect(requests().map(({ said }) => said)).toEqual(['what is a quasar', 'more detail'])
  await end()
  expect(await say('more detail from now on')).toMatch(/^Got it: detailed answers/)
  expect(await say('keep your answers short')).toMatch(/^Got it: brief answers/)
})

it('saves, corrects and forgets a note, and leaves no trace of it in memory or the sessions', async () => {
  // The stored outcome quotes the note inside an older ask. Forgetting the note must remove this
  // item too, or the last check would still find "locker".
  const { say, disk, stored, island, requests } = await windowOn({
    items: [memoryItem('Asked "which one", My locker number is 12', { kind: 'outcome' })],
  })
  expect(await say('Remember that my locker number is 12')).toBe('Saved in memory.')
  expect(await say('Actually, my locker number is 14')).toMatch(/^Updated in memory/)
  expect(island().answerTimeline).toMatchObject([{ kind: 'correction' }])
  expect(await say('What do you remember about my locker?')).toBe(
    'From saved memory:\n• my locker number is 14',
  )
  expect(await say('forget my locker number')).toMatch(/^Forget this saved note: “my locker number is 14”/)
  expect(await say('yes')).toBe('I forgot 1 saved note.')
  // Read before the next ask, so it shows what forgetting itself left in the sessions and not what
  // a later save may have replaced.
  const sessions = stored.get('jarn.sessions.ada')
  await say('open Notes')
  // "open Notes" is the one ask that went to the loop; the five asks before it about the locker,
  // and the "yes", were answered in the page.
  expect(requests()).toHaveLength(1)
  expect(JSON.stringify([disk.items.map(({ text }) => text), sessions, requests()])).not.toMatch(/locker/)
})

it('forgets a note after an "OK" to its question', async () => {
  const { say, notes } = await windowOn({ items: [memoryItem('My locker number is 12')] })
  await say('forget my locker number')
  expect(await say('OK')).toBe('I forgot 1 saved note.')
  expect(notes()).toEqual([])
})

it('saves and forgets a note and a style while a task runs, which goes on', async () => {
  const { ask, island, notes, stops, requests } = await windowOn()
  await ask('summarize the report')
  await ask('remember that my sister is called Ada')
  expect([notes(), island()]).toMatchObject([
    ['my sister is called Ada'],
    { active: true, task: 'Summarize the report', intent: 'Saved in memory.' },
  ])
  await ask('be brief')
  expect(island().intent).toMatch(/^Got it: brief answers from here. Want me to keep that/)
  await ask('yes')
  expect(island().intent).toBe('Saved. Brief answers next time too.')
  await ask('no emojis')
  // This ask comes between the emoji question and the "yes", so that "yes" no longer keeps the
  // style. The final list therefore has the brief style but none about emojis.
  await ask('2 plus 2')
  await ask('yes')
  await ask('forget that my sister is called Ada')
  await ask('yes')
  expect(notes()).toEqual(['Keep answers brief.'])
  // The one request is the report, and nothing stopped it, although eight more asks were made
  // beside it.
  expect([stops(), requests().length]).toEqual([[], 1])
})

it.each([
  ['alone', []],
  ['beside the running task', ['summarize the report']],
])('takes "forget it" for the note that was just saved, %s', async (_, running) => {
  const { ask, notes, stops, requests } = await windowOn()
  for (const said of running) await ask(said)
  await ask('remember that my locker number is 12')
  await ask('forget it')
  // "forget it" only asks for confirmation, so the note is still there until the "yes".
  expect(notes()).toHaveLength(1)
  await ask('yes')
  // No request is expected without a running task and one with it: neither the note nor its
  // removal adds any.
  expect([notes(), stops(), requests().length]).toEqual([[], [], running.length])
})

it.each(['delete it', 'no, the 14th'])('leaves a note alone at "%s" long after it was saved', async (ask) => {
  const page = await windowOn()
  await page.ask('remember that the party is on the 12th')
  const saved = page.notes()
  // After half an hour "it" and "no, the 14th" no longer point at the saved note. Both go to the
  // loop as ordinary asks, and the note stays as it was.
  await page.wait(30 * 60_000)
  await page.ask(ask)
  expect([page.notes(), page.requests().map(({ said }) => said)]).toEqual([saved, [ask]])
})

// The ask in between may be a task or, as in the last row, another style command that the page
// answers itself. Either way the open question lapses.
it.each([
  ['forget that I like tea', 'open Notes'],
  ['be brief', 'open Notes'],
  ['forget that I like tea', 'back to your usual style'],
])('does not take a yes for "%s" once "%s" came between', async (question, between) => {
  const { say, end, notes, requests } = await windowOn({ items: [memoryItem('I like tea')] })
  await say(question)
  await say(between)
  await end()
  await say('yes')
  // The "yes" is sent to the loop as an ask of its own. The unchanged list shows both that tea was
  // not forgotten and that no brief style was saved.
  expect([notes(), requests().at(-1)?.said]).toEqual([['I like tea'], 'yes'])
})

it.each([
  ['remember that I like coffee', /^I could not save that/],
  ['forget that I like tea; yes', /^I could not forget 1 note/],
  ['always be brief', /I could not save it for next time/],
])('reports that "%s" failed on a full disk', async (asks, line) => {
  const { say, island } = await windowOn({ items: [memoryItem('I like tea')], isFull: true })
  // Forgetting writes to the disk only after the "yes", so that row holds two asks, and the
  // failure shows in the answer to the second.
  for (const ask of asks.split('; ')) await say(ask)
  expect(island().answer).toMatch(line)
})

it('leaves a question about a repository to the loop while no project is known', async () => {
  const { main, say, requests } = await windowOn()
  // Both local sources have nothing to say: one returns null, the other reports itself
  // unavailable. The page then has no answer of its own, and the ask becomes a request.
  main.answer(IPC_DOMAIN.background, 'jarn:projects:gitAnswer', () => null)
  main.answer(IPC_DOMAIN.background, 'jarn:projects:history', () => ({
    status: 'unavailable' as const,
    kind: 'git-history' as const,
    observedAt: 0,
    answer: '',
    evidence: [],
    limitations: [],
  }))
  await say('what was the last commit')
  expect(requests()).toHaveLength(1)
})

it('gives the next account neither the sessions nor the unsaved style of the last', async () => {
  const page = await windowOn()
  await page.say('be brief')
  await page.ask('plan the surprise party')
  await page.end()
  // The memory changes its scope before the sign-in does, so the two arrive as separate events and
  // the page must cope with the time between them.
  page.empty('bob')
  await page.signInAs('bob')
  await page.ask('yes, more for the party')
  // The optional chain gives undefined without a session, so this also demands that bob has one,
  // with no turns taken over from ada.
  expect(page.app.controller.sessions.session?.turnCount).toBe(0)
  expect(page.stored.get('jarn.sessions.bob')).not.toContain('surprise')
  expect(page.stored.get('jarn.sessions.ada')).toContain('surprise')
  expect((await page.app.personal.personalContextForAsk('hello')).memory).not.toContain('brief')
})

it.each([
  ['a wipe', undefined],
  ['the switch to another account’s memory', 'bob'],
])('does not remember an ask that ends after %s', async (_, scope) => {
  const page = await windowOn({ items: [memoryItem('I like tea')] })
  await page.ask('plan the surprise party')
  // The ask begins under the old memory and ends under the new one. Its outcome must not be
  // written, or it would bring back wiped content or land in bob's memory.
  page.empty(scope)
  await page.end()
  expect(page.disk.items).toEqual([])
})

it('stores no password that an ask held, and sends it with no later ask', async () => {
  const { say, end, disk, stored, requests } = await windowOn()
  await say('remember that my password is hunter2')
  await say('log in to the shop with password hunter2')
  await end()
  await say('open Notes')
  // The array must match in length too: the note is saved once with the password redacted, and the
  // login ask adds no item.
  expect(disk.items).toMatchObject([{ text: expect.stringContaining('password [redacted]') }])
  // Just the last request is checked, since the login ask itself may have needed the password.
  // Storage is checked under all its keys.
  expect(JSON.stringify([disk.items, [...stored], requests().at(-1)])).not.toContain('hunter2')
})

it('keeps no record of an ask for which the loop forgot a note', async () => {
  const { say, end, disk, stored } = await windowOn()
  await say('remove my locker number from your memory')
  // The loop reports its work on the memory as a `memory_write` step. The ask's own words name the
  // note, so they may be in neither the memory nor the sessions.
  await end({ steps: [stepResult({ id: 's1', tool: 'memory_write' })] })
  expect(JSON.stringify([disk.items, stored.get('jarn.sessions.ada')])).not.toContain('locker')
})

it('clears the home city without a question', async () => {
  const home = memoryItem('Your home city is Oslo.', { kind: 'preference', claimKey: 'home-city' })
  const { say, notes } = await windowOn({ items: [home] })
  // The first answer already says that it is done and the list is empty, with no "yes" in between
  // as for other notes.
  expect([await say('forget my home city'), notes()]).toEqual([expect.stringMatching(/^Done, I forgot/), []])
})

it.each([
  ['a wipe erases', undefined, false],
  ['the switch to an empty account keeps', 'bob', true],
])('%s the said terms at once', async (_, scope, isKept) => {
  const page = await windowOn({ items: [memoryItem('I like tea')] })
  await page.ask('open PostHog')
  page.empty(scope)
  // A missing key would give undefined, which `toBe(false)` rejects. So the wipe has to leave a
  // value under this key that lacks the term, while a switch to bob leaves ada's terms alone.
  expect(page.stored.get('jarn.saidTerms.ada')?.includes('PostHog')).toBe(isKept)
})
