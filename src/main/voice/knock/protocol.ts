import type { ChildProcess } from 'node:child_process'
import { asObject, numberOr, parseJson, textOr } from '../../../shared/util/json.ts'

const PROBE_TIMEOUT_MS = 3000

export type KnockLine =
  | { kind: 'ready'; devices: number }
  | { kind: 'failed'; error: string }
  /** `ignored` is the helper's reason for not acting on the pattern, such as "typing". */
  | { kind: 'pattern'; count: number; peakMg: number; ignored: string | null }

/** Returns null when there is no helper or it cannot be started. */
export type SpawnHelper = (args: string[]) => ChildProcess | null

export function parseKnockLine(line: string): KnockLine | null {
  const { ready, devices, error, knock, peakMg, ignored } = asObject(parseJson(line)) ?? {}
  if (ready === true) return { kind: 'ready', devices: numberOr(devices, 0) }
  if (ready === false) return { kind: 'failed', error: textOr(error, '') || 'unknown' }
  const count = numberOr(knock, null)
  if (count === null) return null
  return {
    kind: 'pattern',
    count: Math.round(count),
    peakMg: Math.round(numberOr(peakMg, 0)),
    ignored: textOr(ignored, '') || null,
  }
}

/** Whether the machine has a motion sensor that the helper can read. Never rejects. */
export function probeSensor(spawnHelper: SpawnHelper): Promise<boolean> {
  const child = spawnHelper(['knock', '--probe'])
  return new Promise((resolve) => {
    if (!child?.stdout) return resolve(false)
    let output = ''
    const timer = setTimeout(() => {
      child.kill()
      resolve(false)
    }, PROBE_TIMEOUT_MS).unref()
    child.stdout.setEncoding('utf8').on('data', (chunk: string) => {
      output += chunk
    })
    child.on('error', () => resolve(false))
    child.on('close', () => {
      clearTimeout(timer)
      resolve(asObject(parseJson(output.trim().split('\n').at(-1)!))?.available === true)
    })
  })
}
