import react from '@vitejs/plugin-react'
import { playwright } from '@vitest/browser-playwright'
import { defineConfig } from 'vitest/config'
import { findChromium } from './practice/mac/chromium/launch.ts'
import { LongestFirst } from './scripts/longest-first.ts'
import { pageScripts } from './scripts/page-scripts.ts'

const SOURCES = '{src,service,practice,scripts}'
const INTEGRATION = `${SOURCES}/**/*.integration.test.ts`

function chromiumPath(): string | undefined {
  try {
    return findChromium(process.env)
  } catch {
    // Unit tests run without it; the scripts install it before they run the other projects.
    return undefined
  }
}

// Each test that starts Chromium keeps several cores busy, so few run at once. The integration and end-to-end tests share
// their workers; the other projects run before them.
export default defineConfig({
  plugins: [pageScripts()],
  test: {
    // What a test logs helps only when it fails.
    silent: 'passed-only',
    // Generous, because the machine may be busy with other work.
    testTimeout: 240_000,
    hookTimeout: 300_000,
    sequence: { sequencer: LongestFirst },
    projects: [
      {
        extends: true,
        test: {
          name: 'unit',
          isolate: false,
          include: [`${SOURCES}/**/*.test.ts`],
          exclude: [INTEGRATION, '**/node_modules/**'],
          setupFiles: ['tests/fresh-file.testing.ts', 'tests/long-deadlines.testing.ts'],
          sequence: { groupOrder: 1, setupFiles: 'list' },
        },
      },
      {
        extends: true,
        test: {
          name: 'integration',
          include: [INTEGRATION],
          setupFiles: 'tests/long-deadlines.testing.ts',
          maxWorkers: 4,
          sequence: { groupOrder: 3 },
        },
      },
      {
        extends: true,
        plugins: [react()],
        // A dependency that is found only during a run would reload the page in the middle of a test.
        optimizeDeps: { entries: [`${SOURCES}/**/*.test.tsx`] },
        test: {
          name: 'pages',
          include: [`${SOURCES}/**/*.test.tsx`],
          setupFiles: 'tests/double-clicks.testing.ts',
          maxWorkers: 4,
          sequence: { groupOrder: 2 },
          expect: { poll: { timeout: 120_000 } },
          browser: {
            enabled: true,
            headless: true,
            screenshotFailures: false,
            connectTimeout: 300_000,
            viewport: { width: 1000, height: 800 },
            instances: [{ browser: 'chromium' }],
            provider: playwright({
              launchOptions: {
                executablePath: chromiumPath(),
                args: ['--disable-background-networking', '--disable-component-update'],
              },
            }),
          },
        },
      },
      {
        extends: true,
        test: {
          name: 'end-to-end',
          include: ['tests/**/*.test.ts'],
          maxWorkers: 4,
          sequence: { groupOrder: 3 },
        },
      },
    ],
  },
})
