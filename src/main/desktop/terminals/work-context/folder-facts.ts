/*
 * Describes a project's folder: its technology, notable packages, git state and any linked
 * Supabase project. `folderFacts` runs two git commands and reads package.json at the same time,
 * then derives short values from the three results. Disk and git are reached through the
 * FolderReader that the caller hands in.
 */
import { basename, isAbsolute, join } from 'node:path'
import type { LinkedSupabaseProject } from '../../../../shared/coding/work-context.ts'
import { asObject } from '../../../../shared/util/json.ts'
import type { FolderReader } from '../../folder-reader.ts'

const GIT_OUTPUT_MAX_BYTES = 1024 * 1024
const BRANCH_MAX = 40
const COMMIT_MAX = 70
const NOTABLE_MAX = 5
const LINK_FOLDERS_MAX = 11
const LINK_FILE_MAX_BYTES = 128

const FRAMEWORKS = ['electron', 'next', 'expo', 'vite']
const STACK_FILES = [
  ['Cargo.toml', 'rust'],
  ['pyproject.toml', 'python'],
  ['requirements.txt', 'python'],
  ['go.mod', 'go'],
] as const
/**
 * The order of this table, not that of the manifest, decides which five labels remain when more of
 * them match.
 */
const NOTABLE_DEPS: readonly [RegExp, string][] = [
  [/^@supabase\//, 'Supabase'],
  [/^(?:stripe$|@stripe\/)/, 'Stripe'],
  [/^firebase/, 'Firebase'],
  [/^(?:prisma$|@prisma\/)/, 'Prisma'],
  [/^drizzle-orm$/, 'Drizzle'],
  [/^@clerk\//, 'Clerk'],
  [/^@anthropic-ai\//, 'Anthropic'],
  [/^openai$/, 'OpenAI'],
  [/^@sentry\//, 'Sentry'],
  [/^tailwindcss$/, 'Tailwind'],
]

/** Null when the folder has no readable manifest. */
async function readPkgDeps(folders: FolderReader, folder: string): Promise<string[] | null> {
  try {
    const { dependencies, devDependencies } = JSON.parse(
      (await folders.text(join(folder, 'package.json'))) ?? '',
    )
    return Object.keys({ ...asObject(dependencies), ...asObject(devDependencies) })
  } catch {
    // Null makes `stackHint` look for other manifests, whereas an empty list already means "node".
    // An absent file ends here too, since parsing an empty text throws.
    return null
  }
}

async function stackHint(folders: FolderReader, folder: string, deps: string[] | null): Promise<string> {
  if (deps) return FRAMEWORKS.filter((name) => deps.includes(name)).join('+') || 'node'
  for (const [file, stack] of STACK_FILES) if (await folders.exists(join(folder, file))) return stack
  return ''
}

/** The git state and the technology of a project's folder. */
export async function folderFacts(folders: FolderReader, folder: string) {
  const git = (timeoutMs: number, ...args: string[]) =>
    folders.git(folder, args, { timeoutMs, maxBytes: GIT_OUTPUT_MAX_BYTES })
  const [status, subject, deps] = await Promise.all([
    git(900, 'status', '--porcelain', '--branch'),
    git(700, 'log', '-1', '--format=%s'),
    readPkgDeps(folders, folder),
  ])
  const notable = NOTABLE_DEPS.filter(([pattern]) => deps?.some((name) => pattern.test(name)))
  // The status line `## main...origin/main [ahead 1]` gives the branch "main", and the lines ` M
  // a.ts` and `?? b.ts` below it count as 2 dirty files.
  return {
    stack: await stackHint(folders, folder, deps),
    notableDeps: notable.slice(0, NOTABLE_MAX).map(([, label]) => label),
    // A commit without a branch is "HEAD (no branch)".
    branch: (/^## (\S+?)(?:\.{3}.*)?$/m.exec(status)?.[1] ?? '').slice(0, BRANCH_MAX),
    dirtyFiles: status.split('\n').filter((line) => line.trim() && !line.startsWith('## ')).length,
    lastCommit: subject.trim().slice(0, COMMIT_MAX),
  }
}

async function linkedProject(folders: FolderReader, folder: string): Promise<LinkedSupabaseProject[]> {
  const path = join(folder, 'supabase', '.temp', 'project-ref')
  const projectRef = (await folders.text(path, LINK_FILE_MAX_BYTES))?.trim() ?? ''
  // Only a text of exactly 20 lowercase letters or digits counts as a link. The result is a list
  // of none or one, so that the caller can flatten it.
  return /^[a-z\d]{20}$/.test(projectRef) ? [{ projectName: basename(folder), projectRef }] : []
}

export async function linkedSupabaseProjects(
  reader: FolderReader,
  folders: readonly string[],
): Promise<LinkedSupabaseProject[]> {
  // Duplicates are removed before the cut, so they use up none of the 11 places. Earlier folders
  // win, which makes the caller's order matter.
  const distinct = [...new Set(folders.filter((folder) => isAbsolute(folder)))].slice(0, LINK_FOLDERS_MAX)
  return (await Promise.all(distinct.map((folder) => linkedProject(reader, folder)))).flat()
}
