// Runs a built application in plain Node, with a strict fake of Electron: run.ts APPLICATION [ARGUMENT…]
import { registerHooks } from 'node:module'
import { basename, dirname } from 'node:path'
import { pathToFileURL } from 'node:url'
import { chromium } from 'playwright'
import { createApp } from './app.ts'
import { createClipboard } from './clipboard.ts'
import { readDeclarations } from './declarations.ts'
import { createDesktop } from './desktop.ts'
import { createImages } from './images.ts'
import { createIpcMain } from './ipc.ts'
import { createModules, type MenuRow } from './modules.ts'
import { createSession } from './session.ts'
import type { FakeElectronSettings, PersonCall } from './start.ts'
import { createStrict } from './strict.ts'
import { createContentsFactory } from './web-contents.ts'
import { createWindows } from './windows.ts'

const { system, folder, entry, browser }: FakeElectronSettings = JSON.parse(process.env.JARN_FAKE_ELECTRON!)
// Before the system's name changes, because Playwright asks for it too.
const connected = await chromium.connect(browser)
const context = await connected.newContext()
const front = await context.newPage()
connected.on('disconnected', () => process.exit(1))

// A second instance is started with the same command.
const [, program, application, ...args] = process.argv
// For "node run.ts app --x" this leaves run.ts in execArgv and "app --x" in argv, so that a
// command built from both starts the fake again.
process.execArgv = [program!]
// A packaged application needs no argument for its folder.
const isPackaged = basename(application!) === 'app.asar'
process.argv = [process.execPath, ...(isPackaged ? [] : [application!]), ...args]
// Defined instead of assigned, because Node makes "platform" and others read-only.
for (const [name, value] of Object.entries({
  platform: system,
  type: 'browser',
  resourcesPath: isPackaged ? dirname(application!) : folder,
  versions: { ...process.versions, electron: '45.8.2' },
  getSystemVersion: () => (system === 'darwin' ? '26.1' : '10.0.26100'),
}))
  Object.defineProperty(process, name, { value, configurable: true })

const trayMenu: { rows: MenuRow[] } = { rows: [] }
const ready = Promise.withResolvers<void>()
let isReady = false
function untilReady(module: string): void {
  if (!isReady) throw new Error(`${module} can't be used before the application is ready`)
}
const declarations = readDeclarations()
const strict = createStrict(declarations, system, () => isReady)
const images = createImages(strict)
const ipcMain = createIpcMain()
const session = createSession(strict, untilReady)
const { app, events, quit } = createApp({
  strict,
  folder,
  application: application!,
  isPackaged,
  isReady: () => isReady,
  ready: ready.promise,
  // Looked up only when called: windows is declared further down, and an earlier call would throw.
  activate: () => windows.activate(),
  closeWindows: () => windows.closeAll(),
})
const contents = await createContentsFactory(context, {
  strict,
  app: events,
  ipcMain,
  session,
  images,
  system,
  front,
  // Another late lookup, which breaks a circle: the contents need the desktop's stream, the
  // desktop needs the windows, and the windows need the contents.
  streamScreen: (id) => streamScreen(id),
})
const windows = createWindows({ strict, system, app: events, contents, quit })
const { streamScreen, ...desktop } = createDesktop(strict, {
  images,
  untilReady,
  front,
  system,
  windows: windows.onScreen,
})
const modules: Record<string, unknown> = {
  ...createModules({ strict, system, untilReady, trayMenu }),
  ...desktop,
  ...createClipboard(strict),
  app,
  BrowserWindow: windows.BrowserWindow,
  ipcMain: strict.object('IpcMain', ipcMain.module),
  nativeImage: images.module,
  protocol: session.protocol,
  session: session.module,
  webContents: strict.constructable('WebContents', () => ({}), { getAllWebContents: windows.allContents }),
}
// Catches a misspelled module at startup, before the application could import it.
for (const name of Object.keys(modules))
  if (!declarations.modules.has(name)) throw new Error(`Electron has no module "${name}"`)

// The module's source below is mere text and can reach these objects only through a global.
Object.assign(globalThis, { fakeElectron: modules })
const URL_OF_MODULE = 'fake:electron'
// Has to come before the import of the entry, whose "electron" would otherwise be looked up as a
// package.
registerHooks({
  resolve: (specifier, parent, next) =>
    specifier === 'electron' ? { url: URL_OF_MODULE, shortCircuit: true } : next(specifier, parent),
  load: (url, parent, next) =>
    url === URL_OF_MODULE
      ? {
          format: 'module',
          source: `export const { ${Object.keys(modules).join()} } = globalThis.fakeElectron`,
          shortCircuit: true,
        }
      : next(url, parent),
})

async function act(call: PersonCall): Promise<unknown> {
  if ('leave' in call) return windows.leave()
  if ('choose' in call) {
    // Looks at the top rows alone, and the first of two equal labels wins.
    const row = trayMenu.rows.find(({ label }) => label === call.choose)
    if (!row?.click) throw new Error(`the tray has no "${call.choose}"`)
    return row.click({})
  }
  const page = contents.pageOf(call.file)
  if (!page) throw new Error(`${call.file} is not open`)
  // biome-ignore lint/suspicious/noExplicitAny: the caller names one of the page's methods.
  return (page as any)[call.method](...call.args)
}

// The starter's end closes the channel, and the fake ends with it.
process.on('disconnect', () => process.exit())
process.on('message', ({ id, call }: { id: number; call: PersonCall }) => {
  // The id tells the starter which call is answered. Failures travel as text, and an undefined
  // value drops out of the JSON message and arrives as undefined again.
  act(call).then(
    (value) => process.send!({ id, value }),
    (error) => process.send!({ id, failure: String(error) }),
  )
})

// The entry's top level runs while isReady is still false, so calls allowed only before readiness
// pass here. An entry that awaited readiness at its top level would never finish.
await import(pathToFileURL(entry).href)
// Set before the event and the promise, since their listeners may at once call what is refused
// until then.
isReady = true
events.emit('ready')
ready.resolve()
