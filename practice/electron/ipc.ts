import { EventEmitter } from 'node:events'

export type IpcMain = ReturnType<typeof createIpcMain>

/** The main process's end of the messages from the pages. */
export function createIpcMain() {
  const handlers = new Map<string, (event: object, ...args: unknown[]) => unknown>()
  const listeners = new EventEmitter()
  return {
    take(kind: string, channel: string, event: object, args: unknown[]): unknown {
      if (kind === 'send') return void listeners.emit(channel, event, ...args)
      const handler = handlers.get(channel)
      if (!handler) throw new Error(`No handler registered for '${channel}'`)
      return handler(event, ...args)
    },
    module: {
      handle(channel: string, handler: () => unknown) {
        if (handlers.has(channel)) throw new Error(`Attempted to register a second handler for '${channel}'`)
        handlers.set(channel, handler)
      },
      removeHandler: (channel: string) => void handlers.delete(channel),
      on: (channel: string, listener: () => void) => void listeners.on(channel, listener),
    },
  }
}

/** Returns a script that runs a sandboxed preload with the few modules that it may require. */
export function pageSide(preload: string, system: string, additionalArguments: string[]): string {
  return `if (window === top && location.protocol !== 'about:') (() => {
  const ipc = window.electronIpc
  const listeners = new Map()
  window.electronHear = (channel, args) => {
    for (const listener of [...(listeners.get(channel) ?? [])]) listener({}, ...args)
  }
  const modules = {
    electron: {
      ipcRenderer: {
        invoke: (channel, ...args) => ipc('invoke', channel, args).catch((error) => {
          throw new Error("Error invoking remote method '" + channel + "': " + error.message)
        }),
        send: (channel, ...args) => void ipc('send', channel, args),
        on: (channel, listener) => void listeners.set(channel, (listeners.get(channel) ?? new Set()).add(listener)),
        off: (channel, listener) => void listeners.get(channel)?.delete(listener),
      },
      contextBridge: {
        exposeInMainWorld: (name, api) => Object.defineProperty(window, name, { value: copied(api), enumerable: true }),
      },
      webFrame: { setZoomFactor() {}, setVisualZoomLevelLimits() {} },
    },
  }
  // Functions are called through the bridge, and whatever else crosses it is a frozen copy.
  function copied(value) {
    if (typeof value === 'function') return (...args) => value(...args)
    if (typeof value !== 'object' || value === null) return value
    if (Array.isArray(value)) return Object.freeze(value.map(copied))
    return Object.freeze(Object.fromEntries(Object.entries(value).map(([name, field]) => [name, copied(field)])))
  }
  const process = ${JSON.stringify({ argv: ['jarn', ...additionalArguments], platform: system, env: {} })}
  const require = (name) => {
    if (!modules[name]) throw new Error('module not found: ' + name)
    return modules[name]
  }
  const module = { exports: {} }
  ;((exports) => {
${preload}
  })(module.exports)
})()`
}
