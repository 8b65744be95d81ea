// `since` is the launch time as ISO text. Handle ids from before it name windows and tabs of another run.

import {
  type FocusItem,
  SITUATION_ID,
  type ThreadEntry,
  type ThreadStep,
} from '../../../../shared/loop/situation.ts'
import { READ_TOOLS } from '../../../../shared/loop/steps.ts'
import { ellipsize } from '../../../../shared/util/cut-text.ts'
import { presentFields } from '../../../../shared/util/present.ts'

const CONVERSATION_GAP_MS = 10 * 60_000
const FOCUS_MAX = 16
const ABOUT_MAX = 100
const DATA_READS = [...READ_TOOLS, 'service', 'files', 'run']

type Mention = Pick<FocusItem, 'id' | 'phrase' | 'about'>

/** What became of a step when the application quit. A running one may have had its effect. */
function afterQuit({ sent, ...step }: ThreadStep): ThreadStep {
  if (step.state === 'awaiting_confirm') return { ...step, state: 'cancelled' }
  return { ...step, ...(sent && { sent }), state: step.state === 'running' ? 'unverified' : step.state }
}

const isBefore = ({ at }: ThreadEntry, since: string): boolean => !!at && at < since

export function withoutStaleIds(thread: readonly ThreadEntry[], since = ''): ThreadEntry[] {
  return thread.map((entry) => {
    if (!isBefore(entry, since)) return entry
    const { focus: _stale, ...kept } = entry
    const steps = entry.steps.map(({ target = '', ...step }) => ({
      ...afterQuit(step),
      ...(!SITUATION_ID.test(target) && presentFields({ target })),
    }))
    // An ask that was running when the application quit has no "end" entry.
    return { ...kept, steps, status: entry.status === 'running' ? 'stopped' : entry.status }
  })
}

/** The index of the first ask of the current conversation; the thread's length when there is none. */
export function conversationStart(thread: readonly ThreadEntry[], since = '', now?: number): number {
  let next = now
  for (let index = thread.length - 1; index >= 0; index--) {
    const entry = thread[index]!
    const at = Date.parse(entry.at)
    if (isBefore(entry, since) || (next !== undefined && next - at > CONVERSATION_GAP_MS)) return index + 1
    if (!Number.isNaN(at)) next = at
  }
  return 0
}

function mentionsOf({ focus = [], steps, outputs, spoken }: ThreadEntry): Mention[] {
  const handles = steps
    .filter(
      ({ target = '', state }) => SITUATION_ID.test(target) && ['verified', 'unverified'].includes(state),
    )
    .map(({ target }) => ({ id: target! }))
  const readData = steps.some(({ tool, state }) => DATA_READS.includes(tool) && state === 'verified')
  const answer = readData && outputs.find(({ kind }) => kind === 'text')
  return [
    ...focus,
    ...handles,
    ...(answer ? [{ id: answer.id, about: ellipsize(spoken || answer.title, ABOUT_MAX) }] : []),
  ]
}

/** What the recent asks were about, newest first, so that "it" and "the first one" can be resolved. */
export function focusOf(thread: readonly ThreadEntry[], since = '', now?: number): FocusItem[] {
  const start = conversationStart(thread, since, now)
  const items = new Map<string, Mention & { ask_id: string }>()
  const firstMentions = new Set<string>()
  for (const [index, entry] of thread.entries()) {
    if (isBefore(entry, since)) continue
    for (const { id, phrase, about } of mentionsOf(entry)) {
      const earlier = items.get(id)
      const keptPhrase = phrase || (earlier?.ask_id === entry.ask_id && earlier.phrase)
      items.delete(id)
      items.set(id, { id, ask_id: entry.ask_id, ...presentFields({ phrase: keptPhrase, about }) })
      if (index >= start) firstMentions.add(id)
    }
  }
  const kept = [...items.values()].slice(-FOCUS_MAX).reverse()
  const order = [...firstMentions].filter((id) => kept.some((item) => item.id === id))
  return kept.map((item, index) => ({
    ...item,
    recency: index + 1,
    ...(index === 0 && { latest: true }),
    ...(order.includes(item.id) ? { order: order.indexOf(item.id) + 1 } : { earlier: true }),
  }))
}
