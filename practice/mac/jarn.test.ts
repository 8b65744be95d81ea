/*
 * Runs the launcher with real processes, where a small Node script stands in for Jarn. The script
 * appends its process id and arguments to a log, and the tests wait for lines in it, so they
 * compare what came through the shell. The folder's name has a space, so the quotes in the command
 * matter.
 */
import { existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, it, onTestFinished } from 'vitest'
import { soon } from '../../tests/soon.testing.ts'
import { createJarnLauncher } from './jarn.ts'

let folder: string
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'jarn '))
})
afterEach(() => rmSync(folder, { recursive: true }))

/** A fake Jarn that records each start, and exits when told to or in order to relaunch. */
function setUp(program: string) {
  const file = join(folder, 'jarn.mjs')
  const log = join(folder, 'log')
  writeFileSync(
    file,
    `import { appendFileSync, existsSync } from 'node:fs'
    const note = () => appendFileSync(process.env.LOG, JSON.stringify([process.pid, ...process.argv.slice(2)]) + '\\n')
    ${program}`,
  )
  const jarn = createJarnLauncher({
    command: `"${process.execPath}" "${file}"`,
    environment: { ...process.env, LOG: log },
  })
  onTestFinished(jarn.end)
  const starts = () =>
    existsSync(log)
      ? readFileSync(log, 'utf8')
          .split('\n')
          .filter(Boolean)
          .map((line) => JSON.parse(line))
      : []
  return { jarn, starts }
}

it('relaunches Jarn after it exits, with the same arguments except its link', async () => {
  const { jarn, starts } = setUp('setTimeout(note, 100); setInterval(() => {}, 1000)')
  // The shell would split or expand some of these if they were not passed on as "$@", and two
  // contain "://" without being dropped as a link.
  const args = ['a b', '$(touch x)', "'", 'C://jarn', '--feed=https://a.example']
  const link = 'jarn://auth/handoff?token=used'
  const pid = jarn.launch([...args, link])
  await soon(starts).toEqual([[pid, ...args, link]])
  jarn.relaunchAfter(pid)
  jarn.quit()
  await soon(starts).toEqual([
    [pid, ...args, link],
    [expect.any(Number), ...args],
  ])
  await jarn.end()
  expect(jarn.runs()).toBe(false)
})

it('kills a Jarn that does not exit by itself', async () => {
  // The handler is in place before note(), so a line in the log means that SIGTERM no longer ends
  // the script and end() must go on to SIGKILL.
  const { jarn, starts } = setUp(`process.on('SIGTERM', () => {}); setInterval(() => {}, 1000); note()`)
  const pid = jarn.launch()
  await soon(starts).toHaveLength(1)
  await jarn.end()
  // Signal 0 ends nothing; it throws when the process is gone.
  expect(() => process.kill(pid, 0)).toThrow()
})
