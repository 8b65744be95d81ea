import { readdirSync, realpathSync, statSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { attempt } from '../../../shared/util/attempt.ts'
import { readRegularFileSync } from '../../desktop/toolchain/read-regular-file.ts'
import { envSecretValues } from './environment-file.ts'
import { isEnvironmentFile } from './protected-names.ts'

const FOLDERS_MAX = 5
const FILES_MAX = 20
const FILE_MAX_BYTES = 256_000
const MASK = '[hidden]'

/** Links are followed, since projects share one file of variables between packages. */
function secretsIn(folder: string): string[] {
  const names = attempt(() => readdirSync(folder)) ?? []
  return names
    .filter(isEnvironmentFile)
    .slice(0, FILES_MAX)
    .flatMap((name) => {
      const path = attempt(() => realpathSync(join(folder, name)))
      return envSecretValues((path && readRegularFileSync(path, FILE_MAX_BYTES)) ?? '')
    })
}

/** The private values of the environment files in the folder and in those above it, up to the repository's top. */
export function envSecretsAround(root: string): string[] {
  const temporary = attempt(() => realpathSync(tmpdir()))
  const values = new Set<string>()
  for (let folder = root, count = 0; count < FOLDERS_MAX; folder = dirname(folder), count++) {
    for (const value of secretsIn(folder)) values.add(value)
    const parent = dirname(folder)
    const isTop = attempt(() => statSync(join(folder, '.git'))) !== undefined
    if (isTop || parent === folder || attempt(() => realpathSync(parent)) === temporary) break
  }
  return [...values].sort((a, b) => b.length - a.length)
}

/** Returns a function that masks these values in any text. */
export function projectSecretMask(root: string): (text: string) => string {
  const values = envSecretsAround(root)
  return (text) => values.reduce((masked, value) => masked.replaceAll(value, MASK), text)
}
