/*
 * Tests the import repair on temporary projects with an imitated build, and tests its parts
 * directly: reading import statements, making placeholders and blanking comments. The imitated
 * build reads the files from disk on each run, so whatever a repair or an undo writes decides what
 * the next build reports. Some tests swap in another build that aborts, edits files or reports
 * more than one import. Most repairs are checked twice, by the returned result and by what is left
 * on disk.
 */
import { existsSync, readdirSync, readFileSync, realpathSync, symlinkSync, writeFileSync } from 'node:fs'
import { dirname, join, resolve } from 'node:path'
import { expect, it, vi } from 'vitest'
import { tempFolder } from '../../../../../tests/temp-folder.testing.ts'
import { writeFiles } from '../../../desktop/toolchain/git/git.testing.ts'
import { importCandidates } from '../import-candidates.ts'
import { createImportFixes } from './import-fixes.ts'
import { findImport } from './import-statement.ts'
import { stripWholeLineComments } from './line-comments.ts'
import { stubModule } from './placeholder.ts'

/** Stops at the first import of a missing file, as Rollup does. `accepts` may find further faults. */
function openProject(
  files: Record<string, string>,
  accepts: (read: (file: string) => string) => boolean = () => true,
) {
  // The repair works with the real path of the folder, and a temporary folder may itself be
  // reached through a link.
  const root = realpathSync(tempFolder())
  writeFiles(root, files)
  const read = (file: string) => readFileSync(join(root, file), 'utf8')
  const runBuild = vi.fn(async () => {
    // Only the files given at the start are scanned, so imports inside an added placeholder are
    // not followed.
    const sources = Object.keys(files).filter((file) => /\.[jt]sx?$/.test(file))
    // Only relative imports at the beginning of a line count, so one behind a comment sign is
    // passed over.
    for (const file of sources)
      for (const [, specifier = ''] of read(file).matchAll(/^import [^'"]*['"](\..*?)['"]/gm)) {
        const target = resolve(dirname(join(root, file)), specifier)
        if (!importCandidates(target).some((path) => existsSync(path)))
          return {
            ok: false,
            command: 'npm run build',
            out: `Could not resolve "${specifier}" from "${file}"`,
          }
      }
    // Reached when each import resolves. The text matters only if accepts refuses, and it names no
    // import, so the repair gets nothing further to work on.
    return { ok: accepts(read), command: 'npm run build', out: 'SyntaxError: broken' }
  })
  const store = tempFolder()
  // Without a git ref, as in a folder that is no repository, so only the file copies can bring
  // things back.
  const fixes = createImportFixes({ store, runBuild, snapshotBefore: async () => undefined })
  return { root, store, read, fixes, runBuild }
}

/**
 * Both imports are missing, but cart and total are used while old is not, so one file has to be
 * added and one import removed.
 */
const MAIN = `import { cart, total } from './shop/cart'\nimport old from './old.js'\ncart(total)\n`

it('leaves the files as they were when it is stopped during the build that checks the fix', async () => {
  const { root, read, fixes, runBuild } = openProject({ 'src/main.ts': MAIN })
  const stop = new AbortController()
  // Kept before it is replaced, so that the first build can still report the missing import.
  const build = runBuild.getMockImplementation()!
  runBuild.mockImplementation(async () => {
    // The current call is counted already: the first sees 1 and builds, the second sees 2 and
    // aborts while the fix is on disk.
    if (runBuild.mock.calls.length < 2) return build()
    stop.abort()
    throw stop.signal.reason
  })
  expect(await fixes.applyInPlaceFix(root, stop.signal)).toMatchObject({ ok: false, reason: 'cancelled' })
  // The listing also shows that the folder src/shop, made for the placeholder, is gone again.
  expect([read('src/main.ts'), readdirSync(join(root, 'src'))]).toEqual([MAIN, ['main.ts']])
})

