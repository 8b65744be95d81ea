/**
 * The routines "Morning brief", "Afternoon check-in" and "End-of-day wrap": they read the calendar and the reminders, the
 * first one also the weather, and tell what these return.
 */
import { ROUTINE_PRESETS } from '../../../src/shared/daily/routine-presets.ts'
import { asObject, parseJson } from '../../../src/shared/util/json.ts'
import { objectsOf } from '../../../src/shared/util/present.ts'
import { listWords } from '../../../src/shared/util/words.ts'
import type { ModelReply, ToolCall } from '../replies.ts'
import { type Block, type MessagesBody, textsOf, userBlocks } from '../request.ts'

/** For the place where the practice service says that the user is. */
const WEATHER = 'Current weather in Portland, Oregon'
const BRIEFS = ROUTINE_PRESETS.filter(({ category }) => category === 'brief')

interface Finished {
  call: Block
  output: string
  failed: boolean
}

/**
 * "2030-01-07T09:30:00" gives "09:30"; a date without a time gives undefined, which wordingOf
 * relies on to recognise a whole day.
 */
const timeOf = (start: unknown) => /T(\d\d:\d\d)/.exec(String(start))?.[1]

function readsOf(body: MessagesBody, routine: string): ToolCall[] {
  // A line "[now] Monday 2030-01-07 14:05" gives the day "2030-01-07" and the time "14:05".
  const [, today = '', time = ''] =
    /^\[now\] \w+ (\S+) (\d\d:\d\d)/m.exec(textsOf(userBlocks(body)).join('\n')) ?? []
  // The check-in starts at the present minute, "2030-01-07T14:05", and so leaves out the morning.
  // The other routines ask for the whole day.
  const start = routine === 'afternoon_checkin' ? `${today}T${time}` : today
  const reads = [
    { name: 'calendar_list_events', input: { start, end: today } },
    { name: 'reminders_list', input: { due_before: `${today}T23:59` } },
    ...(routine === 'morning_brief' ? [{ name: 'web_search', input: { query: WEATHER } }] : []),
  ]
  // A read whose tool the request doesn't offer is dropped, not replaced, and the later ones move
  // up.
  return reads.filter(({ name }) => body.tools.some((tool) => tool.name === name))
}

function wordingOf({ call, output, failed }: Finished): string {
  // The final period goes because morningBrief joins the parts with semicolons and sets its own.
  if (failed) return output.replace(/\.$/, '')
  const { events, reminders } = asObject(parseJson(output)) ?? {}
  if (call.name === 'web_search')
    return output.split('\n').find((line) => line.startsWith(WEATHER)) ?? 'I found no weather'
  if (call.name === 'reminders_list') {
    const titles = objectsOf(reminders).map(({ title }) => String(title))
    return titles.length > 0 ? `to do: ${listWords(titles)}` : 'no reminder is due'
  }
  // An event with a time reads "Standup at 09:30"; one without keeps its title alone.
  const meetings = objectsOf(events).map(({ title, start }) =>
    [title, timeOf(start)].filter(Boolean).join(' at '),
  )
  if (meetings.length > 0) return `Today: ${listWords(meetings)}`
  // The call's own input tells which part of the day was asked for: a start with a time means that
  // only the rest of it was read.
  const isWholeDay = !timeOf(asObject(call.input)?.start)
  return isWholeDay ? 'Your calendar is empty today' : 'Your calendar is empty for the rest of the day'
}

/** Returns undefined for another goal. */
export function morningBrief(
  goal: string,
  body: MessagesBody,
  done: readonly Finished[],
): ModelReply | undefined {
  // The ask is searched for inside the goal without its final period, so the goal may say more
  // around it.
  const routine = BRIEFS.find(({ ask }) => goal.includes(ask.replace(/\.$/, '')))
  if (!routine) return undefined
  // The number of finished calls is the position of the next one: with all tools offered, 0 reads
  // the calendar, 1 the reminders, and 2 the weather in the morning. Failed calls count too, so a
  // read is not repeated. The order in readsOf must therefore stay the same from turn to turn.
  const next = readsOf(body, routine.id)[done.length]
  if (next) return { calls: [next] }
  // A notice has room for two sentences.
  const tasks = done.filter(({ call }) => call.name !== 'web_search').map(wordingOf)
  // The weather stands apart as a sentence of its own after the tasks, as in "Today: Standup at
  // 09:30; no reminder is due. Current weather in …".
  const weather = done.filter(({ call }) => call.name === 'web_search').map(wordingOf)
  return { text: [`${tasks.join('; ')}.`, ...weather].join(' ') }
}
