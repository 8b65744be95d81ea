/*
 * Finds the ".jsonl" files written within a given age, in one folder or in all the project
 * folders, and picks the newest. The caller passes `now`, so all files of a search are measured
 * against the same moment.
 */
import { join } from 'node:path'
import { entriesOf, statusOf } from '../../../../storage/read-files.ts'
import { claudeProjectsRoot } from './project-folders.ts'

export interface SeenFile {
  path: string
  mtimeMs: number
  size: number
}

/** The transcripts in a folder that were written recently. */
export async function recentFiles(folder: string, now: number, maxAgeMs: number): Promise<SeenFile[]> {
  const names = (await entriesOf(folder)).map(({ name }) => name).filter((name) => name.endsWith('.jsonl'))
  const files = await Promise.all(
    names.map(async (name) => ({ path: join(folder, name), status: await statusOf(join(folder, name)) })),
  )
  // Drops entries without a status, those that aren't plain files, and those whose age is exactly
  // `maxAgeMs` or more.
  return files.flatMap(({ path, status }) =>
    status?.isFile() && now - status.mtimeMs < maxAgeMs
      ? [{ path, mtimeMs: status.mtimeMs, size: status.size }]
      : [],
  )
}

/**
 * Sorts the caller's array in place; only the returned slice is new.
 */
export const newestFiles = (files: SeenFile[], max: number): SeenFile[] =>
  files.sort((one, other) => other.mtimeMs - one.mtimeMs).slice(0, max)

/** The recently written transcripts of all projects. */
export async function transcriptFiles(home: string, now: number, maxAgeMs: number): Promise<SeenFile[]> {
  const root = claudeProjectsRoot(home)
  const projects = await entriesOf(root)
  return (await Promise.all(projects.map(({ name }) => recentFiles(join(root, name), now, maxAgeMs)))).flat()
}
