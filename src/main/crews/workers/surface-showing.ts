import { messageOf } from '../../../shared/util/message-of.ts'
import type { WorkerSurfaces } from '../../tasks/contract/crew-hooks.ts'
import type { CreateSurfaceViews, CrewSurfaceViews } from '../contract/surface-views.ts'
import type { CrewWorkerContext } from '../contract/worker-context.ts'

/** Shows a worker's latest terminal and its simulator in its tile, while its crew has one. */
export function createSurfaceShowing(context: CrewWorkerContext, createViews?: CreateSurfaceViews) {
  /** Null when they could not be made. */
  let views: CrewSurfaceViews | null | undefined
  let closing: Promise<unknown> = Promise.resolve()
  /** Counts the changes between shown and hidden, so that only the latest takes effect. */
  let generation = 0
  let terminalId = ''
  let deviceId = ''
  let surfaces: WorkerSurfaces | undefined

  function open(): CrewSurfaceViews | null {
    if (views !== undefined) return views
    try {
      views = createViews?.(context) ?? null
    } catch (error) {
      console.warn('[jarn-crew] surface views unavailable:', messageOf(error))
      views = null
    }
    return views
  }

  function report(): void {
    const lines = views?.notShown ?? []
    if (lines.length > 0) context.onEvent({ kind: 'not-shown', lines: [...lines] })
  }

  function showTerminal(): void {
    const terminal = surfaces?.list().find(({ id }) => id === terminalId)
    if (terminal?.status !== 'running') return
    void open()
      ?.terminalStarted({ title: terminal.title }, () => surfaces!.outputOf(terminal.id))
      .catch(() => {})
      .then(report)
  }

  function showDevice(id: string): void {
    deviceId = id
    void open()
      ?.simulatorStarted(id)
      .catch(() => {})
      .then(report)
  }

  const runningDevice = () =>
    surfaces?.list().find(({ kind, status }) => kind === 'simulator' && status === 'running')?.id

  function close(): Promise<unknown> {
    generation++
    deviceId = ''
    if (views) closing = views.close().catch(() => {})
    views = undefined
    return closing
  }

  return {
    follow(given: WorkerSurfaces): void {
      surfaces = given
    },
    terminalStarted(id: string): void {
      terminalId = id
      showTerminal()
    },
    /** The running device that is not shown yet. */
    newDevice(): string | undefined {
      const id = runningDevice()
      return id === deviceId ? undefined : id
    },
    deviceStarted: showDevice,
    runningDevice,

    hide: (): void => void close(),

    async show(): Promise<void> {
      // Views that were made while the crew was parked have no tile.
      const closed = close()
      const at = generation
      await closed
      if (at !== generation) return
      showTerminal()
      const id = runningDevice()
      if (id && id !== deviceId) showDevice(id)
    },

    end(): void {
      terminalId = ''
      void close()
    },
  }
}
