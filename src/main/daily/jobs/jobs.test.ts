/*
 * Drives jobs from a spoken sentence to the stored record, the started task and the notice, under
 * a faked clock that starts at 8:00. A typical test says something to a set from `openJobs`, ends
 * the running task with `end`, and then checks the goals given to tasks (`inputs`), the `notices`
 * or the record itself. Advancing the timers lets the store's own timeout fire, while
 * `vi.setSystemTime` only moves the clock, so that `wake` or a sweep must be called by hand after
 * it. A restart is played by opening a second set on the same home folder, which reads what the
 * first one wrote.
 */
import { mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, it, onTestFinished, vi } from 'vitest'
import type { JobAct, ScheduledJob } from '../../../shared/daily/scheduled-job.ts'
import { openJobs } from './jobs.testing.ts'

/** A Tuesday morning. */
const NOW = new Date(2026, 2, 10, 8)
/**
 * Months count from zero, so 2 is March, and the time is local: `at(11, 9)` is 9:00 on the
 * Wednesday after `NOW`. Expected values must go through `toISOString`, because the records hold
 * times in that form.
 */
const at = (day: number, hour: number, minute = 0) => new Date(2026, 2, day, hour, minute)

// Only the date and the timeouts are faked. Promises and file access go on in real time, so that
// awaited reads and writes can finish without a step of the clock.
beforeEach(() => void vi.useFakeTimers({ now: NOW, toFake: ['Date', 'setTimeout', 'clearTimeout'] }))
afterEach(() => void vi.useRealTimers())

const MAIL = 'every weekday at 9, summarize my unread email'

/**
 * Leaves a job that is live and due at 9:00 today. Its trial run has used up the first input, the
 * first task and the first notice, so counts in the tests that build on it start at one.
 */
async function withMailJob() {
  const jobs = openJobs()
  await jobs.say(MAIL)
  jobs.end()
  await jobs.say('keep it')
  return jobs
}

// Follows one job through its whole life. The steps share one clock, so the expected times depend
// on the hours advanced before them.
it('tries a new job once, and runs it by itself only after the user keeps it', async () => {
  const jobs = openJobs()
  expect(await jobs.say(MAIL)).toContain(
    "Every weekday at 9:00 AM I'll summarize your unread email. I'm doing a trial run",
  )
  expect(jobs.inputs).toMatchObject([
    { goal: expect.stringContaining('THIS IS A TRIAL RUN'), title: 'Summarize my unread email' },
  ])
  expect(await jobs.say('keep it')).toContain('is still going')
  // Takes the clock from 8:00 to 10:00, past the run at 9:00. The job is not confirmed, so
  // `isArmed` leaves it out and the trial stays the only input.
  await vi.advanceTimersByTimeAsync(2 * 60 * 60_000)
  expect(jobs.inputs).toHaveLength(1)

  jobs.end()
  expect(jobs.notices).toMatchObject([
    {
      type: 'job-trial',
      body: 'You have 3 unread emails. Say "keep it" to let it run every weekday at 9:00 AM.',
      replies: ['Keep it'],
    },
  ])
  // It is 10:00 by now, so today's time is over and the next run is tomorrow's.
  expect(await jobs.say('keep it')).toBe(
    'Kept. "Summarize my unread email" is live. Next run tomorrow at 9 AM.',
  )
  expect(await jobs.say('what jobs do I have')).toContain('next tomorrow at 9:00 AM')
  // From 10:00, 23 hours end at 9:00 tomorrow, just when the run is due. The store waits an hour
  // at most per timeout, so it wakes many times on the way. The last wake falls within the two
  // minutes of grace, and so the goal does not call the run late.
  await vi.advanceTimersByTimeAsync(23 * 60 * 60_000)
  expect(jobs.inputs).toHaveLength(2)
  expect(jobs.inputs[1]!.goal).not.toMatch('late')
  // An answer that merely sounds empty is still told. Silence takes the exact phrase that the goal
  // asks for.
  jobs.end({ summary: 'nothing new.' })
  expect(jobs.notices[1]).toMatchObject({ type: 'job-result', body: 'nothing new.', actionTag: 'FYI' })
})

it('tells all that a run found, and marks where a notice is too short for it', async () => {
  const jobs = openJobs()
  await jobs.say('every hour, tell me the news')
  const summary =
    "Here are **today's** headlines:\n\n- Storm in [Lyon](https://news.example)\n- Trains are late"
  const spokenSummary = "Here are today's headlines."
  const found = "Here are today's headlines:\nStorm in Lyon\nTrains are late"
  jobs.end({ summary, spokenSummary })
  expect(jobs.notices[0]!.body).toBe(`${found}\nSay "keep it" to let it run every hour.`)
  await jobs.say('keep it')
  // The cases in turn: links and list marks lose their markup, a table becomes lines with commas
  // and loses its row of dashes, and a text of 1200 characters is cut and ends in an ellipsis. The
  // pattern allows a few characters after the last whole "News. ", since the cut may fall inside a
  // word.
  for (const [text, body] of [
    [summary, found],
    ['The prices:\n\n| Shop | Price |\n|---|--:|\n| Oak | **12 €** |', 'The prices:\nShop, Price\nOak, 12 €'],
    ['News. '.repeat(200), expect.stringMatching(/^(?:News\. )+.{0,6}…$/)],
  ]) {
    await jobs.say('run it')
    // The short spoken version is passed along each time, so that a notice made from it instead of
    // the full summary would fail here.
    jobs.end({ summary: text, spokenSummary })
    expect(jobs.notices.at(-1)).toMatchObject({ type: 'job-result', body })
  }
})

