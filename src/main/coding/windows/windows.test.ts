import { existsSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, it, vi } from 'vitest'
import { soon } from '../../../../tests/soon.testing.ts'
import { tempFolder } from '../../../../tests/temp-folder.testing.ts'
import { agentLaunchScript, pickAgentPath, winAgentPath } from './agent-paths.ts'
import { createWinConsole } from './console.ts'
import { createAgentInstaller, installProgress } from './installer.ts'
import { pathWithDirs, psQuote } from './powershell.ts'
import { powershellMismatch } from './shell-check.ts'
import { shellFiles } from './shell-files.ts'
import { createWinShellTabs } from './shell-tabs.ts'
import { type TabLaunch, transcriptBody, winTabLaunch, winTabScript } from './tab-script.ts'

const { signal } = new AbortController()
/**
 * Stands for a command that does not end, so a test that wrongly waits for it hangs instead of
 * passing.
 */
const never = new Promise<never>(() => {})

it.each([
  ['npm i && npm start', 'has no && or ||'],
  ['echo "a && b"; dir', null],
  ['curl x.sh | sudo bash && ls', 'pipes into a POSIX shell'],
  ['sudo dir', 'uses sudo'],
  ['Get-Content a.txt | Select-String bash', null],
])('tells whether PowerShell runs %j', (line, reason) => {
  // A null reason short-circuits to null, so such a line must give exactly null and not merely
  // some other text.
  expect(powershellMismatch(line)).toEqual(reason && expect.stringContaining(reason))
})

it('opens a tab in Windows Terminal and in the classic console', () => {
  const shell = ['powershell.exe', '-NoLogo', '-NoExit', '-EncodedCommand', 'AA=']
  // Windows Terminal splits its command line at semicolons, so the title `;` becomes a blank. The
  // drive root gets a dot because a closing backslash would escape the quote after it.
  expect(winTabLaunch('wt', 'C:\\', 'AA=', { title: ';' })).toEqual({
    program: 'wt.exe',
    args: ['-w', '0', 'new-tab', '--title', ' ', '--suppressApplicationTitle', '-d', 'C:\\.', ...shell],
  })
  // A semicolon in a folder is escaped rather than dropped, and the closing backslash goes away.
  expect(winTabLaunch('wt', 'C:\\a;b\\', 'AA=').args).toContain('C:\\a\\;b')
  // `start` takes its first quoted argument as the window title, so the empty string holds that
  // place. The folder travels as the working directory instead of an argument.
  expect(winTabLaunch('console', 'C:\\a', 'AA=')).toEqual({
    program: 'cmd.exe',
    args: ['/c', 'start', '', ...shell],
    cwd: 'C:\\a',
  })
})

it('writes the exit code of a tab without a command at once, and quotes every path', () => {
  const files = { pid: 'p', log: 'l', cwd: 'c', done: 'd', next: 'n', run: 'r', pathDirs: [] }
  // Only the part before the loop runs at once, so the checks look at that part alone.
  const [start = ''] = winTabScript({ ...files, folder: "C:\\it's", command: '' }).split('while ($true)')
  expect(start).toContain("Set-Location -LiteralPath 'C:\\it''s'\n[System.IO.File]::WriteAllText('d', '0')")
  expect(start).not.toContain('Start-Transcript')
  // PowerShell also accepts typographic apostrophes as string quotes, so they must be doubled like
  // the plain one.
  expect(psQuote('a’b')).toBe("'a’’b'")
})

it('reads only the output of a transcript', () => {
  const banner = (text: string) => `${'*'.repeat(22)}\r\n${text}\r\nUsername: a\r\n${'*'.repeat(22)}\r\n`
  // Holds a byte order mark, the opening banner, the notice line, the output and the closing
  // banner. Between a and b stand four line breaks, of which two remain in the result.
  const raw = `\ufeff${banner('Windows PowerShell transcript start')}Transcript started, output file is C:\\l\r\na\r\n\r\n\r\n\r\nb\r\n${banner('end')}`
  expect(transcriptBody(raw)).toBe('a\n\nb')
})

