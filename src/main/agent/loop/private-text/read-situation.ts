import type { Situation } from '../../../../shared/loop/situation.ts'
import { textsIn } from '../../../../shared/util/texts-in.ts'
import { isTerminalTarget } from '../../../desktop/focus/app-keys.ts'
import { type Outflow, SURROUNDINGS } from '../../../safety/outflow/outflow.ts'

/** Takes in what the planner is told of the user's surroundings. Most of it is private. */
export function readSituation(outflow: Pick<Outflow, 'read'>, situation: Situation): void {
  const { front, screen_text, earlier_screens, terminal_tail, tabs, thread } = situation
  const { windows, sessions, calendar, memory, recent_links, habits, threads, user_skills, git } = situation
  const read = (value: unknown, from = SURROUNDINGS) => outflow.read({ text: textsIn(value), from })

  if (screen_text)
    outflow.read({
      text: screen_text,
      from: front.url ?? front.app,
      kind: isTerminalTarget(front.app, '') ? 'printed' : 'private',
    })
  read(earlier_screens)
  if (terminal_tail) outflow.read({ text: terminal_tail, from: 'Terminal', kind: 'printed' })
  for (const { title, url, app } of tabs) read([title, url], url ?? app)
  // The user's own words are not held back.
  for (const { said, ...entry } of thread) {
    outflow.read({ text: said, from: SURROUNDINGS, kind: 'public' })
    read(entry)
  }
  // Each is a text of its own, because the address of the page in front says nothing about what is remembered.
  for (const value of [front, windows, sessions, calendar, memory, recent_links]) read(value)
  for (const value of [habits, threads, user_skills, git]) read(value)
}
