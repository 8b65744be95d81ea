import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, it, vi } from 'vitest'
import { tempFolder } from '../../../../tests/temp-folder.testing.ts'
import { sampleSession } from '../../../shared/coding/session.testing.ts'
import type { PsRow } from '../../desktop/terminals/processes.ts'
import type { StartableAgent } from '../agent-programs.ts'
import {
  isAsking,
  isWritingInCodex,
  printedByAgent,
  textStillInInput,
  trustPromptCursor,
} from './agent-screen.ts'
import { createFollowUps } from './follow-ups.ts'
import { owningApp } from './raise-session.ts'
import { sessionTtys } from './session-ttys.ts'
import { createAgentTyping } from './typing.ts'

const RULE = '─'.repeat(60)
const screenWith = (input: string) =>
  `❯ run the tests\n\n● Done\n\n${RULE}\n❯ ${input}\n${RULE}\n  ? for shortcuts`
const LONG = 'run the tests and tell me which fail'
const row = (pid: number, fields: Partial<PsRow> = {}): PsRow => ({
  pid,
  ppid: 1,
  pgid: pid,
  tpgid: pid,
  tty: 'ttys001',
  comm: 'claude',
  ...fields,
})

it.each([
  [screenWith(LONG), LONG, true],
  [screenWith('[Pasted text #1 +1 line]'), LONG, true],
  [screenWith(''), 'run the tests', false],
  [' ❯ No, exit\n   Yes, I trust this folder', 'no', false],
  [screenWith('no'), 'no', true],
  [`${RULE}\n› ${LONG}\n${RULE}`, LONG, true],
  [`Overwrite it? (y/n)\n› ${LONG}\n  ? for shortcuts`, LONG, true],
  [`Overwrite it? (y/n)\n› ${LONG}\nI run them now.`, LONG, false],
])('sees in %j whether %j was not sent', (screen, typed, expected) => {
  expect(textStillInInput(screen, typed)).toBe(expected)
})

it('reads the trust question of both agents, and leaves out the input box', () => {
  const claude = ' Trust this folder?\n\n /code/shop\n\n ❯ No, exit\n   Yes, I trust this folder'
  const codex = ' Trust this folder?\n › 1. Trust and continue\n   2. Back to Agent Command Center'
  expect([claude, codex, screenWith('')].map(trustPromptCursor)).toEqual(['no', 'yes', null])
  expect(printedByAgent(screenWith('go'))).toBe('❯ run the tests\n\n● Done\n')
})

it.each([
  ['Do you want to proceed?\n❯ 1. Yes\n  2. No', true],
  [`${RULE}\n Which colour?\n❯ 1. Red\n  2. Blue\n${RULE}\n  3. Chat about this\n\nEnter to select`, true],
  [`● Done. Do you want to keep the old page?\n\n${screenWith('')}`, false],
  [`● Do you want to use tabs?\n\n${RULE}\n❯ 1. tabs\n${RULE}`, true],
])('tells whether %j shows a menu', (screen, expected) => {
  expect(isAsking(`❯ go on\n\n${screen}`)).toBe(expected)
})

/** `foregrounds` are the programs in the tab's foreground at each look; the last one stays. */
function typing(foregrounds: string[], screens: string[]) {
  const typed: string[] = []
  const typeIntoAgent = createAgentTyping({
    processes: {
      onTty: async () => [row(7, { comm: foregrounds.length > 1 ? foregrounds.shift()! : foregrounds[0]! })],
    },
    ttyIo: {
      type: async (_tty: string, text: string) => typed.push(text) > 0,
      text: async () => (screens.length > 1 ? screens.shift()! : screens[0]!),
    },
    sleep: async () => {},
  } as unknown as Parameters<typeof createAgentTyping>[0])
  return {
    typed,
    send: (text: string, agent: StartableAgent = 'claude-code') =>
      typeIntoAgent({ tty: '/dev/ttys001', app: 'Terminal' }, agent, text),
  }
}

