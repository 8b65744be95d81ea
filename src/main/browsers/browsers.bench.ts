import { mkdtempSync, rmSync } from 'node:fs'
import { connect } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { runnerImport } from 'vite'
import { launchChromium } from '../../../practice/mac/chromium/launch.ts'
import { toolCommand } from '../../../practice/mac/helper/answers.ts'
import type { JarnLauncher } from '../../../practice/mac/jarn.ts'
import { startMac } from '../../../practice/mac/mac.ts'
import { listenPrivately } from '../../../practice/mac/socket.ts'
import type { Figure } from '../../../scripts/figure.ts'
import { pageScripts } from '../../../scripts/page-scripts.ts'
import { connectPeer } from '../../platform/chromium/peer.ts'
import type { HelperCalls, PersonCalls } from '../../platform/chromium/protocol.ts'
import type { OperatingSystem } from '../../platform/operating-system.ts'
import { runTool } from '../../platform/run-tool.ts'
import { createScriptRunner } from './apple-events/osascript.ts'
import { createScriptAccess } from './apple-events/script-access.ts'
import { createTabPins } from './page/act/tab-pins.ts'
import { createTabLists } from './tabs/tab-lists.ts'

const CONTROLS = 300
const TABS = 200
const ROUNDS = 11
const DISPLAY = { id: 1, scaleFactor: 1, bounds: { x: 0, y: 0, width: 1440, height: 900 } }

const FILL_PAGE = `document.documentElement.innerHTML = '<title>Start page</title><style>body, body * { font-size: 7px } input { width: 40px }</style>' +
  Array.from({ length: ${CONTROLS / 3} }, (_, at) =>
    \`<a href="/\${at}">Item \${at}</a> <label>No. <input value="\${at}"></label> <button>Add \${at}</button>\`).join(' ')`

/** Node alone cannot import the modules that bundle page scripts. */
const importBundled = async <Module>(path: string) =>
  (await runnerImport<Module>(join(import.meta.dirname, path), { plugins: [pageScripts()] })).module

async function medianMs(work: () => Promise<number>, expected: number): Promise<number> {
  const times: number[] = []
  for (let round = 0; round < ROUNDS; round++) {
    const started = performance.now()
    const count = await work()
    times.push(performance.now() - started)
    if (count !== expected) throw new Error(`Read ${count} of ${expected}.`)
  }
  return times.sort((a, b) => a - b)[ROUNDS >> 1]!
}

export default async function measureBrowsers(): Promise<Figure[]> {
  const { createTabRunner } = await importBundled<typeof import('./apple-events/tab-runner.ts')>(
    'apple-events/tab-runner.ts',
  )
  const { createPageReader } =
    await importBundled<typeof import('./page/read/page-reader.ts')>('page/read/page-reader.ts')
  const folder = mkdtempSync(join(tmpdir(), 'jarn-browsers-'))
  const socketPath = join(folder, 'practice.sock')
  const chromium = launchChromium({
    folder: join(folder, 'chromium'),
    headless: true,
    environment: process.env,
  })
  try {
    const jarn = { runs: () => true } as JarnLauncher
    const mac = await startMac({ devtools: chromium.devtools, folder, jarn, grantAll: true, shutDown() {} })
    await listenPrivately(socketPath, mac.connect)
    const person = connectPeer<object, PersonCalls & HelperCalls>(connect(socketPath), {})
    const onScreen = (script: string) => person.call('run', { script })
    await person.call('openApp', { name: 'Browser' })
    while ((await onScreen('practiceScreen.browserState().windows[0].tabs[0].title')) !== 'Start page')
      await sleep(50)
    const tab = Number(await onScreen('practiceScreen.browserState().windows[0].activeTab'))
    await person.call('runInTab', { tab, script: FILL_PAGE })

    const runnerOf = (run: OperatingSystem['run']) => createScriptRunner({ name: 'darwin', run }, () => true)
    const direct = runnerOf((tool, args) => person.call('runTool', { tool, args: [...args], input: '' }))
    const environment = { JARN_PRACTICE_SOCKET: socketPath }
    const inProcess = runnerOf((tool, args) =>
      runTool(toolCommand[0]!, [...toolCommand.slice(1), tool, ...args], { environment }),
    )

    function digestMs(runBrowserScript: typeof direct): Promise<number> {
      const { runInFrontTab } = createTabRunner(runBrowserScript, () => {})
      const [access, pins] = [createScriptAccess(), createTabPins()]
      const reader = createPageReader({
        system: 'darwin',
        runInFrontTab,
        access,
        pins,
        enabled: () => true,
        onRefused() {},
      })
      return medianMs(async () => (await reader.withBrowserDom([], 'Browser', DISPLAY)).domCount, CONTROLS)
    }
    const { guarded, readPageJs } = await importBundled<typeof import('./page-scripts/worker-scripts.ts')>(
      'page-scripts/worker-scripts.ts',
    )
    const { runInFrontTab } = createTabRunner(inProcess, () => {})
    const script = guarded(readPageJs({ nonce: 'bench', maxRows: CONTROLS, maxText: 20_000 }))
    const workerRead = await medianMs(async () => {
      const read = await runInFrontTab({ app: 'Browser', family: 'chromium' }, script)
      return read.ok ? JSON.parse(read.value).rows.length : 0
    }, CONTROLS)
    const [digest, digestWithProcess] = [await digestMs(direct), await digestMs(inProcess)]

    await onScreen(`for (let at = 1; at < ${TABS}; at++) practiceScreen.openBrowserTab({
      window: practiceScreen.browserState().windows[0].id, address: 'https://site' + at + '.example/', background: true })`)
    const { refresh } = createTabLists({
      os: { name: 'darwin', homeFolder: folder },
      runBrowserScript: inProcess,
      isAllowed: () => true,
      isAutomationDecided: async () => true,
    })
    return [
      {
        name: `Digest of a page with ${CONTROLS} controls`,
        value: digest,
        unit: 'ms',
        against: { name: 'with the start of the practice osascript', value: digestWithProcess },
        limit: 100,
      },
      {
        name: `A worker's read of a page with ${CONTROLS} controls`,
        value: workerRead,
        unit: 'ms',
        limit: 500,
      },
      {
        name: `Fresh map of ${TABS} tabs`,
        value: await medianMs(async () => (await refresh('Browser')).size, TABS),
        unit: 'ms',
        limit: 250,
      },
    ]
  } finally {
    chromium.kill()
    await chromium.ended
    rmSync(folder, { recursive: true, force: true, maxRetries: 5 })
  }
}
