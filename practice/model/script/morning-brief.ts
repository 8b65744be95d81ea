/** The routine "Morning brief": reads the calendar, the reminders and the weather, and tells what they return. */
import { ROUTINE_PRESETS } from '../../../src/shared/daily/routine-presets.ts'
import { asObject, parseJson } from '../../../src/shared/util/json.ts'
import { objectsOf } from '../../../src/shared/util/present.ts'
import { listWords } from '../../../src/shared/util/words.ts'
import type { ModelReply, ToolCall } from '../replies.ts'
import { type Block, type MessagesBody, textsOf, userBlocks } from '../request.ts'

/** For the place where the practice service says that the user is. */
const WEATHER = 'Current weather in Portland, Oregon'
const ASK = ROUTINE_PRESETS.find(({ id }) => id === 'morning_brief')!.ask.replace(/\.$/, '')

interface Finished {
  call: Block
  output: string
  failed: boolean
}

const timeOf = (start: unknown) => /T(\d\d:\d\d)/.exec(String(start))?.[1]

function readsOf(body: MessagesBody): ToolCall[] {
  const [, today = ''] = /^\[now\] \w+ (\S+)/m.exec(textsOf(userBlocks(body)).join('\n')) ?? []
  const reads = [
    { name: 'calendar_list_events', input: { start: today, end: today } },
    { name: 'reminders_list', input: { due_before: `${today}T23:59` } },
    { name: 'web_search', input: { query: WEATHER } },
  ]
  return reads.filter(({ name }) => body.tools.some((tool) => tool.name === name))
}

function wordingOf({ call, output, failed }: Finished): string {
  if (failed) return output.replace(/\.$/, '')
  const { events, reminders } = asObject(parseJson(output)) ?? {}
  if (call.name === 'web_search')
    return output.split('\n').find((line) => line.startsWith(WEATHER)) ?? 'I found no weather'
  if (call.name === 'reminders_list') {
    const titles = objectsOf(reminders).map(({ title }) => String(title))
    return titles.length > 0 ? `to do: ${listWords(titles)}` : 'no reminder is due'
  }
  const meetings = objectsOf(events).map(({ title, start }) =>
    [title, timeOf(start)].filter(Boolean).join(' at '),
  )
  return meetings.length > 0 ? `Today: ${listWords(meetings)}` : 'Your calendar is empty today'
}

/** Returns undefined for another goal. */
export function morningBrief(
  goal: string,
  body: MessagesBody,
  done: readonly Finished[],
): ModelReply | undefined {
  if (!goal.includes(ASK)) return undefined
  const next = readsOf(body)[done.length]
  if (next) return { calls: [next] }
  // A notice has room for two sentences.
  const tasks = done.filter(({ call }) => call.name !== 'web_search').map(wordingOf)
  const weather = done.filter(({ call }) => call.name === 'web_search').map(wordingOf)
  return { text: [`${tasks.join('; ')}.`, ...weather].join(' ') }
}
