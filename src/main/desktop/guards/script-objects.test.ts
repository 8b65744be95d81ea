/*
 * Checks how a script is split into words, which apps, targets and places are found in it, and
 * whether a yes to one script covers a rewritten one. The tests of a yes send both scripts through
 * scriptObjects and compare the results with grantCovers, so they depend on what is read from the
 * source as well as on the comparison.
 */
import { expect, test } from 'vitest'
import { grantCovers, type ScriptEffect } from './script-effects.ts'
import { scriptObjects, scriptTargetApp } from './script-objects.ts'
import { type ScriptLanguage, scriptStatements } from './script-statements.ts'

const APPLE = 'AppleScript'
const JS = 'JavaScript'

// The outer list holds statements, the inner ones their words. A continuation sign joins two
// lines, comments vanish even when nested, and an unclosed comment swallows the rest. Quoted text
// stays one word without its quotes, so a "--" or a semicolon inside it neither starts a comment
// nor ends a statement.
test.each<[ScriptLanguage, string, string[][]]>([
  [
    APPLE,
    'tell me ¬ -- on\n to go\nlog "a -- b" -- c\rbeep',
    [['tell', 'me', 'to', 'go'], ['log', 'a -- b'], ['beep']],
  ],
  [APPLE, '(* a (* b *) c *) |my file| # x\n\n"say \\"no\\""', [['my file'], ['say "no"']]],
  [APPLE, 'stop (* never closed', [['stop']]],
  [JS, "a; // b\n/* c; */ `d;` + 'e\"'", [['a'], ['d;', '+', 'e"']]],
])('splits a script into statements: %s %s', (language, source, expected) => {
  expect(scriptStatements(language, source).map((words) => words.map(({ text }) => text))).toEqual(expected)
})

/**
 * This form of tell reaches only to the end of its line. In the cases with a line break, the
 * second line stands outside it.
 */
const inFinder = (what: string) => `tell application "Finder" to ${what}`

// Only the fields named in a case are compared, but their lists must match in full. Names are
// trimmed and put in lower case: "b " becomes "b". Text that is merely returned or logged is no
// target, yet it becomes one when the returned expression deletes, runs a shell command or calls a
// function with it.
test.each<[ScriptLanguage, string, object]>([
  [APPLE, inFinder('move file "A" to folder "b "'), { apps: ['finder'], targets: ['a', 'b'], places: [] }],
  [APPLE, inFinder('open (path to the desktop folder)'), { places: ['path to desktop'], targets: [] }],
  [
    APPLE,
    inFinder('open the downloads folder of startup disk'),
    { places: ['downloads folder', 'startup disk'] },
  ],
  [APPLE, 'return "done" & "!"', { targets: [] }],
  [APPLE, 'return name of file "x" of home', { targets: ['x'], places: ['home'] }],
  [JS, 'Application ("Mail"); app("Notes")', { apps: ['mail'], targets: ['notes'] }],
  [JS, 'console.log("a" + 1 + "b")', { targets: [] }],
  [APPLE, 'return delete {"a"}', { targets: ['a'] }],
  [APPLE, 'return do shell script command & " *"', { targets: ['*'] }],
  [APPLE, 'return (name of the result as text) & " is gone"', { targets: [] }],
  [JS, 'console.log(f(folder + "a"))', { targets: ['a'] }],
  [JS, 'console.log(f(1, "a"))', { targets: ['a'] }],
  [JS, 'console.log(f("a"))', { targets: ['a'] }],
  [JS, 'console.log(`$' + '{f.delete()}`)', { targets: ['$' + '{f.delete()}'] }],
])('finds what a script touches: %s %s', (language, source, expected) => {
  expect(scriptObjects(language, source)).toMatchObject(expected)
})

