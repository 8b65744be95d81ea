import { existsSync, mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { build } from 'plist'
import type { PracticeApp } from '../apps/practice-app.ts'

type BundleFacts = Pick<PracticeApp, 'name' | 'bundleId' | 'icon'>

const VERSION = '1.0'
/** The practice `sips` reads any picture that `sharp` does, so the dock's icon serves as it is. */
const ICON_FILE = 'AppIcon.svg'

/** Writes a bundle into the home's Applications folder for each app that has none yet. */
export function installBundles(home: string, apps: readonly BundleFacts[]): void {
  for (const { name, bundleId, icon } of apps) {
    const contents = join(home, 'Applications', `${name}.app`, 'Contents')
    const list = join(contents, 'Info.plist')
    if (existsSync(list)) continue
    mkdirSync(join(contents, 'Resources'), { recursive: true })
    writeFileSync(join(contents, 'Resources', ICON_FILE), icon)
    const facts = {
      CFBundleName: name,
      CFBundleIdentifier: bundleId,
      CFBundleShortVersionString: VERSION,
      CFBundleIconFile: ICON_FILE,
    }
    writeFileSync(list, build(facts))
  }
}
