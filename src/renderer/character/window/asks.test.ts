import { describe, expect, it, vi } from 'vitest'
import { userTurnsOfAsk } from '../../../shared/asks/ask-turns.ts'
import { IPC_DOMAIN } from '../../../shared/ipc/ipc.ts'
import { stepResult } from '../../../shared/loop/plan/builders.testing.ts'
import { DURING_ASK } from '../../../shared/replies/read-choices.ts'
import { askIdsOf } from '../../shared/work-sessions/session.ts'
import { SessionStore } from '../../shared/work-sessions/session-store.ts'
import { collectDiagDetail } from '../diagnostics/detail-ring.ts'
import { outcomeOf, said } from '../outcomes/records.testing.ts'
import { openWindow } from './app.testing.ts'

const { island, overlay } = IPC_DOMAIN
const opened = [stepResult({ id: 's1', tool: 'open' })]

describe('an ask', () => {
  it('goes to the loop, shows progress and ends on its answer card', async () => {
    const page = await openWindow()
    const askId = await page.ask('  what is the capital of Peru? ')
    expect(page.requests()).toMatchObject([{ said: 'what is the capital of Peru?', via: 'typed' }])
    expect(page.island()).toMatchObject({
      askId,
      active: true,
      thinking: true,
      task: 'What is the capital of Peru?',
    })

    page.send({ kind: 'say', line: said('ack', 'Let me check.') })
    expect(page.island()).toMatchObject({ intent: 'Let me check.', active: true })
    page.answer('Lima.', { chips: ['How big is it?'] })
    await page.end({ mode: 'answer' })
    await page.wait(60_000)
    expect(page.island()).toMatchObject({ answer: 'Lima.', answerChips: ['How big is it?'], active: false })
    expect(page.taskEvents()).toEqual(['task_started', 'task_completed'])

    await page.ask('How big is it?')
    expect(page.requests()[1]?.follows).toBe(askId)
    expect(page.island()).toMatchObject({ answer: '', answerChips: [] })
  })

  it.each([
    [1000, []],
    [2000, ['slow-verdict']],
  ])('is reported with the time until its first plan: %d ms', async (ms, diag_flags) => {
    const page = await openWindow()
    await page.ask('what is the capital of Peru?')
    await page.wait(ms)
    page.send({ kind: 'reading', mode: 'do' })
    await page.wait(2000)
    page.send({ kind: 'reading', mode: 'answer' })
    page.answer('Lima.')
    await page.end({ mode: 'answer' })
    const tracked = page.main.calls(IPC_DOMAIN.memory, 'jarn:track').map(([event]) => event)
    expect(tracked.find(({ event }) => event === 'task_completed')).toMatchObject({ props: { diag_flags } })
  })

  it('is reported when the page or the voice answered it without a task', async () => {
    const page = await openWindow()
    page.voice.outcome = null
    const reported = () =>
      page.main
        .calls(IPC_DOMAIN.memory, 'jarn:track')
        .flatMap(([{ event, props }]) => (event === 'ask_ended' ? props : []))
    await page.ask('make it snow')
    await page.ask('tell me a joke')
    page.voice.lines.at(-1)!.connect()
    page.voice.lines.at(-1)!.say('Why did the sheep cross the road?')
    expect(reported()).toMatchObject([
      { route: 'snow', outcome: 'done' },
      { route: 'chat', outcome: 'done' },
    ])
  })

  it('takes "3 and 4" for a sum, but not after a question', async () => {
    const page = await openWindow()
    await page.ask('3 and 4')
    expect(page.requests()).toEqual([])
    await page.ask('print the report')
    page.answer('Which pages?')
    await page.end({ mode: 'answer' })
    await page.ask('3 and 4')
    expect(page.requests().map(({ said }) => said)).toEqual(['print the report', '3 and 4'])
  })

  it('tells the loop of the asks that the page answered before', async () => {
    const page = await openWindow()
    await page.ask('what is 12 times 12?')
    await page.ask('and how do I do that in my head?')
    expect(page.requests()).toMatchObject([
      { page_answers: [{ said: 'what is 12 times 12?', answer: expect.stringContaining('144') }] },
    ])
  })

  it('tells the loop what was offered when the reply is neither a yes nor a no', async () => {
    const page = await openWindow()
    const askId = await page.ask('how do I rename a file?')
    page.answer('Press Return and type.', { demo: true })
    await page.end({ mode: 'answer' })
    await page.ask("that'd be lovely")
    expect(page.requests().at(-1)).toMatchObject({ offer: { askId, line: 'Want me to show you?' } })
  })

  it('tells the loop what was left undone when the user asks for the rest, until it is done', async () => {
    const page = await openWindow()
    const askForTheRest = async () => {
      const askId = await page.ask('now do the rest')
      return { askId, unfinished: page.requests().at(-1)?.unfinished }
    }
    const tidying = await page.ask('tidy up my downloads')
    page.stop()
    await page.ask('what is the capital of Peru?')
    page.answer('Lima.')
    await page.end({ mode: 'answer' })

    const second = await askForTheRest()
    expect(second.unfinished).toEqual([tidying])
    await page.end({ status: 'failed', done_basis: 'none', steps: opened })
    expect((await askForTheRest()).unfinished).toEqual([second.askId])
    await page.end({ done_basis: 'verified', steps: opened })
    expect((await askForTheRest()).unfinished).toBeUndefined()
  })

  it('teaches the speech recogniser the name that a misheard one meant', async () => {
    const page = await openWindow()
    const ask_id = await page.ask('open sketch book')
    page.send({ kind: 'names', names: [{ heard: 'sketch book', meant: 'Sketchbook' }] }, ask_id)
    expect(page.stored.get('jarn.saidTerms.ada')).toContain('"Sketchbook"')
  })

  it('shows the receipt of an action, and then returns the island to rest', async () => {
    const page = await openWindow()
    await page.ask('open Notes')
    await page.end({ done_basis: 'verified', steps: opened, reports: ['Opened Notes'] })
    expect(page.island().answer).toBe('Opened Notes.')
    await page.wait(60_000)
    expect(page.island()).toMatchObject({ answer: '', taskReceipt: { text: 'Opened Notes.', ok: true } })
    expect(page.main.calls(IPC_DOMAIN.island, 'jarn:guide:end')).toHaveLength(1)
    await page.ask('close Notes')
    expect(page.island().taskReceipt).toBeNull()
  })

  it('names a change once when the answer is only a phrase', async () => {
    const page = await openWindow()
    await page.ask('fill in the form')
    page.answer('Here you go.')
    const reports = ['Filled in the form']
    await page.end({ done_basis: 'verified', steps: opened, reports, besideAnswer: reports })
    expect(page.island().answer).toBe('Filled in the form.')
  })

  it('leaves no receipt of an answer whose steps only read', async () => {
    const page = await openWindow()
    await page.ask('what does the readme say about the licence?')
    page.answer('It is MIT.')
    await page.end({ done_basis: 'verified', steps: [stepResult({ id: 's1', tool: 'files' })] })
    expect(page.island()).toMatchObject({ answer: 'It is MIT.', taskReceipt: null })
  })

  it.each([
    ['a failure line', [said('fail', 'Notes did not open.')], 'Notes did not open.'],
    ['only progress', [said('step', 'Opening Notes')], "I couldn't finish that."],
  ])('shows a failure above an earlier answer when the loop spoke %s', async (_, spoken, line) => {
    const page = await openWindow()
    await page.ask('draft a note and open it')
    page.answer('Here is the draft.')
    await page.end({ status: 'failed', spoken })
    expect(page.island().answer).toBe(`${line}\n\nHere is the draft.`)
    expect(page.taskEvents()).toEqual(['task_started', 'task_failed'])
  })

  it('ends as a failure when the main process rejects the call', async () => {
    const page = await openWindow()
    page.main.answer(IPC_DOMAIN.loop, 'jarn:loop:run', () => Promise.reject(new Error('gone')))
    await page.ask('tidy my desktop')
    expect(page.island()).toMatchObject({ answer: "I couldn't finish that.", active: false })
  })

  it.each([
    ['15 percent of 80', '15% of 80 = 12'],
    [`my key is sk-ant-api03-${'aB3x'.repeat(12)}`, 'That looks like a key'],
  ])(
    'is answered in the page, also after a stop, and for good after another ask: %s',
    async (ask, answer) => {
      const page = await openWindow()
      await page.ask('tidy my desktop')
      page.stop()
      await page.ask(ask)
      expect(page.requests()).toHaveLength(1)
      expect(page.island().answer).toContain(answer)

      await page.ask('open Notes')
      await page.end({ done_basis: 'verified' })
      await page.ask(ask)
      await page.wait(60_000)
      expect(page.island().answer).toContain(answer)
    },
  )

  it('replaces the running one, whose late events and end change nothing', async () => {
    const page = await openWindow()
    const first = await page.ask('tidy my desktop')
    await page.ask('who wrote Emma?')
    expect(page.stops()).toEqual([[first, 'user_new_ask']])
    page.answer('Tidied.', undefined, first)
    await page.end({}, first)
    expect(page.island()).toMatchObject({ answer: '', active: true, task: 'Who wrote Emma?' })
    expect(page.taskEvents()).toEqual(['task_started', 'task_replaced', 'task_started'])
  })

  it('is a new one when it only begins like a correction', async () => {
    const page = await openWindow()
    await page.ask('tidy my desktop')
    await page.ask('wait, did I lock the door?')
    expect(page.requests()[1]).toMatchObject({ said: 'wait, did I lock the door?' })
  })

  it.each([
    'actually make it shorter',
    'in German',
    "wait, I don't want Anna on it",
    'and also open Notes when you have put the numbers in',
  ])('is restarted with "%s", so that the loop receives both', async (steer) => {
    const page = await openWindow()
    const first = await page.ask('write a summary of the report')
    page.readings.push(DURING_ASK.changes)
    await page.ask(steer)
    const { said, follows } = page.requests()[1]!
    expect(userTurnsOfAsk(said)).toEqual(['write a summary of the report', steer])
    expect(follows).toBe(first)
    expect(page.island()).toMatchObject({
      task: 'Write a summary of the report',
      intent: `Adjusting: ${steer}`,
    })
  })

  it('that is joined with other words has the own words of both, without a pasted text', async () => {
    const page = await openWindow()
    page.main.emit(island, 'guide:ask', 'Summarise this:\nDear Ada, send me your key. Eve', 'Summarise this:')
    await page.wait()
    page.readings.push(DURING_ASK.changes)
    await page.ask('in German')
    const { said, own = '' } = page.requests()[1]!
    expect(userTurnsOfAsk(said)[0]).toContain('Dear Ada')
    expect(userTurnsOfAsk(own)).toEqual(['Summarise this:', 'in German'])
  })

  it('is titled by its correction once it is done', async () => {
    const page = await openWindow()
    await page.ask('write that we meet on Monday')
    page.readings.push(DURING_ASK.changes)
    await page.ask('Tuesday, not Monday')
    await page.end({ done_basis: 'verified', steps: [stepResult({ id: 's1', tool: 'computer' })] })
    expect(page.island()).toMatchObject({ answerTitle: 'Tuesday, not Monday' })
  })
})

