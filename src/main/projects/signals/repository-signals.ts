/*
 * Reads a project folder and sums up its stack, analytics, hosting, backend, sign-in and live
 * address as short text signals. It first lists the files of the upper levels, and then reads
 * manifests, pages and key files only if they are in that list. Dependency names from the
 * JavaScript and Python manifests are merged into one list, which feeds four of the signal groups.
 * Pages are searched for analytics marks, and key files for calls to functions that measure use.
 */
import pMap from 'p-map'
import { parse as parseToml } from 'smol-toml'
import { attempt } from '../../../shared/util/attempt.ts'
import { asObject, parseJson, textOr } from '../../../shared/util/json.ts'
import { listOf, presentFields } from '../../../shared/util/present.ts'
import { entriesOf, isDir, readText } from '../../storage/read-files.ts'
import { isProtectedName } from '../files/protected-names.ts'
import { pickKeyFiles } from '../sources/key-files.ts'
import { analyticsProvidersFromSignals, detectHtmlAnalytics } from './analytics.ts'
import type { PathRules } from './project-folder.ts'

const DEPENDENCIES_MAX = 200
const LEVELS = 4
const FILES_MAX = 2000
const MANIFEST_BYTES = 256_000
const SOURCE_BYTES = 64_000
/**
 * Folders that start with a dot are skipped, except ".github" and ".circleci".
 */
const NOT_SOURCE =
  /^(?:node_modules|dist|build|out|target|vendor|coverage|__pycache__|\.(?!(?:github|circleci)$).*)$/
const PAGES = ['index.html', 'public/index.html', 'src/index.html', 'app/index.html']
const HOSTING_FILE =
  /^(?:vercel\.json|netlify\.toml|wrangler\.(?:toml|jsonc?)|render\.yaml|fly\.toml|Procfile|firebase\.json)$/
const STACK_FILE =
  /^(?:tsconfig\.json|pyproject\.toml|requirements\.txt|Cargo\.toml|go\.mod|Package\.swift|[^/]+\.xcodeproj|Gemfile|Dockerfile)$/
const BACKEND =
  /supabase|firebase|prisma|drizzle|mongoose|^pg$|mysql|sqlite|redis|express|fastify|hono|koa|@nestjs\/core|django|flask|fastapi/i
const AUTH = /(?:^|[/-])auth|clerk|passport|supertokens|jsonwebtoken|iron-session/i
/**
 * Dots belong to the name, so "posthog.capture(" gives "posthog.capture".
 */
