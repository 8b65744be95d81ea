/*
 * Exercises the toolchain modules against real temporary folders, with fake runners where a Mac or
 * a simulator would be needed. The tests follow the route a task takes: finding tools and version
 * managers, resolving and hinting at missing ones, recognising the package manager, composing the
 * worker's note and detaching a linked node_modules. Each test builds its own folders; the one
 * shared value is the Mac probe used for the note.
 */
import { existsSync, lstatSync, mkdirSync, symlinkSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { expect, it, vi } from 'vitest'
import { tempFolder } from '../../../../tests/temp-folder.testing.ts'
import { runTool } from '../../../platform/run-tool.ts'
import { hasCommandLineTools } from './command-line-tools.ts'
import { findTool } from './find-tool.ts'
import { installHint } from './install-hint.ts'
import type { ToolchainProbe } from './probe.ts'
import { expoPreflight } from './tasks/expo-preflight.ts'
import { ownLinkedDependencies } from './tasks/linked-dependencies.ts'
import { commandTimeoutMs, detectPackageManager, isInstallCommand } from './tasks/package-manager.ts'
import { toolchainNote } from './tasks/toolchain-note.ts'
import { createToolchain } from './toolchain.ts'
import { versionManagerDirectories } from './version-managers.ts'

/**
 * Writes the files, keyed by relative path, below a new temporary folder and returns that folder.
 * Parents are created first, so a key such as "git/x" also makes the folder "git".
 */
function folderWith(files: Record<string, string>): string {
  const root = tempFolder()
  for (const [path, text] of Object.entries(files)) {
    mkdirSync(dirname(join(root, path)), { recursive: true })
    // The executable mode lets the same helper create scripts that can be run as tools.
    writeFileSync(join(root, path), text, { mode: 0o755 })
  }
  return root
}

it.each([
  ['18', 'v18.19.1'],
  ['v18.2', 'v18.2.0'],
  ['1', 'v20.1.0'],
  ['lts/*', 'v20.1.0'],
])('takes for the nvm alias %s the version %s', (alias, version) => {
  // Deliberately unsorted, and v9.0.0 is there because plain text ordering would rank it above
  // v20.1.0.
  const installed = ['v18.2.0', 'v18.19.1', 'v20.1.0', 'v9.0.0'].map((each) => [
    `.nvm/versions/node/${each}/bin/node`,
    '',
  ])
  const home = folderWith({ '.nvm/alias/default': `${alias}\n`, ...Object.fromEntries(installed) })
  // The result has a single entry because folders that do not exist are left out, and this home
  // has nothing but nvm.
  expect(versionManagerDirectories(home)).toEqual([join(home, '.nvm/versions/node', version, 'bin')])
})

it('finds a tool by its extension on Windows, and not the shell script beside it', () => {
  const folder = folderWith({ npm: '', 'npm.cmd': '', 'git/x': '' })
  expect(findTool('npm', `relative;${folder}`, 'win32')).toBe(join(folder, 'npm.cmd'))
  expect(findTool('npm', [folder], 'darwin')).toBe(join(folder, 'npm'))
  // Here "git" is a folder, which must not pass for a tool of that name.
  expect(findTool('git', [folder], 'darwin')).toBeUndefined()
})

// Runs a real bash through runTool, so the printed "Welcome" truly lands in the output from which
// PATH has to be recovered.
it("finds tools on the login shell's PATH despite a banner, and keeps Jarn's settings from children", async () => {
  const home = folderWith({
    '.bash_profile': 'echo Welcome; PATH=$HOME/tools:$PATH',
    'tools/pnpm': '#!/bin/sh\necho pnpm 9.1.0',
  })
  const run = vi.fn(runTool)
  const connection = { SSH_AUTH_SOCK: '/tmp/agent', https_proxy: 'http://proxy:3128', NO_PROXY: 'localhost' }
  const env = { SHELL: '/bin/bash', JARN_SECRET: 'key', http_proxy: 'http://proxy:3128', ...connection }
  const toolchain = createToolchain({ os: { name: 'linux', homeFolder: home, run }, env })
  const probe = await toolchain.probeToolchain()
  expect(probe).toMatchObject({
    loginShell: true,
    tools: { pnpm: { path: join(home, 'tools/pnpm'), version: '9.1.0' } },
  })
  // The same object, not an equal one: a second call within the ten minutes must reuse the stored
  // probe.
  expect(await toolchain.probeToolchain()).toBe(probe)
  // Works because the probe has already read the login shell's PATH; the look-up itself is
  // synchronous and asks no shell.
  expect(toolchain.resolveExecutable('pnpm')).toBe(join(home, 'tools/pnpm'))
  // The variables for the SSH agent and the proxy exceptions must reach background commands, while
  // http_proxy, though also a proxy setting, must be held back with the secret.
  expect(toolchain.backgroundEnvironment()).toMatchObject({
    PATH: expect.stringMatching(`^${home}/tools:`),
    GIT_CONFIG_COUNT: '9',
    ...connection,
  })
  for (const name of ['JARN_SECRET', 'http_proxy'])
    expect(toolchain.backgroundEnvironment()).not.toHaveProperty(name)
})

// Skipped where the tools are found even before a developer folder is known, since the first
// look-up would then not throw.
it.skipIf(hasCommandLineTools(''))(
  'counts /usr/bin/git as missing until xcode-select names the tools',
  async () => {
    const developerFolder = folderWith({ 'usr/bin/git': '' })
    // Gives the same answer to whatever program is run, so xcode-select names the folder made
    // above. Its trailing newline has to be trimmed off.
    const run = async () => ({ code: 0, stdout: `${developerFolder}\n`, stderr: '' })
    const toolchain = createToolchain({ os: { name: 'darwin', homeFolder: tempFolder(), run }, env: {} })
    expect(() => toolchain.resolveExecutable('git', '/usr/bin')).toThrow(
      /^\{"missing":"git","installHint":"Install Apple's/,
    )
    // Priming also discards the "not installed" answer cached a moment ago. Otherwise the next
    // look-up would repeat it for up to a minute.
    await toolchain.primeLoginPath()
    expect(toolchain.resolveExecutable('git', '/usr/bin')).toBe('/usr/bin/git')
  },
)

it('fits the install hint to what the Mac has', () => {
  // The command may be a full path. The hint goes by its last part, prefers brew when the probe
  // has it and ends with the note on managed Macs.
  expect(installHint('/usr/local/bin/gh', { tools: { brew: { path: '/b' } }, managed: true })).toMatch(
    /^Install the GitHub CLI with brew.*login\. This Mac is managed/,
  )
  expect(installHint('npx', { admin: false })).toContain(
    'with nvm in your home folder (no admin password needed): see',
  )
  // With no probe at all the hint must still be usable.
  expect(installHint('codex')).toBe('Install Node.js first, then npm install -g @openai/codex.')
})

it('prefers the declared package manager, and looks for a lockfile no higher than the repository', () => {
  const root = folderWith({
    'yarn.lock': '',
    'a/package.json': '{"packageManager":"pnpm@9"}',
    'b/c/package.json': '{',
  })
  // The declaration in a/package.json wins although yarn.lock lies in the folder above.
  expect(detectPackageManager(join(root, 'a'), root)).toMatchObject({
    manager: 'pnpm',
    install: ['install', '--frozen-lockfile'],
  })
  // The malformed package.json in b/c reads as empty, so the search goes up two folders to
  // yarn.lock.
  expect(detectPackageManager(join(root, 'b/c'), root).source).toBe('yarn.lock')
  // Stopping at b, or giving no stop at all, ends the search below the folder that holds
  // yarn.lock.
  for (const stop of [join(root, 'b'), undefined])
    expect(detectPackageManager(join(root, 'b/c'), stop).source).toBe('no lockfile, npm by default')
})

// Covers both classifiers at once, since they disagree on purpose: "npx expo start" installs
// nothing and still gets the long limit.
it.each([
  ['npx pnpm@9 add left-pad', true, 20],
  ['yarn', true, 20],
  ['npm --prefix install run build', false, 20],
  ['npx expo start', false, 20],
  ['npx expo install', true, 20],
  ['cargo --version', false, 2],
  ['./gradlew assemble', false, 20],
])('"%s" installs: %s, and gets %d minutes', (line, installs, minutes) => {
  const [command = '', ...args] = line.split(' ')
  expect([isInstallCommand(command, args), commandTimeoutMs(command, args) / 60_000]).toEqual([
    installs,
    minutes,
  ])
})

/**
 * The 4.9e9 free bytes lie just under the low-disk limit of 5e9. commandLineTools is left out, so
 * neither the Xcode note nor the sentence about Apple's tools appears.
 */
const probe: ToolchainProbe = {
  platform: 'darwin',
  path: [],
  loginShell: true,
  tools: {
    node: { path: '/u/.nvm/bin/node', version: '20.11.1' },
    brew: { missing: true },
    xcrun: { path: '/x' },
  },
  freeDiskBytes: 4.9e9,
}

it('tells the worker the tools, the low disk and a missing development build', async () => {
  const root = folderWith({
    'package.json': '{"dependencies":{"expo":"1","expo-dev-client":"1"}}',
    'app.json': '{"expo":{"ios":{"bundleIdentifier":"com.shop"}}}',
  })
  // The fake listing succeeds but names another app, which is what permits the firm statement that
  // com.shop is not installed.
  const notes = (goal: string) => expoPreflight(root, goal, probe, async () => 'com.other', root)
  expect(await notes('Fix the login screen')).toEqual([])
  expect(toolchainNote(probe, { expo: await notes('Run it in the simulator') })).toMatch(
    /^ This Mac's tools, checked at task start: node 20.11.1 \(nvm\), Homebrew missing\. Free disk: 4.9 GB, which is low.* No development build \(com.shop\)/,
  )
})

it.each([0, 1])(
  "unlinks node_modules after a clone that ends with %d, and leaves the user's own alone",
  async (code) => {
    // The command's folder is copy/app while the link sits one level up, so the walk has to climb.
    // The .git in copy ends it there.
    const root = folderWith({ 'user/node_modules/a': '', 'copy/.git': '', 'copy/app/x': '' })
    const link = join(root, 'copy/node_modules')
    symlinkSync(join(root, 'user/node_modules'), link)
    // Drops the -c flag, which is specific to the Mac's cp, and really copies. Even with the code
    // 1 a complete clone therefore exists, and it must not be used.
    const run = async (_: string, args: readonly string[]) => ({
      ...(await runTool('cp', ['-R', ...args.slice(1)])),
      code,
    })
    await ownLinkedDependencies({ name: 'darwin', run }, join(root, 'copy/app'))
    // After the code 0 the link has become a real folder. After 1 nothing is left at that path, so
    // both sides are undefined.
    expect(lstatSync(link, { throwIfNoEntry: false })?.isDirectory()).toBe(code === 0 || undefined)
    // Removing the link must not follow it into the user's folder.
    expect(existsSync(join(root, 'user/node_modules/a'))).toBe(true)
  },
)
