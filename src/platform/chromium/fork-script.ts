import { fork } from 'node:child_process'
import type { ScriptProcess } from '../operating-system.ts'

/** Runs a script as a utility process of Electron would. `port` is the built "utility-port". */
export function forkScript(
  script: string,
  port: string,
  env: Record<string, string | undefined>,
): ScriptProcess {
  const child = fork(script, { env, silent: true, execArgv: ['--import', port] })
  // Electron reports a process that can't start as one that has ended.
  child.on('error', (error) => console.warn('[jarn-platform] a script process failed:', error))
  return Object.assign(child, {
    postMessage: (data: unknown) => void (child.connected && child.send({ data, isForHost: true })),
  }) as unknown as ScriptProcess
}
