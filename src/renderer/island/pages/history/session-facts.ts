/*
 * Derives what the history page shows of a stored session or turn, purely from the record and
 * without changing it. Addresses share one path: they are gathered as candidates, rewritten to the
 * page a person would open, and machine addresses survive only if nothing better is left. App
 * names share another path, which feeds both the icons of a session and the tiles of a turn.
 * Stored fields may be missing or of the wrong type, so they are filtered before string methods
 * touch them.
 */
import { humanUrlForApiUrl, isMachineApiUrl } from '../../../../shared/asks/machine-urls.ts'
import { APP_ALIASES } from '../../../../shared/asks/mentions/apps.ts'
import { objectsOf } from '../../../../shared/util/present.ts'
import { siteHost } from '../../../../shared/util/site-host.ts'
import { looksLikeHost } from '../../../shared/icons/favicon.ts'
import type { SessionTurn, WorkSession } from '../../../shared/work-sessions/session.ts'

const TURN_TILES_MAX = 4
const TURN_LINKS_MAX = 5
/** Asks that Jarn answers without an app on the screen. */
const HEADLESS_ROUTES = ['background', 'connector', 'local']

const textsOf = (value: unknown): string[] =>
  Array.isArray(value) ? value.filter((each) => typeof each === 'string') : []

/** The page that a person would open for a stored address. */
export function normalizeHistoryUrl(raw: string): string {
  // URL.parse gives null for text that is no address instead of throwing, so such text comes back
  // trimmed but otherwise unchanged.
  const address = raw.trim()
  const url = URL.parse(address)
  return (url && humanUrlForApiUrl(url)) ?? address
}

function isRawApiUrl(address: string): boolean {
  const url = URL.parse(address)
  return url !== null && isMachineApiUrl(url)
}

function appNameForTurnApp(stored: string): string {
  const name = stored.trim()
  const key = name.toLowerCase()
  // The own-property check matters because names are free text: a plain lookup of "constructor"
  // would find an inherited member instead of an alias.
  return Object.hasOwn(APP_ALIASES, key) ? APP_ALIASES[key]! : name
}

function appNamesOf({ route, app, apps }: SessionTurn): string[] {
  if (HEADLESS_ROUTES.includes(route)) return []
  // The turn's main app leads, and the outer filter drops it when it is undefined. Duplicates stay
  // in; both callers remove them with a Set.
  return textsOf([app, ...textsOf(apps)])
    .map(appNameForTurnApp)
    .filter(Boolean)
}

interface Candidate {
  url: string
  label: string
}

const candidatesOf = ({ links, urls }: SessionTurn): Candidate[] =>
  [...objectsOf(links), ...textsOf(urls).map((url) => ({ url, label: '' }))].map(({ url, label }) => ({
    url: String(url ?? ''),
    label: String(label ?? '').trim(),
  }))

/** The apps and the sites that stand for a session, the apps first. */
export function sessionIconNames({ turns, urls }: WorkSession): string[] {
  // A turn stores its urls as strings, while the session's own urls are objects, so only the turns
  // need candidatesOf.
  const addresses = [...turns.flatMap(candidatesOf), ...urls].map(({ url }) => normalizeHistoryUrl(url))
  const shown = addresses.filter((address) => looksLikeHost(siteHost(address)))
  const human = shown.filter((address) => !isRawApiUrl(address))
  const hosts = (human.length > 0 ? human : shown).map(siteHost)
  // A Set keeps the place of the first occurrence, so a host that was already named as an app is
  // not repeated at the end.
  return [...new Set([...turns.flatMap(appNamesOf), ...hosts])]
}

export const turnAppTiles = (turn: SessionTurn): string[] =>
  [...new Set(appNamesOf(turn))].filter((name) => !looksLikeHost(name)).slice(0, TURN_TILES_MAX)

export interface TurnLink {
  url: string
  label: string
  host: string
}

const isDeep = (address: string): boolean => {
  const { pathname = '', search = '' } = URL.parse(address) ?? {}
  return pathname.length > 1 || search !== ''
}

/** The pages that a turn touched. A site's home page is left out beside a deeper page of that site. */
export function turnLinks(turn: SessionTurn): TurnLink[] {
  const links = new Map<string, TurnLink>()
  for (const { url: stored, label } of candidatesOf(turn)) {
    const url = normalizeHistoryUrl(stored)
    const host = siteHost(url)
    // The first entry for an address wins. Since candidates list links before bare urls, a link
    // keeps its label when the same address also occurs without one.
    if (!/^https?:/i.test(url) || !host || links.has(url)) continue
    // The label is compared with the host as stored, not as shown; otherwise a machine host's name
    // would pass for a real label.
    const isNamed = label && label.toLowerCase() !== siteHost(stored)
    links.set(url, { url, label: isNamed ? label : host, host })
  }
  const all = [...links.values()]
  const human = all.filter(({ url }) => !isRawApiUrl(url))
  const deepHosts = new Set(human.filter(({ url }) => isDeep(url)).map(({ host }) => host))
  const kept = human.filter(({ url, host }) => isDeep(url) || !deepHosts.has(host))
  // The limit applies last, so that addresses left out above take up none of the five places.
  return (kept.length > 0 ? kept : all).slice(0, TURN_LINKS_MAX)
}

/** How many different memories the session's asks saved. */
export function sessionMemoryCount({ turns }: WorkSession): number {
  const texts = turns.flatMap(({ memories = [] }) => memories).map(({ text }) => text.trim().toLowerCase())
  return new Set(texts.filter(Boolean)).size
}

/** The ask whose receipt belongs to the session; empty for none. */
export function sessionAskId({ id, askId, turns }: WorkSession): string {
  const newestFirst = turns.toReversed()
  // Blank ids count as missing, so the search moves on to older turns and then to the session's
  // own id.
  const recorded = newestFirst.map((turn) => turn.askId?.trim()).find(Boolean) || askId?.trim()
  if (recorded) return recorded
  // Matches "loop" and "loop:do", but not a longer word that merely starts with "loop".
  const looped = newestFirst.find(({ route }) => /^loop(?::|$)/.test(route ?? ''))
  return looped ? looped.id || id : ''
}

/**
 * The first prompt names the session; an empty prompt falls through to the title just as a missing
 * one does.
 */
export const sessionName = ({ turns, title }: WorkSession): string =>
  turns[0]?.prompt || title || 'New Session'

/** When the session's last ask ended. */
export const sessionLastAt = ({ turns, updatedAt }: WorkSession): number => turns.at(-1)?.at || updatedAt
