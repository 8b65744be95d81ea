import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { text } from 'node:stream/consumers'
import { afterAll, expect, test } from 'vitest'
import { loggedAsk } from '../practice/action-log.ts'
import { openLinuxDoors } from '../practice/windows/linux-doors.ts'
import { startWine } from '../practice/windows/wine.ts'
import { entriesOf } from '../src/main/agent/loop/action-log/entries.ts'
import { jarnForTests } from './jarn.testing.ts'

const folder = mkdtempSync(join(tmpdir(), 'jarn-windows-'))
const wine = await startWine()
const doors = await openLinuxDoors(wine, folder)
afterAll(async () => {
  doors.close()
  await wine.stop()
  rmSync(folder, { recursive: true })
})

/** Jarn itself runs on Linux. It takes this for Windows, and reaches the apps and its helper under Wine. */
const jarn = jarnForTests({ environment: { ...doors.environment, JARN_SYSTEM: 'win32' } })

test('opens Notepad and types into it', async () => {
  const ask = 'open Notepad, then type milk into Notepad'
  await jarn.signIn()
  await jarn.ask(ask)
  await jarn.untilEnded(ask)
  expect(entriesOf(loggedAsk(jarn.userData, ask), 'end')).toMatchObject([{ status: 'done' }])
  expect(await wine.runScript(join(import.meta.dirname, '../practice/windows/read-notepad.ts'))).toBe('milk')
})

test('opens an app that only the Start menu knows', async () => {
  const ask = 'open Mine Garden'
  await jarn.ask(ask)
  await jarn.untilEnded(ask)
  expect(await text(wine.startHelper('listwindows').output)).toContain('winemine')
})
