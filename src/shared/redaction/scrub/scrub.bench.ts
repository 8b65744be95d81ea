import type { Figure } from '../../../../scripts/figure.ts'
import { maskScreenSecrets } from './screen.ts'
import { redactSecretShapes } from './shapes.ts'

const PARTS = 16
const MEGABYTE = 1024 * 1024
/** Each text repeats the start of a secret and never completes one. */
const HOSTILE = ['eyJaaaaaaaa.', 'password="\\', '-----BEGIN AAAA ', 'Bearer a1', 'aB3', 'sk-']

function fastest(work: () => void): number {
  const times = [1, 2, 3].map(() => {
    const start = performance.now()
    work()
    return performance.now() - start
  })
  return Math.min(...times)
}

/** Compares one long text with the same amount in pieces. The times match when the work is linear. */
export default async function measureMasking(): Promise<Figure[]> {
  return [redactSecretShapes, maskScreenSecrets].map((mask) => {
    const texts = HOSTILE.map((unit) => unit.repeat(MEGABYTE / unit.length))
    const whole = fastest(() => texts.forEach((text) => void mask(text)))
    const parts = fastest(() => {
      for (const text of texts) {
        const part = text.slice(0, text.length / PARTS)
        for (let i = 0; i < PARTS; i++) mask(part)
      }
    })
    const name = `${mask.name} of hostile texts of 1 MB`
    const against = { name: 'the same in 64 KB parts', value: parts }
    return { name, value: whole, unit: 'ms', against, limit: Number((2 * parts).toPrecision(3)) }
  })
}
