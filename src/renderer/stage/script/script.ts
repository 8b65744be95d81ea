import { useEffect, useRef } from 'react'
import type { Point } from '../../../shared/desktop/frame.ts'
import type { Line, SayOptions } from '../speech/speaker.ts'
import { useStage } from './stage-context.ts'

/**
 * The run of a scene's script. When the scene ends, none of these promises settles any more, so the script stops at
 * its current or next wait.
 */
export interface SceneRun {
  signal: AbortSignal
  sleep(ms: number): Promise<void>
  say(line: Line, options?: SayOptions): Promise<void>
  glide(to: Point): Promise<boolean>
  /** Waits for other work. */
  until<T>(work: Promise<T>): Promise<T>
}

function untilEnd<T>(work: Promise<T>, signal: AbortSignal): Promise<T> {
  return new Promise((resolve, reject) => {
    work.then(
      (value) => void (signal.aborted || resolve(value)),
      (error) => void (signal.aborted || reject(error)),
    )
  })
}

function sleep(ms: number, signal: AbortSignal): Promise<void> {
  return new Promise((resolve) => {
    if (signal.aborted) return
    const timer = setTimeout(resolve, ms)
    signal.addEventListener('abort', () => clearTimeout(timer), { once: true })
  })
}

/** Runs a scene's script once, from its mount on. */
export function useScript(script: (run: SceneRun) => Promise<void>): void {
  const stage = useStage()
  const first = useRef(script)
  useEffect(() => {
    const scene = new AbortController()
    const { signal } = scene
    const until = <T>(work: Promise<T>) => untilEnd(work, signal)
    const run: SceneRun = {
      signal,
      until,
      sleep: (ms) => sleep(ms, signal),
      say: (line, options) => until(stage.say(line, options)),
      glide: (to) => until(stage.glide(to)),
    }
    first.current(run).catch((error) => console.error('[jarn-stage] a scene script failed:', error))
    return () => scene.abort()
  }, [stage])
}
