import { win32 } from 'node:path'

export type Environment = Readonly<Record<string, string | undefined>>

export interface WindowsPathParts {
  /** The first is the drive ("c:") or the server ("//name"), unless the path is driveless. */
  parts: string[]
  driveless: boolean
}

/** Resolves "." and ".." by text, and writes backslashes. */
export function winNormalize(path: string): string {
  const parts: string[] = []
  for (const part of path.split(/[\\/]+/)) {
    if (part === '..') parts.length = Math.max(parts.length - 1, Math.min(parts.length, 1))
    else if (part && part !== '.') parts.push(part)
  }
  return (path.startsWith('\\\\') ? '\\\\' : '') + parts.join('\\')
}

/** The components that Windows compares, whichever way the path is written. Null for a relative path. */
export function winParts(path: string, lower = true): WindowsPathParts | null {
  const plain = path
    .replaceAll('\\', '/')
    .replace(/^\/\/[?.]\/UNC\//i, '//')
    .replace(/^\/\/[?.]\/(?=[a-z]:)/i, '')
    .replace(/^\/\/(?:localhost|127\.0\.0\.1|::1|\[::1\])\/([a-z])\$(?=\/|$)/i, '$1:')
  const isNetwork = /^\/\/[^/]/.test(plain)
  const hasDrive = /^[a-z]:(?:\/|$)/i.test(plain)
  if (!hasDrive && !plain.startsWith('/')) return null

  const rootLength = isNetwork ? 2 : Number(hasDrive)
  const parts: string[] = []
  for (const part of (lower ? plain.toLowerCase() : plain).split('/')) {
    if (!part || part === '.') continue
    if (part === '..') {
      if (parts.length > rootLength) parts.pop()
    } else if (hasDrive && parts.length === 0) parts.push(part)
    else {
      const name = part.split(':', 1)[0]!
      parts.push(name.replace(/(?<![. ])[. ]+$/, '') || name)
    }
  }
  if (isNetwork) parts[0] = `//${parts[0]}`
  return { parts, driveless: !isNetwork && !hasDrive }
}

/** Whether the path is the folder or lies inside it. A driveless path matches on every drive. */
export function winUnder(path: string, folder: string): boolean {
  const [inner, outer] = [winParts(path), winParts(folder)]
  if (!inner || !outer) return false
  const pathParts = inner.parts.slice(Number(outer.driveless && !inner.driveless))
  const folderParts = outer.parts.slice(Number(inner.driveless && !outer.driveless))
  return folderParts.length > 0 && folderParts.every((part, index) => part === pathParts[index])
}

function envLookup(env: Environment, name: string, home: string): string | undefined {
  const wanted = name.toUpperCase()
  const value = Object.entries(env).find(([key, text]) => text && key.toUpperCase() === wanted)?.[1]
  if (value) return value
  if (wanted === 'USERPROFILE' || wanted === 'HOME') return home
  const drive = win32.parse(home).root.replace(/[\\/]+$/, '')
  if (wanted === 'HOMEDRIVE') return drive
  return wanted === 'HOMEPATH' ? home.slice(drive.length) : undefined
}

/** Expands the variables of cmd and PowerShell, and the shorthands for the home folder. */
export function expandWindowsEnv(text: string, env: Environment, home: string): string {
  const valueOr = (reference: string, name: string) => envLookup(env, name, home) ?? reference
  return text
    .replace(/%([A-Za-z_][\w()]*)%/g, valueOr)
    .replace(/\$\{env:([a-z_]\w*)\}/gi, valueOr)
    .replace(/\$env:([a-z_]\w*)/gi, valueOr)
    .replace(/\$\{?HOME\}?(?=[\\/\s"']|$)/g, () => home)
    .replace(/(?<=^|[\s"'=(;|&<>,])~(?=[\\/\s"']|$)/g, () => home)
}
