/*
 * Fills an environment from the first readable `.env` file in the working folder, the
 * application's folder or its parent, in that order. A file that fails to read only causes a
 * warning, and the search goes on.
 */
import { existsSync, readFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import type { Environment } from './configuration.ts'

export interface EnvFileStatus {
  /** The file that was loaded. */
  path?: string
  /**
   * The paths in search order, including those after the loaded one. Empty for a packaged build.
   */
  searched: string[]
}

interface DotenvOptions {
  packaged: boolean
  appPath: string
  cwd?: string
  environment?: Environment
}

/** Sets the file's variables, except those that the environment holds already. */
export function parseAndApply(text: string, environment: Environment = process.env): void {
  for (const raw of text.split(/\r?\n/)) {
    const line = raw.trim()
    const equals = line.indexOf('=')
    // No equals sign gives -1 and a missing name gives 0, so both are skipped.
    if (line.startsWith('#') || equals < 1) continue
    const key = line.slice(0, equals).trim()
    const value = line.slice(equals + 1).trim()
    const quoted = /^(".*"|'.*')$/.test(value)
    // `??=` also means that the first of two equal names in a file wins.
    environment[key] ??= quoted ? value.slice(1, -1) : value
  }
}

/** Loads the first ".env" file that a development build finds. */
export function loadDotenv({
  packaged,
  appPath,
  cwd = process.cwd(),
  environment,
}: DotenvOptions): EnvFileStatus {
  const searched = packaged ? [] : [cwd, appPath, dirname(appPath)].map((folder) => join(folder, '.env'))
  for (const path of searched) {
    if (!existsSync(path)) continue
    try {
      parseAndApply(readFileSync(path, 'utf8'), environment)
    } catch (error) {
      console.warn(`[jarn-desktop] failed to read ${path}`, error)
      continue
    }
    console.log(`[jarn-desktop] loaded env from ${path}`)
    return { path, searched }
  }
  console.log(`[jarn-desktop] no .env found — searched: ${searched.join(' , ')}`)
  return { searched }
}
