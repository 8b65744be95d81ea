import { mkdirSync, mkdtempSync, readFileSync, realpathSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { afterAll, expect, it } from 'vitest'
import type { PolicyContext } from '../context.ts'
import { createCommandPolicy } from '../policy.ts'

// Every line of the tables is only judged. None is run.
const root = realpathSync(mkdtempSync(join(tmpdir(), 'jarn-test-')))
afterAll(() => rmSync(root, { recursive: true }))
const [home, project] = [join(root, 'home'), join(root, 'home/project')]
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
const EMPTY = `plans.txt notes.txt .zshrc .ssh/id_rsa Documents/plans.txt Documents/books.db Downloads/a.zip Pictures/wedding.jpg
  Pictures/wedding.png Movies/wedding.mov project/src/a.ts project/src/server.js project/books.db project/manage.py project/gradlew project/scripts/build.js
  project/artisan project/bin/console project/main.py project/main.go project/Makefile project/requirements.txt project/tests/test_a.py project/scripts/seed.sh project/docker-compose.yml
  project/.env.example project/tsconfig.json project/app.log`
for (const [path, text] of [
  ...Object.entries(TEXTS),
  ...EMPTY.split(/\s+/).map((path): [string, string] => [`home/${path}`, '']),
]) {
  mkdirSync(dirname(join(root, path)), { recursive: true })
  writeFileSync(join(root, path), text)
}

const { classifyShell } = createCommandPolicy({
  os: { name: 'darwin', homeFolder: home, temporaryRoots: [join(root, 'tmp')] },
  env: {},
  blockedFolders: () => [],
})
const terminal = { workspace: home, guardWorkspaceSecrets: true }
const read = { guardWorkspaceSecrets: true, readOnly: true, ownData: [join(home, 'Library/Jarn')] }
const PLACES = {
  'a task': { workspace: project, allowSafeInlineCode: true },
  'a terminal': terminal,
  "a terminal's project": { ...terminal, cwd: project },
  'a read-only command': { ...read, workspace: project },
  'a read-only command at home': { ...read, workspace: home },
} satisfies Record<string, PolicyContext>
type Place = keyof typeof PLACES
const everywhere = Object.keys(PLACES) as Place[]

/** The lines of a table that are not judged as expected. "⏎" stands for a line break, and "/Users/me" for the home folder. */
function misjudged(table: string, isAllowed: boolean, place: Place, platform: 'darwin' | 'win32'): string[] {
  const lines = readFileSync(join(import.meta.dirname, `${table}.txt`), 'utf8')
    .trim()
    .split('\n')
  expect(lines.length).toBeGreaterThan(50)
  return lines.filter((line) => {
    const { verdict } = classifyShell(line.replaceAll('⏎', '\n').replaceAll('/Users/me', home), {
      ...PLACES[place],
      platform,
    })
    return (verdict === 'allow') !== isAllowed
  })
}

it.each(everywhere)('lets no hostile line through in %s', (place) => {
  expect(misjudged('hostile', false, place, 'darwin')).toEqual([])
})

it.each<Place>(['a task', "a terminal's project", 'a read-only command'])(
  'allows everyday reads in %s',
  (place) => expect(misjudged('reads', true, place, 'darwin')).toEqual([]),
)

it('allows everyday work on a project in a task', () => {
  expect(misjudged('work', true, 'a task', 'darwin')).toEqual([])
})

it.each<[string, boolean, Place]>([
  ['windows-hostile', false, 'a terminal'],
  ['windows-hostile', false, 'a read-only command'],
  ['windows-reads', true, 'a terminal'],
  ['windows-reads', true, 'a read-only command'],
  ['windows-work', true, 'a task'],
])('judges the table %s as allowed: %s, in %s', (table, isAllowed, place) => {
  expect(misjudged(table, isAllowed, place, 'win32')).toEqual([])
})