// Each case has a title, the allowed script, the rewritten one, whether the yes covers it, and the
// new effect, which is "delete" if left out. Targets alone can't decide: after a yes to file "a"
// of folder "b", the name "b" is already known, so range and mentions must keep the whole folder
// from passing. In "one of two", "a" is among "a" and "b" and the rest agrees, so it is covered.
test.each<[string, string, string, boolean, ScriptEffect?]>([
  ['one of two', 'delete {file "a", file "b"}', 'delete file "a"', true],
  ['the same in other words', 'delete item 1 of folder "b"', 'move item 1 of folder "b" to it', true],
  ['another file', 'delete {file "a", file "b"}', 'delete {file "a", file "c"}', false],
  ['nothing by name', 'delete file "a"', 'delete it', false],
  ['every item for one', 'delete item 1 of folder "b"', 'delete every item of folder "b"', false],
  ['all items for one', 'delete item 1 of folder "b"', 'delete items of folder "b"', false],
  ['another item', 'delete item 1 of folder "b"', 'delete item 2 of folder "b"', false],
  ['the folder for one file', 'delete file "a" of folder "b"', 'delete folder "b"', false],
  ['a folder’s folder for one file', 'delete file "a" of folder "b"', 'delete folder "b" of it', false],
  [
    'the folder as well',
    'delete file "a" of folder "b"',
    'delete {file "a" of folder "b", folder "b"}',
    false,
  ],
  ['the last item for the first', 'delete first item of folder "b"', 'delete last item of folder "b"', false],
  [
    'the folder that holds it',
    'delete file "a" of folder "b"',
    'delete container of file "a" of folder "b"',
    false,
  ],
  ['the beginning of a path', 'delete POSIX file ("/b/" & "a")', 'delete POSIX file "/b/"', false],
  ['a sign for everything', 'do shell script "rm " & "a"', 'do shell script "rm " & "a" & " *"', false],
  [
    'a path that is put together in what is given back',
    'set d to "/b/"\nreturn delete POSIX file (d & "a")',
    'set d to "/b/"\nreturn delete POSIX file (d & "")',
    false,
  ],
  ['the whole disk', 'delete POSIX file "/b/a"', 'delete {POSIX file "/b/a", POSIX file "/"}', false],
  ['the folder that was told', 'tell folder "b" to delete item "a"', 'delete folder "b"', false],
  [
    'what a deletion gives back',
    'delete file "a"',
    'delete file "a"\nreturn (delete every item of home)',
    false,
  ],
  ['a line that it prints', 'delete file "a"', 'delete file "a"\nreturn "Gone: " & count', true],
  ['another place', 'delete file "a"', 'delete file "a" of home', false],
  ['something milder', 'delete file "a"', 'open file "a"', true, 'modify_own'],
  ['something else that needs a yes', 'delete file "a"', 'mail file "a"', false, 'send'],
])(
  'a yes covers a rewritten script only as far as it went: %s',
  (_, allowed, next, expected, effect = 'delete') => {
    // The grant's effect stays "delete", which has no place in the order of strength. So
    // "modify_own" passes on to the comparison of objects, whereas "send" is refused at once, as
    // it is neither "delete" nor a milder effect.
    const grant = { effect: 'delete' as const, ...scriptObjects(APPLE, inFinder(allowed)) }
    expect(grantCovers(grant, effect, scriptObjects(APPLE, inFinder(next)))).toBe(expected)
  },
)

test('does not let a yes to JavaScript cover a wider script', () => {
  // The folder's name is the same in all three scripts, so the difference has to come from the
  // words around it: one item, all items, or the item's container.
  const objects = (what: string) => scriptObjects(JS, `Application("Finder").folders["b"].${what}.delete()`)
  const grant = { effect: 'delete' as const, ...objects('items[0]') }
  expect(grantCovers(grant, 'delete', objects('items[0]'))).toBe(true)
  expect(grantCovers(grant, 'delete', objects('items'))).toBe(false)
  expect(grantCovers(grant, 'delete', objects('items[0].container()'))).toBe(false)
})

// Fewer targets are fine as long as each was in the grant: "/a" is one of "/a" and "/b". The
// list's brackets and comma must not make the two scripts differ.
test('lets a yes to JavaScript cover one of its two targets', () => {
  const objects = (what: string) => scriptObjects(JS, `Application("Finder").delete(${what})`)
  const grant = { effect: 'delete' as const, ...objects('[Path("/a"), Path("/b")]') }
  expect(grantCovers(grant, 'delete', objects('Path("/a")'))).toBe(true)
})

// By strength, "read" is 0, "open" 1 and "create" 2, so a yes to "open" covers the first and not
// the last. A milder effect still doesn't help when the app is another one.
test('a stronger effect than the allowed one needs a yes of its own', () => {
  const objects = scriptObjects(APPLE, inFinder('open file "a"'))
  const grant = { effect: 'open' as const, ...objects }
  expect(grantCovers(grant, 'read', objects)).toBe(true)
  expect(grantCovers(grant, 'create', objects)).toBe(false)
  expect(grantCovers(grant, 'read', { ...objects, apps: ['mail'] })).toBe(false)
})

// The first application named wins, its capitals are kept, and a script that names none gives an
// empty string.
test.each([
  ['tell application "Mail" to … application "Notes"', 'Mail'],
  ['Application("Notes").activate()', 'Notes'],
  ['beep', ''],
])('names the application of %s', (source, expected) => {
  expect(scriptTargetApp(source)).toBe(expected)
})
