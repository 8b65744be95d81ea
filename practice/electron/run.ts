// Runs a built application in plain Node, with a strict fake of Electron: run.ts ENTRY [ARGUMENT…]
import { registerHooks } from 'node:module'
import { pathToFileURL } from 'node:url'
import { chromium } from 'playwright'
import { createApp } from './app.ts'
import { readDeclarations } from './declarations.ts'
import { createImages } from './images.ts'
import { createIpcMain } from './ipc.ts'
import { createModules, type MenuRow } from './modules.ts'
import type { FakeElectronSettings, PersonCall } from './start.ts'
import { createStrict } from './strict.ts'
import { createContentsFactory } from './web-contents.ts'
import { createWindows } from './windows.ts'

const { system, folder, application, browser }: FakeElectronSettings = JSON.parse(
  process.env.JARN_FAKE_ELECTRON!,
)
// Before the system's name changes, because Playwright asks for it too.
const connected = await chromium.connect(browser)
const context = await connected.newContext()
connected.on('disconnected', () => process.exit(1))

const [, , entry, ...args] = process.argv
process.argv = [process.execPath, application, ...args]
for (const [name, value] of Object.entries({
  platform: system,
  type: 'browser',
  resourcesPath: folder,
  versions: { ...process.versions, electron: '45.8.2' },
  getSystemVersion: () => (system === 'darwin' ? '26.1' : '10.0.26100'),
}))
  Object.defineProperty(process, name, { value, configurable: true })

const trayMenu: { rows: MenuRow[] } = { rows: [] }
const ready = Promise.withResolvers<void>()
let isReady = false
const declarations = readDeclarations()
const strict = createStrict(declarations, system, () => isReady)
const images = createImages(strict)
const ipcMain = createIpcMain()
const contents = createContentsFactory(context, { strict, ipcMain, images, system })
const { app, events } = createApp({
  ...{ strict, folder, application, isReady: () => isReady, ready: ready.promise },
  closeWindows: () => windows.closeAll(),
})
const windows = createWindows({ strict, system, app: events, contents })
const modules: Record<string, unknown> = {
  ...createModules({
    strict,
    images,
    system,
    isReady: () => isReady,
    handleScheme: contents.handle,
    trayMenu,
  }),
  app,
  BrowserWindow: windows.BrowserWindow,
  ipcMain: strict.object('IpcMain', ipcMain.module),
  webContents: strict.constructable('WebContents', () => ({}), { getAllWebContents: windows.allContents }),
}
for (const name of Object.keys(modules))
  if (!declarations.modules.has(name)) throw new Error(`Electron has no module "${name}"`)

Object.assign(globalThis, { fakeElectron: modules })
const URL_OF_MODULE = 'fake:electron'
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
  if ('choose' in call) {
    const row = trayMenu.rows.find(({ label }) => label === call.choose)
    if (!row?.click) throw new Error(`the tray has no "${call.choose}"`)
    return row.click({})
  }
  const page = contents.pageOf(call.file)
  if (!page) throw new Error(`${call.file} is not open`)
  // biome-ignore lint/suspicious/noExplicitAny: the caller names one of the page's methods.
  return (page as any)[call.method](...call.args)
}

process.on('disconnect', () => process.exit())
process.on('message', ({ id, call }: { id: number; call: PersonCall }) => {
  act(call).then(
    (value) => process.send!({ id, value }),
    (error) => process.send!({ id, failure: String(error) }),
  )
})

await import(pathToFileURL(entry!).href)
isReady = true
events.emit('ready')
ready.resolve()