it('adds the files that are used, removes the other imports, and undoes it until a file changes', async () => {
  const { root, read, fixes } = openProject({ 'src/main.ts': MAIN })
  const fix = await fixes.applyInPlaceFix(root)
  // The first build names only ./shop/cart. ./old.js comes up once that one resolves, so a second
  // round repairs both under one id, which is the snapshot's time in milliseconds.
  expect(fix).toEqual({
    ok: true,
    id: expect.stringMatching(/^\d{13}$/),
    changes: [
      { file: 'src/shop/cart.ts', action: 'created', detail: 'added the missing file src/shop/cart.ts' },
      {
        file: 'src/main.ts',
        action: 'edited',
        detail: 'removed the unused import of ./old.js from src/main.ts',
      },
    ],
  })
  const { id } = fix as { id: string }
  expect(read('src/main.ts')).toBe(`import { cart, total } from './shop/cart'\ncart(total)\n`)
  expect(read('src/shop/cart.ts')).toContain('export function total(..._given: any[]): any {')

  // Without an id the latest kept fix is meant.
  expect(fixes.inPlaceFixStatus(root)).toMatchObject({ state: 'intact', changes: fix.ok && fix.changes })
  writeFileSync(join(root, 'src/main.ts'), 'mine')
  expect(fixes.inPlaceFixStatus(root, id)?.state).toBe('changed')
  expect(fixes.undoInPlaceFix(root, id)).toMatchObject({
    ok: false,
    note: expect.stringMatching(/changed since/),
  })
  expect(read('src/main.ts')).toBe('mine')
  // Writes the exact text that the fix had left. The digests match again, so the undo is allowed:
  // content counts, not the time of writing.
  writeFileSync(join(root, 'src/main.ts'), `import { cart, total } from './shop/cart'\ncart(total)\n`)
  expect(fixes.undoInPlaceFix(root, id)).toEqual({ ok: true, restored: ['src/shop/cart.ts', 'src/main.ts'] })
  expect([read('src/main.ts'), readdirSync(join(root, 'src'))]).toEqual([MAIN, ['main.ts']])
  // The snapshot is still stored, but the files no longer match the digests of the fix, so a
  // second undo is refused.
  expect(fixes.undoInPlaceFix(root, id).ok).toBe(false)
})

it('undoes no fix whose record was not completed', async () => {
  const { root, store, fixes } = openProject({ 'main.js': `import './a.css'\n` })
  const { id } = (await fixes.applyInPlaceFix(root)) as { id: string }
  // The store holds one folder for each project, and in it one for each snapshot id.
  const manifest = join(store, readdirSync(store)[0]!, id, 'manifest.json')
  // Without its digests the record looks like one that was taken before a fix but not kept. The id
  // is passed to the undo, so the refusal does not come from the search for the latest fix.
  const { written, ...rest } = JSON.parse(readFileSync(manifest, 'utf8'))
  writeFileSync(manifest, JSON.stringify(rest))
  expect([Object.keys(written), fixes.undoInPlaceFix(root, id).ok]).toEqual([['main.js'], false])
})

it('tries placeholders when the build needs the import, and else puts everything back', async () => {
  const source = `import old from './old'\n`
  // This build passes only while main.js is unchanged. Removing the unused import therefore fails,
  // and the next attempt keeps it and adds old.js.
  const needsImport = openProject({ 'main.js': source }, (read) => read('main.js') === source)
  expect(await needsImport.fixes.applyInPlaceFix(needsImport.root)).toMatchObject({
    changes: [{ file: 'old.js' }],
  })

  // Here the imports resolve but the build fails regardless, so each attempt has to be taken back.
  const broken = openProject({ 'main.js': source }, () => false)
  expect(await broken.fixes.applyInPlaceFix(broken.root)).toMatchObject({ reason: 'verify-failed' })
  expect([broken.read('main.js'), readdirSync(broken.root)]).toEqual([source, ['main.js']])
})

it('keeps what the user writes while the build checks a fix', async () => {
  const { root, read, fixes, runBuild } = openProject({
    'main.js': `import a from './a'\nimport b from './b'\na()\n`,
  })
  const build = runBuild.getMockImplementation()!
  runBuild.mockImplementation(async () => {
    // a.js exists only once the fix is written, so this branch is the checking build, and the
    // write stands for the user's edit during it.
    if (existsSync(join(root, 'a.js'))) {
      writeFileSync(join(root, 'a.js'), 'mine')
      return { ok: false, command: '', out: '' }
    }
    const { out } = await build()
    // Names both imports at once, so that a single round adds a.js and also edits main.js.
    return { ok: false, command: '', out: `${out}\nCould not resolve "./b" from "main.js"` }
  })
  expect(await fixes.applyInPlaceFix(root)).toMatchObject({
    ok: false,
    note: expect.stringContaining('changed a.js'),
  })
  // Only the file edited meanwhile stays; main.js gets its import of ./b back.
  expect([read('a.js'), read('main.js')]).toEqual(['mine', `import a from './a'\nimport b from './b'\na()\n`])
})

it('changes no file whose text is not UTF-8', async () => {
  const { root, fixes } = openProject({ 'main.js': '' })
  // In latin1 the é is the single byte e9, which is not valid UTF-8 here. Reading it as UTF-8 and
  // writing it back would replace that byte, so the files are compared as bytes.
  const source = Buffer.from(`import old from './old'\n// caf\xe9\n`, 'latin1')
  writeFileSync(join(root, 'main.js'), source)
  expect(await fixes.applyInPlaceFix(root)).toMatchObject({ reason: 'no-plan' })
  expect(readFileSync(join(root, 'main.js'))).toEqual(source)
})