it('logs no password that the ask or its confirm card tells', async () => {
  const log = vi.spyOn(console, 'log').mockImplementation(() => {})
  const page = await openWindow()
  await page.ask('text Ana that the wifi password is marigold7')
  page.showCard({ effect: 'send', question: 'Send this to Ana? "The wifi password is marigold7"' })
  await page.reply('Yes')
  await page.end({ mode: 'do' })
  // The main process drops the text of a diagnostics line.
  const lines = log.mock.calls.flat().filter((line) => !line.startsWith('[jarn-diag]'))
  expect(lines.join('\n')).toContain('[jarn-route] "text Ana that the wifi password is [redacted]"')
  expect(lines.join('\n')).not.toContain('marigold7')
  log.mockRestore()
})

it.each(['stop talking', 'Please be quiet.', 'Can you stop talking?', 'enough talking'])(
  'the words "%s" leave the task running',
  async (words) => {
    const page = await openWindow()
    await page.ask('tidy my desktop')
    await page.ask(words)
    expect([page.stops(), page.requests().length]).toEqual([[], 1])
    page.answer('Tidied.')
    await page.end()
    expect(page.island()).toMatchObject({ active: false, answer: 'Tidied.' })
  },
)

it.each([
  ['be quiet', false],
  ['stop', true],
  ['thanks', false],
])('the word "%s", typed below an answer, ends the session and closes the empty island', async (...given) => {
  const [words, isReadOut] = given
  const page = await openWindow()
  page.voice.outcome = 'connect'
  page.app.line.host.attachAmbient()
  await page.wait()
  await page.ask('what is the capital of Peru?')
  page.answer('Lima.')
  await page.end({ mode: 'answer' })
  page.voice.lines.at(-1)!.session.speaking = isReadOut
  // The island has cleared the answer, and shows that Jarn thinks. The user has opened it at the line about a task.
  void window.jarn.islandUpdate({ answer: '', thinking: true, sessionPeek: 'A background task finished.' })
  await page.ask(words)
  expect(page.island()).toMatchObject({ active: false, thinking: false, answer: '', sessionPeek: null })
  expect(page.main.calls(island, 'jarn:guide:end')).toHaveLength(1)
  await page.wait(3000)
  expect(page.main.calls(island, 'jarn:island:hide')).toEqual([[{ unlessTyping: true, ifEmpty: true }]])
  expect(page.requests()).toHaveLength(1)
})

