import { describe, expect, it, vi } from 'vitest'
import { IPC_DOMAIN } from '../../../shared/ipc/ipc.ts'
import { MAILBOX_IPC } from '../../../shared/ipc/mailbox.ts'
import { MEMORY_IPC } from '../../../shared/ipc/memory.ts'
import { CONFIRM_TIMEOUT_MS } from '../../../shared/loop/events.ts'
import { stepResult } from '../../../shared/loop/plan/builders.testing.ts'
import { said } from '../outcomes/records.testing.ts'
import { openWindow } from './app.testing.ts'

/**
 * Asks first, because a verdict names both the ask and the card. The card that showCard puts up by
 * default has the id "card-1" and the effect "delete", which the expectations below rely on. The
 * ask's id is added to the page for them.
 */
async function withCard() {
  const page = await openWindow()
  const askId = await page.ask('delete my old drafts')
  page.showCard()
  return { ...page, askId }
}

describe('a confirm card', () => {
  it.each([
    ['Yes', true],
    ['no thanks', false],
  ])('sends the reply %s once and goes back to work', async (reply, yes) => {
    const page = await withCard()
    expect(page.island()).toMatchObject({ choices: ['Yes', 'No'], loopConfirm: { effect: 'delete' } })
    await page.reply(reply)
    // The same words arrive twice. The second time no card is waiting, so they must neither add a
    // verdict nor turn into an ask, which is why one request is expected at the end.
    await page.reply(reply)
    expect(page.verdicts()).toEqual([{ ask_id: page.askId, confirm_id: 'card-1', yes }])
    // The ask stays active after a no as well as after a yes, since the loop still has to finish
    // it.
    expect(page.island()).toMatchObject({ question: '', loopConfirm: null, active: true })
    expect(page.requests()).toHaveLength(1)
  })

  // Only the question's own words decide which verbs approve it, not the text it quotes. In the
  // first row "delete" is quoted and "send" is the question's verb, so "send it" approves. In the
  // second row "Send" is only part of a quoted title and the question asks about deleting, so
  // there is no verdict, even though the step's effect is "send".
  it.each([
    ['Should I send this to Chat? "delete it"', [true]],
    ['Should I delete or remove "Send later"?', []],
  ])('of a step that sends, with the question %s, gets from "send it" the verdicts %j', async (...given) => {
    const [question, verdicts] = given
    const page = await withCard()
    page.showCard({ effect: 'send', question })
    await page.reply('send it')
    expect(page.verdicts().map(({ yes }) => yes)).toEqual(verdicts)
  })

  it('reads the whole message out before it is sent', async () => {
    const page = await openWindow()
    // The test connects the line itself further down, so that it controls when speech can start.
    page.voice.outcome = null
    page.app.intake.submitAsk('tell Anna that the report is done')
    await page.wait()
    page.send({ kind: 'say', line: said('ack', 'On it.') })
    await page.wait()
    const [line] = page.voice.lines
    line!.connect()
    const message = `"It's all done. Here's the table. Everything is ready."`
    page.showCard({ effect: 'send', question: `Send this to Anna? ${message}` })
    await page.wait()
    // The message comes before the question, so that the user hears all of it before being asked.
    // Its three sentences and its quotation marks must survive the reordering, although the text
    // arrived as "Send this to Anna?" followed by the message.
    expect(line!.spoken()).toEqual(['On it.', `Your message: ${message} Send this to Anna?`])
  })

  it.each(['hold on a second', 'actually, wait'])('stays up after the reply "%s"', async (reply) => {
    const page = await withCard()
    await page.reply(reply)
    expect(page.island()).toMatchObject({ choices: ['Yes', 'No'], loopConfirm: { effect: 'delete' } })
    // Stalling is neither a verdict nor a new ask: the single request is the one that withCard
    // made. The later "Yes" shows that the card can still be answered, and isn't just left on
    // display.
    expect([page.verdicts(), page.requests().length]).toEqual([[], 1])
    await page.reply('Yes')
    expect(page.verdicts()).toMatchObject([{ yes: true }])
  })

  it('pages through a long list and can be answered on any page', async () => {
    const page = await withCard()
    const items = Array.from({ length: 20 }, (_, at) => `~/Drafts/chapter-number-${at}.txt`)
    page.showCard({ confirm_id: 'card-2', items })
    await page.reply('Show more')
    // The range is matched loosely, so that the test doesn't depend on how many items fit on a
    // page. The total must still be that of the whole list.
    expect(page.island().loopConfirm?.summary).toMatch(/^\(\d+–\d+ of 20\)/)
    // A bare number counts as an answer too. Here "1" approves the card after the list has been
    // paged, and the verdict covers the card as a whole, not one item.
    await page.reply('1')
    expect(page.verdicts()).toMatchObject([{ confirm_id: 'card-2', yes: true }])
  })

  type Page = Awaited<ReturnType<typeof withCard>>
  // Four ways in which a card can go away without an answer: time, the loop, the end of its ask,
  // and another ask. Some of these return a promise and others need not, so the result is typed as
  // unknown and simply awaited.
  it.each<[string, (page: Page) => unknown]>([
    ['its hold has ended', (page) => page.wait(CONFIRM_TIMEOUT_MS + 1000)],
    ['the loop has withdrawn it', (page) => page.send({ kind: 'confirm_closed', confirm_id: 'card-1' })],
    ['its ask has ended', (page) => page.end({ status: 'failed' })],
    ['a new ask has replaced it', (page) => page.ask('open Notes')],
  ])('is not approved by a yes to the next question after %s', async (_, takeDown) => {
    const page = await withCard()
    await takeDown(page)
    expect(page.island()).toMatchObject({ question: '', loopConfirm: null })
    // This yes comes when nothing is being asked. It must not reach the old card, and it must not
    // be kept for the next question either, which is why onReply below is expected exactly once.
    await page.reply('Yes')

    const onReply = vi.fn()
    // An unrelated question that the window asks by itself, without the loop. Its yes must go to
    // its own callback and leave the verdicts empty.
    page.app.controller.questions.presentHeldQuestion({ question: 'Remember that?', holdMs: 5000, onReply })
    await page.reply('Yes')
    expect(onReply).toHaveBeenCalledExactlyOnceWith('Yes', 'typed', undefined)
    expect(page.verdicts()).toEqual([])
  })

  it('comes back with the answer after the user asked about it', async () => {
    const page = await withCard()
    await page.reply('how big are they?')
    // The question about the card runs as a second ask, which carries the waiting step along so
    // that "they" can be understood.
    expect(page.requests()[1]?.pending_confirm).toMatchObject({
      askId: page.askId,
      step: 's1',
      effect: 'delete',
    })
    page.answer('About 2 MB.')
    await page.end({ clarifying: true })
    // An ask that ends as clarifying brings the card back, with the answer put in front of the
    // card's own question: "About 2 MB." and then "Want me to move this to the Trash?". The first
    // ask must not have been stopped meanwhile, or the yes below would have nothing to approve.
    expect(page.island().loopConfirm).toMatchObject({
      summary: 'About 2 MB. Want me to move this to the Trash?',
      body: 'the old drafts',
    })
    expect(page.stops()).toEqual([])

    await page.reply('Yes')
    expect(page.verdicts()).toEqual([{ ask_id: page.askId, confirm_id: 'card-1', yes: true }])
    // The id is given because the question about the card was the later ask, while the approved
    // step belongs to the first one.
    await page.end({ done_basis: 'verified', steps: [stepResult({ id: 's1', tool: 'files' })] }, page.askId)
    expect(page.island().answer).toBe('Deleted your old drafts.')
  })

  it('does not come back after a reply that began with a no', async () => {
    const page = await withCard()
    // The leading "no" settles the card even though a question follows it. The rest still runs as
    // an ask of its own, and its clarifying end has no card to restore.
    await page.reply("no, don't delete them. How big are they then")
    page.answer('About 2 MB.')
    await page.end({ clarifying: true })
    expect(page.stops()).toEqual([[page.askId, 'user_new_ask']])
    expect(page.island()).toMatchObject({ question: '', answer: 'About 2 MB.' })
  })

  it('does not come back when it expired during the question about it', async () => {
    const page = await withCard()
    await page.reply('how big are they?')
    // The loop closes the card while the second ask is still running, so the message is sent under
    // the first ask's id. Restoring the card afterwards would offer a choice that the loop no
    // longer waits for.
    page.send({ kind: 'confirm_closed', confirm_id: 'card-1' }, page.askId)
    page.answer('About 2 MB.')
    await page.end({ clarifying: true })
    expect(page.island()).toMatchObject({ question: '', answer: 'About 2 MB.' })
  })

  it('has its ask stopped when the other reply changed something', async () => {
    const page = await withCard()
    // A yes with a condition isn't an approval of what the card says, so no verdict is sent. Once
    // the other ask has done a step, the first ask is stopped instead of having its card restored,
    // since the card may no longer fit.
    await page.reply('yes but only the first one')
    await page.end({ mode: 'do', done_basis: 'verified', steps: [stepResult({ id: 's1', tool: 'files' })] })
    expect(page.stops()).toEqual([[page.askId, 'user_new_ask']])
    expect(page.verdicts()).toEqual([])
    expect(page.island().question).toBe('')
  })
})

