import type { ChildProcess } from 'node:child_process'
import type { OperatingSystem } from '../../platform/operating-system.ts'
import type { Point } from '../../platform/screen.ts'

const MAX_PARTIAL_LINE = 1024
const CLICK_LINE = /^click (-?\d{1,15}) (-?\d{1,15})$/

export interface HelperSpawner {
  os: Pick<OperatingSystem, 'spawn'>
  axBinaryPath(): string | null
  trackHelperChild(child: ChildProcess, label: string): unknown
}

export interface PointerListener {
  onClick?(point: Point): void
  onScroll?(): void
}

/**
 * Reports every click and scroll on the screen through the native helper, or none when that can't start. Returns a
 * function that stops the helper.
 */
export function watchPointer(deps: HelperSpawner, label: string, listener: PointerListener): () => void {
  const helper = deps.axBinaryPath()
  if (!helper) return () => {}
  let child: ChildProcess
  try {
    child = deps.os.spawn(helper, ['watchclicks'], { stdio: ['ignore', 'pipe', 'ignore'] })
  } catch {
    return () => {}
  }
  deps.trackHelperChild(child, label)

  let partial = ''
  let isStopped = false
  child.stdout?.setEncoding('utf8').on('data', (text: string) => {
    const lines = (partial + text).split('\n')
    partial = lines.pop()!
    if (partial.length > MAX_PARTIAL_LINE) partial = ''
    for (const line of lines.map((each) => each.trim())) {
      if (isStopped) return
      const click = CLICK_LINE.exec(line)
      if (click) listener.onClick?.({ x: Number(click[1]), y: Number(click[2]) })
      else if (line === 'scroll') listener.onScroll?.()
    }
  })

  return () => {
    isStopped = true
    child.kill()
  }
}
