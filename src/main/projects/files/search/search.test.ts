/*
 * Builds a small project in a temporary folder for each test and checks `nodeSearch` against it.
 * The first table runs each search through ripgrep as well, so the real program decides what is
 * right and the written expectation only pins part of the answer. The later tables feed `rg` and
 * `grep` command lines through `parseSearchArgs`, including those it must refuse by throwing. The
 * last tests cover the limits: large files, an early stop and patterns that are costly to match.
 */
import { execFileSync } from 'node:child_process'
import { mkdirSync, symlinkSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { beforeEach, expect, it } from 'vitest'
import { tempFolder } from '../../../../../tests/temp-folder.testing.ts'
import { bundledToolDirectories, findRipgrep, ripgrepArgv } from './ripgrep.ts'
import { parseSearchArgs } from './search-arguments.ts'
import { nodeSearch } from './search-files.ts'
import { type SearchSpec, typedSearchSpec } from './search-spec.ts'

/**
 * Each entry stands for one rule. `/local` is anchored, so `local/x.ts` is ignored but
 * `src/deep/local/c.md` is not, and `!keep.log` takes one file back out of `*.log`. No expected
 * list holds `.env` or `deploy.pem`, although `.gitignore` names neither. `b.test.ts` has CRLF
 * line ends, and `image.bin` has a NUL byte, which marks it as binary.
 */
const FILES: Record<string, string> = {
  '.gitignore': 'dist/\n/local\n*.log\n!keep.log\n',
  '.env': 'needle=1\n',
  '.github/ci.yml': 'needle: hidden\n',
  Makefile: 'needle:\n\techo needle\n',
  'deploy.pem': 'needle\n',
  'dist/app.js': 'needle\n',
  'build/tool.ts': 'needle in a folder that git tracks\n',
  'keep.log': 'needle\n',
  'local/x.ts': 'needle\n',
  'other.log': 'needle\n',
  'src/a.ts': 'one\nneedle one\ntwo\nneedle(two)\nneedles\nlast\n',
  'src/deep/b.test.ts': 'Needle größe\r\nneedle-größe\r\n',
  'src/deep/local/c.md': 'aneedle Größe\n',
  'src/image.bin': 'needle\0',
}

let root: string
beforeEach(() => {
  root = tempFolder()
  for (const [path, text] of Object.entries(FILES)) {
    mkdirSync(dirname(join(root, path)), { recursive: true })
    writeFileSync(join(root, path), text)
  }
  // A folder outside the root, reachable only through a symbolic link. Its file contains the
  // needle, so following the link would add a path that no list expects.
  const outside = tempFolder()
  writeFileSync(join(outside, 'secret.ts'), 'needle')
  symlinkSync(outside, join(root, 'linked'))
  // ripgrep obeys ".gitignore" only in a repository.
  mkdirSync(join(root, '.git'))
})

const program = findRipgrep('linux', '', bundledToolDirectories({ resources: '', application: '' }))!

/** What ripgrep finds, in the order of the other search. */
function ripgrep(spec: SearchSpec): string {
  const args = [...ripgrepArgv(spec)]
  // The option has to stand before `--`, because ripgrep reads what follows that as pattern and
  // paths. Splicing works on the copy made above.
  args.splice(args.indexOf('--'), 0, '--sort', 'path')
  try {
    const output = execFileSync(program, args, { cwd: root, encoding: 'utf8' })
    // Evens out differences of form only: the leading `./`, the carriage return that CRLF files
    // leave at a line's end, and the `--` lines between groups of context.
    return output.replace(/^\.\//gm, '').replace(/\r$/gm, '').replace(/^--\n/gm, '').trimEnd()
  } catch {
    // ripgrep exits with status 1 when nothing matches, which `execFileSync` reports by throwing.
    return 'No matches.'
  }
}

// A string here is a part that the answer must contain, not the whole of it: the search for `one`
// also prints `src/a.ts:1:one` before the two lines given.
it.each<[object, string | RegExp]>([
  [{ pattern: 'needle' }, /^build\/tool\.ts:1:.*\nkeep\.log:1:needle\nMakefile:1:|^build/],
  [{ pattern: 'needle', type: 'make' }, 'Makefile:1:needle:\nMakefile:2:\techo needle'],
  [{ pattern: 'needle', word: true, path: 'src/a.ts' }, 'src/a.ts:2:needle one\nsrc/a.ts:4:needle(two)'],
  [{ pattern: 'needle(two)', fixed: true }, 'src/a.ts:4:needle(two)'],
  [
    { pattern: 'größe', case: 'smart', type: ['ts', 'md'] },
    /^src\/deep\/b\.test\.ts:1:.*\n.*:2:.*\nsrc\/deep\/local\/c\.md:1:/,
  ],
  [{ pattern: 'one', path: 'src', context: 1 }, 'src/a.ts:2:needle one\nsrc/a.ts-3-two'],
  [{ pattern: 'needle', glob: ['*.ts', '!src/**'], filesOnly: true }, 'build/tool.ts'],
  [{ pattern: 'needle', glob: '*.test.ts', filesOnly: true }, 'src/deep/b.test.ts'],
  [{ pattern: 'hidden' }, 'No matches.'],
])('finds the same as ripgrep for %j', async (input, expected) => {
  const spec = typedSearchSpec(input as Record<string, unknown>)
  const found = await nodeSearch(root, spec)
  // Both answers are compared as sorted lines, so the order of files may differ between the two
  // searches. The check against `expected` below uses the unsorted answer.
  const sorted = (text: string) => text.split('\n').sort().join('\n')
  expect(sorted(found)).toBe(sorted(ripgrep(spec)))
  expect(found).toMatch(expected)
})

// Lines are split at single spaces, so no argument here can contain one. In the basic syntax of
// `grep`, `(` is a plain character and `\|` separates alternatives, whereas `egrep` groups with
// `(one|two)`.
it.each([
  [
    'rg',
    'needle --hidden',
    [
      '.github/ci.yml',
      'Makefile',
      'build/tool.ts',
      'keep.log',
      'src/a.ts',
      'src/deep/b.test.ts',
      'src/deep/local/c.md',
    ],
  ],
  ['rg', '-il -g !src NEEDLE', ['Makefile', 'build/tool.ts', 'keep.log']],
  ['grep', String.raw`-rl needle(\|größe\b src`, ['src/a.ts', 'src/deep/b.test.ts']],
  ['grep', '-rnw --include=*.ts -e two', ['src/a.ts']],
  ['egrep', '-rl (one|two) src/a.ts', ['src/a.ts']],
  ['grep', '-r hidden', ['.github/ci.yml']],
])('understands %s %s', async (command, line, files) => {
  // Forcing `filesOnly` reduces every answer to paths, so one kind of expectation serves commands
  // with and without `-l`.
  const spec = { ...parseSearchArgs(command, line.split(' ')), filesOnly: true }
  expect((await nodeSearch(root, spec)).split('\n').sort()).toEqual([...files].sort())
})

it('shows as many lines around a match as a command line asks for', () => {
  // In the bundle `-rA`, the last letter takes its value from the next argument.
  expect(parseSearchArgs('grep', ['-rA', '30', 'needle'])).toMatchObject({ before: 0, after: 30 })
})

it.each([
  ['rg', '--pre=./evil needle'],
  ['rg', '--no-ignore needle'],
  ['grep', 'needle'],
  ['rg', '-e'],
  ['rg', ''],
])('leaves "%s %s" to the program', (command, line) => {
  // An empty line splits into one empty argument, not into an empty list.
  expect(() => parseSearchArgs(command, line.split(' '))).toThrow()
})

it.each([
  ['Give a pattern to search for. Fields: pattern (required),', {}],
  ['pattern must be one line of text under 1000 characters.', { pattern: 'x'.repeat(1001) }],
  ['type must be a file type such as ts or py.', { pattern: 'a', type: 'docs#' }],
  ['max must be a number.', { pattern: 'a', max: 'abc' }],
])('refuses a search with "%s"', (message, input) => {
  // `toThrow` with a string looks for a part of the message, so the first one may go on after its
  // comma.
  expect(() => typedSearchSpec(input)).toThrow(message)
})

it('counts every match, and names the large files that it leaves out', async () => {
  writeFileSync(join(root, 'src/app.txt'), 'ERROR\n'.repeat(5000))
  writeFileSync(join(root, 'src/big.txt'), `${'x\n'.repeat(3_000_000)}ERROR last\n`)
  const count = parseSearchArgs('grep', ['-rc', 'ERROR', 'src'])
  expect([await nodeSearch(root, count), ripgrep(count)]).toEqual(
    Array(2).fill('src/app.txt:5000\nsrc/big.txt:1'),
  )
  // A search through a folder leaves the large file out and says so, while the count above and the
  // search that names the file itself below do read it.
  const found = await nodeSearch(root, typedSearchSpec({ pattern: 'last', path: 'src', glob: '*.txt' }))
  expect(found).toMatch(/^No matches\.\n\[Not searched, because large: src\/big\.txt\. /)
  expect(await nodeSearch(root, typedSearchSpec({ pattern: 'last', path: 'src/big.txt' }))).toBe(
    'src/big.txt:3000001:ERROR last',
  )
})

it('says that it stopped early, also when it found nothing', async () => {
  // The project has more than two files, so the search ends before it has seen them all.
  const limits = { files: 2, lines: 400 }
  expect(await nodeSearch(root, typedSearchSpec({ pattern: 'nowhere' }), { limits })).toMatch(
    /^No matches\.\n\[Search stopped early; /,
  )
})

it('takes linear time for a pattern that would freeze a backtracking matcher', async () => {
  writeFileSync(join(root, 'src', 'long.txt'), `${'a'.repeat(50_000)}b`)
  // A backtracking matcher can divide a run of `a` between the nested `+` in exponentially many
  // ways before the final `b` rules them out. The glob with its many `*` poses a similar problem
  // for file names.
  const spec = typedSearchSpec({ pattern: '^(a+)+$', glob: `${'*a'.repeat(90)}*.txt`, path: 'src' })
  expect(await nodeSearch(root, spec)).toBe('No matches.')
})