it('presses Return again while the text stands in the input line, but never in a question', async () => {
  const long = typing(['claude'], [screenWith(''), screenWith(LONG), screenWith('')])
  expect([await long.send(`${LONG}\x1b[A\r\n`), long.typed]).toEqual(['sent', [`${LONG} [A`, '']])
  const list = `1. ${LONG}`
  const numbered = typing(['claude'], [screenWith(''), screenWith(list), screenWith('')])
  expect([await numbered.send(list), numbered.typed]).toEqual(['sent', [list, '']])
  const question = `${screenWith(LONG)}\nDo you want to proceed?\n❯ 1. Yes`
  const asked = typing(['claude'], [screenWith(''), question])
  expect([await asked.send(LONG), asked.typed]).toEqual(['sent', [LONG]])
  const asking = typing(['claude'], [question])
  expect([await asking.send(LONG), asking.typed]).toEqual(['asking', []])
})

it('puts aside what the user has begun to write in Claude Code, and never sends it', async () => {
  const pasted = `\x13\x1b[200~${LONG}\x1b[201~`
  // It begins as Jarn's text does.
  const begun = screenWith(`${LONG} of the cart, but first`)
  const once = typing(['claude'], [begun, begun])
  expect([await once.send(LONG), once.typed]).toEqual(['sent', [pasted]])
  const twice = typing(['claude'], [begun, screenWith(LONG), begun])
  expect([await twice.send(LONG), twice.typed]).toEqual(['sent', [pasted, '']])
  const added = typing(['claude'], [begun, screenWith(`${LONG} of the cart, but first ${LONG}`)])
  expect([await added.send(LONG), added.typed]).toEqual(['unsent', [pasted]])
  const digit = typing(['claude'], [begun])
  expect([await digit.send('2'), digit.typed]).toEqual(['sent', ['2']])
})

it.each([
  ['a shell command', screenWith('git push').replace('❯ git', '! git'), []],
  ['an empty shell line', screenWith('').replace('❯ \n', '! \n'), []],
  ['a second draft', `${screenWith('Delete the old tests')}   draft stashed`, []],
  ['only a draft that was put aside', `${screenWith('')}   draft stashed`, [LONG]],
])('knows what Control+S would lose or send in Claude Code: %s', async (_what, screen, expected) => {
  const { send, typed } = typing(['claude'], [screen, screenWith('')])
  expect([await send(LONG), typed]).toEqual([expected.length > 0 ? 'sent' : 'writing', expected])
})

const codexWith = (line: string, below: string) => `› go on\n\n• Done\n\n› ${line}\n\n  ${below}`

it.each([
  [codexWith('Delete the old tests', 'gpt · ~/code/shop'), true],
  [`${RULE}\n› Delete the old tests\n${RULE}\n  gpt`, true],
  [codexWith('Ask Codex to do anything', '? for shortcuts'), false],
  [codexWith('Ask Codex to do anything', 'esc to interrupt'), false],
  [codexWith('Explain this codebase', '? for shortcuts'), false],
  [codexWith('', 'gpt'), false],
  [codexWith('', 'gpt   Shell mode').replace('› \n', '! \n'), true],
])('tells from %j whether the user has begun to write in Codex', async (screen, expected) => {
  expect(isWritingInCodex(screen)).toBe(expected)
  const codex = typing(['codex'], [screen, codexWith('', '')])
  expect([await codex.send(LONG, 'codex'), codex.typed]).toEqual(
    expected ? ['writing', []] : ['sent', [LONG]],
  )
})

it('types nothing into the shell of a suspended agent', async () => {
  const suspended = typing(['-zsh'], [''])
  expect([await suspended.send('rm -rf build'), suspended.typed]).toEqual(['suspended', []])
  const stopped = typing(['claude', '-zsh'], [screenWith(''), screenWith(LONG)])
  expect([await stopped.send(LONG), stopped.typed]).toEqual(['unsent', [LONG]])
})