// The agreed phrase silences a scheduled run of a routine and nothing else. Trial runs, runs that
// the user starts and single runs all owe the user an answer.
it('tells nothing when the user wants to hear only of what is not so yet', async () => {
  const jobs = openJobs()
  await jobs.say('every hour, tell me once the tent is back')
  const nothing = { summary: 'Nothing to tell yet.' }
  jobs.end(nothing)
  expect(jobs.notices).toMatchObject([{ type: 'job-trial' }])
  await jobs.say('keep it')
  await vi.advanceTimersByTimeAsync(60 * 60_000)
  expect(jobs.inputs[1]!.goal).toContain(nothing.summary)
  // The phrase is compared after `normText`, so the bold marks do not matter.
  jobs.end({ summary: `**${nothing.summary}**` })
  // The one notice is still that of the trial run. The silent run is recorded as completed all the
  // same.
  expect([jobs.notices.length, jobs.job().lastRun?.status]).toEqual([1, 'completed'])
  await vi.advanceTimersByTimeAsync(60 * 60_000)
  // The whole answer must equal the phrase. Here a reason follows it, which the user has to hear,
  // so a notice is sent.
  jobs.end({ summary: 'Nothing to tell yet. The shop could not be reached.' })
  expect(jobs.notices).toHaveLength(2)
  // Whoever runs it now waits for what it finds.
  await jobs.say('run the tent job')
  expect(jobs.inputs[3]!.goal).not.toContain(nothing.summary)

  await jobs.say('in 5 minutes, check the build')
  // For a job with a single time, `#report` does not treat the phrase as silence, and so the goal
  // must not offer it either.
  await vi.advanceTimersByTimeAsync(5 * 60_000)
  expect(jobs.inputs.at(-1)!.goal).not.toContain(nothing.summary)
})

// A failed trial run is reported by the trial notice, with a reply to try again in place of "Keep
// it". It does not pass through `#countFailure`, so it does not bring the job closer to a pause.
it('offers no job whose trial run found that it cannot work', async () => {
  const jobs = openJobs()
  await jobs.say(MAIL)
  jobs.end({ success: 'failed', summary: 'Gmail is not connected.' })
  expect(jobs.notices).toMatchObject([
    {
      body: 'The trial run didn\'t work: Gmail is not connected. Say "run the Summarize my unread email job" to try it again.',
      replies: ['Run the Summarize my unread email job'],
    },
  ])
})

// A partial result counts as completed, both in the trial run and later. Otherwise a routine with
// one source out of reach would be paused after three runs.
it('keeps a job whose runs lack one of their sources', async () => {
  const jobs = openJobs()
  await jobs.say(MAIL)
  jobs.end({ success: 'partial' })
  expect(jobs.notices[0]).toMatchObject({ type: 'job-trial', replies: ['Keep it'] })
  await jobs.say('keep it')
  await jobs.say('run it now')
  jobs.end({ success: 'partial' })
  expect(jobs.notices[1]).toMatchObject({ type: 'job-result' })
  expect(jobs.job().failures).toBe(0)
})

// `handled: false` hands the sentence on to the planner. The same kind of sentence is accepted
// once it comes back with `isPlanned`, which shows that only the direct path holds back.
it('leaves a task that may need the screen and a single run that acts to the planner, and keeps the job or reminder that it makes', async () => {
  const jobs = openJobs()
  const gmail = 'every morning at 8, open Gmail and summarize unread'
  for (const said of [gmail, 'at 5, close Slack and pause the music', "at 5 pm, text Mara that I'm leaving"])
    expect(await jobs.ask(said)).toMatchObject({ handled: false })
  // The refusals above must leave no half-made job behind.
  expect(jobs.store.own()).toEqual([])
  for (const text of [gmail, 'at 5pm, remind me to close Slack and pause the music'])
    expect(await jobs.ask(text, { isPlanned: true })).toMatchObject({ ok: true })
  // The stored ask has lost its time, which lives in the trigger alone.
  expect(jobs.store.own().map(({ ask }) => ask)).toEqual([
    'open Gmail and summarize unread',
    'remind me to close Slack and pause the music',
  ])
})

it('tells back what the user says of themselves', async () => {
  const text = 'at 5pm, remind me to text Mara that I am late, and that I have my keys'
  expect((await openJobs().ask(text, { isPlanned: true })).line).toBe(
    "Got it. Today at 5:00 PM, I'll remind you to text Mara that you are late, and that you have your keys.",
  )
})

// The clock jumps from the morning of the 10th to the evening of the 12th, over three runs at
// 9:00. The first set is disposed before, so that its timer and its file take no part in what
// follows.
it('runs once, marked late, after several runs were missed', async () => {
  const before = await withMailJob()
  before.store.dispose()
  vi.setSystemTime(at(12, 20))
  // The account is signed in before the jobs are read.
  const jobs = openJobs(before.homeFolder, (store) => store.wake('resume'))
  // The stored `nextRun` is still the 10th at 9:00, which is why the goal names that day. `wake`
  // then works out the next time from now, not from the missed one, so the runs of the 11th and
  // 12th are dropped and the 13th comes next.
  jobs.store.wake('launch')
  // Advancing by nothing lets the pending promises settle, because the task is started in the
  // background after `wake` has returned.
  await vi.advanceTimersByTimeAsync(0)
  expect(jobs.inputs).toMatchObject([
    { goal: expect.stringContaining('This run is late: it was due 3/10/2026, 9:00:00 AM') },
  ])
  expect(jobs.job().nextRun).toBe(at(13, 9).toISOString())
})

it('starts a run at the next launch that Jarn could not start before it was killed', async () => {
  const before = openJobs()
  await before.say('at 3pm, check the invoice of Ben')
  const { startingFor, nextRun = '' } = before.job()
  expect(startingFor).toBeUndefined()
  // The task never starts.
  before.store.run = () => new Promise(() => {})
  // `wake` removes `nextRun` and saves `startingFor` before it waits for the run. As the replaced
  // `run` does not settle, `startingFor` stays in the file as the only trace of the due run. The
  // first set is not disposed, as after a kill.
  vi.setSystemTime(Date.parse(nextRun))
  before.store.wake('timer')
  const jobs = openJobs(before.homeFolder)
  // The first launch finds `startingFor` with no task created since then, and takes it as the due
  // time. Once the task has started, `startingFor` is deleted and `nextRun` is already gone, so
  // the second launch finds nothing due.
  for (let launch = 0; launch < 2; launch++) {
    jobs.store.wake('launch')
    await vi.advanceTimersByTimeAsync(0)
  }
  expect(jobs.inputs).toHaveLength(1)
})

