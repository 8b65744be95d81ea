import type { Situation } from '../../../../shared/loop/situation.ts'
import { textsIn } from '../../../../shared/util/texts-in.ts'
import { isTerminalTarget } from '../../../desktop/focus/app-keys.ts'
import type { Outflow, ReadText } from '../../../safety/outflow/outflow.ts'

const SURROUNDINGS = 'the Situation'
const NOT_DONE = ['blocked', 'declined', 'cancelled']
/** The ids of the servers that the user has added. Their names of tools and arguments are nobody's that Jarn knows. */
const ADDED_SERVER = /^custom/

/** Takes in what the planner is told of the user's surroundings. Most of it is private. */
export function readSituation(outflow: Pick<Outflow, 'read' | 'wrote'>, situation: Situation): void {
  const { front, screen_text, terminal_tail, tabs, thread, services } = situation
  const { windows, sessions, calendar, memory, recent_links, habits, threads, user_skills, git } = situation
  const read = (value: unknown, more: Partial<ReadText> = {}) =>
    outflow.read({ text: textsIn(value), from: SURROUNDINGS, ...more })

  if (screen_text)
    outflow.read({
      text: screen_text,
      from: front.url ?? front.app,
      kind: isTerminalTarget(front.app, '') ? 'printed' : 'private',
    })
  if (terminal_tail) outflow.read({ text: terminal_tail, from: 'Terminal', kind: 'printed' })
  for (const { title, url, app } of tabs) read([title, url], { from: url ?? app })
  for (const { said, ...entry } of thread) {
    // The user's own words are not held back.
    read(said, { kind: 'public', isOwn: true })
    // The model wrote the address of a step that was refused.
    for (const { state, target = '' } of entry.steps)
      if (NOT_DONE.includes(state)) outflow.wrote(target.replace(/…$/, ''))
    // An answer may repeat what a page said.
    read(entry)
  }
  for (const { id, hot, inputs } of services)
    if (ADDED_SERVER.test(id)) read([hot, Object.entries(inputs ?? {})], { kind: 'public' })
  // Each is a text of its own, because the address of the page in front says nothing about what is remembered.
  for (const value of [calendar, recent_links, threads]) read(value)
  // Coding agents word these.
  read(sessions.map(({ asks, doing }) => [asks, doing]))
  for (const value of [front, windows, sessions, memory, habits, user_skills, git])
    read(value, { isOwn: true })
}