const CALL = /\b([A-Za-z_$][\w$.]{0,60})\s*\(/g
/**
 * "trackEvent" counts as measuring, while "trackedFiles" doesn't.
 */
const MEASURES = /track(?!ed)|analytics|posthog|mixpanel|amplitude|telemetry/i

/** What the files of a project show about what it is built with. */
export interface LocalRepoSignals {
  /** "dep:" and a package, or the name of a file. */
  stack_signals: string[]
  /** "dep:" and a package, "html:" and a marker, or "fn:" and a function's name. */
  analytics_signals: string[]
  hosting_files: string[]
  /**
   * Plain dependency names, without the "dep:" of the stack signals.
   */
  backend_signals: string[]
  auth_signals: string[]
  live_url?: string
}

/** The files of the upper levels, relative, with "/" between their parts. */
export async function filesIn({ path }: PathRules, folder: string, levels = LEVELS): Promise<string[]> {
  // Goes one level at a time and sorts the files within each, so when there are more than 2000 the
  // deepest are cut.
  const files: string[] = []
  let level = ['']
  for (let depth = 0; depth < levels && level.length > 0 && files.length < FILES_MAX; depth++) {
    const entries = await pMap(
      level,
      async (parent) =>
        (await entriesOf(path.join(folder, parent))).map((entry) => ({ entry, name: parent + entry.name })),
      { concurrency: 8 },
    )
    // Protected names are removed before files and folders part ways, so a protected folder isn't
    // entered either.
    const found = entries.flat().filter(({ entry }) => !isProtectedName(entry.name))
    files.push(...found.flatMap(({ entry, name }) => (entry.isFile() ? name : [])).sort())
    // The "/" at the end lets the next level join names by simple addition: "src/" and "main.ts"
    // make "src/main.ts".
    level = found.flatMap(({ entry, name }) =>
      entry.isDirectory() && !NOT_SOURCE.test(entry.name) ? `${name}/` : [],
    )
  }
  // The loop checks the limit between levels, so the last level may have gone past it.
  return files.slice(0, FILES_MAX)
}

/**
 * "Django>=4.2" gives "django". A comment or an option such as "-r base.txt" doesn't start with a
 * letter and gives nothing.
 */
const pythonName = (requirement: unknown) =>
  /^\s*([A-Za-z][\w.-]*)/.exec(String(requirement))?.[1]?.toLowerCase()

function dependencyNames(manifest: unknown, requirements: string, pyproject: string): string[] {
  const { dependencies, devDependencies } = asObject(manifest) ?? {}
  const project = asObject(asObject(attempt(() => parseToml(pyproject)))?.project)
  const python = [...requirements.split('\n'), ...listOf(project?.dependencies)]
  // With more than 200 names the cut takes the last ones, so Python's go before those of
  // package.json.
  const names = [
    ...Object.keys(asObject(dependencies) ?? {}),
    ...Object.keys(asObject(devDependencies) ?? {}),
    ...python.flatMap((line) => pythonName(line) ?? []),
  ]
  return [...new Set(names)].slice(0, DEPENDENCIES_MAX)
}

/** Reads the signals of a project folder. Null when it is no folder. */
export async function readLocalRepoSignals(os: PathRules, folder: string): Promise<LocalRepoSignals | null> {
  const { path } = os
  if (!path.isAbsolute(folder) || !(await isDir(folder))) return null
  const files = await filesIn(os, folder)
  // A file that the listing left out, whether protected, too deep or absent, reads as empty text.
  const textOf = async (name: string, limit: number) =>
    files.includes(name) ? ((await readText(path.join(folder, name), limit)) ?? '') : ''
  const [manifestText, requirements, pyproject, cname] = await Promise.all(
    ['package.json', 'requirements.txt', 'pyproject.toml', 'CNAME'].map((name) =>
      textOf(name, MANIFEST_BYTES),
    ),
  )
  const manifest = parseJson(manifestText!)
  const names = dependencyNames(manifest, requirements!, pyproject!)
  const [pages, sources] = await Promise.all(
    [PAGES, pickKeyFiles(files)].map((group) => Promise.all(group.map((name) => textOf(name, SOURCE_BYTES)))),
  )
  // Calls are taken from the key files, not from the pages.
  const calls = sources!.flatMap((text) => [...text.matchAll(CALL)].map(([, name]) => name!))
  // The listing holds only files, so the folder's entries are added to find directories such as an
  // ".xcodeproj". Files then appear twice, which the sets below undo.
  const top = [...files, ...(await entriesOf(folder)).map(({ name }) => name)].filter(
    (name) => !name.includes('/'),
  )
  const dependencies = names.map((name) => `dep:${name}`)
  const homepage = textOr(asObject(manifest)?.homepage, '') || (cname!.trim() && `https://${cname!.trim()}`)
  return {
    stack_signals: [...dependencies, ...new Set(top.filter((name) => STACK_FILE.test(name)))],
    analytics_signals: [
      ...dependencies.filter((signal) => analyticsProvidersFromSignals([signal]).length > 0),
      ...new Set(pages!.flatMap(detectHtmlAnalytics).map((marker) => `html:${marker}`)),
      ...new Set(calls.filter((name) => MEASURES.test(name)).map((name) => `fn:${name}`)),
    ],
    hosting_files: [...new Set(top.filter((name) => HOSTING_FILE.test(name)))],
    backend_signals: names.filter((name) => BACKEND.test(name)),
    auth_signals: names.filter((name) => AUTH.test(name)),
    ...presentFields({ live_url: /^https?:\/\//i.test(homepage) && homepage }),
  }
}