// Guards the 12-hour rule in `renewNextRun`. On a machine in UTC, the run is planned for 9:00 and
// the clock says 8:00, which is 17:00 in Tokyo. The next 9:00 there is midnight UTC, 15 hours
// after the planned time. That is more than 12, so the planned run is kept.
it("keeps the day's run when the new time zone is already past its time", async () => {
  const jobs = await withMailJob()
  const planned = jobs.job().nextRun!
  const zone = process.env.TZ
  // The zone belongs to the whole process and would otherwise leak into the tests that follow.
  onTestFinished(() => {
    process.env.TZ = zone
  })
  vi.setSystemTime(Date.parse(planned) - 60 * 60_000)
  process.env.TZ = 'Asia/Tokyo'
  jobs.store.wake('timer')
  expect(jobs.job().nextRun).toBe(planned)
})

it('opens no blocked folder, neither for a new job nor for its files', async () => {
  const jobs = openJobs()
  // The folder must exist, since a folder that cannot be found gets a different answer.
  mkdirSync(join(jobs.homeFolder, 'Diary'))
  expect(await jobs.say('when a PDF lands in Diary, summarise it')).toContain('You blocked that folder')
  expect(jobs.store.list()).toEqual([])
})

it('says when a job could not be saved', async () => {
  const jobs = openJobs()
  // A folder in the place of the file makes the write fail. The job still lives in memory, and
  // `isSaved` lets the answer warn the user.
  mkdirSync(jobs.storagePath)
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  expect(await jobs.say('at 3pm, check the invoice of Ben')).toContain('only until Jarn quits')
})

// Tells a small correction of the clock from a real step back. The last run started at 9:00 on the
// 10th, and both later wakes happen before that moment.
it('runs at the next due time after the clock was set back, and repeats no run when it is only corrected', async () => {
  const jobs = await withMailJob()
  vi.setSystemTime(at(10, 9))
  jobs.store.wake('resume')
  await vi.advanceTimersByTimeAsync(0)
  // The last run lies two minutes ahead, which is less than an hour, so the next time is worked
  // out from that run and stays on the 11th. Worked out from 8:58, it would be 9:00 today again, a
  // second run.
  vi.setSystemTime(at(10, 8, 58))
  jobs.store.wake('resume')
  expect([jobs.inputs.length, jobs.job().nextRun]).toEqual([2, at(11, 9).toISOString()])
  // Now the last run lies six days ahead, far too much for a correction. `armedAt` is pulled back
  // to the present as well, and the plan moves to 9:00 on the 4th rather than waiting for the
  // 11th.
  vi.setSystemTime(at(4, 8))
  jobs.store.wake('resume')
  expect(jobs.job().nextRun).toBe(at(4, 9).toISOString())
})

it('runs a single job no second time when the user has run it before its time', async () => {
  const jobs = openJobs()
  await jobs.say('at 3pm, check the invoice of Ben')
  await jobs.say('run the invoice job')
  jobs.end()
  // Eight hours lead to 16:00, past the job's own time. A single job has no trial run, so the one
  // input is the run that the user asked for.
  await vi.advanceTimersByTimeAsync(8 * 60 * 60_000)
  expect(jobs.inputs).toHaveLength(1)
})

// A job can be kept only after a trial run. While none has started, "keep it" tries to start one,
// and it takes another "keep it" after that run to make the job live.
it('starts the trial run that could not start before, when the user wants to keep the job', async () => {
  const jobs = openJobs()
  jobs.world.refusal = 'The disk is full.'
  await jobs.say(MAIL)
  expect(await jobs.say('keep it')).toContain("couldn't start the trial run")
  jobs.world.refusal = ''
  expect(await jobs.say('keep it')).toContain('starts now')
  jobs.end()
  expect(await jobs.say('keep it')).toContain('is live')
})

it('tries a single run again when it could not start, and pauses the job after three failures', async () => {
  const jobs = openJobs()
  expect(await jobs.say('in 30 minutes, check the build')).toBe(
    "Got it. In 30 minutes (at 8:30 AM), I'll check the build.",
  )
  jobs.world.refusal = 'The disk is full.'
  // Due at 8:30, the run fails and is planned anew five minutes later, so by 8:36 the starts at
  // 8:30 and 8:35 have failed.
  await vi.advanceTimersByTimeAsync(36 * 60_000)
  expect(jobs.notices).toMatchObject([
    { type: 'job-failed', body: '"Check the build" didn\'t work this time: The disk is full.' },
    { type: 'job-failed' },
  ])
  // The third start fails at 8:40. The pause notice takes the place of a third failure notice, and
  // `pause` clears the retry time that was set just before, so no fourth start follows.
  await vi.advanceTimersByTimeAsync(5 * 60_000)
  expect([jobs.notices.length, jobs.notices[2]?.type, jobs.job().pausedReason]).toEqual([
    3,
    'job-paused',
    'failures',
  ])

  jobs.world.refusal = ''
  await jobs.say('resume the build job')
  // The job's time is long over, so `nextFor` takes the present instead, and a millisecond is
  // enough for the timer to fire. This works because a start that fails records no run: with any
  // run on record, a single job gets no next time.
  await vi.advanceTimersByTimeAsync(1)
  expect([jobs.inputs.length, jobs.job().nextRun]).toEqual([1, undefined])
  jobs.end()
  expect(await jobs.say('list my jobs')).toContain('completed')
})

it('settles a run as failed when its task is no longer listed', async () => {
  const before = openJobs()
  await before.say(MAIL)
  before.store.dispose()
  const jobs = openJobs(before.homeFolder)
  // `onTasks` takes its argument for the whole list, so a running run whose task is not in it has
  // ended.
  jobs.store.onTasks([])
  expect(jobs.notices).toMatchObject([
    { type: 'job-trial', body: expect.stringContaining('Jarn was closed') },
  ])
  // `#report` marks the trial as done however it ended, so the user can keep the job without a new
  // one.
  expect(await jobs.say('keep it')).toContain('is live')
})

