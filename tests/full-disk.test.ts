import { spawnSync } from 'node:child_process'
import { mkdtempSync, rmSync, statfsSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, it } from 'vitest'
import { jarnForTests } from './jarn.testing.ts'
import { soon } from './soon.testing.ts'

const disk = mkdtempSync(join(tmpdir(), 'jarn-disk-'))
const mount = (...options: string[]) => spawnSync('mount', [...options, disk]).status === 0
/** The file system uses memory only for what is written. */
const ROOMY = 'size=4g'
let mounted = false

afterAll(() => {
  if (mounted) spawnSync('umount', [disk])
  rmSync(disk, { recursive: true })
})

const jarn = jarnForTests({
  environment: { JARN_USER_DATA: disk },
  prepare() {
    mounted = mount('-t', 'tmpfs', '-o', ROOMY, 'jarn-disk')
  },
})

it('says once that the disk is full, and loses nothing', async ({ skip }) => {
  if (!mounted) skip('only root can make a disk that is soon full')
  let lines = 0
  const log = () => jarn.run('island.html', `console.log('line ${++lines}.')`)
  async function pickCharacter(id: string) {
    await jarn.run('island.html', `jarn.setCharacter('${id}')`)
    await log()
  }
  await jarn.run('island.html', 'void (window.heard = [], jarnIsland.onNotice((line) => heard.push(line)))')

  await pickCharacter('vibe')
  await soon(() => {
    const { blocks, bfree, bsize } = statfsSync(disk)
    return mount('-o', `remount,size=${(blocks - bfree) * bsize}`)
  }).toBe(true)
  await pickCharacter('learn')
  await pickCharacter('rocket')
  for (let more = 0; more < 200; more++) await log()
  expect(await jarn.run('island.html', 'heard')).toEqual([expect.stringContaining('low on disk space')])
  const last = lines
  expect(jarn.log()).not.toContain(`line ${last}.`)

  expect(mount('-o', `remount,${ROOMY}`)).toBe(true)
  await soon(() => JSON.parse(jarn.read('jarn-desktop.json')).characterId).toBe('rocket')
  await soon(async () => {
    await log()
    return jarn.log()
  }).toContain(`line ${last}.`)
  // The disk may fill in the middle of a line. That fragment stays, and the line is written again in full.
  const whole = jarn.log().replace(/line (\d+)\..*\n(?=.*log writes resumed[\s\S]*line \1\.)/g, '\n')
  const logged = [...whole.matchAll(/line (\d+)\./g)].map(([, number]) => Number(number))
  expect(logged).toEqual(Array.from({ length: logged.length }, (_, at) => at + 1))
  expect(await jarn.run('island.html', 'heard')).toHaveLength(1)
})
