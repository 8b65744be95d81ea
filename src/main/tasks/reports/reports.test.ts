/*
 * Checks the path from a finished task to what the user and the models see of it: the report's
 * title, the file, the plan rows, and the lookups by ask and by words. The filing test writes real
 * files into a scratch folder and then feeds the same task to the plan functions, because the
 * filer stores the report's path on the task itself. The remaining tests cover which task texts
 * may be read and how project references are removed.
 */
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, it, vi } from 'vitest'
import type { BackgroundTask } from '../../../shared/tasks/task.ts'
import { DELEGATE_DRAFT_FILE } from '../contract/project-copies.ts'
import { isTaskText } from '../own-texts.ts'
import { taskRecord } from '../records/task.testing.ts'
import { scratchFolder } from '../runtime/runtime.testing.ts'
import { reportPlanUpdate, taskResultPlanUpdate } from './plan-rows.ts'
import { createReportFiler } from './report-file.ts'
import { reportTitle } from './report-title.ts'
import { resultOfAsk, searchTaskResults } from './task-results.ts'
import { withoutServiceIds } from './without-service-ids.ts'

/**
 * The 80 repeats of 8 characters add 640, which lifts the summary over the 500 that `filesReport`
 * requires. The first sentence ends after the quoted word, so the gist can be checked exactly.
 */
const finding = `The session cookie is set without "Secure". **Two** pages are open.\n\n${'Detail. '.repeat(80)}`
/**
 * A fresh record for each call, because filing writes `reportPath` and other fields into the task.
 */
const audit = () =>
  taskRecord('0123456789', { title: 'Audit the login flow', goal: 'Audit the login flow', summary: finding })
const rootOf = () => '/code/shop'

// In the second row the goal is cut at the full stop after "(quick)", the parentheses are dropped,
// and the path keeps its last two segments, "acme/web".
it.each([
  ['Check the login', 'Audit it', 'Check the login'],
  [
    'Background task',
    'Audit the login flow in ~/code/acme/web (quick). Then report back',
    'Audit the login flow in acme/web',
  ],
  ['', 'Find the slow query and report its plan', 'Find the slow query'],
  ['', ' ', 'Report'],
])('titles the report of "%s" with the goal "%s": %s', (title, goal, expected) => {
  expect(reportTitle({ title, goal })).toBe(expected)
})

it('shortens a long goal at a word', () => {
  // The goal's first 80 characters end with "compare the". The last word is dropped even though it
  // is whole, which leaves 76 characters, and the dots make 79. The limit of 83 is 80 plus the
  // dots.
  const title = reportTitle({ title: '', goal: 'compare the frameworks '.repeat(20) })
  expect(title).toMatch(/(?:compare|the|frameworks)\.\.\.$/)
  expect(title.length).toBeLessThanOrEqual(83)
})

it('keeps a written finding as a file, which the user is asked to read', async () => {
  const onReport = vi.fn()
  const folder = scratchFolder()
  const fileReport = createReportFiler({
    folder,
    rootOf,
    onReport,
    // The file's date is taken in UTC, so this late hour still gives 2026-05-04 in every time
    // zone.
    now: () => Date.parse('2026-05-04T23:00:00Z'),
  })
  const task = audit()
  await fileReport(task)
  expect(task.reportPath).toBe(`${folder}/shop/2026-05-04-audit-the-login-flow-012345.md`)
  expect(readFileSync(task.reportPath!, 'utf8')).toContain(finding.trim())
  expect(task.reportProject).toBe('/code/shop')
  expect(onReport).toHaveBeenCalledWith(task, task.reportPath)
  expect(reportPlanUpdate(task, task.reportPath!, rootOf)).toMatchObject({
    projectId: 'path:/code/shop',
    ops: [{ key: 'report:0123456789', why: 'The session cookie is set without "Secure".', owner: 'user' }],
  })
  expect(taskResultPlanUpdate(task, rootOf)).toBeNull()

  // The same long summary, but "Fix the login" holds none of the words that ask for findings, so
  // no file is written and the result row appears instead.
  const fix = taskRecord('fix', { goal: 'Fix the login', summary: finding })
  await fileReport(fix)
  expect(fix.reportPath).toBeUndefined()
  expect(taskResultPlanUpdate(fix, rootOf)).toMatchObject({ ops: [{ key: 'result:fix', status: 'done' }] })
})

