/*
 * Runs the crew workspaces on real temporary folders, with a plain project that holds one file.
 * The shared setup makes a crew of the workers qa and build and gives build the write lease that
 * apply and undo ask for. Ages are made by dating crew rows or the checkout back, so no test has
 * to wait.
 */
import {
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  symlinkSync,
  utimesSync,
  writeFileSync,
} from 'node:fs'
import { dirname, join } from 'node:path'
import { expect, it } from 'vitest'
import { tempFolder } from '../../../../tests/temp-folder.testing.ts'
import { createSurfaceLeases } from '../../leases/surface-leases.ts'
import { copiesFor } from '../../tasks/project-copy/copies.testing.ts'
import { copyInto, isInPlace, listArtifacts } from './artifacts.ts'
import { createCrewWorkspaces } from './crew-workspaces.ts'

const HOUR = 3_600_000
/**
 * Pads the number to twelve digits, so the id has the form that the search for orphaned copies
 * accepts.
 */
const idOf = (index: number) => `00000000-0000-4000-8000-${String(index).padStart(12, '0')}`

function write(...path: string[]): void {
  mkdirSync(dirname(join(...path)), { recursive: true })
  writeFileSync(join(...path), 'text\n')
}

/** A crew with a copy of a plain project folder. */
async function crewOf() {
  const home = tempFolder()
  const [folder, project] = [join(home, 'crews'), join(home, 'shop')]
  write(project, 'app.ts')
  const leases = createSurfaceLeases()
  const workspaces = createCrewWorkspaces({ folder, copies: copiesFor(home), leases })
  const paths = workspaces.crewPaths(idOf(1))
  const { path: copy } = await workspaces.createCrewWorkspace(project, paths, ['qa', 'build'])
  const writer = { crewId: idOf(1), workerId: 'build', taskId: `crew:${idOf(1)}` }
  // Apply and undo compare their caller with the holder of this key; without the lease both would
  // refuse even build.
  leases.acquire(`workspace-write:${idOf(1)}`, writer)
  return { workspaces, paths, folder, project, copy, writer }
}

it('lists the complete files that a worker left, and a bundle as one', () => {
  const folder = tempFolder()
  for (const name of [
    'report.md',
    'shots/1.png',
    'App.app/Contents/Info.plist',
    'new.md.tmp',
    'b.md.tmp-0af1',
  ])
    write(folder, name)
  // A directory entry for a link is neither file nor folder, so it is not listed although its
  // target is complete.
  symlinkSync(join(folder, 'report.md'), join(folder, 'link.md'))
  expect(listArtifacts(folder)).toEqual(['App.app', 'report.md', 'shots/1.png'])
  const names = ['App.app', 'report.md', 'shots/1.png', 'shots/*.png']
  // Each fails for a reason of its own: inside a bundle, still temporary, a link, a folder that is
  // no bundle, a step upwards, an empty part.
  const others = ['App.app/Contents/Info.plist', 'new.md.tmp', 'link.md', 'shots', 'shots/../report.md', '']
  expect([...names, ...others].filter((name) => isInPlace(folder, name))).toEqual(names)
})

it('applies and undoes the changes only for the writer', async () => {
  const { workspaces, paths, project, copy, writer } = await crewOf()
  const { crewId } = writer
  const apply = (by = writer) => workspaces.crewWriterApply(paths, crewId, by)
  // A fresh copy has no changes, so apply ends before it reaches the project, and the undo below
  // finds no applied patch.
  expect(await apply()).toEqual({ files: 0 })
  await expect(workspaces.crewWriterUndo(paths, crewId, writer)).rejects.toThrow(
    'Nothing from this crew was applied',
  )
  write(copy, 'page.ts')
  await expect(apply({ ...writer, workerId: 'qa' })).rejects.toThrow("Only the crew's writer")
  expect(existsSync(join(project, 'page.ts'))).toBe(false)
  expect(await apply()).toEqual({ files: 1 })
  expect(existsSync(join(project, 'page.ts'))).toBe(true)
  await workspaces.crewWriterUndo(paths, crewId, writer)
  expect(existsSync(join(project, 'page.ts'))).toBe(false)
})

