import { hash } from 'node:crypto'
import { mkdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs'
import { stripTypeScriptTypes } from 'node:module'
import { join } from 'node:path'

const CACHE_FOLDER = join(import.meta.dirname, '../../node_modules/.cache/practice-pages')

/** Returns TypeScript source as JavaScript. The result is cached on disk, since the start waits for it. */
export function strippedSource(source: string): string {
  const file = join(CACHE_FOLDER, hash('sha256', process.version + source))
  try {
    return readFileSync(file, 'utf8')
  } catch {
    const stripped = stripTypeScriptTypes(source)
    save(file, stripped)
    return stripped
  }
}

function save(file: string, text: string): void {
  // Several worlds may start at once.
  const part = `${file}.${process.pid}`
  try {
    mkdirSync(CACHE_FOLDER, { recursive: true })
    writeFileSync(part, text)
    renameSync(part, file)
  } catch {
    // Without the cache, the next start is only slower.
  }
}
