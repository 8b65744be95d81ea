/*
 * Turns a fixed table of asks into archived work sessions of one turn each. The table holds ages,
 * which are taken off `now` on each call, so the history stays recent.
 */
import type { WorkSession } from '../../../shared/work-sessions/session.ts'
import { DATABASE_PAGE, DAY, HOUR, INBOX_PAGE, MINUTE, SECOND } from './places.ts'

/**
 * Nothing sorts these later, so they must stand in order of age: 25 minutes, 2 hours, 27 hours, 29
 * hours.
 */
const ASKS = [
  {
    age: 25 * MINUTE,
    prompt: 'open my Streaks dev workspace',
    outcome: 'Opened Xcode, Cursor, the Simulator and your Supabase tab where you left them.',
    app: 'xcode',
    urls: [DATABASE_PAGE],
  },
  {
    age: 2 * HOUR,
    prompt: 'why does my streak reset after midnight',
    outcome: 'The check used UTC midnight. It now uses the phone’s own calendar day.',
    app: 'xcode',
    urls: [],
  },
  {
    age: DAY + 3 * HOUR,
    prompt: 'give me my morning inbox briefing',
    outcome: 'Three emails need a reply today. The rest is newsletters and receipts.',
    app: 'chatgpt',
    urls: [INBOX_PAGE],
  },
  {
    age: DAY + 5 * HOUR,
    prompt: 'explain the check_ins table in Supabase',
    outcome: 'One row per habit per day you checked in. Only you can read your rows.',
    app: '',
    urls: [DATABASE_PAGE],
  },
]

/** The sample asks of the history, the newest first. */
export const tourDemoHistory = (now: number): WorkSession[] =>
  ASKS.map(({ age, prompt, urls, ...turn }, i) => {
    // Ids follow the position, so an entry put in front renumbers the rest. The first session is
    // 'tour-demo-history-1' and its turn 'tour-demo-history-1-1'.
    const id = `tour-demo-history-${i + 1}`
    // The update comes 40 seconds later, so an age below that would put it in the future.
    const at = now - age
    return {
      id,
      title: prompt,
      status: 'archived',
      createdAt: at,
      updatedAt: at + 40 * SECOND,
      turns: [{ id: `${id}-1`, at, prompt, ...turn, ok: true, subject: '', urls, route: 'engine2' }],
      summary: '',
      turnCount: 1,
      subject: '',
      lastError: '',
      lastTarget: '',
      urls: urls.map((url) => ({ url, label: '', lastSeenAt: at })),
      roadmapRef: null,
    }
  })
