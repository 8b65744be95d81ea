import { once } from 'node:events'
import type { OperatingSystem } from '../../../../platform/operating-system.ts'
import { unrefTimer } from '../../../../shared/util/unref-timer.ts'
import type { StartedProcess, StartSetting } from './started-process.ts'

/** A server that the process leaves behind may hold its output open for as long as it runs. */
const LAST_OUTPUT_MS = 1000

/** Rejects when the program can't be started. */
export async function startOnPipes(
  os: Pick<OperatingSystem, 'name' | 'spawn'>,
  { target, cwd, env, hasInput = true, onOutput, onExit }: StartSetting,
): Promise<StartedProcess> {
  const child = os.spawn(target.file, target.args, {
    cwd,
    // Node's pipes are sockets, for which an outermost bash would run the user's .bashrc.
    env: { SHLVL: '1', ...env },
    shell: false,
    windowsHide: true,
    detached: os.name !== 'win32',
    stdio: [hasInput ? 'pipe' : 'ignore', 'pipe', 'pipe'],
  })
  child.stdin?.on('error', (error) => onOutput(`\nstdin: ${error.message}`))
  for (const stream of [child.stdout, child.stderr]) stream?.setEncoding('utf8').on('data', onOutput)
  const end = Promise.withResolvers<number | null>()
  child.on('close', end.resolve)
  child.on('exit', (code) => unrefTimer(setTimeout(end.resolve, LAST_OUTPUT_MS, code)))
  void end.promise.then(onExit)
  await once(child, 'spawn')
  // A failed signal must not end the application.
  child.on('error', () => {})
  const { stdin } = child
  return { pid: child.pid!, ...(stdin && { write: (text: string) => void stdin.write(text) }) }
}