it('finds the terminal of a Codex thread, which a service keeps open', async () => {
  const session = sampleSession({ agent: 'codex', pid: 3 })
  const all = async () => [row(3, { tty: '??', comm: 'codex' }), row(8, { comm: 'codex', tty: 'ttys004' })]
  const folders = async () => new Map([[8, '/code/shop']])
  expect(await sessionTtys({ all, folders }, [session])).toEqual(new Map([['session-1', '/dev/ttys004']]))
})

it('names the outermost application of a process', () => {
  const rows = [
    row(2, { comm: '/Applications/Code.app/Contents/MacOS/Code' }),
    row(3, { ppid: 2, comm: '/Applications/Code.app/Contents/Frameworks/Helper.app/Contents/MacOS/Helper' }),
    row(4, { ppid: 3 }),
  ]
  expect(owningApp(4, rows, 99)).toBe('/Applications/Code.app')
  expect(owningApp(4, rows, 2)).toBeUndefined()
})

const THREAD = '01a2be21-6097-7900-b46a-814def45f14e'

it.each([
  [{}, { stdout: `Queued message 7 for thread ${THREAD}.` }, undefined],
  [{}, { stdout: 'ok' }, 'Codex did not confirm the message.'],
  [
    {},
    { code: 1, stderr: 'WARNING x\nError: no rollout found\n' },
    'Codex refused the message: Error: no rollout',
  ],
  [{ pid: undefined }, { code: 1 }, 'This Codex task is not open anywhere right now'],
  [
    { pid: undefined, sessionId: `${THREAD.slice(0, -1)}0` },
    { stdout: 'ok' },
    'did not confirm the message.',
  ],
  [{ sessionId: 'x' }, {}, 'This Codex task has an invalid identifier.'],
])('hands a request to the Codex thread %j, which answers %j', async (fields, answer, message) => {
  const home = tempFolder()
  const day = join(home, '.codex/sessions/2026/07/02')
  mkdirSync(day, { recursive: true })
  writeFileSync(join(day, `rollout-${THREAD}.jsonl`), '')
  const run = vi.fn(async () => ({ code: 0, stdout: '', stderr: '', ...answer }))
  const send = createFollowUps({
    terminals: {},
    os: { run, homeFolder: home },
    toolchain: { primeLoginPath: async () => {}, findCli: () => '/bin/codex', childPath: () => '' },
  } as unknown as Parameters<typeof createFollowUps>[0])
  const sending = send(sampleSession({ agent: 'codex', sessionId: THREAD, pid: 4, ...fields }), 'go on')
  if (message) await expect(sending).rejects.toThrow(message)
  else {
    await sending
    const args = ['queue', '--thread', THREAD, '--message', expect.stringMatching(/\(verbatim\):\ngo on$/)]
    expect(run).toHaveBeenCalledWith('/bin/codex', args, expect.anything())
  }
})

it('refuses a Claude Code session whose process number another program has got', async () => {
  const home = tempFolder()
  mkdirSync(join(home, '.claude/sessions'), { recursive: true })
  const registered = { sessionId: 'session-1', procStart: 'Thu Jul  2 04:26:55 2026' }
  writeFileSync(join(home, '.claude/sessions/7.json'), JSON.stringify(registered))
  const send = createFollowUps({
    terminals: {},
    os: {
      homeFolder: home,
      run: async () => ({ code: 0, stdout: 'Thu Jul  2 04:26:58 2026\n', stderr: '' }),
    },
  } as unknown as Parameters<typeof createFollowUps>[0])
  await expect(send(sampleSession({ pid: 7 }), 'go on')).rejects.toThrow('no longer running')
  await expect(send(sampleSession({ pid: 7 }), 'x'.repeat(4001))).rejects.toThrow('up to 4,000 characters')
})
