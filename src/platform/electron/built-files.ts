import { join, sep } from 'node:path'

/** A file of the running build. This module is bundled into the build's `main` folder or one below it. */
export function builtFile(folder: 'main' | 'preload' | 'renderer', file: string): string {
  const main = `${sep}main`
  const build = import.meta.dirname.slice(0, import.meta.dirname.lastIndexOf(main))
  return join(build, folder, file)
}
