import { existsSync, mkdirSync, readFileSync, symlinkSync, writeFileSync } from 'node:fs'
import { dirname, join, relative } from 'node:path'
import { extractAll } from '@electron/asar'
import { getCurrentFuseWire } from '@electron/fuses'
import { Arch, build as buildInstaller, Platform } from 'electron-builder'
import { build as plistOf } from 'plist'
import { projectRoot } from '../prepare.ts'
import { installerConfiguration } from './configuration.ts'

/** Marks the fuses in Electron's program. Its version and the number of fuses follow, then a digit for each. */
const FUSES = 'dL7pKGdnNz796PbbjQWNKmHXBZaB9tsX\u0001\u0009111111111'

/** Writes the files of Electron for macOS that the packing reads or renames. */
function writeElectron(folder: string): void {
  const programs = {
    Electron: 'Electron.app',
    'Electron Helper': 'Electron.app/Contents/Frameworks/Electron Helper.app',
  }
  const files: Record<string, string> = {
    'Electron.app/Contents/Frameworks/Electron Framework.framework/Electron Framework': FUSES,
    'icon.icns': '',
  }
  for (const [name, bundle] of Object.entries(programs)) {
    files[`${bundle}/Contents/Info.plist`] = plistOf({ CFBundleExecutable: name })
    files[`${bundle}/Contents/MacOS/${name}`] = ''
  }
  for (const [file, text] of Object.entries(files)) {
    mkdirSync(dirname(join(folder, file)), { recursive: true })
    writeFileSync(join(folder, file), text)
  }
}

/** Packs a build for macOS as `npm run dist` does, but around an empty Electron, and unpacks its archive. */
export async function packForTests(build: string, folder: string) {
  const electron = join(folder, 'electron')
  writeElectron(electron)
  const configuration = installerConfiguration({
    build: relative(projectRoot, build),
    icon: join(electron, 'icon.icns'),
    environment: {},
  })
  await buildInstaller({
    targets: Platform.MAC.createTarget('dir', Arch.arm64),
    projectDir: projectRoot,
    config: { ...configuration, electronDist: electron, directories: { output: join(folder, 'dist') } },
  })
  const bundle = join(folder, 'dist/mac-arm64/Jarn.app')
  const application = join(folder, 'resources/app.asar')
  extractAll(join(bundle, 'Contents/Resources/app.asar'), application)
  symlinkSync(join(bundle, 'Contents/Resources/app.asar.unpacked'), `${application}.unpacked`)
  return {
    /** The folder with what the archive holds. */
    application,
    infoPlist: readFileSync(join(bundle, 'Contents/Info.plist'), 'utf8'),
    fuses: await getCurrentFuseWire(bundle),
    /** Whether the file lies outside the archive, where the system can load it. */
    isUnpacked: (file: string) => existsSync(join(bundle, 'Contents/Resources/app.asar.unpacked', file)),
  }
}
