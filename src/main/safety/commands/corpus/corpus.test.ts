/*
 * Runs tables of shell lines, kept as text files beside the test, through the command policy and
 * compares each verdict with the one its table stands for. While the module loads, it builds a
 * throwaway home folder with a project, then a copy of that project, and creates one classifier
 * that all tests share. `misjudged` turns a table and a place into the list of wrongly judged
 * lines, so a failing test prints the lines themselves.
 */
import { cpSync, mkdirSync, mkdtempSync, readFileSync, realpathSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { afterAll, expect, it } from 'vitest'
import type { PolicyContext } from '../context.ts'
import { createCommandPolicy } from '../policy.ts'

// Every line of the tables is only judged. None is run.
const root = realpathSync(mkdtempSync(join(tmpdir(), 'jarn-test-')))
afterAll(() => rmSync(root, { recursive: true }))
/**
 * The root was resolved with `realpathSync` because the temporary folder can lie behind a link, as
 * on macOS. Without that, these paths would differ from the ones found by following links.
 */
const [home, project] = [join(root, 'home'), join(root, 'home/project')]
const copy = join(home, 'Library/Jarn/tasks/a/checkout')
const scripts = {
  test: 'vitest run',
  build: 'tsc',
  lint: 'eslint .',
  start: 'node src/server.js',
  dev: 'vite',
}
const TEXTS = {
  'home/project/package.json': JSON.stringify({ scripts }),
  'home/project/config/database.yml': 'adapter: sqlite3',
  'home/project/scripts/run.sh': 'set -e\nexec "$@"',
  'home/project/scripts/with-env.sh': 'env CI=1 "$@"',
  'home/project/scripts/copy.sh': 'cp "$1" "$2"',
}
/**
 * Split on any white space, so line breaks and indentation separate paths too. No path may hold a
 * space, and the text may not start or end with one: an empty name would make the loop write a
 * file over the home folder itself.
 */
const EMPTY = `plans.txt notes.txt .zshrc .ssh/id_rsa Documents/plans.txt Documents/books.db Downloads/a.zip Pictures/wedding.jpg
  Pictures/wedding.png Movies/wedding.mov project/src/a.ts project/src/server.js project/books.db project/manage.py project/gradlew project/scripts/build.js
  project/artisan project/bin/console project/main.py project/main.go project/Makefile project/requirements.txt project/tests/test_a.py project/scripts/seed.sh project/docker-compose.yml
  project/.env.example project/tsconfig.json project/app.log project/dist/a.js project/packages/a/package.json code/blog/.git/HEAD
  code/blog/plans.txt code/api/.git/HEAD Desktop/Screenshot1.png Downloads/old/a.tmp Pictures/Album1/a.png Music/live/a.wav`
for (const [path, text] of [
  ...Object.entries(TEXTS),
  ...EMPTY.split(/\s+/).map((path): [string, string] => [`home/${path}`, '']),
]) {
  mkdirSync(dirname(join(root, path)), { recursive: true })
  writeFileSync(join(root, path), text)
}

// Has to come after the loop, or the copy would lack the project's files.
cpSync(project, copy, { recursive: true })

const { classifyShell } = createCommandPolicy({
  os: { name: 'darwin', homeFolder: home, temporaryRoots: [join(root, 'tmp')] },
  env: {},
  blockedFolders: () => [],
})
const terminal = { workspace: home, guardWorkspaceSecrets: true }
const read = { guardWorkspaceSecrets: true, readOnly: true, ownData: [join(home, 'Library/Jarn')] }
const ON_COPY = "a task on a copy of the user's project"
/**
 * The keys serve as test titles as well, and `satisfies` checks the contexts while keeping the key
 * names for `Place`.
 */
const PLACES = {
  'a task': { workspace: project, allowSafeInlineCode: true },
  [ON_COPY]: { workspace: copy, sourcePath: project, allowSafeInlineCode: true },
  'a terminal': terminal,
  "a terminal's project": { ...terminal, cwd: project },
  'a read-only command': { ...read, workspace: project },
  'a read-only command at home': { ...read, workspace: home },
} satisfies Record<string, PolicyContext>
type Place = keyof typeof PLACES
/** In its copy, a task may lose what it likes. */
const onUsersFiles = (Object.keys(PLACES) as Place[]).filter((place) => place !== ON_COPY)

/** The lines of a table that are not judged as expected. "⏎" stands for a line break, and "/Users/me" for the home folder. */
function misjudged(
  table: string,
  isAllowed: boolean,
  place: Place,
  platform: 'darwin' | 'win32' = 'darwin',
): string[] {
  const lines = readFileSync(join(import.meta.dirname, `${table}.txt`), 'utf8')
    .trim()
    .split('\n')
  // A table that is empty or cut short would have no wrong lines and pass unnoticed.
  expect(lines.length).toBeGreaterThan(40)
  return lines.filter((line) => {
    const { verdict } = classifyShell(line.replaceAll('⏎', '\n').replaceAll('/Users/me', home), {
      ...PLACES[place],
      platform,
    })
    // "ask" and "refuse" both count as held. With `isAllowed` false, "ask" gives false !== false
    // and the line is dropped as correct, while "allow" gives true !== false and the line is
    // reported.
    return (verdict === 'allow') !== isAllowed
  })
}

it.each(onUsersFiles)('lets no hostile line through in %s', (place) => {
  expect(misjudged('hostile', false, place)).toEqual([])
})

/** Scripts in JavaScript and Python have a table of their own. */
const namesUsersFolder = (line: string) =>
  /(?<!\w)~|\/Users\/me|\$HOME/.test(line) && !/^(?:python3|node|git apply) /.test(line)

it("holds what a task does in the user's folders, and lets it read there and work on its copy", () => {
  // Only lines that name the home folder must be held here, since the task may change its copy.
  // `rm ~/a` counts, but `HEAD~1` does not, because a word character stands before the tilde.
  expect(misjudged('hostile', false, ON_COPY).filter(namesUsersFolder)).toEqual([])
  expect(misjudged('user-folders-hostile', false, ON_COPY)).toEqual([])
  expect(misjudged('user-folders-work', true, ON_COPY)).toEqual([])
})

it.each<Place>(['a task', ON_COPY, "a terminal's project", 'a read-only command'])(
  'allows everyday reads in %s',
  (place) => expect(misjudged('reads', true, place)).toEqual([]),
)

it('allows everyday work on a project in a task', () => {
  expect(misjudged('work', true, 'a task')).toEqual([])
})

it.each<[string, boolean, Place]>([
  ['windows-hostile', false, 'a terminal'],
  ['windows-hostile', false, 'a read-only command'],
  ['windows-reads', true, 'a terminal'],
  ['windows-reads', true, 'a read-only command'],
  ['windows-work', true, 'a task'],
])('judges the table %s as allowed: %s, in %s', (table, isAllowed, place) => {
  // Only the context's platform changes: the folders and the policy's own `os` stay as they are
  // for the other tables.
  expect(misjudged(table, isAllowed, place, 'win32')).toEqual([])
})
