/*
 * Checks how transcripts of Claude Code and Codex are read, along with the wording of tool calls,
 * questions, model names and patches. Most tests build rows in memory and hand them straight to a
 * parser. The test of a long file writes to a temporary folder instead, because it concerns what a
 * reader keeps from one read to the next. Where toMatchObject is used, only the listed fields are
 * compared.
 */
import { writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { expect, it } from 'vitest'
import { tempFolder } from '../../../../../tests/temp-folder.testing.ts'
import { JARN_FOLLOW_UP_PREFIX } from '../../../../shared/coding/follow-up.ts'
import { createClaudeReader } from './claude/reader.ts'
import { readTail } from './claude/tail.ts'
import { firstQuestion, toolLine } from './claude/tool-calls.ts'
import { codexEditStats, patchStats } from './codex/edits.ts'
import { humanText, parseRollout } from './codex/rollout.ts'
import { codexToolLabel } from './codex/tool-label.ts'
import { prettyModel } from './model-name.ts'
import {
  codexCall,
  codexEvent,
  codexMessage,
  codexPatch,
  codexStart,
  jsonLines,
  prompt,
  reply,
  toolCall,
  toolResult,
  turnEnd,
} from './rows.testing.ts'

/**
 * This call has no result of its own. A test either adds one for the id "q" or checks what happens
 * without it.
 */
const askColour = toolCall(2, 'q', 'AskUserQuestion', { questions: [{ question: 'Red or blue?' }] })
/**
 * The message in the fields replaces the one that prompt builds, so the empty content never
 * reaches the reader.
 */
const interruption = prompt(4, '', {
  message: { content: [{ type: 'text', text: '[Request interrupted by user]' }] },
})

// The cases come in contrasting pairs: the same turn end with and without an agent still at work,
// and a later user row that is a local command or a real prompt. Only the real prompt opens a new
// turn.
it.each([
  ['an answer', [prompt(1, 'Add a cart'), reply(2, 'Added.'), turnEnd(3)], true],
  ['a tool call', [prompt(1, 'Add a cart'), toolCall(2, 'a', 'Read', {})], false],
  [
    'an answer that leaves agents at work',
    [prompt(1, 'Add a cart'), reply(2, 'Soon.'), turnEnd(3, 1)],
    false,
  ],
  ['an interruption', [prompt(1, 'Add a cart'), askColour, toolResult(3, 'q', {}, true), interruption], true],
  [
    'a local command',
    [reply(2, 'Added.'), prompt(3, '<command-name>/cost</command-name>', { origin: null })],
    true,
  ],
  ['a new prompt', [reply(2, 'Added.'), prompt(3, 'And a total')], false],
])('tells whether the turn is over after %s', (_last, rows, ended) => {
  expect(readTail(rows).turnEnded).toBe(ended)
})

it('takes no result from an earlier or interrupted turn, and no time from a local command', () => {
  const cut = [reply(2, 'Added.'), prompt(3, 'Run the tests'), reply(4, 'I run them.'), interruption]
  // The answer stands before the newest prompt, so it is the last assistant text but not the text
  // of the current turn.
  expect(readTail(cut.slice(0, 2))).toMatchObject({ turnText: '', lastAssistantText: 'Added.' })
  const cost = prompt(50, '<command-name>/cost</command-name>', { origin: null })
  // The local command at second 50 must not move lastTurnAt, which stays at second 4, the time of
  // the last reply and the interruption.
  expect(readTail([...cut, cost])).toMatchObject({
    turnText: '',
    lastAssistantText: 'I run them.',
    lastTurnAt: Date.UTC(2026, 2, 4, 9, 0, 4),
  })
})

it('closes the calls of a turn that was cut short when the next one begins', () => {
  // No row answers "q", yet the next prompt marks it as resolved. The call itself stays in
  // toolUses.
  const { toolUses, resolvedToolIds, ask } = readTail([askColour, prompt(3, 'Never mind, use red')])
  expect([toolUses.length, resolvedToolIds.has('q'), ask]).toEqual([1, true, 'Never mind, use red'])
})

it('counts each successful edit once, and a new file by its lines', () => {
  const edit = { filePath: '/code/a.ts', structuredPatch: [{ lines: ['+one', '-two', ' three'] }] }
  const create = { type: 'create', filePath: '/code/b.ts', structuredPatch: [], content: 'one\ntwo\n' }
  // The edit "a" appears twice but adds one line and removes one, its unchanged line counting for
  // neither. The new file adds two lines, which makes three additions, and the failed edit "c"
  // adds nothing.
  const rows = [
    toolResult(1, 'a', { toolUseResult: edit }),
    toolResult(2, 'a', { toolUseResult: edit }),
    toolResult(3, 'b', { toolUseResult: create }),
    toolResult(4, 'c', { toolUseResult: edit }, true),
  ]
  expect(readTail(rows).editStats).toEqual({
    additions: 3,
    deletions: 1,
    files: ['/code/a.ts', '/code/b.ts'],
    scope: 'observed',
  })
})

it('remembers the prompt, who wrote it and the first steps when they have left the end of the file', async () => {
  const file = join(tempFolder(), 'long.jsonl')
  const { parseTail } = createClaudeReader()
  // The large result pushes the first rows out of the part that is read from the end of the file.
  const long = toolResult(4, 'a', { toolUseResult: { stdout: 'x'.repeat(300_000) } })
  const start = [
    prompt(1, 'Add a cart', { origin: { kind: 'peer-agent' } }),
    toolCall(2, 'a', 'Read', { file_path: '/a.ts' }),
  ]
  await writeFile(file, jsonLines(start))
  // This read matters although its result is ignored: the reader has to see the first step while
  // it is still within reach, or the trail below would lack "Read a.ts".
  await parseTail(file)
  await writeFile(file, jsonLines([...start, long, toolCall(5, 'b', 'Grep', { pattern: 'tax' })]))
  const after = await parseTail(file)
  expect(after).toMatchObject({
    turnPrompt: 'agent',
    ask: 'Add a cart',
    start: { firstUserAsk: 'Add a cart' },
  })
  expect(after?.trail.map(({ line }) => line)).toEqual(['Read a.ts', 'Grep tax'])
  // A new reader has no earlier read to draw on and must still find the prompt and its origin. The
  // trail is not checked here.
  expect(await createClaudeReader().parseTail(file)).toMatchObject({ turnPrompt: 'agent', ask: 'Add a cart' })
})

// Each case shows which input is worth a line: the first line of a description before the command,
// the name of a file without its folder, the host of an address, and a text rather than a number.
it.each([
  ['Bash', { description: 'Run the tests\nall', command: 'npm test' }, 'Bash Run the tests'],
  ['Edit', { file_path: '/code/shop/cart.ts' }, 'Edit cart.ts'],
  ['WebFetch', { url: 'https://example.com/a?b=c' }, 'WebFetch example.com'],
  ['mcp__crm__find', { limit: 3, query: 'Ada' }, 'mcp__crm__find Ada'],
])('words a call of %s', (name, input, line) => {
  expect(toolLine({ name, input })).toBe(line)
})

it('reads a question whose input arrived as text', () => {
  // The blank label checks that an empty option is dropped, and the missing description that it
  // becomes an empty text.
  const raw = JSON.stringify({
    questions: [{ question: 'Go on?', options: [{ label: 'Yes' }, { label: ' ' }] }],
  })
  const options = [{ label: 'Yes', description: '' }]
  expect(firstQuestion({ __unparsedToolInput: { raw } })).toEqual({ text: 'Go on?', options })
  expect(firstQuestion({ __unparsedToolInput: { raw: 'no JSON' } })).toBeNull()
})

// The Haiku id has its version before the family and a long group after it, so neither ends up in
// the name.
it.each([
  ['claude-opus-4-1-20250805', 'Opus 4.1'],
  ['claude-3-5-haiku-20241022', 'Haiku'],
  ['gpt-5-codex', 'gpt-5-codex'],
])('names the model %s', (id, name) => {
  expect(prettyModel(id)).toBe(name)
})

const patch = (...lines: string[]) => ['*** Begin Patch', ...lines, '*** End Patch'].join('\n')

it('counts only the patches that Codex applied, and none that deletes files', () => {
  // The same patch is sent twice and only the first output reports success, so the counts stay at
  // one. The file is listed under the name it was moved to.
  const added = patch('*** Update File: a.ts', '*** Move to: b.ts', '+one', '-two')
  const applied = 'Exit code: 0\nOutput:\nSuccess. Updated the following files:\nM b.ts'
  expect(codexEditStats([...codexPatch('1', added, applied), ...codexPatch('2', added, 'Rejected')])).toEqual(
    {
      additions: 1,
      deletions: 1,
      files: ['b.ts'],
      scope: 'observed',
    },
  )
  // A deletion gives undefined and not a count of zero, since the patch does not hold the lines
  // that go.
  expect(patchStats(patch('*** Delete File: a.ts'))).toBeUndefined()
})

// The second case also fixes the order of labels, which follows the calls in the program, with or
// without await.
it.each([
  ['functions.exec_command', '', 'Terminal'],
  ['exec', 'const a = await tools.apply_patch(x)\ntools.exec_command(y)', 'Edit files · Terminal'],
  ['mcp__figma__get_file', '', 'figma · get file'],
])('labels the Codex tool %s', (name, payload, label) => {
  expect(codexToolLabel(name, payload)).toBe(label)
})

it('shows only the user’s own words of a Codex message', () => {
  expect(humanText(`${JARN_FOLLOW_UP_PREFIX}\nAdd tests`)).toBe('Add tests')
  expect(humanText('<environment_context> /code')).toBe('')
})

/**
 * These rows end in an open turn, and each case below appends what happens next.
 */
const codexRows = [
  ...codexStart('t1', '/code/shop'),
  codexEvent(1, 'task_started'),
  codexMessage(1, 'user', 'Add a cart'),
]
/**
 * The permission field alone turns the call into a question; the plain "ls" call uses the same
 * tool and just counts as work.
 */
const escalated = { cmd: 'npm publish', sandbox_permissions: 'require_escalated' }

// The stopped case starts a second turn, so it shows that an aborted turn keeps its last message
// but gets no summary.
it.each([
  [
    'runs a command',
    [codexCall(2, 'a', 'exec_command', { cmd: 'ls' })],
    { state: 'working', currentTool: 'Terminal' },
  ],
  [
    'asks to leave the sandbox',
    [codexCall(2, 'a', 'exec_command', escalated)],
    { state: 'awaiting_input', question: { text: 'May Codex run "npm publish"?', options: [] } },
  ],
  [
    'has answered',
    [codexEvent(3, 'task_complete', { last_agent_message: 'Added.' })],
    { state: 'done', doneSummary: 'Added.', turnEnded: true },
  ],
  [
    'was stopped',
    [
      codexEvent(3, 'task_started'),
      codexMessage(4, 'assistant', 'I run them.'),
      codexEvent(4, 'turn_aborted'),
    ],
    { state: 'done', lastMessage: 'I run them.', doneSummary: '' },
  ],
])('reads a Codex session that %s', (_what, rows, session) => {
  // All rows go in the head with an empty tail, as for a small file, so they serve as both the
  // first and the recent rows.
  const head = jsonLines([...codexRows, ...rows])
  expect(parseRollout({ head, tail: '' }, 9000)).toMatchObject({
    lastUserAsk: 'Add a cart',
    model: 'gpt-5',
    ...session,
  })
})