describe("the loop's question", () => {
  const long = 'The quarterly report that Maria sent on Monday morning'

  it('sends the picked option in full, as a follow-up', async () => {
    const page = await openWindow()
    const askId = await page.ask('open the report')
    await page.end({
      status: 'needs_user',
      why: 'plan_ask',
      question: 'Which report?',
      options: ['Annual', long],
    })
    // Replies with the label just as the island shows it, in whatever form that is. The request
    // must carry the option's complete text, and follow the ask that raised the question.
    await page.reply(page.island().choices![1]!)
    expect(page.requests()[1]).toMatchObject({ said: long, follows: askId })
  })

  it.each([
    ['on the question', 'reply'],
    ['as an ask', 'ask'],
  ] as const)('sends a password that was typed %s, and neither shows nor stores it', async (_, type) => {
    // The spy is set before the window opens, so that anything logged from the start is included
    // in the check.
    const log = vi.spyOn(console, 'log')
    const page = await openWindow()
    await page.ask('log in to the bank')
    await page.end({ status: 'needs_user', question: "What's the password?" })
    await page[type]('Hunter2')
    expect(page.requests()[1]).toMatchObject({ said: 'Hunter2', secret: true })
    await page.end({ done_basis: 'verified', steps: [stepResult({ id: 's1', tool: 'computer' })] })
    await page.wait(5000)
    const kept = [...page.stored.values(), ...page.main.calls(IPC_DOMAIN.memory, MEMORY_IPC.write)]
    // Proves that something was stored at all. Without this, the check below would also pass on an
    // empty record.
    expect(JSON.stringify(kept)).toContain('log in to the bank')
    expect(
      JSON.stringify([kept, page.main.calls(IPC_DOMAIN.island, 'jarn:island:update'), log.mock.calls]),
    ).not.toContain('Hunter2')
  })

  // The last column is what is spoken after the question. Choices that the question already names
  // are left out, whatever their case: "The annual or the budget report?" covers "Annual" and
  // "Budget". A shared first name isn't enough, so "Which Anna?" still gets both full names. Yes
  // and No are not read out for a plain yes-or-no question.
  it.each([
    ['Which report?', ['Annual', 'Budget'], ['Annual, Budget?']],
    ['Which of the reports?', ['The annual one', 'The budget'], ['The annual one, The budget?']],
    ['The annual or the budget report?', ['Annual', 'Budget'], []],
    ['Which Anna?', ['Anna Berg', 'Anna Lind'], ['Anna Berg, Anna Lind?']],
    ['Anna Berg or Anna Lind?', ['Anna Berg', 'Anna Lind'], []],
    ['Should I go on in Notes?', ['Yes', 'No'], []],
  ])('is spoken with the choices that it does not name itself: "%s"', async (question, options, named) => {
    const page = await openWindow()
    page.voice.outcome = null
    page.app.intake.submitAsk('open the report')
    await page.wait()
    page.send({ kind: 'say', line: said('question', question) })
    await page.end({ status: 'needs_user', question, options })
    await page.wait()
    const [line] = page.voice.lines
    line!.connect()
    expect(line!.spoken()).toEqual([question, ...named])
  })

  it('ends the session when nobody answers, and drops a late reply', async () => {
    const page = await openWindow()
    await page.ask('open the report')
    await page.end({ status: 'needs_user', question: 'Which report?' })
    // Ten minutes without a sign of typing. The question is gone by then, so "Annual" must not be
    // sent as an answer or as a new ask.
    await page.wait(600_000)
    await page.reply('Annual')
    expect(page.island()).toMatchObject({ question: '', active: false })
    expect(page.requests()).toHaveLength(1)
  })

  it('waits for a reply that the user is still typing', async () => {
    const page = await openWindow()
    await page.ask('write to Mara')
    await page.end({ status: 'needs_user', question: 'What should it say?' })
    // Five minutes pass in all, but each minute starts with a sign that the user is typing, which
    // keeps the question waiting. Without these signs it would be given up, as in the test before.
    for (let minute = 0; minute < 5; minute++) {
      page.main.emit(IPC_DOMAIN.island, 'guide:replying')
      await page.wait(60_000)
    }
    await page.reply('That I am late')
    expect(page.requests()[1]).toMatchObject({ said: 'That I am late' })
  })

  it('takes a name that the user typed for minutes as the name of the workspace', async () => {
    // The replies have to be in place before the window opens. With no picker available, the
    // command falls back to asking for a name on the island, and the empty list means that no
    // saved name can clash.
    const page = await openWindow((main) => {
      main.answer(IPC_DOMAIN.workspaces, 'jarn:workspaces:pick', () => ({
        available: false,
        cancelled: false,
        apps: [],
        names: [],
      }))
      main.answer(IPC_DOMAIN.workspaces, 'jarn:workspaces:preview', () => [])
      main.answer(IPC_DOMAIN.workspaces, 'jarn:workspaces:list', () => [])
    })
    await page.ask('save this workspace')
    expect(page.island().question).toBe('What should I call it?')
    for (let minute = 0; minute < 3; minute++) {
      page.main.emit(IPC_DOMAIN.island, 'guide:replying')
      await page.wait(50_000)
    }
    await page.reply('Packing')
    await page.wait()
    expect(page.main.calls(IPC_DOMAIN.workspaces, 'jarn:workspaces:save')).toEqual([['Packing', undefined]])
  })

  it('keeps a card up that tells what was not done, when nobody approved it', async () => {
    const page = await openWindow()
    const askId = await page.ask('send hello in Chat')
    await page.end({ status: 'needs_user', why: 'no_answer', question: 'Send this?', options: ['Yes', 'No'] })
    expect(page.island().choices).toEqual(['Yes', 'No'])
    // Once the time is up, the question turns into a plain statement that nothing was done, with a
    // chip to retry. The retry must follow the old ask, since "Try again" says nothing by itself.
    await page.wait(130_000)
    expect(page.island()).toMatchObject({
      question: '',
      answer: "I didn't get an answer, so I didn't do that.",
      answerChips: ['Try again'],
    })
    await page.ask('Try again')
    expect(page.requests()[1]?.follows).toBe(askId)
  })

  it('starts nothing when the user does not want to keep going', async () => {
    const page = await openWindow()
    await page.ask('tidy my desktop')
    await page.end({ status: 'budget', question: 'Out of time. Keep going?', options: ['Keep going'] })
    await page.reply('no')
    // The wait gives a late restart the chance to show up before the requests are counted.
    await page.wait(10_000)
    expect(page.requests()).toHaveLength(1)
    expect(page.island().active).toBe(false)
  })
})

