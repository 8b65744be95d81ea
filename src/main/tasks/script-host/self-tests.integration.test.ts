/*
 * Runs the self-tests with real host processes and a real Chromium, while the ripgrep call is
 * answered by a stub. Each test writes its own installer script to a temporary folder, which also
 * serves as the user data folder, and then checks the report or the launched page.
 */
import { existsSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, it } from 'vitest'
import { findChromium } from '../../../../practice/mac/chromium/launch.ts'
import { tempFolder } from '../../../../tests/temp-folder.testing.ts'
import { forkScript } from '../../../platform/chromium/fork-script.ts'
import { createSelfTests } from './self-tests.ts'

/** With an installer that only links the Chromium of this machine. */
function setUp(installer: string, program?: string) {
  const folder = tempFolder()
  writeFileSync(join(folder, 'cli.cjs'), installer)
  const checks = createSelfTests({
    os: { name: 'linux', run: async () => ({ code: 0, stdout: 'ripgrep 14.1\nfeatures', stderr: '' }) },
    userData: folder,
    launch: (env) =>
      forkScript(
        join(import.meta.dirname, 'host/node-script-host.ts'),
        join(import.meta.dirname, '../../../platform/chromium/utility-port.ts'),
        env,
      ),
    // `installAndLaunch` passes these variables on to the installer, which is how the script below
    // learns the path in `CHROMIUM`.
    environment: () => ({ PATH: process.env.PATH, HOME: folder, CHROMIUM: findChromium(process.env) }),
    ripgrep: () => program,
    installer: join(folder, 'cli.cjs'),
  })
  return { folder, checks }
}

it('reports each native module, and why one fails', async () => {
  const { checks } = setUp('', '/usr/bin/rg')
  // The stub prints two lines, and only the first may appear in the report. The path has no
  // "app.asar.unpacked" in it, hence "PATH".
  expect(await checks.nativeModulesSelfTest()).toEqual({
    pty: 'ok: exit=0 out=pty-ok',
    sharp: expect.stringMatching(/^ok: libvips \d/),
    rg: 'ok: PATH ripgrep 14.1',
  })
  expect((await setUp('').checks.nativeModulesSelfTest()).rg).toBe('FAILED: no rg')
})

it('opens a page in the Chromium that it has installed', async () => {
  // Instead of a download, the script writes a shell wrapper that starts the local Chromium. Its
  // path must end in "chrome-linux/chrome" to be recognized as the browser. The doubled backslash
  // leaves `\n` for the inner script to read as a line break.
  const { folder, checks } = setUp(`
    const { mkdirSync, writeFileSync } = require('node:fs')
    const { join } = require('node:path')
    const folder = join(process.env.PLAYWRIGHT_BROWSERS_PATH, 'chromium-1/chrome-linux')
    mkdirSync(folder, { recursive: true })
    writeFileSync(join(folder, 'chrome'), '#!/bin/sh\\nexec "' + process.env.CHROMIUM + '" "$@"', { mode: 0o755 })
    console.log('installed')`)
  expect(await checks.installAndLaunch()).toMatchObject({
    title: 'node-script-selftest ok',
    executable: 'chromium-1/chrome-linux/chrome',
    stdoutTail: 'installed\n',
  })
  expect(existsSync(join(folder, 'node-script-selftest'))).toBe(true)
})

it('fails when the installer leaves no browser', async () => {
  // A missing folder and one without a browser give this same message, because a failed listing
  // counts as empty.
  await expect(setUp('').checks.installAndLaunch()).rejects.toThrow(
    /^install finished but no browser executable under .*node-script-selftest$/,
  )
})
