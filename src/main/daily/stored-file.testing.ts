import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { tempFolder } from '../../../tests/temp-folder.testing.ts'

/** A path for a store's file, in a folder that is removed after the test. */
export function tempStorage() {
  const folder = tempFolder()
  return {
    storagePath: join(folder, 'store.json'),
    /** The contents of the files that were moved aside as unreadable. */
    movedAside: () =>
      readdirSync(folder)
        .filter((name) => name.includes('.invalid-'))
        .map((name) => readFileSync(join(folder, name), 'utf8')),
  }
}
