import { join } from 'node:path'
import type { Variables } from '../../../desktop/toolchain/login-path.ts'
import { registryReachable, unreachableLine } from '../../../desktop/toolchain/output/registry-probe.ts'
import { readRegularFileSync } from '../../../desktop/toolchain/read-regular-file.ts'

/** Where package managers are told of another registry or a proxy, which the probe would not know. */
const SETTINGS = ['.npmrc', '.yarnrc', '.yarnrc.yml', 'bunfig.toml', '.bunfig.toml', 'pnpm-workspace.yaml']
const WORKS_OFFLINE = /^--(?:prefer-)?offline$/

interface InstallGuardDeps {
  env: Variables
  home: string
}

/**
 * Returns a function that throws when an install can't reach the package registry. The package managers themselves try
 * for minutes, and then blame the package.
 */
export function createInstallGuard({ env, home }: InstallGuardDeps) {
  const hasOwnRegistry = (folder: string) =>
    SETTINGS.some((name) => /registry|proxy/i.test(readRegularFileSync(join(folder, name)) ?? ''))

  return async (root: string, args: readonly string[]): Promise<void> => {
    if (args.some((arg) => WORKS_OFFLINE.test(arg)) || [root, home].some(hasOwnRegistry)) return
    const probe = await registryReachable({ env })
    if (!probe.ok) throw new Error(unreachableLine(probe.detail, env))
  }
}