it('goes on with a run that was cut off, and starts no second one beside it', async () => {
  const jobs = await withMailJob()
  await jobs.say('run the mail job')
  // `resumeRuns` picks up a paused task only if it also carries `interruptedAt`. One that is
  // paused for another reason is left alone.
  Object.assign(jobs.tasks.at(-1)!, { status: 'paused', execution: { interruptedAt: 'now' } })
  await jobs.store.resumeRuns()
  expect(jobs.control.mock.calls).toEqual([['task-2', 'resume', {}]])
  jobs.tasks.at(-1)!.status = 'running'
  // The run at 9:00 comes due while the resumed one still works, so `#isAtWork` makes `wake` skip
  // it. The two inputs are the trial run and the run that the user started.
  await vi.advanceTimersByTimeAsync(2 * 60 * 60_000)
  expect(jobs.inputs).toHaveLength(2)
})

// The list starts empty, but the unreadable content must survive under another name, or the next
// save would wipe out the user's jobs.
it('moves a damaged file aside', () => {
  const { homeFolder, storagePath, store } = openJobs()
  store.dispose()
  writeFileSync(storagePath, '[{"id":')
  const jobs = openJobs(homeFolder)
  jobs.store.wake('launch')
  const kept = readdirSync(homeFolder).find((name) => name.includes('.invalid-'))
  expect([readFileSync(join(homeFolder, kept!), 'utf8'), jobs.store.list()]).toEqual(['[{"id":', []])
})

it('runs the other jobs when one of them is damaged', async () => {
  const before = openJobs()
  await before.say('remind me every day at 9 to take my pills')
  before.store.dispose()
  const [job] = JSON.parse(readFileSync(before.storagePath, 'utf8'))
  // An unknown kind, a time that cannot be parsed and an interval without its length, each with an
  // unusable run on record.
  const damaged = [{ kind: 'yearly' }, { kind: 'once', at: 'soon' }, { kind: 'interval' }].map(
    (schedule, index) => ({ ...job, id: `${index}`, runs: [null], trigger: { kind: 'clock', schedule } }),
  )
  // The damaged jobs come first. An exception on one of them would stop the loop in `wake` before
  // the good job, whose `nextRun` would then not move on to the 11th.
  writeFileSync(before.storagePath, JSON.stringify([...damaged, job]))
  vi.setSystemTime(at(10, 9))
  const jobs = openJobs(before.homeFolder)
  jobs.store.wake('launch')
  expect(jobs.store.list().at(-1)!.nextRun).toBe(at(11, 9).toISOString())
})

// `run` sends a reminder's notice itself and records a completed run without a task, so `inputs`
// stays empty.
it('reminds without a background task or a trial run', async () => {
  const jobs = openJobs()
  expect(await jobs.say('remind me every day at 9 to take my pills')).toBe(
    "Okay. Every day at 9:00 AM I'll remind you to take your pills.",
  )
  await vi.advanceTimersByTimeAsync(60 * 60_000)
  expect(jobs.notices).toMatchObject([{ type: 'job-reminder', title: 'Reminder', body: 'Take your pills.' }])
  expect(jobs.inputs).toEqual([])
})

it('keeps one job for the same ask and schedule, and asks which one fits equally well', async () => {
  const jobs = openJobs()
  await jobs.say(MAIL)
  expect(await jobs.say(MAIL.toLowerCase())).toContain('You already have that job')
  // Both jobs would have the same name, so the question below adds the schedule to the second one.
  // The part of the day is then enough to tell them apart.
  await jobs.say('every evening, summarize my unread email')
  expect(await jobs.say('pause the email job')).toBe(
    'Which one? "Summarize my unread email" or "Summarize my unread email every day at 6:00 PM".',
  )
  expect(await jobs.say('pause the evening job')).toContain('Paused')
  expect(jobs.store.list().map(({ paused }) => paused)).toEqual([false, true])
  expect(await jobs.say('when a PDF lands in Nowhere, read it')).toContain(
    "couldn't find a folder called Nowhere",
  )
})

// Deleting cannot be undone, so a loose match only leads to a question. The full name deletes at
// once.
it('deletes no job that was named only by its part of the day or with other words', async () => {
  const jobs = openJobs()
  await jobs.say('every morning, summarize my unread email')
  for (const text of ['delete my morning routine', 'delete the morning yoga routine'])
    expect(await jobs.say(text)).toContain('Do you mean "Summarize my unread email"?')
  expect(await jobs.say('delete the Summarize my unread email job')).toContain('Deleted')
})

it('takes "the morning one" for a job only right after the jobs were listed', async () => {
  const jobs = openJobs()
  await jobs.say('every morning, summarize my unread email')
  await jobs.say('every evening, check the build')
  // Any other ask in between ends the context in which "the morning one" can mean a job.
  await jobs.ask("what's the weather?")
  expect(await jobs.ask('stop the morning one')).toMatchObject({ handled: false })
  await jobs.say('what jobs do I have')
  // Two jobs were just listed, so "it" could be either. The refusal does not use up the list: "the
  // morning one" still works right after it. At the end only one job is listed, and "it" is clear.
  expect(await jobs.ask('delete it')).toMatchObject({ handled: false })
  expect(await jobs.say('stop the morning one')).toContain('Paused "Summarize my unread email"')
  expect(await jobs.say('delete the one about the build')).toBe('Deleted "Check the build".')
  await jobs.say('what jobs do I have')
  expect(await jobs.say('delete it')).toBe('Deleted "Summarize my unread email".')
})

it('takes "it" for the job that was just made, also when its trial run has ended meanwhile', async () => {
  const jobs = openJobs()
  // Other work that is under way could claim "it" too, but the job that was just made comes first.
  jobs.world.isWorking = true
  await jobs.say('every morning, summarize my unread email')
  jobs.end()
  expect(await jobs.say('pause it')).toContain('Paused')
})

it('leaves "it" to music, to running work and to later asks', async () => {
  const jobs = await withMailJob()
  jobs.world.isPlaying = true
  expect(await jobs.ask('pause it')).toMatchObject({ handled: false })
  jobs.world.isPlaying = false
  expect(await jobs.say('pause it')).toContain('Paused')
  expect(await jobs.say('resume it')).toContain('Next run today at 9 AM')

  // An ask about something else ends the meaning of "it", so the three sentences below are left to
  // others. Naming the job works even while other work is going on.
  expect(await jobs.ask("what's the weather?")).toMatchObject({ handled: false })
  for (const text of ['delete it', 'stop that', 'run it'])
    expect(await jobs.ask(text)).toMatchObject({ handled: false })
  jobs.world.isWorking = true
  expect(await jobs.ask('stop the job')).toMatchObject({ handled: false })
  expect(await jobs.say('delete the mail job')).toBe('Deleted "Summarize my unread email".')
  // Deleting a job also dismisses the tasks of its runs, here the trial run.
  expect([jobs.dismissed, jobs.store.list()]).toEqual([['task-1'], []])
})