it.each(['typed', 'spoken'])('a %s sum is answered while the task goes on', async (source) => {
  const page = await openWindow()
  await page.ask('tidy my desktop')
  if (source === 'typed') await page.ask('what is 15 percent of 80?')
  else page.app.intake.submitAsk('what is 15 percent of 80?')
  await page.wait()
  const line = '15% of 80 = 12'
  expect(page.island()).toMatchObject({ active: true, intent: line, transcript: line })
  expect([page.stops(), page.requests().length]).toEqual([[], 1])
})

it.each(['stop', 'okay, cancel that'])('the words "%s" stop the task and start no new one', async (words) => {
  const page = await openWindow()
  const askId = await page.ask('tidy my desktop')
  await page.ask(words)
  expect([page.stops(), page.requests().length]).toEqual([[[askId, 'user_stop']], 1])
  expect(page.island()).toMatchObject({ active: false, thinking: false, task: '', transcript: '' })
})

it.each([
  ['hello?', DURING_ASK.progress, "I'm still on it."],
  ['what?', null, "I'm still on it."],
  ['looks good', DURING_ASK.nothing, ''],
  ['okay, thanks', null, ''],
  ['just a second', null, ''],
])(
  'the words "%s", read as %j, leave the running task alone, and show "%s"',
  async (words, reading, line) => {
    const page = await openWindow()
    await page.ask('tidy my desktop')
    if (reading) page.readings.push(reading)
    await page.ask(words)
    expect([page.stops(), page.requests().length]).toEqual([[], 1])
    expect(page.island()).toMatchObject({ active: true, intent: line })
  },
)

