/*
 * Starts a module in a host process, gathers what it prints, and settles once: when that first
 * host exits, output grows too long, time runs out or the signal aborts. A host asks for forks,
 * messages and kills through requests; each fork goes through `start` again, and the child's
 * messages and exit code travel back to its parent as commands. All hosts of a run share one
 * output, one set of live processes and one settled flag. Whatever the outcome, the hosts still in
 * the set are killed at the end.
 */
import { finished } from 'node:stream/promises'
import type { ScriptProcess } from '../../../platform/operating-system.ts'
import { messageOf } from '../../../shared/util/message-of.ts'
import { settledWithin } from '../../../shared/util/settled-within.ts'
import type { HostCommand, HostRequest } from './host-messages.ts'

/** A process may end before the last of its output has arrived. */
const LAST_OUTPUT_MS = 500

/** Starts a process that runs "node-script-host". Throws when none can be started. */
export type LaunchHost = (env: Record<string, string | undefined>) => ScriptProcess

interface ScriptOptions {
  launch: LaunchHost
  env: Record<string, string | undefined>
  /**
   * Without it no timer is set, and the run has no time limit.
   */
  timeoutMs?: number
  /** The most that each of the two streams may print. */
  maxChars: number
  signal?: AbortSignal
}

const failure = (message: string, fields: object) => Object.assign(new Error(message), fields)

/**
 * Runs a module of the application as if it were a command. A packaged application can't start itself as Node.js, so
 * the module runs in a host, and every module that it forks in a further one. A rejection has the output so far in
 * `stdout` and `stderr`.
 */
export async function runNodeScript(
  modulePath: string,
  args: readonly string[],
  { launch, env, timeoutMs, maxChars, signal }: ScriptOptions,
): Promise<{ stdout: string; stderr: string }> {
  const command = [modulePath, ...args].join(' ')
  const output = { stdout: '', stderr: '' }
  const hosts = new Set<ScriptProcess>()
  const run = Promise.withResolvers<void>()
  // Output and exits of other hosts can still arrive after the outcome is decided; this flag makes
  // the callbacks ignore them.
  let isSettled = false

  function settle(error?: Error): void {
    isSettled = true
    if (error) run.reject(error)
    else run.resolve()
  }

  // The limit counts the text of all hosts together, for each stream. The chunk that crosses it is
  // kept: with `maxChars` 10, 8 characters held and 5 more arriving, the rejection carries 13.
  // Exactly 10 still passes.
  function collect(stream: keyof typeof output, text: string): void {
    if (isSettled) return
    output[stream] += text
    if (output[stream].length > maxChars)
      settle(
        Object.assign(new RangeError(`${stream} maxBuffer length exceeded`), {
          code: 'ERR_CHILD_PROCESS_STDIO_MAXBUFFER',
        }),
      )
  }

  function start(
    module: string,
    moduleArgs: readonly string[],
    parent?: { host: ScriptProcess; id: number },
  ) {
    const host = launch(env)
    hosts.add(host)
    const children = new Map<number, ScriptProcess>()
    // A child can outlive the host that forked it. Once the parent has left `hosts`, its messages
    // are dropped.
    const tellParent = (message: HostCommand) => {
      if (parent && hosts.has(parent.host)) parent.host.postMessage(message)
    }

    function receive(request: HostRequest): void {
      switch (request.type) {
        case 'fork': {
          const { id } = request
          try {
            children.set(id, start(request.modulePath, request.args, { host, id }))
          } catch (error) {
            // A child that can't be launched is reported to the host that asked for it, and the
            // run goes on. For the first module the same error rejects the run.
            host.postMessage({ type: 'child-error', id, message: messageOf(error) })
          }
          break
        }
        case 'child-send':
          children.get(request.id)?.postMessage({ type: 'ipc', message: request.message })
          break
        case 'child-kill':
          children.get(request.id)?.kill()
          break
        case 'ipc':
          if (parent) tellParent({ type: 'child-message', id: parent.id, message: request.message })
      }
    }

    // Decoding in the stream keeps a character whole when its bytes are split between chunks. The
    // end of each stream is watched from the start, so that `exited` can wait for it.
    const streams = (['stdout', 'stderr'] as const).map((name) => {
      const stream = host[name]
      stream?.setEncoding('utf8').on('data', (text: string) => collect(name, text))
      return stream && finished(stream)
    })
    host.on('message', (message) => {
      if (!isSettled && typeof message === 'object' && message) receive(message as HostRequest)
    })
    async function exited(code: number | null): Promise<void> {
      // Leaves the set before the wait, so that nothing more is posted to a process that has
      // ended.
      hosts.delete(host)
      await settledWithin(Promise.all(streams), LAST_OUTPUT_MS, undefined)
      // A timeout, an abort or too much output may have settled the run during the wait.
      if (isSettled) return
      // Only the exit of the first host ends the run. A code of null counts as a failure there,
      // because it is not 0.
      if (parent) tellParent({ type: 'child-exit', id: parent.id, code })
      else settle(code === 0 ? undefined : failure(`Command failed: ${command}\n${output.stderr}`, { code }))
    }
    host.on('exit', (code) => void exited(code))
    host.postMessage({ type: 'start', modulePath: module, args: moduleArgs, ipc: parent !== undefined })
    return host
  }

  const abort = () => settle(failure('The operation was aborted', { name: 'AbortError', code: 'ABORT_ERR' }))
  const expire = () => {
    const message = `Command timed out after ${timeoutMs} ms: ${command}`
    settle(failure(message, { killed: true, code: 'ETIMEDOUT' }))
  }
  const timer = timeoutMs === undefined ? undefined : setTimeout(expire, timeoutMs)
  signal?.addEventListener('abort', abort, { once: true })
  try {
    // A signal that has already aborted fires no event, so it is checked here, and no process is
    // started.
    if (signal?.aborted) abort()
    else start(modulePath, args)
    await run.promise
    return output
  } catch (error) {
    throw Object.assign(error as Error, output)
  } finally {
    // Also needed when `launch` threw, since that path never reaches `settle`.
    isSettled = true
    clearTimeout(timer)
    signal?.removeEventListener('abort', abort)
    for (const host of hosts) host.kill()
  }
}