describe('a next-step offer', () => {
  const next = { ask: 'list the sights of Lima', line: 'Want the main sights?' }
  // The offer travels with the answer and can be taken up only after the ask has ended, so both
  // steps happen here.
  async function answerWithOffer(page: Awaited<ReturnType<typeof openWindow>>) {
    await page.ask('what is the capital of Peru?')
    page.answer('Lima.', { next })
    await page.end({ mode: 'answer' })
  }

  it('runs its ask on a typed yes', async () => {
    const page = await openWindow()
    await answerWithOffer(page)
    expect(page.island().answer).toBe('Lima.\n\nWant the main sights?')
    await page.ask('yes please')
    // What runs is the ask stored in the offer, not the words "yes please". The exchange itself is
    // kept beside it as the offer's line followed by "Yes".
    expect(page.requests()[1]).toMatchObject({ said: next.ask, own: 'Want the main sights? Yes' })
  })

  it('is not made again right after a no', async () => {
    const page = await openWindow()
    await answerWithOffer(page)
    await page.ask('no thanks')
    expect(page.requests()).toHaveLength(1)
    // The second answer carries the same offer again, but its line must be missing from the island
    // this time.
    await answerWithOffer(page)
    expect(page.island().answer).toBe('Lima.')
  })

  it('does not take a yes once another ask has run', async () => {
    const page = await openWindow()
    await answerWithOffer(page)
    await page.ask('2 plus 2')
    await page.ask('yes')
    // The sum is answered without a request, so the yes is the second request and not the third.
    // It is sent as the bare word, which shows that the offer had lapsed even though no request
    // came between them.
    expect(page.requests()[1]?.said).toBe('yes')
  })
})

