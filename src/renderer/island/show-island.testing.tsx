import './island.css'
import { onTestFinished, vi } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { soon } from '../../../tests/soon.testing.ts'
import { IPC_DOMAIN } from '../../shared/ipc/ipc.ts'
import type { IslandState } from '../../shared/island/state.ts'
import { createSerialQueue } from '../../shared/util/serial-queue.ts'
import { Island } from './island.tsx'
import { playMainProcess } from './main-process.testing.ts'

// The character's frame is a page of the built application.
vi.mock('./character/notch-jarn.tsx', () => ({ NotchJarn: () => null }))

// The test browser's screen is only as large as its window.
Object.defineProperties(screen, { width: { value: 1440 }, height: { value: 900 } })

/** A line that closes by itself stays at least this long. */
const SHORTEST_LINE_MS = 2000
const NEVER_MS = 2 ** 31 - 1

// A busy machine may look at such a line only after it would have closed. Tests of the closing use a fake clock.
const { setTimeout } = window
window.setTimeout = ((run: TimerHandler, ms = 0, ...args: unknown[]) =>
  setTimeout(run, ms < SHORTEST_LINE_MS ? ms : NEVER_MS, ...args)) as typeof setTimeout

/** A size that is set before the last one has taken effect may be ignored, and clicks then miss the window. */
const resize = createSerialQueue()

export const button = (name: string) => page.getByRole('button', { name, exact: true })
export const shownMode = () => document.querySelector<HTMLElement>('.notch')?.dataset.mode

interface Bridge {
  jarnIsland?: Partial<Window['jarnIsland']>
  jarnConnectors?: Partial<Window['jarnConnectors']>
}
type Options = Parameters<typeof playMainProcess>[0] & { bridge?: Bridge }

/** Renders the whole island with a state in a window of its real size, and resolves once it is on screen. */
export async function showIsland(state: IslandState, { bridge = {}, ...options }: Options = {}) {
  const main = playMainProcess({
    state,
    onWindowSize: ({ width, height }) => void resize(() => page.viewport(width, height)),
    ...options,
  })
  onTestFinished(() => resize(() => {}))
  Object.assign(window.jarnIsland, bridge.jarnIsland)
  Object.assign(window.jarnConnectors, bridge.jarnConnectors)
  await render(<Island />)
  await soon(() => document.querySelector('[data-presence="shown"]')).not.toBeNull()
  return {
    ...main,
    asks: () => main.calls(IPC_DOMAIN.island, 'jarn:island:submitAsk').map(([ask]) => ask),
    reviewed: () => main.calls(IPC_DOMAIN.island, 'jarn:island:endVoice').flat(),
    replies: () => main.calls(IPC_DOMAIN.island, 'jarn:island:answer').flat(),
  }
}
