/*
 * Runs real headless browsers for tests, each in a temporary home folder. Both starters go through
 * startBrowser, which waits until the browser prints its WebSocket address and returns that
 * address with a stop function. The caller must call stop, or the processes and the folder remain.
 */
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { findChromium } from '../../../../practice/mac/chromium/launch.ts'

/** Nothing but loopback is reachable: all other traffic goes to a proxy that does not exist. */
const DEAD_PROXY = { host: '127.0.0.1', port: 9 }

async function startBrowser(program: string, argsFor: (folder: string) => string[]) {
  const home = mkdtempSync(join(tmpdir(), 'real-browser-'))
  // Being detached makes the browser the leader of its own process group, which stop relies on.
  const child = spawn(program, argsFor(home), {
    stdio: ['ignore', 'ignore', 'pipe'],
    detached: true,
    env: { ...process.env, HOME: home },
  })
  const wsUrl = await new Promise<string>((resolve, reject) => {
    let printed = ''
    child.stderr.on('data', (data) => {
      printed += data
      const [, address] = /listening on (ws:\S+)\s/.exec(printed) ?? []
      if (address) resolve(address)
    })
    // Once the address is found, a later exit changes nothing, because the promise is already
    // settled.
    child.once('error', reject).once('exit', () => reject(new Error(`${program} ended:\n${printed}`)))
  })
  return {
    home,
    wsUrl,
    async stop() {
      // The negative id addresses the whole group, so the browser's helper processes end too. Call
      // stop while the browser still runs, as the exit event awaited next comes only once.
      process.kill(-child.pid!, 'SIGKILL')
      await once(child, 'exit')
      // Removed after the exit, with retries, since ending processes may still hold or write files
      // there.
      rmSync(home, { recursive: true, force: true, maxRetries: 5 })
    },
  }
}

export type RealBrowser = Awaited<ReturnType<typeof startBrowser>>

/** Starts Chromium with a debugging port, as a user who opts in would. */
export const startChromium = (address = 'about:blank') =>
  startBrowser(findChromium(process.env), (folder) => [
    ...['--headless', '--no-first-run', '--disable-background-networking', '--disable-component-update'],
    ...(process.getuid?.() === 0 ? ['--no-sandbox'] : []),
    `--proxy-server=${DEAD_PROXY.host}:${DEAD_PROXY.port}`,
    `--user-data-dir=${folder}`,
    '--remote-debugging-port=0',
    address,
  ])

/** Starts Firefox with a debugging port. `profileIn` creates its profile folder in the given home folder. */
export const startFirefox = (profileIn = (home: string) => home) =>
  startBrowser('firefox-esr', (home) => {
    const preferences = {
      'network.proxy.type': 1,
      'network.proxy.http': DEAD_PROXY.host,
      'network.proxy.http_port': DEAD_PROXY.port,
      'network.proxy.ssl': DEAD_PROXY.host,
      'network.proxy.ssl_port': DEAD_PROXY.port,
      'browser.sessionstore.interval': 500,
    }
    // The folder must exist when profileIn returns, because writing user.js does not create it.
    const profile = profileIn(home)
    // JSON.stringify quotes texts and leaves numbers bare, which gives lines like
    // user_pref("network.proxy.http_port", 9);
    const lines = Object.entries(preferences).map(
      ([name, value]) => `user_pref("${name}", ${JSON.stringify(value)});\n`,
    )
    // Written while the arguments are being built, thus before the browser starts and reads its
    // preferences.
    writeFileSync(join(profile, 'user.js'), lines.join(''))
    // Port 0 lets the system pick a free port, which is why the address has to be read from the
    // output.
    return ['--headless', '--no-remote', '--profile', profile, '--remote-debugging-port', '0', 'about:blank']
  })
