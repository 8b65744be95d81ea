/*
 * Normalizes paths and decides whether one lies in a sensitive folder of the home. One folder can
 * be spelled in several ways, so callers combine the macOS aliases, the real location and a
 * comparison that follows the rules of the system. These functions reach the disk solely through
 * the realpath they are given.
 */
import { type PlatformPath, posix, win32 } from 'node:path'
import type { SystemName } from '../../../../platform/operating-system.ts'
import { expandHome } from '../../../../shared/util/expand-home.ts'
import { trimEndChars } from '../../../../shared/util/trim-chars.ts'

const DEFAULT_SENSITIVE_SUBFOLDERS = ['.ssh', '.aws', '.gnupg']
const REALPATH_LEVELS_MAX = 16
const MAC_LINKED_FOLDER = /^(\/private)?(\/(?:var|tmp|etc)(?:\/.*)?)$/is

/**
 * Matches a drive such as C:\ or C:/ and a network path that starts with two backslashes.
 */
const isWinPathLike = (path: string) => /^(?:[a-z]:[\\/]|\\\\)/i.test(path)

/**
 * A path in Windows form gets Windows rules on any system.
 */
export const pathRules = (path: string, platform: SystemName): PlatformPath =>
  platform === 'win32' || isWinPathLike(path) ? win32 : posix

/** The absolute, normalized path; null when it is empty, relative or holds a NUL. */
export function normalizeTargetPath(raw: string, home: string, platform: SystemName): string | null {
  // The tilde is expanded first, since "~/a" would otherwise count as relative. With the home
  // /var/robin, "~/a/../b" becomes /var/robin/b.
  const path = expandHome(raw.trim(), home)
  const rules = pathRules(path, platform)
  if (path.includes('\0') || !rules.isAbsolute(path)) return null
  return rules === win32 ? win32.normalize(path) : posix.resolve(path)
}

/** On macOS, /var, /tmp and /etc are links into /private. */
export function expandMacSymlinkAliases(path: string, platform: SystemName): string[] {
  // /tmp/a gives /tmp/a and /private/tmp/a, and the long form gives the same two the other way
  // round. Other paths come back alone.
  const [, longForm, rest] = (platform === 'darwin' && MAC_LINKED_FOLDER.exec(path)) || []
  return rest ? [path, longForm ? rest : `/private${rest}`] : [path]
}

function pathMatchesRoot(candidate: string, root: string, platform: SystemName): boolean {
  const rules = isWinPathLike(root) ? win32 : pathRules(candidate, platform)
  function comparable(path: string): string {
    if (rules === win32) return trimEndChars(win32.normalize(path), '\\/').toLowerCase()
    return trimEndChars(platform === 'darwin' ? path.toLowerCase() : path, '/')
  }
  // The separator at the end of both sides lets the root match itself and its contents, but keeps
  // .ssh from matching .sshx.
  return `${comparable(candidate)}${rules.sep}`.startsWith(`${comparable(root)}${rules.sep}`)
}

export function isDefaultSensitivePath(
  candidate: string,
  home: string,
  platform: SystemName,
  homeReal?: string | null,
) {
  return [home, homeReal || home]
    .flatMap((base) => expandMacSymlinkAliases(base, platform))
    .flatMap((base) => DEFAULT_SENSITIVE_SUBFOLDERS.map((name) => pathRules(base, platform).join(base, name)))
    .some((root) => pathMatchesRoot(candidate, root, platform))
}

/** The real location of a path that may not exist yet, through its nearest existing folder. */
export async function resolveDeepestRealpath(
  target: string,
  { platform, realpath }: { platform: SystemName; realpath(path: string): Promise<string | null> },
): Promise<string | null> {
  const rules = pathRules(target, platform)
  const missing: string[] = []
  // Climbs until a folder exists, collecting the missing names. If only /a exists and is really
  // /r, then /a/b/c gives /r/b/c. After 16 missing levels the result is null.
  for (let path = target; missing.length < REALPATH_LEVELS_MAX; path = rules.dirname(path)) {
    const real = await realpath(path)
    if (real) return rules.join(real, ...missing)
    // The parent of a root is the root itself, so the climb ends here.
    if (rules.dirname(path) === path) break
    missing.unshift(rules.basename(path))
  }
  return null
}
