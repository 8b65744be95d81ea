// Turns an import of "FILE?page-script" into the text of an expression that evaluates to FILE's default export.

import { build, type Plugin, type Rolldown } from 'vite'
import type {} from 'vitest/config'

const SUFFIX = '?page-script'

async function bundle(entry: string): Promise<Rolldown.OutputChunk> {
  const built = await build({
    configFile: false,
    logLevel: 'warn',
    build: {
      write: false,
      target: 'safari15',
      lib: { entry, formats: ['iife'], name: 'script' },
    },
  })
  return (built as Rolldown.RolldownOutput[])[0]!.output[0]
}

export const pageScripts = (): Plugin => ({
  name: 'page-scripts',
  enforce: 'pre',
  // Vitest keeps modules on the disk, and would miss a change in a file that a page script imports.
  configureVitest: ({ defineCacheKeyGenerator }) =>
    defineCacheKeyGenerator(({ id }) => (id.endsWith(SUFFIX) ? false : undefined)),
  async load(id) {
    if (!id.endsWith(SUFFIX)) return null
    const { code } = await bundle(id.slice(0, -SUFFIX.length))
    return `export default ${JSON.stringify(`(()=>{${code}\nreturn script})()`)}`
  },
})
