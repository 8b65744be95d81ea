/*
 * Checks how new files in a watched folder are reported for a job, and how a file gets a new name
 * or folder. The files are real and lie in temporary folders, while the clock is fake, so that
 * settling times pass at once. The sweep tests share a helper that sweeps by hand and then moves
 * the clock on. Further tests call the functions for proposals, folder names and moves directly.
 */
import { mkdirSync, readdirSync, readFileSync, rmSync, utimesSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, it, onTestFinished, vi } from 'vitest'
import { tempFolder } from '../../../../../tests/temp-folder.testing.ts'
import type { ScheduledJob } from '../../../../shared/daily/scheduled-job.ts'
import { fileTarget, moveWithoutOverwrite, proposedFileAction } from './file-changes.ts'
import { FolderJobs, type NewFile } from './folder-jobs.ts'
import { resolveFolder } from './job-folder.ts'

// Just the date and timeouts are faked, so that an awaited sweep can still read the disk.
beforeEach(() => void vi.useFakeTimers({ toFake: ['Date', 'setTimeout', 'clearTimeout'] }))
afterEach(() => void vi.useRealTimers())

/**
 * The job is never armed, so no change in the folder starts a sweep by itself.
 */
async function watchedFolder(extensions: string[] = []) {
  const folder = tempFolder()
  const found: NewFile[] = []
  const trigger = { kind: 'folder', folder, path: folder, extensions }
  // An empty `seen` makes all files new. With `undefined`, the first sweep would record them as
  // present instead.
  const job = { id: 'job', trigger, seen: [] as string[] } as ScheduledJob
  const jobs = new FolderJobs({
    isBlocked: () => false,
    liveJob: () => job,
    onFile: (_, file) => void found.push(file),
    save() {},
  })
  onTestFinished(() => jobs.dispose())
  const sweep = async (isLate?: boolean) => {
    await jobs.sweep(job, isLate)
    // As long as the settling time, which counts as over at exactly 3000 ms: a file first seen in
    // one call can be reported by the next. Setting the time fires no timers, so the sweeps that
    // are queued meanwhile do not interfere.
    vi.setSystemTime(Date.now() + 3000)
    // Emptying `found` makes each call return its own reports alone.
    return found.splice(0).map(({ file, late }) => file.slice(folder.length + 1) + (late ? ' late' : ''))
  }
  const write = (name: string, text = name) => writeFileSync(join(folder, name), text)
  return { folder, job, jobs, sweep, write }
}

it('reports each new file once it has stopped growing, the oldest first', async () => {
  const { folder, job, jobs, sweep, write } = await watchedFolder(['pdf'])
  write('old.pdf')
  await jobs.markPresent(job)
  for (const name of ['b.pdf', 'a.PDF', 'notes.txt', 'c.pdf.crdownload']) write(name)
  // The old date does not shorten the wait, which counts from the sweep that first sees the file.
  utimesSync(join(folder, 'b.pdf'), 1, 1)
  expect(await sweep()).toEqual([])
  // The new size gives the file a new key, so its wait starts over and `b.pdf` is reported alone.
  write('a.PDF', 'longer than before')
  expect(await sweep()).toEqual(['b.pdf'])
  expect(await sweep()).toEqual(['a.PDF'])
  expect(await sweep()).toEqual([])
  rmSync(join(folder, 'b.pdf'))
  // This sweep forgets the key `5 b.pdf`. Without it, the file written next, with the same name
  // and size, would count as seen.
  await sweep()
  write('b.pdf')
  // Lateness is fixed when the file is first seen, so it survives the second sweep, which is not
  // late itself.
  expect([await sweep(true), await sweep()]).toEqual([[], ['b.pdf late']])
})

it('starts no runs for the files of a large folder, however often it changes', async () => {
  const { job, jobs, sweep, write } = await watchedFolder()
  for (let count = 0; count < 3000; count++) write(`${count}.txt`)
  await jobs.markPresent(job)
  for (let count = 0; count < 6; count++) write(`new${count}.txt`)
  // A sweep reports at most five files. The sixth keeps its arrival time, so the next sweep
  // reports it without a new wait.
  expect([
    (await sweep()).length,
    (await sweep()).length,
    (await sweep()).length,
    (await sweep()).length,
  ]).toEqual([0, 5, 1, 0])
})

it('waits for a download whose name is reserved, and for a copy that has its full size from the start', async () => {
  const { folder, sweep, write } = await watchedFolder()
  write('reserved.pdf', '')
  write('copied.pdf')
  expect([await sweep(), await sweep()]).toEqual([[], ['copied.pdf']])
  write('reserved.pdf', 'content')
  await sweep()
  // The size stays the same, but the changed date restarts the wait, so two more sweeps are
  // needed.
  utimesSync(join(folder, 'reserved.pdf'), 5, 5)
  expect([await sweep(), await sweep()]).toEqual([[], ['reserved.pdf']])
})

it('starts no runs for the files of a folder that could not be read at first', async () => {
  const { folder, job, jobs, sweep, write } = await watchedFolder()
  rmSync(folder, { recursive: true })
  // Leaves `seen` undefined, so the first sweep that can read the folder records `old.txt` without
  // reporting it.
  await jobs.markPresent(job)
  mkdirSync(folder)
  write('old.txt')
  expect([await sweep(), await sweep()]).toEqual([[], []])
  write('new.txt')
  expect([await sweep(), await sweep()]).toEqual([[], ['new.txt']])
})