it("lets Jarn read a task's report and draft, but none of its other files", () => {
  const folders = { tasks: join(scratchFolder(), 'tasks'), reports: join(scratchFolder(), 'reports') }
  // `join` resolves the ".." parts, so two of the refused paths below lie outside the reports
  // folder.
  const mayRead = (folder: string, file: string) => isTaskText(folders, join(folder, file))
  expect(mayRead(folders.reports, 'shop/audit.md')).toBe(true)
  expect(mayRead(folders.tasks, `t1/checkout/${DELEGATE_DRAFT_FILE}`)).toBe(true)
  for (const file of ['shop/keys.json', '../settings.md', '../../notes.md'])
    expect(mayRead(folders.reports, file)).toBe(false)
  expect(mayRead(folders.tasks, 't1/checkout/secret.md')).toBe(false)
})

it('finds what became of the task that an ask started or joined', () => {
  // The crew's record comes first and has the same ask id, so the lookup must skip it to reach the
  // audit. The failed task has both texts, to show that the error wins over the summary.
  const tasks = [
    taskRecord('worker', { askId: 'a1', crew: { crewId: 'c' } as BackgroundTask['crew'] }),
    { ...audit(), askId: 'a1', joinedAskIds: ['a2'], reportPath: '/reports/audit.md' },
    taskRecord('broken', { askId: 'a3', status: 'failed', summary: 'Working', error: 'The disk is full.' }),
  ]
  const found = resultOfAsk('a1', tasks)
  expect(found).toMatchObject({ status: 'is done', reportPath: '/reports/audit.md' })
  expect(found!.gist).toMatch(/^The session cookie/)
  expect(resultOfAsk('a2', tasks)).toEqual(found)
  expect(resultOfAsk('a3', tasks)).toEqual({ status: 'has ended without success', gist: 'The disk is full.' })
  expect(resultOfAsk('a4', tasks)).toBeNull()
})

it('finds the tasks that the user started without the planner', () => {
  // The second task matches the word too, but its trigger excludes it before the ranking.
  const tasks = [
    taskRecord('one', { goal: 'Research ferries to Capri', summary: 'The last one leaves at 20:10.' }),
    taskRecord('two', { goal: 'Research ferries to Ischia', trigger: 'delegate' }),
    taskRecord('three', { goal: 'Fix the cart', status: 'running' }),
  ]
  const found = searchTaskResults('ferries', tasks)
  expect(found).toContain('that is done: Research ferries to Capri; The last one leaves at 20:10.')
  expect(found).not.toMatch(/Ischia|cart/)
  expect(searchTaskResults('hotels', tasks)).toBe('')
})

/**
 * Exactly 20 lower-case letters, the length that the patterns look for.
 */
const REF = 'abcdefghijklmnopqrst'
// The last row never mentions Supabase, so its reference stays although it stands in parentheses.
it.each([
  [`Supabase has the table (project ref ${REF}).`, 'Supabase has the table.'],
  [`Your Supabase project shop, ref: ${REF}, is paused.`, 'Your Supabase project shop, is paused.'],
  [
    `See Supabase: https://a.example/dashboard/project/${REF}/sql now`,
    'See Supabase: the Supabase dashboard now',
  ],
  [`A word (${REF}) elsewhere`, `A word (${REF}) elsewhere`],
])('leaves the name of a hosted database out of %j', (text, shown) => {
  expect(withoutServiceIds(text)).toBe(shown)
})
