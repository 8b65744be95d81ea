import { expect, test } from 'vitest'
import { createCountedApp } from './counted-app.ts'

const TERMINAL = '/System/Applications/Utilities/Terminal.app/Contents/MacOS/Terminal'
const row = (pid: number, ppid: number, comm: string) => `${pid} ${ppid} ${pid} ${pid} S ttys001 ${comm}`

test.each([
  ['npm start in Terminal', false, TERMINAL, 'Terminal'],
  ['an installed Jarn that was started there', true, TERMINAL, 'Jarn'],
  ['a start by the Finder', false, '/sbin/launchd', 'Jarn'],
])('names the app whose permissions count for %s', async (_, packaged, starter, name) => {
  const rows = [
    row(10, 1, starter),
    row(11, 10, '-zsh'),
    row(12, 11, 'npm'),
    row(process.pid, 12, 'Electron'),
  ]
  const run = async () => ({ code: 0, stdout: rows.join('\n'), stderr: '' })
  const { countedApp, findCountedApp } = createCountedApp({ name: 'darwin', run }, { packaged })
  await findCountedApp()
  expect(countedApp()).toBe(name)
})
