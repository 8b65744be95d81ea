/** What a page asks of the main process through the binding "electronHost", with its arguments. */
export interface PageCalls {
  invoke: [channel: string, args: unknown[]]
  send: [channel: string, args: unknown[]]
  /** The page wants to open a window, which is never opened. */
  open: [address: string]
  /** Answers whether the page may have this permission. */
  permission: [name: string, details: object]
  /** Returns the next frame of a stream of the screen with this id, as a PNG in base64. */
  screen: [id: string]
  crash: []
}

/** Runs in every page. The engine would open windows itself, and would ask nobody for the microphone. */
export const HOST_SCRIPT = `(() => {
  const host = window.electronHost
  const asked = (address) => void host('open', new URL(address, location.href).href)
  window.open = (address = 'about:blank') => (asked(address), null)
  addEventListener('click', (event) => {
    const link = event.target.closest?.('a[target=_blank]')
    if (!link || event.defaultPrevented) return
    event.preventDefault()
    asked(link.href)
  })
  const devices = navigator.mediaDevices
  const listen = devices?.getUserMedia.bind(devices)
  async function streamScreen({ chromeMediaSourceId, minWidth, minHeight }) {
    const canvas = Object.assign(document.createElement('canvas'), { width: minWidth, height: minHeight })
    const context = canvas.getContext('2d')
    const draw = async () => {
      const image = new Image()
      image.src = 'data:image/png;base64,' + await host('screen', chromeMediaSourceId)
      await image.decode()
      context.drawImage(image, 0, 0, minWidth, minHeight)
    }
    const stream = canvas.captureStream()
    await draw()
    const goOn = () => draw().then(() => setTimeout(goOn, 200))
    goOn()
    return stream
  }
  if (devices) devices.getUserMedia = async (wanted) => {
    const mediaTypes = ['audio', 'video'].filter((kind) => wanted[kind])
    const isAllowed = await host('permission', 'media', { mediaTypes })
    const { chromeMediaSource, ...size } = wanted.video?.mandatory ?? {}
    if (isAllowed) return chromeMediaSource === 'desktop' ? streamScreen(size) : listen(wanted)
    throw new DOMException('Permission denied', 'NotAllowedError')
  }
})()`

/** Returns a script that runs a sandboxed preload with the few modules that it may require. */
export function preloadScript(preload: string, system: string, additionalArguments: string[]): string {
  return `if (window === top && location.protocol !== 'about:') (() => {
  const host = window.electronHost
  const listeners = new Map()
  window.electronHear = (channel, args) => {
    for (const listener of [...(listeners.get(channel) ?? [])]) listener({}, ...args)
  }
  // Throws for what a message can't carry, as Electron does.
  const checked = (args) => structuredClone(args)
  const modules = {
    electron: {
      ipcRenderer: {
        invoke: async (channel, ...args) => host('invoke', channel, checked(args)).catch((error) => {
          throw new Error("Error invoking remote method '" + channel + "': " + error.message)
        }),
        send: (channel, ...args) => void host('send', channel, checked(args)),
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
  const process = {
    ...${JSON.stringify({ argv: ['jarn', ...additionalArguments], platform: system, env: {} })},
    crash: () => void host('crash'),
  }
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
