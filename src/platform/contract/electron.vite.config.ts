/*
 * Builds the main entries, the preloads and the pages into three subfolders of one output folder.
 * Entries for both hosts come out of a single build, and whoever starts the application picks one
 * by its name.
 */
import { defineConfig } from 'electron-vite'

const here = import.meta.dirname
/**
 * Read once when the configuration loads, so it must be set before the build starts.
 */
const outFolder = process.env.JARN_OUT

/** The suite's application, built as the product is: an entry for each host, and pages that both load. */
export default defineConfig({
  main: {
    build: {
      outDir: `${outFolder}/main`,
      rollupOptions: {
        input: { electron: `${here}/electron-main.ts`, chromium: `${here}/chromium-main.ts` },
      },
    },
  },
  preload: {
    build: {
      outDir: `${outFolder}/preload`,
      isolatedEntries: true,
      externalizeDeps: false,
      rollupOptions: {
        input: { electron: `${here}/electron-preload.ts`, chromium: `${here}/chromium-preload.ts` },
        external: ['electron'],
        output: { format: 'cjs', entryFileNames: '[name].cjs' },
      },
    },
  },
  renderer: {
    root: `${here}/pages`,
    build: {
      outDir: `${outFolder}/renderer`,
      rollupOptions: { input: { page: `${here}/pages/page.html`, other: `${here}/pages/other.html` } },
    },
  },
})