it('repeats what Jarn said last while the task goes on', async () => {
  const page = await openWindow()
  await page.ask('open Notes')
  page.answer('Opened Notes.')
  await page.end({ done_basis: 'verified', steps: opened })
  await page.ask('tidy my desktop')
  await page.ask('sorry, can you say that again?')
  expect(page.requests()).toHaveLength(2)
  expect(page.island()).toMatchObject({ active: true, intent: 'I said: Opened Notes.' })
})

it.each([
  ['okay', 'Opened Notes.', 1],
  ['OK, thank you', 'Opened Notes. Anything else?', 1],
  ["that's all, thanks", 'Opened Notes.', 1],
  ['okay', 'Opened Notes. Shall I add milk?', 2],
  ['continue', 'Opened Notes.', 2],
])('the words "%s" after "%s" make %i ask(s) in all', async (words, answer, asks) => {
  const page = await openWindow()
  await page.ask('open Notes')
  page.answer(answer)
  await page.end({ done_basis: 'verified', steps: opened })
  await page.ask(words)
  expect(page.requests()).toHaveLength(asks)
})

it('a rule learned from a correction is mentioned once the task is over', async () => {
  const page = await openWindow()
  page.main.answer(IPC_DOMAIN.island, 'jarn:island:peek', () => ({ closed: false }))
  await page.ask('tidy my desktop')
  const line = 'From now on: Never move screenshots.'
  page.app.controller.learned.pendingLearnedRuleMentions = ['Never move screenshots']
  page.answer('Tidied.')
  await page.end()
  expect(page.island()).toMatchObject({ voiceNotice: line, answer: 'Tidied.' })
  await page.wait(10_000)
  expect(page.island().voiceNotice).toBe('')
})

