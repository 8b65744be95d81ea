/*
 * Measures how long a task's browser takes to read a page with many controls, and how much
 * processor time the main process spends while live pictures of that page arrive. A local server
 * supplies the page, which is opened once and used for both figures. A partial read or a run
 * without pictures throws, since its figure would mean nothing.
 */
import { once } from 'node:events'
import { mkdtempSync, rmSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import type { Figure } from '../../../../scripts/figure.ts'
import { launchForTests } from '../../browsers/own-browser/own-browser.testing.ts'
import { createProjectPaths } from '../worker/tools/project-paths.ts'
import { createOwnFiles } from './own-files.ts'
import { TaskBrowser } from './task-browser.ts'

const CONTROLS = 300
/**
 * Odd, so that the sorted times have a middle one: 11 >> 1 is 5, the sixth of eleven.
 */
const ROUNDS = 11
const WATCHED_MS = 10_000
/** As the small window shows it. */
const SHOWN = { maxWidth: 960, intervalMs: 250 }

/** Moves all the time, so that the browser sends as many pictures as it can. */
const PAGE = `<title>Controls</title><style>@keyframes turn { to { rotate: 1turn } } h1 { animation: turn 1s infinite }</style>
  <h1>Turning</h1>${Array.from({ length: CONTROLS }, (_, at) => `<button>Add ${at}</button>`).join(' ')}`

export default async function measureTaskBrowser(): Promise<Figure[]> {
  const folder = mkdtempSync(join(tmpdir(), 'jarn-task-browser-'))
  const server = createServer((_, response) =>
    response.writeHead(200, { 'content-type': 'text/html' }).end(PAGE),
  )
  // Port 0 lets the system pick a free port, which is read back below for the address.
  await once(server.listen(0, '127.0.0.1'), 'listening')
  const paths = createProjectPaths({ root: folder, sourcePath: '', assertNotBlocked() {} })
  const files = createOwnFiles(folder, paths)
  const browser = new TaskBrowser({ folder, paths, files, launch: launchForTests, onChange() {} })
  try {
    const url = `http://127.0.0.1:${(server.address() as AddressInfo).port}/`
    const { pageId } = JSON.parse((await browser.tool({ action: 'open', url })) as string)
    const times: number[] = []
    for (let round = 0; round < ROUNDS; round++) {
      const started = performance.now()
      const read = String(await browser.tool({ action: 'inspect', pageId }))
      times.push(performance.now() - started)
      // The last button is 'Add 299'. The check comes after the time is taken, so it does not
      // count.
      if (!read.includes(`Add ${CONTROLS - 1}`)) throw new Error('The page was not read whole.')
    }

    let pictures = 0
    // Covers this process alone, not the browser's own processes.
    const before = process.cpuUsage()
    const stop = await browser.startScreencast({ ...SHOWN, onFrame: () => void pictures++ })
    await sleep(WATCHED_MS)
    const { user, system } = process.cpuUsage(before)
    // Stopped after the processor time is read, which keeps the stopping out of the figure.
    await stop?.()
    if (pictures === 0) throw new Error('No picture came.')
    // Processor time comes in microseconds: 300,000 are 300 ms, or 3% of the 10,000 ms watched.
    return [
      {
        name: `Read of a page with ${CONTROLS} controls in a task's browser`,
        value: times.sort((a, b) => a - b)[ROUNDS >> 1]!,
        unit: 'ms',
        limit: 500,
      },
      {
        name: "Main process while it passes on live pictures of a task's page",
        value: ((user + system) / 1000 / WATCHED_MS) * 100,
        unit: '% of a core',
        limit: 5,
      },
    ]
  } finally {
    // The browser goes first, as it uses both the server and the folder. Connections still open
    // are then cut, and the folder is removed last.
    await browser.close()
    server.close()
    server.closeAllConnections()
    rmSync(folder, { recursive: true, force: true, maxRetries: 5 })
  }
}