describe('a spoken yes', () => {
  it('goes to a write card ahead of the question on show', async () => {
    const page = await withCard()
    const { background } = IPC_DOMAIN
    page.main.answer(background, MAILBOX_IPC.answer, () => ({ delivered: true, detail: '' }))
    page.main.emit(background, MAILBOX_IPC.message, {
      id: 'm1',
      seq: 1,
      at: 0,
      taskId: 'connector:w1',
      source: 'connector',
      kind: 'question',
      text: 'Create issue in Tracker?',
    })
    // Two things are waiting: the delete card and the question of a background task. The yes goes
    // to the task, and one yes must not settle both, so the delete card stays up without a
    // verdict.
    page.app.intake.submitAsk('yes', { answering: true })
    expect(page.main.calls(background, MAILBOX_IPC.answer)).toEqual([['connector:w1', 'yes']])
    expect(page.verdicts()).toEqual([])
    expect(page.island().question).not.toBe('')
  })

  // The same word is treated differently depending on the flag. A yes from a capture that wasn't
  // opened for the card might be meant for something else, so it must not approve a deletion.
  it.each([
    [true, 1],
    [false, 0],
  ])('answers the card only when the capture was opened for it (%s)', async (answering, verdicts) => {
    const page = await withCard()
    page.app.intake.submitAsk('yes', { answering })
    expect(page.verdicts()).toHaveLength(verdicts)
  })
})