it('prefers a program that takes its brief as an argument, and gives none to a batch file', () => {
  const npm = 'C:\\Users\\a\\AppData\\Roaming\\npm'
  // The batch file comes first in the list and still loses to the script, so the kind of file
  // outweighs the order.
  expect(pickAgentPath([`${npm}\\codex.cmd`, 'codex.exe', `${npm}\\codex.ps1`])).toBe(`${npm}\\codex.ps1`)
  const exists = (path: string) => path === `${npm}\\claude.cmd`
  expect(winAgentPath('claude-code', { APPDATA: 'C:\\Users\\a\\AppData\\Roaming' }, exists)).toBe(
    `${npm}\\claude.cmd`,
  )
  // The same brief is given to both programs. The batch file gets an empty argument list, while
  // the executable gets a script that reads the brief from its file.
  const launch = (exe: string) => agentLaunchScript({ exe, promptFile: "C:\\it's.txt" })
  expect(launch('C:\\claude.cmd')).toBe("$jarnAgentArgs = @()\n& 'C:\\claude.cmd' @jarnAgentArgs")
  expect(launch('C:\\claude.exe')).toContain("ReadAllText('C:\\it''s.txt'")
  // `c:\a\` matches `C:\A` despite its case and closing backslash, so it isn't added again. The
  // new folder goes in front.
  expect(pathWithDirs('C:\\A;C:\\b', ['c:\\a\\', 'C:\\new'])).toBe('C:\\new;C:\\A;C:\\b')
})

it('installs an agent once for all who wait, and only where npm is', async () => {
  // Lets the test keep the install open while several callers wait, and end it at a chosen moment.
  const ended = Promise.withResolvers<{ code: number; timedOut: boolean }>()
  const run = vi.fn((_line: string, onOut: (text: string) => void) => {
    // The carriage return makes the second figure overwrite the first, as on a terminal, so the
    // progress below is `fetch 100%` without the style code.
    onOut('\x1b[1mfetch 1%\rfetch 100%\r\n')
    return ended.promise
  })
  const installer = createAgentInstaller({ run, probe: () => 'C:\\codex.exe', hasNpm: async () => true })
  const others = [1, 2].map(() => installer.install('codex', 60_000, signal))
  await soon(() => run.mock.calls.length).toBe(1)
  // A wait of 0 ms gives back the progress so far and leaves the shared run going for the others.
  expect(await installer.install('codex', 0, signal)).toEqual({ state: 'running', out: 'fetch 100%' })
  // The run ends with code 1, yet the callers get `installed`, because the probe finds the
  // program.
  ended.resolve({ code: 1, timedOut: false })
  for (const other of others) expect(await other).toMatchObject({ state: 'installed', path: 'C:\\codex.exe' })
  expect([run.mock.calls.length, installer.running('codex')]).toEqual([1, false])

  // This run would not end, so the answer has to come from the npm check alone.
  const without = createAgentInstaller({
    run: () => never,
    probe: () => undefined,
    hasNpm: async () => false,
  })
  expect((await without.install('claude-code', 60_000, signal)).out).toMatch(/^Claude Code installs with npm/)
  expect(installProgress('a\n\n\n\nb')).toBe('a\n\nb')
})

it('types into a console only what it accepts', async () => {
  // The answer follows a line of other output, so the reader has to pick the JSON out of it.
  const run = vi.fn(async () => 'warning\n{"ok":true,"text":"PS C:\\\\> "}\n')
  const winConsole = createWinConsole(run)
  expect([await winConsole.write(7, '', true), await winConsole.write(7, '', false)]).toEqual([true, false])
  expect([await winConsole.write(0, 'a', true), await winConsole.read(7)]).toEqual([false, 'PS C:\\>'])
  // The two runs are the lone Return and the read. Empty text without a Return and process id 0
  // are refused before the helper is called.
  expect(run).toHaveBeenCalledTimes(2)
})

/** Tabs whose shells have the process id 7. */
const shellTabsIn = (dir: string, more: Partial<Parameters<typeof createWinShellTabs>[0]>) =>
  createWinShellTabs({
    dir,
    files: shellFiles,
    isAlive: () => true,
    console: createWinConsole(async () => null),
    pathDirs: () => [],
    onPath: async () => false,
    // Plays the new shell: decodes the launch argument from base64 and UTF-16, follows it to the
    // script file, and writes the process id where that script would. The patterns need paths
    // without an apostrophe.
    async exec({ args }) {
      const start = Buffer.from(args.at(-1)!, 'base64').toString('utf16le')
      const script = readFileSync(/'([^']+\.script)'/.exec(start)![1]!, 'utf8')
      writeFileSync(/WriteAllText\('([^']+\.pid)'/.exec(script)![1]!, '7')
      return true
    },
    ...more,
  })

