import { expect, it } from 'vitest'
import { untilPainted } from '../practice/person.ts'
import { jarnForTests } from './jarn.testing.ts'
import { soon } from './soon.testing.ts'

const jarn = jarnForTests({ environment: { JARN_OAUTH_CLIENT_ID: '' } })

it('runs as a single instance, and notifies the user on a second launch', async () => {
  const shown = await jarn.recordIsland()
  const { pid } = await jarn.person.call('launchJarn', {})
  await soon(shown).toContain('Jarn is already running')
  await soon(jarn.running).not.toContain(pid)
  expect(jarn.printed()).toContain('JARN IS ALREADY RUNNING')
})

it('starts every area, and logs its runtime facts', async () => {
  await soon(jarn.log).toMatch(/runtime identity[\s\S]*│ supabase env=local[\s\S]*│ login [\s\S]*│ log /)
  expect(jarn.log()).toContain('[main] warn: [jarn-desktop] missing config: JARN_OAUTH_CLIENT_ID')
  expect(jarn.printed()).not.toMatch(/\[jarn-desktop\] \w+ failed:/)
})

it('brings the character back when its page dies', async () => {
  await jarn.person.call('crashPage', { page: 'index.html' })
  await soon(jarn.log).toContain('character: rebuilt after a dead renderer')
  await untilPainted(jarn.person, 'index.html')
})

it('comes forward for a link, even when hidden', async () => {
  // The keys would show a window that is still hidden after the rebuild.
  await soon(jarn.shownWindows).toContain('Jarn')
  await jarn.person.call('pressKeys', { keys: 'ctrl+alt+j' })
  await soon(jarn.shownWindows).not.toContain('Jarn')
  await jarn.browse('jarn://open')
  await soon(jarn.shownWindows).toContain('Jarn')
})

it('knows at the next launch that it was killed', async () => {
  await jarn.kill('SIGKILL')
  await jarn.start()
  await soon(jarn.log).toContain('ended WITHOUT a clean quit')
})

it('leaves nothing behind when it quits, and follows the link that it is then started for', async () => {
  await jarn.quit()
  await jarn.browse('jarn://auth/handoff?marketing_consent=denied')
  await soon(() => jarn.read('jarn-desktop.json')).toMatch(/"jarn_marketing_consent": .*"denied"/)
  await soon(jarn.log).toContain("quitPath: 'tray_quit'")
  // Only the run that was killed.
  expect(jarn.log().match(/WITHOUT a clean quit/g)).toHaveLength(1)
})