it('reports a file again when its run could not start, but only after the delay', async () => {
  const { folder, job, jobs, sweep, write } = await watchedFolder()
  write('a.txt')
  await sweep()
  expect(await sweep()).toEqual(['a.txt'])
  jobs.tryAgain(job, join(folder, 'a.txt'), 9000)
  // The arrival is set 6000 ms ahead, which is the delay less the settling time. The sweeps come
  // at 0, 3000, 6000 and 9000 ms, and the last is the first to find the file settled.
  expect([await sweep(), await sweep(), await sweep(), await sweep()]).toEqual([[], [], [], ['a.txt']])
})

it('looks for files although the folder keeps changing', async () => {
  const { jobs } = await watchedFolder()
  const sweep = vi.spyOn(jobs, 'sweep')
  // The calls come at 0, 400, 800 and 1200 ms. The first sets a sweep for 1000 ms, and the next
  // two leave it alone. If each call restarted the wait, no sweep would have run by 1600 ms.
  for (let count = 0; count < 4; count++) {
    jobs.queueSweep('job')
    vi.advanceTimersByTime(400)
  }
  expect(sweep).toHaveBeenCalledOnce()
})

// A proposal must begin its line and have a target, which is why the last answer has none. With
// both kinds present, the move wins and carries the new name.
it.each([
  ['Done.\nRENAME TO: Lease.pdf', { kind: 'rename', target: 'Lease.pdf' }],
  ['**MOVE TO:** `Invoices`\n\n', { kind: 'move', target: 'Invoices' }],
  ['rename to: "a"\nMOVE TO: b', { kind: 'move', target: 'b', name: 'a' }],
  ['RENAME TO:\nI would rename to: x', null],
])('reads the proposal of %j', (answer, proposal) => {
  expect(proposedFileAction(answer)).toEqual(proposal)
})

it('finds the folder that was named, and the new path of a file', () => {
  const home = tempFolder()
  const downloads = join(home, 'Downloads')
  mkdirSync(join(downloads, 'Invoices'), { recursive: true })
  mkdirSync(join(home, 'Taxes'))
  for (const name of ['downloads folder', 'Downloads', '~/Downloads', downloads])
    expect(resolveFolder(name, home)).toBe(downloads)
  expect([resolveFolder('Nowhere', home), resolveFolder(' ', home)]).toEqual([null, null])

  // On Windows, OneDrive has folders of its own in place of these, under names in the user's language.
  const documents = join(home, 'OneDrive', 'Dokumente')
  for (const folder of ['OneDrive/Dokumente/Invoices', 'Documents/Old'])
    mkdirSync(join(home, folder), { recursive: true })
  const onWindows = (name: string) => resolveFolder(name, home, { documents })
  // The system's own place for a known folder is tried first, then the path below the home folder.
  // `Documents/Old` exists only in the second.
  expect(['documents folder', 'Documents/Invoices', 'Documents/Old', 'Taxes'].map(onWindows)).toEqual([
    documents,
    join(documents, 'Invoices'),
    join(home, 'Documents', 'Old'),
    join(home, 'Taxes'),
  ])
  const toDocuments = { kind: 'move', target: 'Documents' } as const
  expect(fileTarget(join(downloads, 'scan.pdf'), toDocuments, home, { documents })).toBe(
    join(documents, 'scan.pdf'),
  )

  const target = (kind: 'move' | 'rename', name: string) =>
    fileTarget(join(downloads, 'scan.pdf'), { kind, target: name }, home)
  expect(target('rename', 'Q3/report')).toBe(join(downloads, 'Q3-report.pdf'))
  // An extension needs a letter, so `.2` stays part of the name and `.pdf` is added.
  expect(target('rename', 'Report v1.2')).toBe(join(downloads, 'Report v1.2.pdf'))
  // Slashes become dashes before the leading dots are cut, so the name cannot lead out of the
  // folder.
  expect(target('rename', '../../etc/passwd')).toBe(join(downloads, '-..-etc-passwd.pdf'))
  expect(target('move', 'Invoices')).toBe(join(downloads, 'Invoices', 'scan.pdf'))
  // `Downloads/Taxes` is tried first and does not exist, so the one in the home folder is taken.
  expect(target('move', 'Taxes')).toBe(join(home, 'Taxes', 'scan.pdf'))
  const both = { kind: 'move', target: 'Taxes', name: '2025-03-14 Nordlys' } as const
  expect(fileTarget(join(downloads, 'scan.pdf'), both, home)).toBe(
    join(home, 'Taxes', '2025-03-14 Nordlys.pdf'),
  )
  // No such folder, nothing left once the dots are cut, and a name that gives the same path again.
  expect([target('move', 'Nowhere'), target('rename', '...'), target('rename', 'scan')]).toEqual([
    null,
    null,
    null,
  ])
})

it('moves a file, but never over another', async () => {
  const folder = tempFolder()
  const [from, to] = [join(folder, 'a'), join(folder, 'b')]
  expect(await moveWithoutOverwrite(from, to)).toBe('gone')
  writeFileSync(from, 'A')
  writeFileSync(to, 'B')
  expect(await moveWithoutOverwrite(from, to)).toBe('taken')
  rmSync(to)
  expect(await moveWithoutOverwrite(from, to)).toBe('moved')
  expect([readdirSync(folder), readFileSync(to, 'utf8')]).toEqual([['b'], 'A'])
})
