import { existsSync, readdirSync } from 'node:fs'
import { join } from 'node:path'

/** Without Apple's Command Line Tools, these files in /usr/bin only offer to install them. */
export const CLT_SHIMS: ReadonlySet<string> = new Set(
  'git python3 pip3 make clang clang++ cc gcc g++ swift swiftc lldb xcrun xcodebuild'.split(' '),
)

export const isShim = (path: string): boolean => CLT_SHIMS.has(/^\/usr\/bin\/(.*)$/.exec(path)?.[1] ?? '')

function xcodeFolders(): string[] {
  try {
    return readdirSync('/Applications')
      .filter((name) => /^Xcode.*\.app$/.test(name))
      .map((name) => join('/Applications', name, 'Contents/Developer'))
  } catch {
    return []
  }
}

/** `selected` is the folder that `xcode-select` names, which may lie anywhere. */
export const hasCommandLineTools = (selected: string): boolean =>
  ['/Library/Developer/CommandLineTools', ...xcodeFolders(), selected].some(
    (folder) => folder && existsSync(join(folder, 'usr/bin/git')),
  )