// In both no-plan cases the imported name is called, so removing the import is no way out; a
// placeholder fails on the unknown ending or on the path outside the project.
it.each([
  ['already-passing', { 'main.js': '' }],
  ['no-plan', { 'main.js': `import drawing from './a.xyz'\ndrawing()\n` }],
  ['no-plan', { 'main.js': `import a from '../outside/a'\na()\n` }],
])('refuses with "%s" and writes nothing', async (reason, files) => {
  const { root, read, fixes } = openProject(files)
  expect(await fixes.applyInPlaceFix(root)).toMatchObject({ ok: false, reason })
  expect(read('main.js')).toBe(files['main.js'])
})

it('writes nothing through a link that leads out of the project', async () => {
  // The path looks as if it were inside the project; only following the link shows that it is not.
  const { root, fixes } = openProject({ 'main.js': `import a from './linked/a'\na()\n` })
  const outside = tempFolder()
  symlinkSync(outside, join(root, 'linked'))
  expect(await fixes.applyInPlaceFix(root)).toMatchObject({ reason: 'no-plan' })
  expect(readdirSync(outside)).toEqual([])
})

// The columns are the source, the local names, whether a default export is needed, and the
// exported names. In the first row b as c gives the local c and the export b, while default as d
// asks for the default and adds no exported name.
it.each([
  [`import a, { b as c, default as d, type E } from './x';\n`, ['c', 'd', 'E', 'a'], true, ['b', 'E']],
  [`import * as all from "./x"`, ['all'], false, []],
  [`import type { Cart } from './x'\n`, ['Cart'], false, ['Cart']],
  [`import './x'\n`, [], false, []],
  [`import {\n  a,\n  b,\n} from './x'\n`, ['a', 'b'], false, ['a', 'b']],
])('reads the statement %j', (source, locals, wantsDefault, named) => {
  // A source with a line break is put between other lines; one without stands alone, which covers
  // a statement at the very end of a file.
  const text = `let before\n${source}after()`
  expect(findImport(source.endsWith('\n') ? text : source, './x')).toMatchObject({
    locals,
    wantsDefault,
    named,
  })
})

// Null stands for a form that is left alone: a re-export, code after the statement on the same
// line, and a quoted export name.
it.each([`export { a } from './x'`, `import a from './x'; a()`, `import { "b-c" as d } from './x'`])(
  'understands no other form: %s',
  (source) => expect(findImport(source, './x')).toBeNull(),
)

// The default export is named after the file: my-widget becomes Mywidget, and 3d becomes M3d,
// since a name can't begin with a digit. Null means that no placeholder can be made for this
// ending.
it.each([
  ['a/my-widget.js', 'export default function Mywidget() {'],
  ['3d.tsx', 'export default function M3d(..._given: any[]): any {'],
  ['a.ts', 'export type Cart = any'],
  ['a.css', '/* Jarn added this file because main.js imports it and it was missing. */'],
  ['a.json', '{}'],
  ['a.png', null],
])('makes a placeholder for %s', (file, line) => {
  const statement = { start: 0, end: 0, locals: [], wantsDefault: true, named: ['Cart'], types: ['Cart'] }
  const content = stubModule(file, 'main.js', statement)
  if (line === null) expect(content).toBeNull()
  else expect(content?.split('\n')).toContain(line)
})

/**
 * The lines with b, c and d look like comments but are text of a template, c even of one nested in
 * another, so they must stay. Only the e added in the table is a real comment.
 */
const TEMPLATE = `\`a\n// b \${f(\`\n// c\`)}\n// d\`\n`

// Each blanked character becomes a space and line breaks stay, so positions in the result fit the
// source: // b turns into four spaces. A comment after code and one that is not closed are left as
// they are.
it.each([
  ['a\n// b\nc // d\n', 'a\n    \nc // d\n'],
  ['  /* a\nb */ c\n', '      \n     c\n'],
  ["x = '// no'\n", "x = '// no'\n"],
  [`${TEMPLATE}// e`, `${TEMPLATE}    `],
  ['/* open', '/* open'],
])('blanks the comments that begin a line of %j', (source, stripped) => {
  expect(stripWholeLineComments(source)).toBe(stripped)
})

it('removes an import whose names stand only in commented-out code', async () => {
  // The name stands in a comment before and after the real import. Neither counts as a use, and
  // the removal must hit the second line, not the similar first one.
  const source = "// import old from './old'\nimport old from './old'\n// old()\n"
  const { root, read, fixes } = openProject({ 'main.js': source })
  expect(await fixes.applyInPlaceFix(root)).toMatchObject({ ok: true, changes: [{ action: 'edited' }] })
  expect(read('main.js')).toBe("// import old from './old'\n// old()\n")
})