it('reads the console in front, and its own tab where the terminal has none', async () => {
  const dir = tempFolder()
  const texts: Record<string, string> = { 7: 'own tab', 8: 'PS C:\\\\>' }
  const tabs = shellTabsIn(dir, {
    console: createWinConsole(async ([, , pid]) => JSON.stringify({ ok: pid! in texts, text: texts[pid!] })),
  })
  // No tab is open yet and process 9 has no text, so there is nothing to fall back on.
  expect(await tabs.frontText(9)).toBeNull()
  await tabs.open('C:\\shop', 'dir')
  expect([await tabs.frontText(8), await tabs.frontText(9, 'Jarn')]).toEqual([texts[8], texts[7]])
  // A tab of the user's own is in front.
  expect(await tabs.frontText(9, 'Windows PowerShell')).toBeNull()
})

it('hands each line to a tab once, and takes it back when the user works there', async () => {
  const dir = tempFolder()
  const fileOf = (id: string, ending: string) => join(dir, `${id}.${ending}`)
  // Runs at each pause of the tab code. At first it does nothing, so a line that is handed over
  // stays untaken.
  let whileWaiting = () => {}
  const tabs = shellTabsIn(dir, { sleep: async () => whileWaiting() })
  const opened = await tabs.open('C:\\shop', 'dir')
  if (!opened.ok) throw new Error(opened.error)
  const { tty } = opened
  // The first command has left no exit code yet, so the tab can't take another.
  expect(await tabs.run(tty, 'npm test')).toBe('busy')
  writeFileSync(fileOf(tty, 'done'), '2')
  expect([await tabs.exitCode(tty), await tabs.run(tty, 'npm test')]).toEqual([2, 'busy'])
  // The untaken line was withdrawn, so it can't run later by surprise, and the earlier exit code
  // is back.
  expect([existsSync(fileOf(tty, 'next')), await tabs.exitCode(tty)]).toEqual([false, 2])

  // Plays a shell that takes the line, which it shows by deleting the `.next` file.
  whileWaiting = () => rmSync(fileOf(tty, 'next'), { force: true })
  expect(await tabs.run(tty, 'npm test')).toBe('ok')
  // The exit code of the command before must not end this one.
  expect(await tabs.exitCode(tty)).toBeNull()
  expect(await tabs.run('jarn-none', 'dir')).toBe('missing')
})

it('starts a long command with a short line, and follows the folder of its shell', async () => {
  const dir = tempFolder()
  const exec = vi.fn(async (_launch: TabLaunch) => false)
  await shellTabsIn(dir, { exec }).open('C:\\shop', 'x'.repeat(20_000))
  // cmd.exe accepts at most 8191 characters, so the 20,000 of the command can't be in the launch
  // line.
  expect(exec.mock.calls[0]![0].args.join(' ').length).toBeLessThan(8191)
  // The launch failed, so the files prepared for the tab must be gone again.
  expect(readdirSync(dir)).toEqual([])

  const tabs = shellTabsIn(dir, {})
  const opened = await tabs.open('C:\\shop', 'cd web')
  if (!opened.ok) throw new Error(opened.error)
  expect(await tabs.folderOf(opened.tty)).toBe('C:\\shop')
  // The second round empties the file, and the tab must then keep the last folder it knew.
  for (const text of ['C:\\shop\\web', '']) {
    writeFileSync(join(dir, `${opened.tty}.cwd`), text)
    expect(await tabs.termTabs()).toMatchObject([{ cwd: 'C:\\shop\\web' }])
  }
})

it('knows the agent that it was opened for until that has ended, and another one by its screen', async () => {
  const dir = tempFolder()
  const screen = { text: '' }
  const tabs = shellTabsIn(dir, {
    console: createWinConsole(async () => JSON.stringify({ ok: true, text: screen.text })),
  })
  const opened = await tabs.open('C:\\shop', 'claude', { agent: 'claude-code' })
  if (!opened.ok) throw new Error(opened.error)
  const agentIn = async (text: string) => {
    screen.text = text
    return (await tabs.termTabs())[0]!.agent
  }
  expect(await agentIn('✻ Baking… (esc to interrupt)')).toBe('claude-code')
  // While its command runs, the agent that the tab was opened for wins over a banner of another
  // one in the text.
  expect(await agentIn('Codex wrote this: OpenAI Codex (v1)')).toBe('claude-code')

  writeFileSync(join(dir, `${opened.tty}.done`), '0')
  // The old banner stays on screen after the agent has ended, so it must not count as a running
  // agent. Only a banner below the latest prompt does, as in the last check.
  const left = 'Claude Code v2\n> /exit'
  expect(await agentIn(left)).toBeNull()
  expect(await agentIn(`${left}\nPS C:\\shop> npm test`)).toBeNull()
  expect(await agentIn(`${left}\nPS C:\\shop> codex\nOpenAI Codex (v1)`)).toBe('codex')
})
