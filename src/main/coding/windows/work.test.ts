/*
 * Runs the Windows agent starter on top of a fake operating system. The fake answers helper calls
 * with prepared screens, and treats a `cmd.exe` launch as a shell that starts at once. From that
 * launch it learns where the exit code belongs, so a test can end the agent later. The typing
 * tests then compare what was written to the console with what the screens showed.
 */
import { readFileSync, writeFileSync } from 'node:fs'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { tempFolder } from '../../../../tests/temp-folder.testing.ts'
import { createWindowsWork } from './work.ts'

const HELPER = 'jarn-ax-win.exe'
const cwd = process.cwd()

beforeEach(() => {
  // Outside Windows the path below is a relative file name, so the file lands in this folder and
  // not in the project.
  process.chdir(tempFolder())
  vi.stubEnv('APPDATA', 'C:\\Roaming')
  // To Linux, this is the name of one file.
  writeFileSync('C:\\Roaming\\npm\\claude.exe', '')
})
afterEach(() => {
  process.chdir(cwd)
  vi.unstubAllEnvs()
})

/** Windows with Claude Code. Its terminal shows the given screens one after the other, and then the last one. */
function windowsWith(screens: string[]) {
  const written: unknown[] = []
  // Set by the launch, so `endAgent` works only after a successful `start`.
  let done = ''
  const work = createWindowsWork({
    os: {
      homeFolder: 'C:\\Users\\ada',
      spawn: vi.fn(),
      async run(program, args, options) {
        if (program === HELPER) {
          const isRead = args[1] === 'read'
          // Only reads move on to the next screen, and the last one stays for all further reads.
          const text = screens.length > 1 && isRead ? screens.shift() : screens[0]
          if (args[1] === 'write') written.push(JSON.parse(options?.input ?? ''))
          return { code: 0, stdout: JSON.stringify({ ok: true, ...(isRead && { text }) }), stderr: '' }
        }
        // This also fails the `where.exe` lookup, so the tab opens through `cmd.exe`.
        if (program !== 'cmd.exe') return { code: 1, stdout: '', stderr: '' }
        const start = Buffer.from(args.at(-1)!, 'base64').toString('utf16le')
        const script = readFileSync(/'([^']+\.script)'/.exec(start)![1]!, 'utf8')
        // The code under test checks for a living process, so the id must belong to one, and the
        // test's own does.
        writeFileSync(/WriteAllText\('([^']+\.pid)'/.exec(script)![1]!, String(process.pid))
        done = /'([^']+\.done)'/.exec(script)![1]!
        return { code: 0, stdout: '', stderr: '' }
      },
    },
    helperPath: () => HELPER,
    sleep: async () => {},
  })
  return {
    work,
    written,
    start: () => work.startAgent({ agent: 'claude-code', dir: 'C:\\shop' }),
    endAgent: () => writeFileSync(done, '0'),
  }
}

test('starts an agent once in a project, also when its banner has scrolled away, and again after its end', async () => {
  // The screen names no agent, so the second start can only recognise it by what the tab was
  // opened for.
  const { work, start, endAgent } = windowsWith(['✻ Baking… (3s · esc to interrupt)'])
  const first = await start()
  expect(first).toMatchObject({ ok: true })
  expect(await start()).toMatchObject({ ok: false, error: 'session-running', raised: true })
  expect(await work.hasKeyboard(first.ok ? first.tty : '', 'claude-code')).toBe(true)
  endAgent()
  expect(await start()).toMatchObject({ ok: true })
})

const RULE = '─'.repeat(20)
const input = (typed: string) => `${RULE}\n❯ ${typed}\n${RULE}`
/**
 * Numbered like a menu, yet it is a message, so its own echo must not be taken for a question.
 */
const LIST = '1. Fix the header 2. Run the tests'
const MENU = 'Do you want to proceed?\n❯ 1. Yes\n  2. No, and tell Claude what to do differently'

// Each row gives a label, the typed text, the screens, the result and whether a Return follows. A
// text reads the screen before and after typing and so needs two screens, while a digit reads it
// only afterwards.
test.each([
  ['a number that answers its menu', '1', [input('')], 'sent', false],
  ['a number that answers its menu, with the next question on show', '1', [MENU], 'sent', false],
  ['a number that stays in its input line', '5', [input('5')], 'sent', true],
  ['a text', 'Fix the header', [input(''), input('Fix the header')], 'sent', true],
  ['a list', LIST, [input(''), input(LIST)], 'sent', true],
  ['a text, while it comes up with a question', 'Fix the header', [input(''), MENU], 'asking', false],
])('after typing %s into an agent, sends a Return only for a message', async (...given) => {
  const [, text, screens, result, hasReturn] = given
  const { work, written, start } = windowsWith(screens)
  const { tty } = (await start()) as { tty: string }
  expect(await work.typeIntoAgent({ tty, app: 'PowerShell' }, 'claude-code', text)).toBe(result)
  // The Return is a write of its own with empty text, which lets the code look at the screen in
  // between.
  expect(written).toEqual([{ text, enter: false }, ...(hasReturn ? [{ text: '', enter: true }] : [])])
})
