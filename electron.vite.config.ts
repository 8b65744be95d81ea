import { existsSync } from 'node:fs'
import react from '@vitejs/plugin-react'
import { defineConfig } from 'electron-vite'
import { pageScripts } from './scripts/page-scripts.ts'

// One build for both hosts: each has its own entry in the main process and in the pages' bridge.
const outFolder = process.env.JARN_OUT ?? 'out'

// The systems whose native helper is there to be packed, so that Jarn can tell a lost helper from none.
const HELPERS = { darwin: 'jarn-ax', win32: 'jarn-ax-win.exe' }
process.env.MAIN_VITE_HELPERS = Object.entries(HELPERS)
  .filter(([, file]) => existsSync(`resources/${file}`))
  .map(([system]) => system)
  .join(' ')

const FRAME_PAGES = ['frame', 'notch-jarn', 'pose', 'preview'].map((page) => `frames/${page}`)
const PAGES = [
  'index',
  'connections',
  'drag-card',
  'island',
  'onboarding',
  'overlay',
  'settings-rehearsal',
  'sketch',
  'stage',
  'task-view',
  'terminal-view',
  'update',
  'welcome',
  ...FRAME_PAGES,
]

const SHARED_CODE = {
  name: 'shared',
  minShareCount: 2,
  entriesAware: true,
  entriesAwareMergeThreshold: 12_000,
}

/** What the character's frames share with the pages. Joined with other shared code, it would bring the pages' styles along. */
const CHARACTER_CODE = {
  name: 'character',
  test: /[\\/]shared[\\/](character[\\/](catalog|flat-head|messages)|util[\\/](clamp|json))\.ts$/,
  minShareCount: 2,
  priority: 1,
}

export default defineConfig({
  main: {
    plugins: [pageScripts()],
    build: {
      // It loads faster. The names stay, for the stacks in logs and reports.
      minify: 'oxc',
      outDir: `${outFolder}/main`,
      rollupOptions: {
        output: {
          minify: { compress: true, mangle: false },
          // In an installer it lies outside the archive, where a package.json of the user can decide what ".js" means.
          entryFileNames: ({ name }) => (name === 'document-worker' ? '[name].mjs' : '[name].js'),
        },
        input: {
          electron: 'src/main/electron.ts',
          chromium: 'src/main/chromium.ts',
          'document-worker': 'src/main/documents/worker/start.ts',
          'node-script-host': 'src/main/tasks/script-host/host/node-script-host.ts',
          'utility-port': 'src/platform/chromium/utility-port.ts',
          service: 'service/packaged.ts',
        },
      },
    },
  },
  preload: {
    build: {
      outDir: `${outFolder}/preload`,
      // A sandboxed page loads one CommonJS file and nothing beside it.
      isolatedEntries: true,
      externalizeDeps: false,
      rollupOptions: {
        input: { electron: 'src/preload/electron.ts', chromium: 'src/preload/chromium.ts' },
        external: ['electron'],
        output: { format: 'cjs', entryFileNames: '[name].cjs' },
      },
    },
  },
  renderer: {
    root: 'src/renderer',
    plugins: [react()],
    build: {
      minify: 'oxc',
      // The limit is meant for pages that are loaded from the web.
      chunkSizeWarningLimit: 2000,
      outDir: `${outFolder}/renderer`,
      rollupOptions: {
        output: {
          // A page would otherwise load dozens of small files.
          codeSplitting: { groups: [CHARACTER_CODE, SHARED_CODE] },
          // Without it, modules of a shared file may run before those that they import.
          strictExecutionOrder: true,
        },
        input: Object.fromEntries(PAGES.map((page) => [page, `src/renderer/${page}.html`])),
      },
    },
  },
})
