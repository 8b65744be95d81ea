import { mkdirSync, mkdtempSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import sharp from 'sharp'
import { expect, it, vi } from 'vitest'
import type { SystemName } from '../../../platform/operating-system.ts'
import { createIpcClient } from '../../../preload/client.ts'
import { createJarn } from '../../../preload/jarn.ts'
import { createMessageLink } from '../../ipc/message-link.testing.ts'
import { registerAppIcons } from './app-icons.ts'

/** A home folder with one application, and fakes of the system tools that are used. */
function setUp({ iconName = 'Pad', converts = true, name = 'darwin' as SystemName } = {}) {
  const homeFolder = mkdtempSync(join(tmpdir(), 'jarn-icons-'))
  const bundle = join(homeFolder, 'Applications', 'Pad.app')
  const resources = join(bundle, 'Contents', 'Resources')
  mkdirSync(resources, { recursive: true })
  for (const file of ['Pad.icns', 'AppIcon.icns']) writeFileSync(join(resources, file), file)
  writeFileSync(join(bundle, 'secret.icns'), 'not its icon')
  const run = vi.fn(async (tool: string, args: readonly string[]) => {
    const answer = (stdout: string, code = 0) => ({ code, stdout, stderr: '' })
    if (tool === '/usr/bin/mdfind') {
      return answer(args[0]!.includes('"com.example.pad"') ? `/x/readme.txt\n${bundle}\n` : '')
    }
    if (tool === '/usr/bin/plutil') return iconName ? answer(`${iconName}\n`) : answer('', 1)
    if (!converts) return answer('', 1)
    writeFileSync(args.at(-1)!, `png of ${args.at(-3)!.slice(bundle.length)}`)
    return answer('')
  })
  const { messages, connectPage } = createMessageLink()
  const small = sharp({ create: { width: 32, height: 32, channels: 4, background: 'red' } }).png()
  registerAppIcons({
    messages,
    os: { name, homeFolder, run },
    fileIcon: () => small.toBuffer(),
    resolveWindowsApp: async (app) =>
      app === 'Notepad' ? { kind: 'path', value: 'C:\\Windows\\notepad.exe', via: 'test' } : null,
  })
  const jarn = createJarn(createIpcClient(connectPage().endpoint), 'darwin')
  return {
    bundle,
    run,
    async icon(key: string) {
      const url = await jarn.getAppIcon(key)
      if (!url) return url
      const png = Buffer.from(url.replace('data:image/png;base64,', ''), 'base64')
      if (png.toString().startsWith('png of')) return png.toString()
      const { width, height } = await sharp(png).metadata()
      return `the system’s, ${width} × ${height}`
    },
  }
}

it('finds an application by name, path or bundle id, and caches each lookup', async () => {
  const { icon, bundle, run } = setUp()
  for (const key of ['Pad', ' Pad.APP ', bundle, 'com.example.pad'])
    expect(await icon(key)).toBe('png of /Contents/Resources/Pad.icns')
  const runs = run.mock.calls.length
  await icon('Pad')
  expect(run).toHaveBeenCalledTimes(runs)
  for (const key of ['', 'Nothing', '/Nothing.app', 'com.example.none', 'a" || "b'])
    expect(await icon(key)).toBeNull()
  expect(run.mock.calls.filter(([tool]) => tool === '/usr/bin/mdfind')).toHaveLength(2)
})

it.each([
  ['the usual file when it names none', { iconName: '' }, 'png of /Contents/Resources/AppIcon.icns'],
  ['the system’s when none can be read', { converts: false }, 'the system’s, 128 × 128'],
  ['nothing from outside its own folder', { iconName: '../../secret.icns' }, 'the system’s, 128 × 128'],
])('shows an application’s icon: %s', async (_, given, expected) => {
  expect(await setUp(given).icon('Pad')).toBe(expected)
})

it('asks Windows for the icon of an application’s program', async () => {
  const { icon } = setUp({ name: 'win32' })
  expect(await icon('Notepad')).toBe('the system’s, 128 × 128')
  expect(await icon('Nothing')).toBeNull()
})