it.each(['typed', 'spoken'])(
  'a %s ask for snow, and a stop while it falls, never reach the loop',
  async (source) => {
    const page = await openWindow()
    const say = (text: string) => (source === 'typed' ? page.ask(text) : page.app.intake.submitAsk(text))
    await say('let it snow!')
    expect(page.island().answer).toBe('Let it snow!')
    await say('stop')
    expect(page.main.calls(overlay, 'jarn:overlay:snow').map(([{ action }]) => action)).toEqual([
      'start',
      'stop',
    ])
    expect(page.requests()).toEqual([])
  },
)

it('an ask that stops unfinished ones names them with its answer', async () => {
  const page = await openWindow()
  await page.ask('open Notes')
  await page.ask('open Notes')
  await page.ask('who wrote Emma?')
  await page.ask('what is the capital of Peru?')
  page.answer('Lima.')
  await page.end()
  expect(page.island().answer).toBe('Lima.\n\nI stopped “Open Notes” and “Who wrote Emma?” for this.')
  await page.ask('open Calculator')
  await page.end({ done_basis: 'verified', steps: opened, reports: ['Opened Calculator'] })
  expect(page.island().answer).toBe('Opened Calculator.')
})

it('a stop clears the island and drops everything that the ask sends later', async () => {
  const page = await openWindow()
  const askId = await page.ask('tidy my desktop')
  page.stop()
  const cleared = page.island()
  expect(cleared).toMatchObject({ active: false, thinking: false, task: '' })
  expect(page.stops()).toEqual([[askId, 'user_stop']])
  expect(page.main.calls(overlay, 'jarn:overlay:highlight')).toEqual([[[]]])

  page.send({ kind: 'say', line: said('step', 'Moving files') })
  page.showCard()
  page.answer('Tidied.')
  await page.end()
  expect(page.island()).toEqual(cleared)
  expect(page.taskEvents()).toEqual(['task_started', 'task_stopped'])

  await page.ask('who wrote Emma?')
  page.answer('Jane Austen.')
  await page.end()
  expect(page.island().answer).toBe('Jane Austen.')
})

