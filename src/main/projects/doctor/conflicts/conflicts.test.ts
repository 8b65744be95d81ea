/*
 * Checks how a conflict is resolved, first for a single hunk and then in real git repositories.
 * Apart from the table for decideHunk, a test sets up a project with createPractice, brings it
 * into conflict by a rebasing pull or a plain merge, and runs the "resolve-conflict" repair on it.
 * It then compares the files on disk, and often the message or the last commit, with what the
 * strategy should give. In these expectations "ours" is the user's version and "theirs" the other
 * one, even in a pull, where git itself names the two sides of a rebase the other way round.
 */
import { existsSync, readFileSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { expect, it } from 'vitest'
import { createRepository, writeFiles } from '../../../desktop/toolchain/git/git.testing.ts'
import { createPractice } from '../doctor.testing.ts'
import type { ConflictStrategy } from '../repairs/repair.ts'
import { decideHunk } from './decide-hunk.ts'

/**
 * The filter matters for the empty base of "both added": splitting '' gives one empty string,
 * which would count as a blank line instead of no lines.
 */
const lines = (text: string) => text.split(' ').filter(Boolean)

// The strategy passed is "theirs", yet it decides only the last two rows, where both sides touched
// the same line. In "one deleted, the other changed", ours drops b and theirs turns d into x, so
// both edits fit together as "a x". The row with braces has the same text twice in theirs: only
// the } that ours deleted may go, and the added one must stay.
it.each([
  // what ours base theirs result took
  ['equal sides', 'x', 'a', 'x', 'x', 'one'],
  ['only theirs changed', 'a', 'a', 'x', 'x', 'one'],
  ['both added', 'x', '', 'y', 'x y', 'both'],
  ['one deleted, the other changed', 'a d', 'a b d', 'a b x', 'a x', 'both'],
  ['a deleted brace, and an added one', 'a b', 'a } b', 'a } b c }', 'a b c }', 'both'],
  ['a changed line that the other deleted', 'a', 'a b', 'a x', 'a x', 'incoming'],
  ['the same line changed twice', 'x', 'a', 'y', 'y', 'incoming'],
])('decides %s', (_, ours, base, theirs, result, took) => {
  const hunk = { ours: lines(ours), base: lines(base), theirs: lines(theirs) }
  expect(decideHunk(hunk, 'theirs')).toEqual({ lines: lines(result), took })
})

/**
 * The byte E9 followed by a space is not valid UTF-8, so a repair that decodes and rewrites the
 * file as UTF-8 would damage it and fail the comparison.
 */
const LATIN = Buffer.from('caf\xe9 au lait\n', 'latin1')

/** A pull that stops at both of the user's commits. */
async function pulledConflict() {
  // The NUL byte makes git treat logo.png as binary, so it gets no markers and can only be taken
  // whole.
  const practice = createPractice({ 'a.txt': 'one\n\ntwo\n', 'menu.txt': LATIN, 'logo.png': 'a\0' })
  const { root, doctor, commit, createColleague } = practice
  createColleague().push('Theirs', {
    'a.txt': 'their one\n\nthe two\n',
    'menu.txt': Buffer.concat([LATIN, Buffer.from('th\xe9\n', 'latin1')]),
    'logo.png': 'theirs\0',
  })
  commit('Mine', {
    'a.txt': 'my one\n\ntwo\n',
    'menu.txt': Buffer.concat([LATIN, Buffer.from('cr\xeape\n', 'latin1')]),
    'logo.png': 'mine\0',
  })
  // This second commit touches another line than the first. The rebase therefore stops again after
  // the first conflict is resolved, and one repair call has to get through both stops.
  commit('More', { 'a.txt': 'my one\n\nmy two\n' })
  const pull = await doctor.runGitRepair('pull-rebase', root)
  expect(pull).toMatchObject({ ok: false, message: expect.stringContaining('overlaps with your changes') })
  // Latin-1 maps each byte to one character, so comparing these strings compares the bytes
  // exactly.
  const text = (name: string) => readFileSync(join(root, name), 'latin1')
  return { ...practice, text }
}

it.each<[ConflictStrategy, string, string, string]>([
  ['ours', 'my one\n\nmy two\n', 'caf\xe9 au lait\ncr\xeape\n', 'mine\0'],
  ['theirs', 'their one\n\nthe two\n', 'caf\xe9 au lait\nth\xe9\n', 'theirs\0'],
  ['auto', 'their one\n\nthe two\n', 'caf\xe9 au lait\nth\xe9\ncr\xeape\n', 'theirs\0'],
])('finishes a pull with the strategy "%s"', async (strategy, a, menu, logo) => {
  const { root, git, doctor, text } = await pulledConflict()
  const result = await doctor.runGitRepair('resolve-conflict', root, { strategy })
  expect(result).toMatchObject({ ok: true, details: { committed: true }, after: { inProgress: null } })
  expect([text('a.txt'), text('menu.txt'), text('logo.png')]).toEqual([a, menu, logo])
  expect(git('status', '--short')).toBe('')
  // The backup must hold the file as it was before the repair, with both sides between the
  // markers. The s flag lets the pattern run across line breaks.
  expect(git('show', `${result.backup!.ref}:a.txt`)).toMatch(/their one.*my one/s)
})

const versionsOf = (before: string, mine: string, theirs: string) => ({ before, mine, theirs })
/** Keeps a line at the end out of a conflict in the first one. */
const REST = '\n\n\n\nrest\n'
/**
 * Follows "a: 1" in the file. When theirs moves that key below the list while mine sets it to 2, a
 * merge by lines keeps "a: 2" at the top and also takes the new "a: 1" at the end.
 */
const LIST = '\nb:\n- 1\n- 2\n- 3\n'
/**
 * The same trap in JSON, but a quieter one: JSON.parse accepts a repeated key and keeps the last,
 * so the user's "a": 2 would silently become 1.
 */
const KEYS = '\n"b": 1,\n"c": 1,\n"d": 1'
/** Its heading has an underline like git's separator. */
const README = (goods: string) => `Our ${goods}\n=======\nWe sell ${goods}.${REST}`

it.each<[name: string, file: string, ReturnType<typeof versionsOf>, merged?: string]>([
  [
    'the lines that only the other side changed',
    'prices.txt',
    versionsOf(`tea 3${REST}`, `tea 5${REST}`, `tea 4${REST}peas 2\n`),
    `tea 5${REST}peas 2\n`,
  ],
  ['no line that the other side added at the same place', 'a.txt', versionsOf('a\n', 'a\nb\n', 'a\nc\n')],
  ['no line break that the user lacks', 'VERSION', versionsOf('1', '3', '2')],
  ['no line break of Windows that the user lacks', 'a.ini', versionsOf('a\r\n1', 'a\r\n3', 'a\r\n2')],
  [
    'the lines of a template that was no YAML before',
    'web.yaml',
    versionsOf(`{{ if a }}\nx: 1${REST}`, `{{ if a }}\nx: 2${REST}`, `{{ if a }}\nx: 3${REST}y: 1\n`),
    `{{ if a }}\nx: 2${REST}y: 1\n`,
  ],
  [
    'a heading that is underlined like git separates the sides',
    'README.md',
    versionsOf(README('art'), README('tea'), `${README('jam')}peas\n`),
    `${README('tea')}peas\n`,
  ],
])('keeps by "ours" %s', async (_name, file, { before, mine, theirs }, merged = mine) => {
  // The user's change may be a commit that gets replayed or an unsaved edit that meets the pulled
  // file. Both ways must give the same text.
  for (const isCommitted of [true, false]) {
    const { root, doctor, commit, createColleague } = createPractice({ [file]: before })
    createColleague().push('Theirs', { [file]: theirs })
    if (isCommitted) commit('Mine', { [file]: mine })
    else writeFiles(root, { [file]: mine })
    await doctor.runGitRepair('pull-rebase', root)
    const { ok, message } = await doctor.runGitRepair('resolve-conflict', root, { strategy: 'ours' })
    // Comparing the pair shows the message when ok is false. The pattern allows no full stop
    // between the bracket and the end, so the note about kept lines must close the message.
    expect([ok, message]).toEqual([
      true,
      expect.stringMatching(/\(keeping your version of the lines[^.]+\.$/),
    ])
    expect(readFileSync(join(root, file), 'utf8')).toBe(merged)
  }
})

it.each<[name: string, file: string, ReturnType<typeof versionsOf>]>([
  ['git writes no markers into it', 'a.lock', versionsOf(`1${REST}`, `2${REST}`, `3${REST}peas\n`)],
  [
    'a moved key would be in it twice',
    'a.yml',
    versionsOf(`a: 1${LIST}`, `a: 2${LIST}`, `${LIST.trim()}\na: 1\n`),
  ],
  [
    'a moved key would be in it twice',
    'a.json',
    versionsOf(`{"a": 1,${KEYS}\n}`, `{"a": 2,${KEYS}\n}`, `{${KEYS},\n"a": 1\n}`),
  ],
])(
  'takes the whole file by "ours", and names it, when %s (%s)',
  async (_name, file, { before, mine, theirs }) => {
    // Unsetting the merge attribute makes git handle the file like a binary one: it reports a
    // conflict but writes no markers. The line "peas" that theirs adds is therefore not taken over
    // either.
    const attributes = { '.gitattributes': '*.lock -merge\n' }
    const { root, doctor, commit, createColleague } = createPractice({ [file]: before, ...attributes })
    createColleague().push('Theirs', { [file]: theirs })
    commit('Mine', { [file]: mine })
    await doctor.runGitRepair('pull-rebase', root)
    expect(await doctor.runGitRepair('resolve-conflict', root, { strategy: 'ours' })).toMatchObject({
      ok: true,
      message: expect.stringContaining(`${file} can't be merged line by line, so there I kept everything`),
    })
    expect(readFileSync(join(root, file), 'utf8')).toBe(mine)
  },
)

it.each<[ConflictStrategy, string | undefined]>([
  ['ours', README('tea')],
  ['theirs', README('jam')],
  ['union', undefined],
  ['auto', undefined],
])(
  'mixes no sides by "%s" when an edited file has a second separator in its conflict',
  async (strategy, kept) => {
    const { root, doctor, commit, createColleague } = createPractice({ 'README.md': README('art') })
    createColleague().push('Theirs', { 'README.md': README('jam') })
    commit('Mine', { 'README.md': README('tea') })
    await doctor.runGitRepair('pull-rebase', root)
    const text = () => readFileSync(join(root, 'README.md'), 'utf8')
    // The edit lies outside the conflict but makes the file differ from what git wrote. With
    // "ours" and "theirs" the expected text has the old "rest" again, because the whole version
    // replaces the file, edit included.
    const edited = text().replace('rest', 'the rest')
    writeFiles(root, { 'README.md': edited })
    const { ok, message } = await doctor.runGitRepair('resolve-conflict', root, { strategy })
    // "union" and "auto" would have to know which ======= divides the sides. They must leave the
    // edited file exactly as it is and report it as unfinished.
    expect([ok, text()]).toEqual([kept !== undefined, kept ?? edited])
    expect(message).toContain(kept ? "README.md can't be merged line by line" : '1 still has markers')
  },
)

/** Keeps each large file in the home folder, and a pointer to it in git. */
const LARGE_FILES = String.raw`[filter "lfs"]
	clean = "cat >~/new; id=$(git hash-object --stdin <~/new); cp ~/new ~/$id; printf 'version https://git-lfs.github.com/spec/v1\noid %s\n' $id"
	smudge = "cat >~/pointer; [ $(wc -l <~/pointer) = 2 ] && cat ~/$(sed -n 's/^oid //p' ~/pointer) || cat ~/pointer"
	required = true
`

it.each<[ConflictStrategy, string]>([
  ['ours', 'mine'],
  ['union', 'theirs'],
  ['auto', 'theirs'],
])('keeps a whole table of Git LFS by "%s", and not its pointer', async (strategy, kept) => {
  const { home, root, git, doctor, commit, createColleague } = createPractice()
  // Must be in place before the first commit, since the clean filter turns a.csv into a pointer
  // when it is added. The smudge filter swaps only texts of exactly two lines for the stored file,
  // so a pointer with markers in it reaches the disk as it is.
  writeFiles(home, { '.gitconfig': LARGE_FILES })
  commit('Table', { '.gitattributes': '*.csv filter=lfs merge=lfs -text\n', 'a.csv': 'before\n' })
  createColleague().push('Theirs', { 'a.csv': 'theirs\n' })
  commit('Mine', { 'a.csv': 'mine\n' })
  await doctor.runGitRepair('pull-rebase', root)
  expect(readFileSync(join(root, 'a.csv'), 'utf8')).toContain('<<<<<<<')
  expect(await doctor.runGitRepair('resolve-conflict', root, { strategy })).toMatchObject({ ok: true })
  expect(readFileSync(join(root, 'a.csv'), 'utf8')).toBe(`${kept}\n`)
  // The commit must still hold a pointer, although the file on disk has the real content.
  expect(git('show', 'HEAD:a.csv')).toMatch(/^version /)
})

const packageWith = (dependencies: object, version = '1.0.0') =>
  `${JSON.stringify({ name: 'shop', version, dependencies }, null, 2)}\n`

// With version 1.0.0 on both sides only the dependencies differ, and a, c and d can all be kept.
// With 1.1.0 against 1.2.0 one key has two values: "union" has to refuse, while "auto" may choose.
it.each<[ConflictStrategy, string, object, string?]>([
  ['union', '1.0.0', { ok: true, message: expect.stringContaining('keeping both versions') }, '1.0.0'],
  ['union', '1.1.0', { ok: false, message: expect.stringContaining("package.json, so I can't keep both") }],
  ['auto', '1.1.0', { ok: true }, '1.2.0'],
])(
  'merges JSON by its keys with "%s" when the user has version %s',
  async (strategy, version, result, kept) => {
    const { root, doctor, commit, createColleague } = createPractice({
      'package.json': packageWith({ b: '1' }),
    })
    const theirs = version === '1.0.0' ? version : '1.2.0'
    createColleague().push('Theirs', { 'package.json': packageWith({ b: '1', c: '1' }, theirs) })
    commit('Mine', { 'package.json': packageWith({ a: '1', b: '1', d: '1' }, version) })
    await doctor.runGitRepair('pull-rebase', root)
    expect(await doctor.runGitRepair('resolve-conflict', root, { strategy })).toMatchObject(result)
    const text = readFileSync(join(root, 'package.json'), 'utf8')
    // An exact comparison also fixes the order of the keys, the indentation and the final line
    // break.
    if (kept) expect(text).toBe(packageWith({ a: '1', b: '1', c: '1', d: '1' }, kept))
    else expect(text).toContain('<<<<<<<')
  },
)

const COMPOSE = (image: string, more = '') =>
  `services:\n  web:\n    image: ${image}\n    restart: always\n${more}`

it.each<[string, ConflictStrategy, string, string, string | null]>([
  ['a changed value', 'union', COMPOSE('shop:2'), COMPOSE('shop:3'), null],
  ['a value that both have added', 'auto', `${COMPOSE('a')}name: x\n`, `${COMPOSE('a')}name: y\n`, null],
  ['a changed value', 'theirs', COMPOSE('shop:2'), COMPOSE('shop:3'), COMPOSE('shop:3')],
  [
    'a service that each has added',
    'union',
    COMPOSE('a', '  db:\n    image: pg\n'),
    COMPOSE('a', '  mail:\n    image: mx\n'),
    COMPOSE('a', '  mail:\n    image: mx\n  db:\n    image: pg\n'),
  ],
  [
    'a template that was no YAML before',
    'union',
    '{{ if a }}\nx: 2\n',
    '{{ if a }}\nx: 3\n',
    '{{ if a }}\nx: 3\nx: 2\n',
  ],
])(
  'merges YAML with %s by "%s" only where it stays readable',
  async (_name, strategy, mine, theirs, merged) => {
    // The common ancestor has to be of the same kind as the row's versions, otherwise the template
    // would conflict as a whole file.
    const before = mine.startsWith('{{') ? '{{ if a }}\nx: 1\n' : COMPOSE('a')
    const { root, doctor, commit, createColleague } = createPractice({ 'compose.yml': before })
    createColleague().push('Theirs', { 'compose.yml': theirs })
    commit('Mine', { 'compose.yml': mine })
    await doctor.runGitRepair('pull-rebase', root)
    const { ok, message } = await doctor.runGitRepair('resolve-conflict', root, { strategy })
    const text = readFileSync(join(root, 'compose.yml'), 'utf8')
    expect(ok).toBe(merged !== null)
    // A refusal must leave the markers in the file, so that no choice is made unnoticed.
    if (merged === null)
      expect([message, text]).toEqual([
        expect.stringContaining("compose.yml, so I can't keep both"),
        expect.stringContaining('<<<<<<<'),
      ])
    else expect(text).toBe(merged)
  },
)

it("keeps the user's unsaved edits when they are in conflict with what was pulled", async () => {
  const { root, git, doctor, createColleague } = createPractice({ 'a.txt': 'a\n', 'b.txt': 'b\n' })
  createColleague().push('Theirs', { 'a.txt': 'theirs\n' })
  writeFiles(root, { 'a.txt': 'mine\n', 'b.txt': 'unsaved\n' })
  await doctor.runGitRepair('pull-rebase', root)
  // Only a.txt is in conflict. The repair must pass over b.txt, which merely has unsaved edits,
  // and the path outside the project.
  const options = { strategy: 'ours' as const, files: ['a.txt', 'b.txt', '../x'] }
  expect(await doctor.runGitRepair('resolve-conflict', root, options)).toMatchObject({
    ok: true,
    details: { files: ['a.txt'], committed: false },
  })
  expect(readFileSync(join(root, 'a.txt'), 'utf8')).toBe('mine\n')
  expect(readFileSync(join(root, 'b.txt'), 'utf8')).toBe('unsaved\n')
  // The edits were never committed, so resolving them must not create a commit: the pulled one
  // stays the last.
  expect(git('log', '-1', '--format=%s')).toBe('Theirs\n')
  expect(await doctor.runGitRepair('resolve-conflict', root, options)).toMatchObject({
    message: 'I did not find any conflicted files to fix here.',
  })
})

it("keeps the user's deletion of a file when it is in conflict with what was pulled", async () => {
  const { root, doctor, createColleague } = createPractice({ 'a.txt': 'a\n' })
  createColleague().push('Theirs', { 'a.txt': 'theirs\n' })
  rmSync(join(root, 'a.txt'))
  await doctor.runGitRepair('pull-rebase', root)
  expect(await doctor.runGitRepair('resolve-conflict', root, { strategy: 'ours' })).toMatchObject({
    ok: true,
  })
  expect(existsSync(join(root, 'a.txt'))).toBe(false)
})

it('finishes a merge that the user has resolved, unless conflict markers are left', async () => {
  const { root, git, doctor, commit } = createPractice({ 'a.txt': 'a\n' })
  git('switch', '-q', '-c', 'other')
  commit('Other', { 'a.txt': 'their a\n' })
  git('switch', '-q', 'main')
  commit('Main', { 'a.txt': 'my a\n' })
  expect(() => git('merge', 'other')).toThrow()
  // Staging tells git that the conflict is resolved although the markers are still in the file, so
  // the repair can only notice them by reading the text.
  git('add', '-A')
  expect(await doctor.runGitRepair('resolve-conflict', root)).toMatchObject({
    ok: false,
    message: expect.stringMatching(/^a\.txt still has conflict markers/),
  })
  writeFiles(root, { 'a.txt': 'our a\n' })
  git('add', '-A')
  expect(await doctor.runGitRepair('resolve-conflict', root)).toMatchObject({
    ok: true,
    message: 'No conflict was left, so I finished the merge.',
  })
  expect(git('log', '-1', '--format=%s')).toBe("Merge branch 'other'\n")
})

it('takes the chosen commit of a submodule', async () => {
  const { root, git, doctor } = createPractice()
  const inner = createRepository(root, 'inner', {})
  // Both inner commits start from the inner main, so neither contains the other and git can't
  // simply take the newer one. Switching the outer branch does not move the submodule, hence the
  // separate switch inside it.
  const branch = (name: string) => {
    git('switch', '-q', '-c', name, 'main')
    inner.git('switch', '-q', '-C', name, 'main')
    inner.git('commit', '-q', '--allow-empty', '-m', name)
    git('add', 'inner')
    git('commit', '-q', '-m', name)
    return inner.git('rev-parse', 'HEAD')
  }
  git('add', 'inner')
  git('commit', '-q', '-m', 'Inner')
  const theirs = branch('other')
  branch('mine')
  expect(() => git('merge', 'other')).toThrow()
  expect(await doctor.runGitRepair('resolve-conflict', root, { strategy: 'theirs' })).toMatchObject({
    ok: true,
  })
  expect(git('rev-parse', 'HEAD:inner')).toBe(theirs)
})

it('merges what the user has edited since, and leaves a file with broken markers alone', async () => {
  const { root, git, doctor, commit } = createPractice({ 'a.txt': 'a\n', 'b.txt': 'b\n' })
  git('switch', '-q', '-c', 'other')
  commit('Other', { 'a.txt': 'their a\n', 'b.txt': 'their b\n' })
  git('switch', '-q', 'main')
  commit('Main', { 'a.txt': 'my a\n', 'b.txt': 'my b\n' })
  expect(() => git('merge', 'other')).toThrow()
  const conflict = readFileSync(join(root, 'a.txt'), 'utf8')
  // The line above the markers in a.txt has to survive the merge. In b.txt an opening marker has
  // no separator or end, so its sides can't be told apart.
  writeFiles(root, { 'a.txt': `edited\n${conflict}`, 'b.txt': '<<<<<<< HEAD\nmy b\n' })
  expect(await doctor.runGitRepair('resolve-conflict', root, { strategy: 'union' })).toMatchObject({
    ok: false,
    message: 'I resolved 1 file but 1 still has markers. Ask me to finish those too.',
  })
  // Keeping both follows the order of the markers: in a merge the user's lines come first, while
  // after a pull the pulled ones do.
  expect(readFileSync(join(root, 'a.txt'), 'utf8')).toBe('edited\nmy a\ntheir a\n')
  expect(readFileSync(join(root, 'b.txt'), 'utf8')).toBe('<<<<<<< HEAD\nmy b\n')
  await doctor.runGitRepair('resolve-conflict', root, { strategy: 'theirs' })
  // The merge commit shows that "theirs" could finish b.txt, which "union" had to leave.
  expect(git('log', '-1', '--format=%s')).toBe("Merge branch 'other'\n")
})
