import { existsSync } from 'node:fs'
import { readFile, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { basename, join } from 'node:path'
import type { Images } from '../../../platform/images.ts'
import type { MessageEndpoint } from '../../../platform/messages.ts'
import type { OperatingSystem } from '../../../platform/operating-system.ts'
import { toolOutput, toolSucceeds } from '../../../platform/tool-output.ts'
import { IPC_DOMAIN } from '../../../shared/ipc/ipc.ts'
import { registerDomainOp } from '../../ipc/domain-channels.ts'
import { TASK_PAGES } from '../../ipc/own-pages.ts'
import type { createWindowsApps } from './windows-apps.ts'

const SIZE_PX = 128
const LOOKUP_TIMEOUT_MS = 3000
const CONVERT_TIMEOUT_MS = 5000
const BUNDLE_ID = /^[A-Za-z0-9-]+(\.[A-Za-z0-9-]+)+$/

interface AppIconsDeps {
  messages: MessageEndpoint
  os: Pick<OperatingSystem, 'name' | 'homeFolder' | 'run'>
  fileIcon: Images['fileIcon']
  resolveWindowsApp: ReturnType<typeof createWindowsApps>['resolveWindowsApp']
}

const pngUrl = (png: Uint8Array) => `data:image/png;base64,${Buffer.from(png).toString('base64')}`

/** Registers the op that returns an application's icon by its path, name or bundle id. */
export function registerAppIcons(deps: AppIconsDeps): void {
  const { messages, os, fileIcon, resolveWindowsApp } = deps
  /** An application without an icon won't get one while Jarn runs. */
  const icons = new Map<string, Promise<string | null>>()

  async function findBundle(key: string): Promise<string | undefined> {
    if (key.startsWith('/')) return existsSync(key) ? key : undefined
    const name = key.replace(/\.app$/i, '')
    const places = [
      '/Applications',
      '/System/Applications',
      '/System/Applications/Utilities',
      join(os.homeFolder, 'Applications'),
      '/System/Library/CoreServices',
    ]
    const named = places.map((folder) => join(folder, `${name}.app`)).find((path) => existsSync(path))
    if (named || !BUNDLE_ID.test(key)) return named
    const query = `kMDItemCFBundleIdentifier == "${key}"`
    const found = await toolOutput(os, '/usr/bin/mdfind', [query], { timeoutMs: LOOKUP_TIMEOUT_MS })
    return found.split('\n').find((line) => line.endsWith('.app'))
  }

  async function iconFiles(bundle: string): Promise<string[]> {
    const list = join(bundle, 'Contents', 'Info.plist')
    const args = ['-extract', 'CFBundleIconFile', 'raw', '-o', '-', list]
    const answer = await toolOutput(os, '/usr/bin/plutil', args, { timeoutMs: LOOKUP_TIMEOUT_MS })
    // The name comes from the application's files and must not escape its bundle.
    const name = basename(answer.trim())
    const names = name
      ? [name, ...(name.endsWith('.icns') ? [] : [`${name}.icns`])]
      : ['AppIcon.icns', 'app.icns']
    return names.map((file) => join(bundle, 'Contents', 'Resources', file)).filter((path) => existsSync(path))
  }

  async function convert(file: string): Promise<string | undefined> {
    const random = Math.random().toString(36).slice(2, 8).padEnd(6, '0')
    const target = join(tmpdir(), `jarn-icon-${Date.now()}-${random}.png`)
    try {
      const args = ['-s', 'format', 'png', '-Z', String(SIZE_PX), file, '--out', target]
      if (!(await toolSucceeds(os, '/usr/bin/sips', args, { timeoutMs: CONVERT_TIMEOUT_MS })))
        return undefined
      const png = await readFile(target)
      return png.length > 0 ? pngUrl(png) : undefined
    } catch {
      return undefined
    } finally {
      void rm(target, { force: true }).catch(() => {})
    }
  }

  /** Asks the system for the icon of a file. */
  async function systemIcon(path: string): Promise<string | null> {
    const small = await fileIcon(path)
    if (!small?.length) return null
    const { default: sharp } = await import('sharp')
    return pngUrl(await sharp(small).resize(SIZE_PX, SIZE_PX).png().toBuffer())
  }

  async function readIcon(key: string): Promise<string | null> {
    if (os.name === 'win32') {
      const target = await resolveWindowsApp(key)
      return target?.kind === 'path' ? systemIcon(target.value) : null
    }
    const bundle = await findBundle(key)
    if (!bundle) return null
    for (const file of await iconFiles(bundle)) {
      const icon = await convert(file)
      if (icon) return icon
    }
    return systemIcon(bundle)
  }

  registerDomainOp(messages, IPC_DOMAIN.loop, 'jarn:appIcon', { callers: TASK_PAGES }, (_event, asked) => {
    const key = typeof asked === 'string' ? asked.trim() : ''
    if (!key) return null
    let icon = icons.get(key)
    if (!icon) {
      const startedAt = performance.now()
      icon = readIcon(key)
        .catch(() => null)
        .then((found) => {
          // A read that took this long may have run out of time, so the next ask reads again.
          if (!found && performance.now() - startedAt >= LOOKUP_TIMEOUT_MS) icons.delete(key)
          return found
        })
      icons.set(key, icon)
    }
    return icon
  })
}
