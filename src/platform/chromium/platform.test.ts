/*
 * Runs the platform in real child processes against a fake Mac, because exit codes, signals and
 * printed output belong to a whole process. `launch` writes a script into a temporary build folder
 * and starts it with a socket path. The tests then wait for output or for the end of the process,
 * and compare both with what they expect.
 */
import { spawn } from 'node:child_process'
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, it, onTestFinished } from 'vitest'
import { soon } from '../../../tests/soon.testing.ts'
import { startFakeMac } from './mac.testing.ts'

/** Runs the script in a separate main process, with the platform as `jarn`. */
async function launch(script: string, socketPath: string | undefined) {
  const build = mkdtempSync(join(tmpdir(), 'jarn-build-'))
  onTestFinished(() => rmSync(build, { recursive: true }))
  mkdirSync(join(build, 'main'))
  const entry = join(build, 'main', 'entry.ts')
  writeFileSync(
    entry,
    `import { createChromiumPlatform } from '${import.meta.dirname}/platform.ts'
     const jarn = await createChromiumPlatform()
     ${script}`,
  )
  // Node leaves out variables whose value is undefined, so the child then has no socket path, even
  // if this process has one.
  const child = spawn(process.execPath, [entry], {
    env: { ...process.env, JARN_PRACTICE_SOCKET: socketPath },
  })
  const output: string[] = []
  child.stdout.on('data', (text) => output.push(String(text)))
  child.stderr.on('data', (text) => output.push(String(text)))
  // Waits for "close" rather than "exit", because the output is complete only then. The promise is
  // made at once, so a child that ends before `ended` is called isn't missed.
  const code = new Promise<number | null>((resolve) => child.on('close', resolve))
  return { child, output, ended: async () => ({ code: await code, output: output.join('') }) }
}

it('exits with one clear message when the practice Mac is missing or has ended', async () => {
  const mac = await startFakeMac()
  onTestFinished(mac.close)
  const none = await launch('', undefined)
  const unreachable = await launch('', join(mac.folder, 'nobody'))
  const left = await launch(`await jarn.application.whenReady(); console.log('here')`, mac.socketPath)
  // Jarn must be connected before the Mac closes, or it would print the message for an unreachable
  // Mac.
  await soon(() => left.output.join('')).toBe('here\n')
  mac.close()
  expect(await none.ended()).toEqual({
    code: 1,
    output: 'Jarn needs a practice Mac here: "npm start" starts both.\n',
  })
  expect(await unreachable.ended()).toEqual({
    code: 1,
    output: 'Jarn can\'t reach its practice Mac: "npm start" starts both.\n',
  })
  expect(await left.ended()).toEqual({
    code: 1,
    output: 'here\nThe practice Mac has ended, and Jarn with it.\n',
  })
})

it('requests a relaunch even when it exits immediately', async () => {
  const mac = await startFakeMac()
  onTestFinished(mac.close)
  const jarn = await launch(`jarn.application.relaunch(); jarn.application.exit(3)`, mac.socketPath)
  expect(await jarn.ended()).toEqual({ code: 3, output: '' })
  // The child's exit doesn't prove that the fake Mac has read the message yet, so this waits for
  // it.
  await soon(() => mac.told.map(([method]) => method)).toContain('relaunch')
})

it('emits the quit events when the system terminates it', async () => {
  const mac = await startFakeMac()
  onTestFinished(mac.close)
  const jarn = await launch(
    `for (const event of ['before-quit', 'will-quit', 'quit']) jarn.application.on(event, () => console.log(event))
     await jarn.application.whenReady()
     console.log('ready')`,
    mac.socketPath,
  )
  // By now the listeners are set, so the signal can't arrive before them.
  await soon(() => jarn.output.join('')).toBe('ready\n')
  jarn.child.kill('SIGTERM')
  expect(await jarn.ended()).toEqual({ code: 0, output: 'ready\nbefore-quit\nwill-quit\nquit\n' })
})

it('emits the links that started it once it is ready', async () => {
  const mac = await startFakeMac({
    join() {
      // The link leaves just after `join` returns, while Jarn is still starting. It must still
      // reach the script's listener, and only when `isReady()` is true.
      setImmediate(() => mac.host().tell('openLink', { address: 'jarn://open' }))
      return { state: { displays: [] } as never, tools: ['/usr/bin/tool'], toolCommand: ['echo', 'ran'] }
    },
  })
  onTestFinished(mac.close)
  const jarn = await launch(
    `jarn.application.on('open-url', async (address) => {
       console.log(address, jarn.application.isReady())
       console.log((await jarn.os.run('/usr/bin/tool', ['$(id)'])).stdout)
       jarn.application.quit()
     })`,
    mac.socketPath,
  )
  // The tool runs as "echo ran /usr/bin/tool $(id)". The unchanged "$(id)" shows that no shell
  // expanded it. One line break comes from echo, the other from console.log.
  expect(await jarn.ended()).toEqual({ code: 0, output: 'jarn://open true\nran /usr/bin/tool $(id)\n\n' })
})
