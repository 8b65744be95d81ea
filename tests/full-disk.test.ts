import { expect, it } from 'vitest'
import { diskForTests } from './disk.testing.ts'
import { jarnForTests } from './jarn.testing.ts'
import { soon } from './soon.testing.ts'

const disk = diskForTests()
const jarn = jarnForTests({ environment: { JARN_USER_DATA: disk.folder }, prepare: disk.mount })

it('says once that the disk is full, and loses nothing', async ({ skip }) => {
  if (!disk.isMounted()) skip('only root can make a disk that is soon full')
  let lines = 0
  const log = () => jarn.run('island.html', `console.log('line ${++lines}.')`)
  async function pickCharacter(id: string) {
    await jarn.run('island.html', `jarn.setCharacter('${id}')`)
    await log()
  }
  await jarn.run('island.html', 'void (window.heard = [], jarnIsland.onNotice((line) => heard.push(line)))')

  await pickCharacter('vibe')
  await disk.fill()
  await pickCharacter('learn')
  await pickCharacter('rocket')
  for (let more = 0; more < 200; more++) await log()
  await soon(() => jarn.run('island.html', 'heard')).toEqual([expect.stringContaining('low on disk space')])
  const last = lines
  expect(jarn.log()).not.toContain(`line ${last}.`)

  disk.makeRoom()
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
