/*
 * Runs the session parser, the task parser and their helpers on short written inputs. Session
 * results lose their links to a separate list, while task results keep them in the text and
 * resolve them against a folder, here mostly `/run`. The remaining cases cover path refusal,
 * paragraph cutting, name shortening and diff reading. The cases share no state, so each can run
 * alone.
 */
import { expect, test } from 'vitest'
import { middleTruncate } from './middle-truncate.ts'
import { parseSessionResult, plainSummary } from './session-result.ts'
import { resolveTaskArtifact } from './task/artifact.ts'
import { parseTaskDiff } from './task/diff.ts'
import { taskResultInline } from './task/inline.ts'
import { parseTaskResult, taskParagraphs } from './task/result.ts'

test("opens up a session result's inline list and takes its links out of the text", () => {
  // Both links to the log share a target, so only the first title, "log", is kept. The relative
  // `notes.md` is no artifact here and leaves its title behind. The fence is never closed and runs
  // to the end of the input.
  const text =
    'Done: - Fixed it. - See [log](</a/b c.log>) [again](</a/b c.log>) [notes](notes.md)\n```sh\nls\n'
  // The three spaces in "See   notes" are those that stood around the two links taken out.
  expect(parseSessionResult(text)).toEqual({
    blocks: [
      { kind: 'paragraph', text: 'Done:' },
      { kind: 'bullet', text: 'Fixed it.' },
      { kind: 'bullet', text: 'See   notes' },
      { kind: 'code', language: 'sh', text: 'ls' },
    ],
    artifacts: [{ title: 'log', target: '/a/b c.log', kind: 'file' }],
  })
})

// The first case meets each joint: a colon after a heading, nothing after text that already ends
// in a mark, a comma between bullets and a full stop before a paragraph. The others leave no
// prose, so the line falls back to a fixed text or a count.
test.each([
  [
    '# Result\nIt is **done**:\n- in `src`\n- in tests\n\nAsk me more.',
    'Result: It is done: in src, in tests. Ask me more.',
  ],
  ['```\nls\n```', 'Result ready'],
  ['[a](/a) [b](https://b.example/)', '2 artifacts ready'],
])('sums up %j as %j', (text, line) => {
  expect(plainSummary(text)).toBe(line)
})

// Refused targets stand in the inner list and resolve to undefined. `%43:/x` and `%2Ftmp%2Fx` turn
// absolute only once decoded, which is refused as well.
test.each([
  ['./out//report%201.md', '/run/out/report 1.md'],
  ['</etc/./hosts>', '/etc/hosts'],
  ['HTTPS://Example.com', 'https://example.com/'],
  ['C:\\Users\\Ada\\My report.md', 'C:\\Users\\Ada\\My report.md'],
  ['c:/Users/Ada/My%20report.md', 'c:\\Users\\Ada\\My report.md'],
  ...[
    'C:\\Users\\..\\x',
    'C:/a%5C..%5Cx',
    'c://host/x',
    'C:x',
    '%43:/x',
    '\\\\server\\x',
    '../x',
    'a/%2e%2e/%2e%2e/x',
    '%2Ftmp%2Fx',
    'a\\b',
    'a%00',
    '%',
    '//host/x',
    '#top',
    '.',
    'javascript:alert(1)',
    'file:///x',
    'https://ada:pw@example.com',
  ].map((refused) => [refused, undefined]),
])('resolves the link target %j to %j', (raw, target) => {
  expect(resolveTaskArtifact(raw!, 'Report', '/run')?.target).toBe(target)
})

test('resolves a relative link below a folder of Windows', () => {
  expect(resolveTaskArtifact('out/report.md', 'Report', 'D:\\run')?.target).toBe('D:\\run\\out\\report.md')
  // One step up would leave the artifact folder.
  expect(resolveTaskArtifact('../report.md', 'Report', 'D:\\run')).toBeUndefined()
})

