import type { ChildProcess } from 'node:child_process'
import type { OperatingSystem } from '../../../platform/operating-system.ts'
import type { Point } from '../../../platform/screen.ts'

const MAX_PARTIAL_LINE = 1024
const CLICK_LINE = /^click (-?\d{1,15}) (-?\d{1,15})$/

export interface OutsideClickDeps {
  os: Pick<OperatingSystem, 'spawn'>
  axBinaryPath(): string | null
  trackHelperChild(child: ChildProcess, label: string): unknown
}

/** Reports every click on the screen through the native helper. Returns a function that stops the helper. */
export function watchIslandOutsideClicks(
  deps: OutsideClickDeps,
  onClick: (point: Point) => void,
): () => void {
  const helper = deps.axBinaryPath()
  if (!helper) return () => {}
  let child: ChildProcess
  try {
    child = deps.os.spawn(helper, ['watchclicks'], { stdio: ['ignore', 'pipe', 'ignore'] })
  } catch {
    // Losing the focus still retracts the island.
    return () => {}
  }
  deps.trackHelperChild(child, 'notch-outside-clicks')

  let partial = ''
  function read(text: string): void {
    const lines = (partial + text).split('\n')
    partial = lines.pop()!
    if (partial.length > MAX_PARTIAL_LINE) partial = ''
    for (const line of lines) {
      const click = CLICK_LINE.exec(line.trim())
      if (click) onClick({ x: Number(click[1]), y: Number(click[2]) })
    }
  }
  child.stdout?.setEncoding('utf8').on('data', read)

  return () => {
    child.stdout?.off('data', read)
    child.kill()
  }
}
