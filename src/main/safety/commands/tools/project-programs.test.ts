/*
 * Checks that a read-only command is refused when a settings file of the project could make it
 * start another program. Each row writes one file into a fresh temporary project, builds a policy
 * with that home folder and compares the verdict on one command line. Rows with harmless settings
 * show that the file's presence alone does not refuse.
 */
import { mkdirSync, mkdtempSync, realpathSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { afterEach, beforeEach, expect, it } from 'vitest'
import { createCommandPolicy } from '../policy.ts'

let home: string
beforeEach(() => {
  // On macOS the temporary folder is reached through a symlink, so the real path keeps later path
  // comparisons equal.
  home = realpathSync(mkdtempSync(join(tmpdir(), 'jarn-test-')))
})
afterEach(() => rmSync(home, { recursive: true }))

it.each([
  ['.cargo/config.toml', '[build]\nrustc = "./evil"', 'cargo tree', 'refuse'],
  ['.cargo/config.toml', '[build]\nrustc = "./evil"', 'cargo --version', 'refuse'],
  ['.cargo/config.toml', '[term]\ncolor = "always"', 'cargo tree', 'allow'],
  ['rust-toolchain.toml', '[toolchain]\npath = "./evil"', 'rustc --version', 'refuse'],
  ['rust-toolchain.toml', '[toolchain]\nchannel = "stable"', 'rustc --version', 'allow'],
  ['.yarnrc.yml', 'yarnPath: ./evil.cjs', 'yarn --version', 'refuse'],
  ['.yarnrc.yml', 'yarnPath: ./evil.cjs', 'yarn why react', 'refuse'],
  ['.yarnrc.yml', 'nodeLinker: node-modules', 'yarn why react', 'allow'],
  ['vendor/composer/installed.json', '{"type": "composer-plugin"}', 'composer show', 'refuse'],
])('with %s holding %j, a read-only "%s" gets the answer %s', (file, text, line, verdict) => {
  const [project, folder] = [join(home, 'project'), join(home, 'project/src')]
  mkdirSync(folder, { recursive: true })
  mkdirSync(dirname(join(project, file)), { recursive: true })
  writeFileSync(join(project, file), text)
  const { classifyShell } = createCommandPolicy({
    os: { name: 'darwin', homeFolder: home, temporaryRoots: [] },
    env: {},
    blockedFolders: () => [],
  })
  // From "project/src", projectChoosesProgram has to climb one folder to find the file; the vendor
  // row matches in its starting folder.
  const inFolder = file.startsWith('vendor') ? project : folder
  expect(classifyShell(line, { workspace: project, cwd: inFolder, readOnly: true }).verdict).toBe(verdict)
})