// A path with a slash in front needs a known disk folder or an extension to count as a file. The
// space in "Ada Lind" ends the match before any extension is reached.
test.each([
  ['Added /api/checkout.', false],
  ['Wrote C:\\Users\\Ada\\plan.md.', true],
  ['Wrote C:\\Users\\Ada Lind\\plan.md.', false],
  ['Wrote /home/ada/notes/plan.', true],
  ['Wrote /run/plan.md.', true],
  ['Wrote ./docs/plan.', true],
])('takes the path of %j for a file: %j', (line, isFile) => {
  expect(taskResultInline(line, '/run').some(({ kind }) => kind === 'link')).toBe(isFile)
})

test('keeps a refused link and the punctuation after an address as text', () => {
  // The asterisks in "2 * 3 * 4" are followed by spaces, so they open no emphasis.
  const parts = taskResultInline('[Bad](../x) 2 * 3 * 4, ``a`` https://a.example/b.')
  expect(parts.map(({ kind, text }) => `${kind}:${text}`)).toEqual([
    'text:Bad',
    'text: 2 * 3 * 4, ',
    'code:a',
    'text: ',
    'link:https://a.example/b',
    'text:.',
  ])
})

test("finds a task result's links inside marks but not in code, and closes a fence only with its like", () => {
  // The three backticks do not close a block opened with tildes, but four tildes close one opened
  // with three.
  expect(parseTaskResult('2) **[Plan](a(1).md)**\n~~~ md\n```\n[x](/x)\n~~~~\nOne\ntwo', '/run')).toEqual({
    blocks: [
      { kind: 'bullet', marker: '2)', text: '**[Plan](a(1).md)**' },
      { kind: 'code', language: 'md', text: '```\n[x](/x)' },
      { kind: 'paragraph', text: 'One two' },
    ],
    artifacts: [{ title: 'Plan', target: '/run/a(1).md', kind: 'file' }],
  })
})

test('cuts a long paragraph at a sentence end outside a code span', () => {
  // The stop inside the code span comes at character 355, beyond the minimum piece of 320, so only
  // the check for tokens prevents a cut there.
  const first = `${'word '.repeat(70)}\`Stop. Go\` ends.`
  const second = `Then ${'word '.repeat(70)}ends.`
  expect(taskParagraphs(`${first} ${second}`)).toEqual([first, second])
})

// For the first name, 20 less 4 for ".pdf" and 1 for the ellipsis leaves 15: 9 in front and 6
// before the extension. The second has room for only 4, so its end is cut. A limit below 8 changes
// nothing.
test.each([
  ['quarterly-report-final-version-2024.pdf', 20, 'quarterly…n-2024.pdf'],
  ['abcdefghij.abcdef', 12, 'abcdefghij.…'],
  ['abcdefghij', 7, 'abcdefghij'],
])('shortens %s to %i characters', (name, limit, shortened) => {
  expect(middleTruncate(name, limit)).toBe(shortened)
})

test('reads a header-like line inside a hunk as a change, and after the hunk as the next file', () => {
  // The hunk header promises one old and one new line, so `--- comment` is a removed line. Once
  // both are read, `--- /dev/null` starts the next file.
  const diff = [
    'diff --git "a/caf\\303\\251.sql" "b/caf\\303\\251.sql"',
    'index 1..2',
    '@@ -10 +10 @@',
    '--- comment',
    '+select 1',
    '\\ No newline at end of file',
    '--- /dev/null',
    '+++ b/src/new.ts\t2024-01-01',
    '@@ -0,0 +1 @@',
    '+one',
  ]
  expect(parseTaskDiff(diff.join('\n'))).toMatchObject({
    truncated: false,
    files: [
      {
        filename: 'café.sql',
        additions: 1,
        deletions: 1,
        lines: [{ hunk: true }, { text: '-- comment', oldLine: 10 }, { newLine: 10 }, { kind: 'context' }],
      },
      { filename: 'src/new.ts', additions: 1, deletions: 0, lines: [{}, { text: 'one', newLine: 1 }] },
    ],
  })
})

test('reads 600 lines of a longer diff and says that it stopped', () => {
  // The header is one of the 600 lines read, which leaves 599 additions.
  expect(parseTaskDiff(`@@ -0,0 +1,900 @@\n${'+x\n'.repeat(900)}`)).toMatchObject({
    truncated: true,
    files: [{ filename: 'Changes', additions: 599 }],
  })
})
