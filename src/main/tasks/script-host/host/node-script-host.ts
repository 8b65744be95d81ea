// Runs as a program: a utility process in which the main process lets one module run.
import childProcess from 'node:child_process'
import { syncBuiltinESMExports } from 'node:module'
import { pathToFileURL } from 'node:url'
import type { HostCommand, HostRequest } from '../host-messages.ts'
import { exitWhenIdle } from './exit-when-idle.ts'
import { callBack, ForkedChild } from './forked-child.ts'

interface ParentPort {
  on(event: 'message', listener: (event: { data: unknown }) => void): void
  postMessage(message: HostRequest): void
}

function serve(port: ParentPort): void {
  // Holds a child from `fork` until its exit or error arrives. While an entry is left, the idle
  // check doesn't end this host, so the module can still get that child's messages.
  const children = new Map<number, ForkedChild>()
  /** The module that forked this one may write before this one has loaded. */
  let early: unknown[] | undefined = []
  let lastId = 0
  const post = (request: HostRequest) => port.postMessage(request)

  function fork(modulePath: string | URL, args?: unknown): ForkedChild {
    const id = ++lastId
    const child = new ForkedChild(id, post)
    children.set(id, child)
    // The id goes back to the caller's child at once, before any process exists. Arguments are
    // made strings, and an options object in place of the array counts as no arguments.
    post({
      type: 'fork',
      id,
      modulePath: String(modulePath),
      args: Array.isArray(args) ? args.map(String) : [],
    })
    return child
  }
  // Both steps must come before the module is imported. The assignment serves `require` and the
  // default import; the sync makes a named ESM import of `fork` see it too.
  Object.assign(childProcess, { fork })
  syncBuiltinESMExports()

  async function start({ modulePath, args, ipc }: Extract<HostCommand, { type: 'start' }>): Promise<void> {
    process.argv = [process.execPath, modulePath, ...args]
    // A forked module gets no idle check, since its parent may send it work at any time. It runs
    // until it exits itself or is killed.
    if (ipc)
      Object.assign(process, {
        connected: true,
        send(message: unknown, ...rest: unknown[]) {
          post({ type: 'ipc', message })
          callBack(rest)
          return true
        },
      })
    else exitWhenIdle(() => children.size === 0)
    try {
      await import(pathToFileURL(modulePath).href)
    } catch (error) {
      const { stack, message } = error as Partial<Error>
      // Exits only once the text is written, as an earlier exit could lose it.
      process.stderr.write(`${stack ?? message ?? String(error)}\n`, () => process.exit(1))
      return
    }
    const waiting = early ?? []
    // Cleared before the loop, so that later messages go straight to the module. The loop is
    // synchronous, so none of them can overtake the waiting ones.
    early = undefined
    for (const message of waiting) process.emit('message', message, undefined)
  }

  port.on('message', ({ data }) => {
    if (typeof data !== 'object' || !data) return
    const command = data as HostCommand
    switch (command.type) {
      case 'start':
        void start(command)
        break
      case 'ipc':
        if (early) early.push(command.message)
        else process.emit('message', command.message, undefined)
        break
      case 'child-message':
        children.get(command.id)?.emit('message', command.message)
        break
      case 'child-exit': {
        const child = children.get(command.id)
        children.delete(command.id)
        child?.exited(command.code)
        break
      }
      case 'child-error': {
        const child = children.get(command.id)
        children.delete(command.id)
        // As with any emitter, this throws if the module has no `error` listener.
        child?.emit('error', new Error(command.message))
      }
    }
  })
}

const { parentPort } = process as typeof process & { parentPort?: ParentPort }
if (parentPort) serve(parentPort)
