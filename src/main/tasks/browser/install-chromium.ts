import { createRequire } from 'node:module'
import { dirname, join } from 'node:path'
import { runNodeScript } from '../script-host/run-node-script.ts'

const OUTPUT_MAX = 1_000_000

interface InstallOptions extends Pick<Parameters<typeof runNodeScript>[2], 'launch' | 'env' | 'signal'> {}

/**
 * Downloads the Chromium that belongs to the automation library, as the library's own command does. That gives up when
 * nothing more arrives, so a slow line may take its time.
 */
export async function installChromium(options: InstallOptions): Promise<void> {
  const library = dirname(createRequire(import.meta.url).resolve('playwright-core/package.json'))
  console.log("[jarn-browser] downloading Chromium for Jarn's browser")
  await runNodeScript(join(library, 'cli.js'), ['install', 'chromium', '--no-shell'], {
    ...options,
    maxChars: OUTPUT_MAX,
  })
}