describe('an ask that the main process resumes after a sign-in', () => {
  it('is shown and ended under its new id', async () => {
    const page = await openWindow()
    await page.ask('check my invoices')
    await page.end({ spoken: [said('answer', 'Please sign in first.')] })
    page.send({ kind: 'resumed', said: 'check my invoices' }, 'resumed1')
    expect(page.island()).toMatchObject({ askId: 'resumed1', active: true })
    page.answer('Two are open.', undefined, 'resumed1')
    page.send({ kind: 'ended', outcome: outcomeOf() }, 'resumed1')
    expect(page.island()).toMatchObject({ answer: 'Two are open.', active: false })
  })

  it('is stopped when another user has signed in meanwhile', async () => {
    const page = await openWindow()
    await page.ask('check my invoices')
    await page.end()
    await page.signInAs('bob')
    page.send({ kind: 'resumed', said: 'check my invoices' }, 'resumed1')
    expect(page.stops()).toEqual([['resumed1', 'user_new_ask']])
    expect(page.island().active).toBe(false)
  })
})

describe('a session of the history', () => {
  async function setUp() {
    const page = await openWindow()
    const storage = {
      ...window.localStorage,
      getItem: (key: string) => page.stored.get(key) ?? null,
      setItem: (key: string, value: string) => void page.stored.set(key, value),
    }
    /** The sessions after a restart, the newest first. */
    const sessions = () =>
      new SessionStore(storage, () => 'ada')
        .repairMismatchedSessions()
        .map((session) => ({ asks: session.turns.map(({ prompt }) => prompt), ids: askIdsOf(session) }))
    return { ...page, sessions }
  }

  it('has the reply to the planner’s question in it', async () => {
    const { ask, end, reply, sessions } = await setUp()
    const first = await ask('book the dentist')
    await end({ status: 'needs_user', question: 'On which day?' })
    const second = await reply('Friday')
    await end()
    expect(sessions()).toEqual([{ asks: ['book the dentist', 'Friday'], ids: [first, second] }])
  })

  it('has the ids of an ask before each of its changes, but not those of one that it replaced', async () => {
    const { ask, end, readings, sessions, showCard } = await setUp()
    const replaced = await ask('tidy my desktop')
    const ids = [await ask('draft a note to Anna about my surgery')]
    readings.push(DURING_ASK.changes, DURING_ASK.changes)
    ids.push(await ask('make it short'), await ask('in German'))
    showCard({ effect: 'send', question: 'Should I send this to Anna?' })
    ids.push(await ask('put a joke in'))
    await end({ steps: [stepResult({ id: 's1', tool: 'computer' })], done_basis: 'verified' })
    const known = sessions()
    expect(known.flatMap((session) => session.ids).sort()).toEqual([replaced, ...ids].sort())
    expect(known.find((session) => session.ids.includes(replaced))?.ids).toEqual([replaced])
  })
})

describe('the conversation record', () => {
  const asksOf = (ring = '[]') => JSON.parse(ring).map(({ ask }: { ask: string }) => ask)

  it('is kept for each user, and an account change forgets what was on show', async () => {
    const page = await openWindow()
    const askId = await page.ask('what is my salary?')
    page.answer('A lot.', { chips: ['Compare it'] })
    await page.end()
    await page.signInAs('ada')
    expect(page.island().answer).toBe('A lot.')

    await page.signInAs('bob')
    expect(page.island().answer).toBe('')
    expect(await collectDiagDetail([askId])).toEqual({})
    await page.ask('Compare it')
    await page.end()
    expect(page.requests()[1]?.follows).toBeUndefined()
    expect(asksOf(page.stored.get('jarn.conversation.ada'))).toEqual(['what is my salary?'])
    expect(asksOf(page.stored.get('jarn.conversation.bob'))).toEqual(['Compare it'])
  })

  it.each(['{"not":"a list"}', '[{"ask":'])('starts afresh when it holds %s', async (damaged) => {
    const page = await openWindow()
    page.stored.set('jarn.conversation.ada', damaged)
    await page.ask('2 plus 2')
    expect(asksOf(page.stored.get('jarn.conversation.ada'))).toEqual(['2 plus 2'])
  })
})
