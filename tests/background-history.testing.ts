/*
 * Fills a user data folder with the records of finished background work, and returns the paths of
 * the files. The caller's text is put into every file, so a test can tell by searching for it
 * whether a file still holds what the user said or got. The records of the task, its outcome and
 * its messages are tied together by ids.
 */
import { mkdirSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'

/**
 * A fixed time for the finished work. The mailbox, the pack and the cached answer take the current
 * time instead, and the cached answer's ttl is one day in milliseconds.
 */
const AT = '2026-01-01T00:00:00.000Z'
/**
 * Names both the crew's folder and the run inside it.
 */
const CREW = 'c0ffee00-0000-4000-8000-000000000000'

/** Writes what finished background work leaves in the user data. Each file holds the text. Call it while Jarn is closed. */
export function writeBackgroundHistory(userData: string, text: string): string[] {
  // The task's record holds this full path, and the same file is written below under its relative
  // name.
  const report = join(userData, 'reports/general/finding.md')
  const times = { createdAt: AT, updatedAt: AT }
  const task = {
    kind: 'agent-task',
    provider: 'jarn',
    projectPath: '',
    projectName: '',
    title: text,
    goal: text,
    status: 'completed',
    summary: text,
    steps: [],
    workspaceChanges: false,
    ...times,
  }
  const run = { id: 'run', status: 'completed', startedAt: AT, endedAt: AT, dryRun: false, summary: text }
  // The daily trigger is complete, but the job is marked as paused: it is there for its past run.
  const job = {
    id: 'job',
    name: 'Weather',
    ask: 'Look up the weather',
    confirmed: true,
    paused: true,
    ...times,
    trigger: { kind: 'clock', schedule: { kind: 'daily', hour: 9, minute: 0 } },
    runs: [run],
    lastRun: run,
  }
  // The task's id "old" with a prefix. The outcome and the mailbox messages refer to the same id.
  const operation = { id: 'background:old', kind: 'background-task', status: 'completed', title: text }
  const outcome = { id: 'outcome', operationId: operation.id, title: '', text, spoken: text, state: 'away' }
  const message = { taskId: 'background:old', source: 'background', at: Date.now(), text }
  // The text goes into the address unencoded, so a single plain word fits best.
  const address = `https://geocoding-api.open-meteo.com/v1/search?name=${text}`
  const files = {
    'jobs.json': [job],
    'task-history.json': [{ ...task, id: 'old', reportPath: report }],
    'tasks/old/state.json': { workspace: { path: userData }, inbox: [text] },
    'reports/general/finding.md': text,
    'operations.json': {
      version: 1,
      operations: [{ ...operation, version: 2, startedAt: 1, updatedAt: 1 }],
      outcomes: [outcome],
    },
    'task-mailbox.json': {
      version: 1,
      messages: [
        { ...message, id: 'question', kind: 'question', seq: 1, answeredBy: 'user' },
        { ...message, id: 'result', kind: 'result', seq: 2 },
      ],
    },
    [`crews/${CREW}/crew.json`]: {
      version: 1,
      run: {
        id: CREW,
        goal: text,
        projectPath: '/',
        projectName: '',
        status: 'completed',
        ...times,
        source: 'phrase',
        workers: [],
        costUsd: 0,
        budgetUsd: 1,
        outcome: text,
      },
    },
    'atlas/packs/asked.json': { key: `name:${text}`, name: text, fetchedAt: Date.now(), empty: 'no pages' },
    'quick-answers-cache.json': [[address, { at: Date.now(), ttl: 86_400_000, json: {} }]],
  }
  // The report goes through JSON.stringify too, so its text stands in quotes. Quotes or line
  // breaks in the text would be escaped, and a plain search would miss it.
  return Object.entries(files).map(([name, content]) => {
    const path = join(userData, name)
    mkdirSync(dirname(path), { recursive: true })
    writeFileSync(path, JSON.stringify(content))
    return path
  })
}
