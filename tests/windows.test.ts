/*
 * Runs Jarn on Linux against Windows programs under Wine, and checks that it opens apps, types
 * into them and starts coding agents. The setup depends on its order: the working folder changes
 * first, then Wine starts, then the doors open on both, and their environment goes to Jarn. The
 * tests share that one Jarn, and the sign-in of the first is not repeated in the later ones.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { text } from 'node:stream/consumers'
import { afterAll, expect, test } from 'vitest'
import { loggedAsk } from '../practice/action-log.ts'
import { openLinuxDoors } from '../practice/windows/linux-doors.ts'
import { startWine } from '../practice/windows/wine.ts'
import { entriesOf } from '../src/main/agent/loop/action-log/entries.ts'
import { codingForTests } from './coding.testing.ts'

const folder = mkdtempSync(join(tmpdir(), 'jarn-windows-'))
// To Linux, the path of a program on Windows is the name of one file in the working folder.
process.chdir(folder)
// Linux takes a backslash as an ordinary character, so no folders are needed. The name begins with
// the value that APPDATA gets below.
writeFileSync('C:\\Roaming\\npm\\claude.exe', '')
const wine = await startWine()
const doors = await openLinuxDoors(wine, folder)
// The doors were opened on Wine and the folder, so they close before either goes away.
afterAll(async () => {
  doors.close()
  await wine.stop()
  rmSync(folder, { recursive: true })
})

/** Jarn itself runs on Linux. It takes this for Windows, and reaches the apps and its helper under Wine. */
const { jarn, ask, folderOf } = codingForTests({
  environment: { ...doors.environment, JARN_SYSTEM: 'win32', APPDATA: 'C:\\Roaming' },
})

test('opens Notepad and types into it', async () => {
  const said = 'open Notepad, then type milk into Notepad'
  await jarn.signIn()
  await jarn.ask(said)
  await jarn.untilEnded(said)
  expect(entriesOf(loggedAsk(jarn.userData, said), 'end')).toMatchObject([{ status: 'done' }])
  // Read from Notepad itself, because the log shows only what Jarn believes it has done.
  expect(await wine.runScript(join(import.meta.dirname, '../practice/windows/read-notepad.ts'))).toBe('milk')
})

test('opens an app that only the Start menu knows', async () => {
  const said = 'open Mine Garden'
  await jarn.ask(said)
  await jarn.untilEnded(said)
  expect(await text(wine.startHelper('listwindows').output)).toContain('winemine')
  const [opened] = entriesOf(loggedAsk(jarn.userData, said), 'step')
  // The window has the program's name, which is another one.
  expect(opened?.result).toMatchObject({ tool: 'open', state: 'verified' })
})

test('starts one coding agent in a project, also when its first lines have scrolled away, and another after its end', async () => {
  mkdirSync(folderOf('blog'), { recursive: true })
  const input = JSON.stringify({ agent: 'claude-code', cwd: '~/code/blog' })
  const start = { action: 'start', text: 'Add a feed page.', input }
  expect(await ask('Have Claude Code add a feed in blog', start)).toMatchObject([{ state: 'verified' }])
  // The same request is refused while the first session runs. The /exit sent to s1 ends that
  // session, so the third start can succeed.
  expect(await ask('Have Claude Code add it in blog', start)).toMatchObject([{ error: 'session_running' }])
  await ask('Tell Claude Code /exit', { action: 'send', target: 's1', text: '/exit' })
  expect(await ask('Have Claude Code add it again', start)).toMatchObject([{ state: 'verified' }])
})