// Results are erased only when the user deletes the job and names them as well. Pausing does not
// erase, whatever else the sentence says.
it.each([
  ['delete the mail job', false],
  ['delete the mail job and its results', true],
  ['get rid of the mail routine with everything it found', true],
  ['pause the mail job and its results', false],
])('after "%s", has erased what the job found: %s', async (text, isErased) => {
  const jobs = openJobs()
  await jobs.say('every weekday at 9, summarize my unread email')
  jobs.end()
  // Read before the job is deleted, because there is no record to take it from afterwards.
  const { id } = jobs.job()
  await jobs.say(text)
  expect(jobs.eraseResults.mock.calls).toEqual(isErased ? [[id]] : [])
})

// The rung is checked before anything changes, so the refused call leaves the job as it was. Rung
// 2 makes it live although its trial run has not ended, because `setTrustRung` takes the choice of
// a rung from 2 up as consent.
it('keeps jobs that spend or delete on a rung that asks', async () => {
  const jobs = openJobs()
  await jobs.say('every night, delete old screenshots')
  const { id } = jobs.job()
  await expect(jobs.store.setTrustRung(id, 4)).rejects.toThrow('cannot move to Rung 3 or 4')
  expect(await jobs.store.setTrustRung(id, 2)).toMatchObject({
    confirmed: true,
    askFirst: true,
    nextRun: at(10, 21).toISOString(),
  })
  expect(await jobs.store.setTrustRung(id, 2, true)).toMatchObject({ paused: true })
  expect(jobs.job()).not.toHaveProperty('nextRun')
  expect(await jobs.store.setTrustRung('other', 2)).toBeNull()
})

it('makes room for a new job where a single run is over, and else refuses it', async () => {
  const { command, store, end } = openJobs()
  // One minute ahead of a clock that stands still here, so none of the 50 jobs runs by itself.
  const at = new Date(Date.now() + 60_000).toISOString()
  for (let count = 1; count <= 50; count++)
    await command({
      kind: 'create',
      draft: { ask: `Check order ${count}`, trigger: { kind: 'clock', schedule: { kind: 'once', at } } },
    })
  const more = (ask: string) =>
    command({
      kind: 'create',
      draft: { ask, trigger: { kind: 'clock', schedule: { kind: 'interval', everyMinutes: 60 } } },
    })
  expect(await more('Check the mail')).toMatchObject({ ok: false })
  // Index 7 holds "Check order 8". Once its run has completed, it is the only job that `isDone`
  // accepts, so `add` removes it and the count stays at 50.
  await store.run(store.own()[7]!, { dryRun: false })
  end()
  expect(await more('Check the mail')).toMatchObject({ ok: true })
  expect(store.own().map(({ ask }) => ask)).not.toContain('Check order 8')
  expect(store.own()).toHaveLength(50)
})

it('neither shows nor runs the jobs of another account', async () => {
  const jobs = openJobs()
  jobs.store.setAccount('ada')
  await jobs.say('remind me every day at 9 to call Ben')
  jobs.store.setAccount('bo')
  // The reminder comes due at 9:00 while the second account is signed in. `own` hides it, so
  // nothing is sent, and it stays due.
  await vi.advanceTimersByTimeAsync(2 * 60 * 60_000)
  expect([jobs.store.list(), jobs.notices]).toEqual([[], []])
  jobs.store.setAccount('ada')
  // `setAccount` alone starts nothing, so a wake has to follow. A reminder is sent before the
  // first `await`, and so its notice can be checked at once.
  jobs.store.wake('resume')
  expect(jobs.notices).toHaveLength(1)
  await jobs.say(MAIL)
  // The account changes while the trial run is under way. `onTasks` settles the runs of all
  // accounts, but `#tell` sends a notice only to the owner of the job.
  jobs.store.setAccount('bo')
  jobs.end()
  expect(jobs.notices).toHaveLength(1)
})

// A job takes on an owner once. Signing out does not release it again, so the second account finds
// nothing.
it('gives the jobs that were made signed out to the next account that signs in', async () => {
  const jobs = openJobs()
  await jobs.say('remind me every day at 9 to call Ben')
  const [job] = jobs.store.list()
  jobs.store.setAccount('ada')
  expect(jobs.store.list()).toMatchObject([{ id: job!.id }])
  jobs.store.setAccount(undefined)
  jobs.store.setAccount('bo')
  expect(jobs.store.list()).toEqual([])
})

/**
 * The capital letter is deliberate: the tests below name the same address in lower case, and it
 * must still match.
 */
const toAda = { service: 'mail', tool: 'mail_send_message', args: { to: 'Ada@example.com', text: 'Hello' } }

