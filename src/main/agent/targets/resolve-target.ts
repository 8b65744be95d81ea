/*
 * Turns what was asked for into something open, something to launch, or neither. resolveOpenTarget
 * tests for a handle, then a path, then a web address, and treats what is left as a name. The
 * branch for each kind looks among the open rows first and falls back to a launch, except that a
 * request for something new skips open items.
 */
import { isFilePath, isHandleId } from '../../../shared/loop/plan/ids.ts'
import { escapeRegExp } from '../../../shared/util/phrase-pattern.ts'
import { parseWebAddress } from '../../desktop/apps/web-address.ts'
import { fold } from '../loop/checks/reading.ts'
import { lastSegment, normPath } from '../names/path-key.ts'
import { compactKey } from '../names/similarity.ts'
import { looksLikeUrl, urlKey } from '../names/url-key.ts'
import type { OpenRows, OpenTarget } from './open-target.ts'
import { resolveName } from './resolve-name.ts'

/** A port that is written or said without its colon. */
const SPACED_PORT = /^(localhost|127\.0\.0\.1) (?:port )?(?=\d{2,5}$)/i
/**
 * A finite number, because subtracting Infinity from Infinity would give NaN and spoil the sort.
 */
const NO_AGE = Number.MAX_SAFE_INTEGER

function resolveUrl(target: string, { tabs }: OpenRows, isNew: boolean): OpenTarget {
  const wanted = urlKey(target)
  if (!wanted) return { kind: 'unknown' }
  // Active tabs come first, so they win when several tabs have the same address.
  const onHost = (isNew ? [] : tabs)
    .map(({ id, active, url = '' }) => ({ id, active, key: urlKey(url) }))
    .filter(({ key }) => key?.host === wanted.host)
    .sort((a, b) => Number(b.active) - Number(a.active))
  // An address without a path accepts any tab on its host. One with a path needs that very path,
  // so a settings page is launched even while the site's start page is open.
  const tab = onHost.find(({ key }) => key?.path === wanted.path) ?? (wanted.path ? undefined : onHost[0])
  if (tab) return { kind: 'existing', id: tab.id, how: 'tab' }
  return {
    kind: 'launch',
    what: 'url',
    value: /^[a-z][a-z\d+.-]*:\/\//i.test(target)
      ? target
      : `${parseWebAddress(target)?.protocol ?? 'https:'}//${target}`,
  }
}

function resolvePath(target: string, { sessions, windows }: OpenRows, isNew: boolean): OpenTarget {
  const launch: OpenTarget = { kind: 'launch', what: 'path', value: target }
  if (isNew) return launch
  // When several sessions share the folder, the front one wins, then the most recently used; a
  // session without an age comes last.
  const [session] = sessions
    .filter(({ cwd }) => cwd && normPath(cwd) === normPath(target))
    .sort((a, b) => Number(!!b.front) - Number(!!a.front) || (a.age_min ?? NO_AGE) - (b.age_min ?? NO_AGE))
  if (session) return { kind: 'existing', id: session.id, how: 'session' }
  // The pattern below also refuses a name that goes on with a dot and a letter, so "lease" isn't
  // found in "lease.pdf", but a full stop after the name does no harm.
  const name = fold(lastSegment(target))
  // As whole words, because the folder "Git" is not open in a window about "GitHub".
  const inTitle = new RegExp(
    `(?<![\\p{L}\\p{N}_.-])${escapeRegExp(name)}(?![\\p{L}\\p{N}_-]|\\.[\\p{L}\\p{N}])`,
    'u',
  )
  // Finder windows don't count as having the item open. A name with an empty compact key skips the
  // search and is launched.
  const window =
    compactKey(name) && windows.find(({ app, title }) => app !== 'Finder' && inTitle.test(fold(title)))
  return window ? { kind: 'existing', id: window.id, how: 'window' } : launch
}

/** Decides what a handle id, path, web address or name means among the things that are open. */
export function resolveOpenTarget(
  given: string,
  rows: OpenRows,
  options: { new?: boolean; installed?: readonly string[] } = {},
): OpenTarget {
  // "localhost 3000" and "localhost port 3000" both become "localhost:3000", which must happen
  // before the address check below.
  const target = given.trim().replace(SPACED_PORT, '$1:')
  const isNew = options.new === true
  if (!target) return { kind: 'unknown' }
  // An unlisted handle ends here as "unknown". Asking for something new doesn't change what a
  // handle means.
  if (isHandleId(target)) {
    const isListed = [...rows.windows, ...rows.tabs, ...rows.sessions].some(({ id }) => id === target)
    return isListed ? { kind: 'existing', id: target, how: 'id' } : { kind: 'unknown' }
  }
  if (isFilePath(target)) return resolvePath(target, rows, isNew)
  if (looksLikeUrl(target)) return resolveUrl(target, rows, isNew)
  const found = resolveName(target, rows, isNew, options.installed ?? [])
  // A site found by name goes through resolveUrl as well, so that a tab already showing it is
  // reused.
  return found.kind === 'launch' && found.what === 'url' ? resolveUrl(found.value, rows, isNew) : found
}
