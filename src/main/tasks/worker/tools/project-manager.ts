import {
  detectPackageManager,
  isInstallCommand,
  type PackageManagerPlan,
} from '../../../desktop/toolchain/tasks/package-manager.ts'
import { repositoryRoot } from '../../../desktop/toolchain/tasks/repository-root.ts'

const MANAGER = /^(?:npm|pnpm|yarn|bun)$/
const INSTALL = /^(?:i|install|ci)$/
const RUN = /^(?:run|run-script)$/
/** They change nothing in what is installed, and each manager has its own. */
const INSTALL_FLAG = /^--(?:no-audit|no-fund|frozen-lockfile|prefer-offline|immutable)$/

export interface PlannedCommand {
  command: string
  args: readonly string[]
  /** Tells the worker that another command ran than it asked for. */
  note?: string
}

function translated(
  { manager, install, run }: PackageManagerPlan,
  [verb = '', ...rest]: readonly string[],
): string[] | undefined {
  if (INSTALL.test(verb) && rest.every((arg) => INSTALL_FLAG.test(arg))) return install
  const [script, ...given] = RUN.test(verb) ? rest : /^(?:t|test)$/.test(verb) ? ['test', ...rest] : []
  if (!script || script.startsWith('-')) return undefined
  const args = given[0] === '--' ? given.slice(1) : given
  // npm keeps options for itself that do not follow "--".
  return [...run(script), ...(manager === 'npm' && args.length > 0 ? ['--'] : []), ...args]
}

/**
 * The command for the package manager that the project uses, where the worker named another one. Throws for a change of
 * the dependencies that can't be translated, since it would leave the project with two lockfiles.
 */
export function withProjectManager(
  root: string,
  command: string,
  args: readonly string[],
  isInstalled: (manager: string) => boolean,
): PlannedCommand {
  const asked = { command, args }
  if (!MANAGER.test(command)) return asked
  const plan = detectPackageManager(root, repositoryRoot(root))
  const { manager, source, isGuess } = plan
  if (command === manager || isGuess || !isInstalled(manager)) return asked
  const other = translated(plan, args)
  if (other)
    return {
      command: manager,
      args: other,
      note: `(Ran with ${manager}, this project's package manager (${source}), instead of ${command}.)`,
    }
  if (isInstallCommand(command, args))
    throw new Error(
      `This project's package manager is ${manager} (${source}), and ${command} would add a second lockfile. Do the same with ${manager}.`,
    )
  return asked
}