it('lets the runs of a job write without a question what the user has allowed, but not its trial runs', async () => {
  const jobs = openJobs()
  await jobs.say('every weekday at 9, send the open issues to ada@example.com and bo@example.com')
  const trial = jobs.tasks.at(-1)!
  jobs.end()
  await jobs.say('keep it')
  await jobs.say('run it')
  const run = jobs.tasks.at(-1)!
  const step = (kind: JobAct) => jobs.command({ kind, jobId: jobs.job().id })
  // The second write goes to the other address, but an offer is already open and must not be
  // replaced. "Allow" therefore covers the first address. Until then the offer permits nothing.
  jobs.store.onServiceWrite(run, toAda)
  jobs.store.onServiceWrite(run, { ...toAda, args: { to: 'bo@example.com' } })
  expect(jobs.store.standingGrantsOf(run)).toEqual([])
  expect((await step('allow')).line).toContain('no longer asks before it sends to ada@example.com')
  expect(jobs.store.standingGrantsOf(run)).toMatchObject([
    { effect: 'send', destination: 'ada@example.com', channel: 'service' },
  ])
  // The trial run's task gets nothing even now that the job is confirmed, because the task itself
  // is marked as a trial. Accepting the offer has also removed it.
  expect([jobs.store.standingGrantsOf(trial), jobs.job().offeredGrant]).toEqual([[], undefined])
  // This write is already covered, so no new offer is made.
  jobs.store.onServiceWrite(run, toAda)
  expect(jobs.job().offeredGrant).toBeUndefined()
  await step('ask')
  expect(jobs.store.standingGrantsOf(run)).toEqual([])

  await jobs.store.setTrustRung(jobs.job().id, 3)
  jobs.store.onServiceWrite(run, toAda)
  await step('allow')
  expect(jobs.store.standingGrantsOf(run)).toHaveLength(1)
  // Going down to a rung that asks drops the grants. Setting the rung that the job already has
  // would keep them.
  await jobs.store.setTrustRung(jobs.job().id, 2)
  expect(jobs.store.standingGrantsOf(run)).toEqual([])
})

it.each([
  ['a destination that the user did not name', 'send the open issues to Ben', toAda],
  ['a deletion', 'tidy the list of ada@example.com', { ...toAda, tool: 'mail_delete_message' }],
  ['a job about money', 'pay the invoice of ada@example.com', toAda],
  ['a password', 'write to ada@example.com', { ...toAda, args: { ...toAda.args, password: 'hunter2' } }],
])('offers no standing approval for %s', async (_, task, write) => {
  const jobs = openJobs()
  await jobs.say(`every weekday at 9, ${task}`)
  // The trial run's task will do, because `onServiceWrite` does not ask what kind of run it was.
  // The job is a routine without an open offer, so it is `grantForWrite` that must turn each case
  // down.
  jobs.store.onServiceWrite(jobs.tasks.at(-1)!, write)
  expect([jobs.job().ask, jobs.job().offeredGrant]).toEqual([task, undefined])
})

it('refuses standing approvals beyond the safety floor, and keeps the latest 20', async () => {
  const jobs = await withMailJob()
  const { id } = jobs.job()
  const grant = { effect: 'send', destination: 'ada', maxRung: 3 }
  for (const refused of [
    { ...grant, effect: 'delete' },
    { ...grant, destinationFrom: 'read' },
  ])
    expect(() => jobs.store.grantStanding(id, refused)).toThrow('cannot receive a standing approval')
  expect(() => jobs.store.grantStanding('none', grant)).toThrow('Job not found.')
  const first = jobs.store.grantStanding(id, grant)
  // The same effect and destination update the grant that exists, instead of adding a second one.
  expect(jobs.store.grantStanding(id, { ...grant, maxRung: 4 })).toEqual({ ...first, maxRung: 4 })
  // With these 20 there would be 21 grants, so the oldest, "ada", drops out and rooms 0 to 19
  // remain in order.
  for (let count = 0; count < 20; count++)
    jobs.store.grantStanding(id, { ...grant, destination: `room ${count}` })
  expect(jobs.job().standingGrants!.map(({ destination }) => destination)).toEqual(
    Array.from({ length: 20 }, (_, at) => `room ${at}`),
  )
})

it('renames a file once the user agrees, and never over another', async () => {
  const jobs = openJobs()
  const downloads = join(jobs.homeFolder, 'Downloads')
  mkdirSync(downloads)
  // The file has to be there before the job is made, because the trial run needs one to work on.
  writeFileSync(join(downloads, 'scan1.pdf'), 'Lease')
  expect(await jobs.say('when a PDF lands in Downloads, rename it by its title')).toContain(
    'When a PDF lands in Downloads',
  )
  // The name of the file is in the goal, and orders nothing.
  expect(jobs.inputs).toMatchObject([
    { said: ['rename it by its title'], sources: [{ path: join(downloads, 'scan1.pdf') }] },
  ])
  // The extension is added from the file itself. A trial run only shows its proposal:
  // `pendingFileAction` is set for real runs alone.
  jobs.end({ summary: 'It is a lease.\nRENAME TO: Lease' })
  expect(jobs.notices.at(-1)!.body).toMatch(
    'It is a lease. I\'d rename scan1.pdf to Lease.pdf. Say "keep it"',
  )
  await jobs.say('keep it')
  await jobs.say('run it')
  const told = jobs.notices.length
  // For a run on a file, an answer that starts with this phrase means that the file is none of the
  // job's business, and no notice is sent.
  jobs.end({ summary: 'Not a file for this job.' })
  expect(jobs.notices).toHaveLength(told)
  await jobs.say('run it')
  // The proposal is read through bold marks and quotes, and the colon in the name becomes a
  // hyphen.
  jobs.end({ summary: 'This is a lease.\n\n**RENAME TO:** "Lease: 2026"\n' })
  expect(jobs.notices.at(-1)).toMatchObject({
    type: 'job-file-action',
    body: 'I\'d rename scan1.pdf to Lease- 2026.pdf. Say "do the rename" to do it.',
    replies: ['Do the rename'],
  })
  // The target appears after the proposal was made, so its absence has to be checked at the rename
  // itself. The refused change stays waiting, which is why the same request succeeds once the
  // other file is gone.
  writeFileSync(join(downloads, 'Lease- 2026.pdf'), 'Other')
  expect(await jobs.say('do the rename')).toContain("so I didn't overwrite it")
  expect(readFileSync(join(downloads, 'Lease- 2026.pdf'), 'utf8')).toBe('Other')

  rmSync(join(downloads, 'Lease- 2026.pdf'))
  expect(await jobs.say('yes, do the rename')).toBe('Renamed it to Lease- 2026.pdf.')
  expect(readdirSync(downloads)).toEqual(['Lease- 2026.pdf'])
  expect(await jobs.say('do the rename for the PDF job')).toContain('has no change waiting')
})