it('puts the files of another worker into the project, but through no link and over no folder', async () => {
  const { workspaces, paths, folder, copy } = await crewOf()
  // A link among the parent folders makes the copy fail, because the file would land outside. A
  // link in the last place, like README.md, is replaced by the file itself.
  symlinkSync(folder, join(copy, 'out'))
  symlinkSync(join(folder, 'theirs.md'), join(copy, 'README.md'))
  write(copy, 'docs/guide.md')
  const made = ['README.md', 'i18n/de.json', 'out/de.json', 'docs']
  for (const name of made) write(paths.artifactsRoot, 'qa', name)
  const failed = await workspaces.placeArtifacts(paths, 'qa', [...made, 'missing.md'])
  // The file docs meets a real folder of that name, which is not removed since it is no bundle.
  // The names after a failed one are still tried.
  expect(failed).toEqual(['out/de.json', 'docs', 'missing.md'])
  expect(existsSync(join(copy, 'docs/guide.md'))).toBe(true)
  expect(['README.md', 'i18n/de.json'].map((name) => readFileSync(join(copy, name), 'utf8'))).toEqual([
    'text\n',
    'text\n',
  ])
  // Had a link been followed, one of these would now lie in the crews folder.
  expect(['theirs.md', 'de.json'].some((name) => existsSync(join(folder, name)))).toBe(false)
})

it('keeps the file of the project when that of a worker cannot be copied', async () => {
  const project = tempFolder()
  write(project, 'docs/guide.md')
  expect(await copyInto(project, 'docs/guide.md', join(project, 'missing.md'))).toBe(false)
  // The copy is first made under a temporary name, so a failure leaves the old file and no remnant
  // beside it.
  expect(readdirSync(join(project, 'docs'))).toEqual(['guide.md'])
})

it('removes the copy of an ended crew a day later, or a week later with changes, and keeps the patch', async () => {
  const { workspaces, paths, copy } = await crewOf()
  write(copy, 'page.ts')
  const prune = (hours: number, { hasChanges = true, isBusy = false } = {}) => {
    const updatedAt = new Date(Date.now() - hours * HOUR).toISOString()
    const crew = { id: idOf(1), isActive: false, updatedAt, hasChanges, taskIds: ['task'] }
    return workspaces.pruneCrewWorkspaces([crew], () => isBusy)
  }
  // Six days is within the week for changes, twenty hours within the day for none, and a busy task
  // holds back even a copy eight days old.
  expect(await prune(6 * 24)).toEqual([])
  expect(await prune(20, { hasChanges: false })).toEqual([])
  expect(await prune(8 * 24, { isBusy: true })).toEqual([])
  const [retired] = await prune(8 * 24)
  expect(retired).toMatchObject({ id: idOf(1), taskIds: ['task'] })
  expect(readFileSync(retired!.patch!, 'utf8')).toContain('page.ts')
  // The checkout is gone, but the record and the saved patch still answer the request for the
  // diff.
  expect(await workspaces.loadCrewWorkspace(paths)).toBeNull()
  expect((await workspaces.crewChangesDiff(paths)).files).toBe(1)
})

it('removes the folders of the oldest crews, and copies that belong to no crew', async () => {
  const { workspaces, folder, copy } = await crewOf()
  const old = new Date(Date.now() - 40 * 24 * HOUR)
  // The crew of this copy is missing from the list below, so only the age of the checkout counts:
  // 40 days, past the limit of 30.
  utimesSync(copy, old, old)
  const crews = Array.from({ length: 52 }, (_, index) => {
    write(folder, idOf(index + 2), 'crew.json')
    // Each crew is a second older than the one before, so of the 52 the last two, 52 and 53, fall
    // outside the 50 kept.
    const updatedAt = new Date(Date.now() - index * 1000).toISOString()
    return { id: idOf(index + 2), isActive: false, updatedAt, hasChanges: false, taskIds: [] }
  })
  await workspaces.pruneCrewWorkspaces(crews, () => false)
  expect(existsSync(copy)).toBe(false)
  expect(crews.filter(({ id }) => !existsSync(join(folder, id))).map(({ id }) => id)).toEqual([
    idOf(52),
    idOf(53),
  ])
})
