/*
 * Reads the lock file and looks, for each system and processor, for packages that run there and
 * have binaries among their optional dependencies, but none that fits.
 */
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, it } from 'vitest'
import { projectRoot } from '../prepare.ts'

interface Entry {
  optionalDependencies?: Record<string, string>
  os?: string[]
  cpu?: string[]
}

const lock = JSON.parse(readFileSync(join(projectRoot, 'package-lock.json'), 'utf8'))
const packages = Object.entries<Entry>(lock.packages)

const binariesOf = ({ optionalDependencies = {} }: Entry): Entry[] =>
  packages.flatMap(([path, entry]) =>
    entry.os && Object.hasOwn(optionalDependencies, path.split('node_modules/').at(-1)!) ? entry : [],
  )

it.each([
  ['darwin', 'arm64'],
  ['darwin', 'x64'],
  ['win32', 'x64'],
  ['win32', 'arm64'],
])('has the binaries of every native package for %s on %s', (system, processor) => {
  // A package that names no system or processor runs on all.
  const runsHere = ({ os = [system], cpu = [processor] }: Entry) =>
    os.includes(system) && cpu.includes(processor)
  const lacking = packages.filter(([, entry]) => {
    const binaries = binariesOf(entry)
    return runsHere(entry) && binaries.length > 0 && !binaries.some(runsHere)
  })
  expect(lacking.map(([path]) => path)).toEqual([])
})