// The newest proposal takes the pending place and moves the earlier one to `olderFileActions`. So
// b is renamed first, and the answer to it then offers a.
it('proposes the changes of several files one after the other', async () => {
  const jobs = openJobs()
  mkdirSync(join(jobs.homeFolder, 'Downloads'))
  await jobs.say('when a PDF lands in Downloads, rename it by its title')
  for (const name of ['a', 'b']) {
    writeFileSync(join(jobs.homeFolder, 'Downloads', `${name}.pdf`), name)
    await jobs.store.run(jobs.store.own()[0]!, {
      dryRun: false,
      file: join(jobs.homeFolder, 'Downloads', `${name}.pdf`),
    })
    jobs.end({ summary: `RENAME TO: ${name}${name}` })
  }
  expect(await jobs.say('do the rename')).toBe(
    'Renamed it to bb.pdf. I\'d rename a.pdf to aa.pdf. Say "do the rename" to do it.',
  )
  expect(await jobs.say('do the rename')).toBe('Renamed it to aa.pdf.')
})

it.each(['RENAME TO: b', 'RENAME TO: b\nMOVE TO: ~/Downloads'])(
  'starts no run of another job for a file that %j renames in its folder',
  async (summary) => {
    const jobs = openJobs()
    const downloads = join(jobs.homeFolder, 'Downloads')
    mkdirSync(downloads)
    await jobs.say('when a PDF lands in Downloads, rename it by its title')
    await jobs.say('when a file lands in Downloads, read it')
    const [renames, reads] = jobs.store.own() as [ScheduledJob, ScheduledJob]
    // Only this job watches the folder by itself. The renaming job is run by hand, so any further
    // input after the rename could only come from the reading job.
    await jobs.store.goLive(reads)
    writeFileSync(join(downloads, 'a.pdf'), 'a')
    await jobs.store.run(renames, { dryRun: false, file: join(downloads, 'a.pdf') })
    jobs.end({ summary })
    await jobs.say('do the rename')
    const before = jobs.inputs.length
    // To this job the new name looks like a new file. Two sweeps three seconds apart are what
    // starts a run for a new file in the test of a changed folder below, so the unchanged count is
    // not for want of sweeps.
    await jobs.store.folders.sweep(reads)
    vi.setSystemTime(Date.now() + 3000)
    await jobs.store.folders.sweep(reads)
    expect([readdirSync(downloads), jobs.inputs.length]).toEqual([['b.pdf'], before])
  },
)

// Keeping and deleting take the user's own words. The planner's text is passed over, even where
// the same sentence from the user would work.
it('lets the planner make jobs, but neither keep nor delete them', async () => {
  const jobs = openJobs()
  const plan = (text: string) => jobs.ask(text, { isPlanned: true })
  await jobs.say('turn on the morning brief')
  jobs.end()
  for (const text of ['keep it', 'keep the morning brief', 'delete the brief job'])
    expect((await plan(text)).handled).toBe(false)
  expect(jobs.job().confirmed).toBe(false)
  expect((await plan('every weekday at 9am, check the build')).ok).toBe(true)
})

/** Has the planner give the first job another time and task. */
const changeFirst = async (jobs: ReturnType<typeof openJobs>, text: string) =>
  (await jobs.ask(text, { isPlanned: true, changes: jobs.job().id })).line

// Quotes, capitals and a full stop do not make it another task. As only the time changes, the
// grants stay, no trial run starts, and `isPlanned` stays unset because the task is still in the
// user's own words.
it.each(['summarize my unread email', '"Summarize my unread email."'])(
  'gives a job another time when the plan repeats its task as %s, and keeps what the user allowed',
  async (task) => {
    const jobs = await withMailJob()
    const grant = { effect: 'send', destination: 'ada', maxRung: 3 }
    jobs.store.grantStanding(jobs.job().id, grant)
    expect(await changeFirst(jobs, `every weekday at 10am, ${task}`)).toBe(
      'Okay. "Summarize my unread email" now runs every weekday at 10:00 AM.',
    )
    expect(jobs.store.own()).toMatchObject([
      { confirmed: true, nextRun: at(10, 10).toISOString(), standingGrants: [grant] },
    ])
    expect([jobs.job().isPlanned, jobs.inputs.length]).toEqual([undefined, 1])
  },
)

it('gives a job that is not kept yet another time, and says that it waits to be kept', async () => {
  const jobs = openJobs()
  await jobs.say(MAIL)
  jobs.end()
  expect(await changeFirst(jobs, 'every weekday at 9:15am, summarize my unread email')).toBe(
    'Okay. Say "keep it" to let "Summarize my unread email" run every weekday at 9:15 AM.',
  )
  // `reschedule` gives a next time only to a job that is armed, so this one has none until it is
  // kept.
  expect(jobs.job()).not.toHaveProperty('nextRun')
  await jobs.say('keep it')
  expect(jobs.job().nextRun).toBe(at(10, 9, 15).toISOString())
})

it('gives a kept job another task without a trial run, and asks again for what was allowed for the old one', async () => {
  const jobs = await withMailJob()
  const { id } = jobs.job()
  jobs.store.grantStanding(id, { effect: 'send', destination: 'ada', maxRung: 3 })
  expect(
    await changeFirst(jobs, 'every weekday at 9am, summarize my unread email and tell me the news'),
  ).toBe("Okay. Every weekday at 9:00 AM I'll summarize your unread email and tell you the news.")
  expect(jobs.store.own()).toMatchObject([
    { id, name: 'Summarize my unread email and tell me', confirmed: true, trustRung: 3 },
  ])
  // What was allowed for the old task does not carry over. The single input is still the first
  // trial run.
  expect([jobs.job().standingGrants, jobs.inputs.length]).toEqual([undefined, 1])
  // The name is too short for the whole task, which stays.
  await changeFirst(jobs, 'every weekday at 8:30am, summarize my unread email and tell me')
  // The run at 8:30 falls within this hour.
  await vi.advanceTimersByTimeAsync(60 * 60_000)
  // The words are the plan's, so they count for none of the user's orders.
  expect(jobs.inputs[1]).toMatchObject({ goal: expect.stringContaining('tell me the news'), said: [] })

  // A task that deletes cannot stay on rung 3, so the change itself takes the job down to 2.
  await changeFirst(jobs, 'every weekday at 9am, delete my old email')
  expect(jobs.job()).toMatchObject({ confirmed: true, askFirst: true, trustRung: 2 })
  await jobs.say('pause the email job')
  expect(await changeFirst(jobs, 'every weekday at 9am, tell me the news')).toContain('It is still paused.')
  expect(jobs.job()).not.toHaveProperty('nextRun')
})

