import { readdir } from 'node:fs/promises'
import { join } from 'node:path'
import { countOf } from '../../../../shared/util/words.ts'
import { readText } from '../../../storage/read-files.ts'

const FILE_BYTES = 200_000
const ASSIGNMENT = /^(?:export\s+)?([A-Za-z_]\w*)\s*=/

export interface EnvEvidence {
  hasExample: boolean
  /** The names that the example assigns and no other file does. Their values are never read into anything. */
  missingKeys: string[]
  note?: string
}

const namesIn = (text: string | null): string[] => [
  ...new Set((text ?? '').split('\n').flatMap((line) => ASSIGNMENT.exec(line.trim())?.[1] ?? [])),
]

/** Compares a project's environment files with the example file that says what they need. */
export async function collectEnv(folder: string): Promise<EnvEvidence> {
  const read = (name: string) => readText(join(folder, name), FILE_BYTES)
  const example = (await read('.env.example')) || (await read('.env.sample'))
  if (!example) return { hasExample: false, missingKeys: [] }
  const names = (await readdir(folder)).filter(
    (name) => /^\.env(?:\.|$)/.test(name) && !/\.(?:example|sample)$/.test(name),
  )
  const assigned = new Set((await Promise.all(names.map(read))).flatMap(namesIn))
  const missingKeys = namesIn(example).filter((name) => !assigned.has(name))
  return {
    hasExample: true,
    missingKeys,
    ...(missingKeys.length > 0 && {
      note: `Your .env is missing ${countOf(missingKeys.length, 'key')} that .env.example expects.`,
    }),
  }
}