// Here the words that match the name are a complete task, so the ask must shrink to them. In the
// test above, the name broke off in the middle of the task, and the longer ask stayed.
it('takes a part of a task away again when the rest is just the name of the job', async () => {
  const jobs = openJobs()
  await jobs.say('every weekday at 9, tell me the weather in Oslo')
  for (const task of ['tell me the weather in Oslo and the news', 'tell me the weather in Oslo']) {
    await changeFirst(jobs, `every weekday at 9am, ${task}`)
    expect(jobs.job()).toMatchObject({ name: 'Tell me the weather in Oslo', ask: task })
  }
})

it('tries a job that is not kept yet anew with its new task, and tells nothing of the old trial run', async () => {
  const jobs = openJobs()
  await jobs.say('every weekday at 9, tell me the weather')
  expect(await changeFirst(jobs, 'every weekday at 9am, tell me the weather and the news')).toContain(
    "I'll tell you the weather and the news. I'm doing a trial run",
  )
  const [old, trial] = jobs.tasks
  // The old task reports its end only after the change. `dropTrials` has taken its run off the
  // job, so `onTasks` finds nothing to settle and tells nothing.
  Object.assign(old!, { status: 'canceled' })
  jobs.store.onTasks(structuredClone(jobs.tasks))
  expect([jobs.dismissed, jobs.notices, trial!.status]).toEqual([[old!.id], [], 'running'])
  jobs.end()
  expect(jobs.notices).toMatchObject([
    { type: 'job-trial', title: 'Trial run: Tell me the weather and the news' },
  ])
})

// Neither a reminder nor a single run had a trial run. As a routine with a task, the job needs
// one, so it is no longer confirmed and has no next time until the user keeps it.
it.each([
  ['remind me every day at 9 to check the shop', 'every day at 9am, check the shop'],
  ['at 3pm, check the shop', 'every day at 3pm, check the shop'],
])('after "%s", tries what becomes "%s"', async (said, text) => {
  const jobs = openJobs()
  await jobs.say(said)
  expect(await changeFirst(jobs, text)).toContain("I'm doing a trial run")
  expect(jobs.store.own()).toMatchObject([{ confirmed: false, lastRun: { dryRun: true } }])
  expect(jobs.job()).not.toHaveProperty('nextRun')
})

// Moving a routine to a single time would end the routine, so a second job is made beside it.
// Changing the single one again replaces it, and the count stays at two.
it('lets a single run take the place of a single run that is to come, but of no routine', async () => {
  const jobs = await withMailJob()
  await changeFirst(jobs, 'tomorrow at 11am, summarize my unread email')
  const [routine, single] = jobs.store.own() as [ScheduledJob, ScheduledJob]
  expect([routine.nextRun, single.nextRun]).toEqual([at(10, 9), at(11, 11)].map((time) => time.toISOString()))
  await jobs.ask('tomorrow at noon, summarize my unread email', { isPlanned: true, changes: single.id })
  expect(jobs.store.own().map(({ nextRun }) => nextRun)).toEqual([routine.nextRun, at(11, 12).toISOString()])
})

it('starts no runs for the files that the new folder of a job holds', async () => {
  const jobs = openJobs()
  for (const folder of ['Downloads', 'Documents']) mkdirSync(join(jobs.homeFolder, folder))
  writeFileSync(join(jobs.homeFolder, 'Documents', 'old.pdf'), 'old')
  await jobs.say('when a PDF lands in Downloads, read it')
  const [job] = jobs.store.own() as [ScheduledJob]
  await jobs.store.goLive(job)
  await changeFirst(jobs, 'when a PDF lands in Documents, read it')
  const before = jobs.inputs.length
  // The first round of sweeps records what the new folder holds already, since `reschedule` has
  // dropped the old record. Only the file that is added in the second round may start a run.
  for (const name of ['', 'new.pdf']) {
    if (name) writeFileSync(join(jobs.homeFolder, 'Documents', name), 'new')
    for (let sweep = 0; sweep < 2; sweep++) {
      await jobs.store.folders.sweep(job)
      vi.setSystemTime(Date.now() + 3000)
    }
  }
  expect(jobs.inputs.slice(before).map(({ sources }) => sources)).toEqual([
    [{ path: join(jobs.homeFolder, 'Documents', 'new.pdf') }],
  ])
})

// The routine is still found by its title after its task has changed, and turning it on resumes
// the changed job instead of making a second one.
it('knows a ready-made routine that has another task', async () => {
  const jobs = openJobs()
  await jobs.say('turn on the morning brief')
  await changeFirst(jobs, 'every weekday at 8:30am, tell me my meetings and the news')
  await jobs.say('stop the morning brief')
  await jobs.say('turn on the morning brief')
  expect(jobs.store.own()).toMatchObject([{ ask: 'tell me my meetings and the news', paused: false }])
})

it('quotes a task in another language', async () => {
  const text = 'every hour, corre os testes e diz-me porquê.'
  expect((await openJobs().ask(text, { isPlanned: true })).line).toContain(
    'Okay. Every hour: "corre os testes e diz-me porquê". I\'m doing a trial run',
  )
})

it('steers a ready-made routine by its title, and makes it when it is turned on', async () => {
  const jobs = openJobs()
  // This task shares the words "morning" and "brief" with the routine's title, but must not be
  // taken for it.
  await jobs.say('every morning, read me a brief story')
  expect((await jobs.ask('stop the morning brief')).handled).toBe(false)
  expect(await jobs.say('Hey Jarn, please turn on the morning brief')).toContain('Every weekday at 8:30 AM')
  expect(await jobs.say('stop my Morning brief')).toContain('Paused')
  expect(jobs.store.list().map(({ paused }) => paused)).toEqual([false, true])
  await jobs.say('switch the morning brief back on')
  expect(jobs.store.list().map(({ paused }) => paused)).toEqual([false, false])
  await jobs.say('turn on the end of day wrap')
  expect(jobs.store.list()).toHaveLength(3)
})
