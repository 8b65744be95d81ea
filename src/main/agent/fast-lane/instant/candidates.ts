/*
 * Gathers what an instant ask can open into one flat list, where each entry has names to match and
 * the act that opens it. `candidatesOf` draws on the situation, the installed apps, the `world`
 * and two fixed sets, home folders and known sites. Nothing is merged or ranked here: an app that
 * is both running and installed appears twice, with the same `group` and a different `source`.
 */
import { KNOWN_SITE_URLS } from '../../../../shared/asks/mentions/sites.ts'
import type { Situation } from '../../../../shared/loop/situation.ts'
import { lastSegment } from '../../names/path-key.ts'
import { compactKey } from '../../names/similarity.ts'
import { placeKey, urlKey } from '../../names/url-key.ts'
import type { InstantWorld } from './world.ts'

const HOME_FOLDERS = ['Desktop', 'Documents', 'Downloads']
const OWN_APP = /^(?:jarn|electron)$/i

/** In the order of preference within a group. */
export const SOURCES = ['app', 'session', 'tab', 'link', 'place', 'folder', 'installed', 'site'] as const

export interface OpenAct {
  kind: 'open'
  /**
   * Depending on the source this is an app name, the id of a tab or session, an address or a path.
   */
  target: string
  app?: string
  new?: true
  tile?: string
}

export interface InstantCandidate {
  /** The words with which an ask may name its kind. */
  kind: readonly string[]
  /**
   * An entry can be empty, such as the project of a session that has none.
   */
  names: string[]
  source: (typeof SOURCES)[number]
  /** Joins the candidates that mean the same destination. */
  group: string
  label: string
  act: OpenAct
  host?: string
  /** The candidate is its site's home page. */
  root?: boolean
  active?: boolean
}

export interface InstantInputs {
  sit: Situation
  installed: readonly string[]
  world: InstantWorld
}

export const isOwnApp = (name: string): boolean => OWN_APP.test(name.trim())

function siteLabels(host: string): string[] {
  const labels = host
    .toLowerCase()
    .replace(/^www\./, '')
    .split('.')
    .filter(Boolean)
  const isCountryCode = labels.length >= 3 && labels.at(-2)!.length <= 3 && labels.at(-1)!.length === 2
  return labels.slice(isCountryCode ? -3 : -2)
}

export const siteDomain = (host: string): string => siteLabels(host).join('.')

/**
 * "docs.google.com" gives "google". A host of one label, such as "localhost", gives an empty
 * string.
 */
export function siteWord(host: string): string {
  const labels = siteLabels(host)
  return labels.length < 2 ? '' : labels[0]!
}

export const runningAppNames = ({ apps, bg_apps = [] }: Situation): string[] =>
  [...apps, ...bg_apps].filter((name) => name && !isOwnApp(name))

/**
 * The suffix is removed first, so "Slack.app" falls into the group of a running "Slack", and
 * "Electron.app" is recognised by `isOwnApp`.
 */
export const installedAppNames = (installed: readonly string[]): string[] =>
  installed.map((name) => name.replace(/\.app$/i, '')).filter((name) => name && !isOwnApp(name))

const open = (target: string): OpenAct => ({ kind: 'open', target })

function appCandidate(name: string, source: 'app' | 'installed'): InstantCandidate {
  return {
    kind: ['app', 'window'],
    names: [name],
    source,
    group: `app:${compactKey(name)}`,
    label: name,
    act: open(name),
  }
}

/**
 * An open tab passes its id as `target`, while the group comes from its address where that gives a
 * key. A tab and a link to the same page can therefore share a group.
 */
function webCandidate(
  source: InstantCandidate['source'],
  name: string,
  url: string,
  target = url,
): InstantCandidate {
  const { host = '', path } = urlKey(url) ?? {}
  // "google.com" without a path is a root. "docs.google.com" is not, because its domain is shorter
  // than its host.
  const root = !path && host !== '' && host === siteDomain(host)
  return {
    kind: ['site', 'tab'],
    names: [name],
    source,
    group: `page:${placeKey(url) || target}`,
    label: name,
    act: open(target),
    host,
    root,
  }
}

function folderCandidate(name: string, act: OpenAct): InstantCandidate {
  return {
    kind: ['folder'],
    names: [name],
    source: 'folder',
    group: `folder:${act.target}`,
    label: name,
    act,
  }
}

/** Everything that an instant ask can name. */
export function candidatesOf({ sit, installed, world }: InstantInputs): InstantCandidate[] {
  // This order is not the preference in `SOURCES`: installed apps come second here but next to
  // last there.
  return [
    ...runningAppNames(sit).map((name) => appCandidate(name, 'app')),
    ...installedAppNames(installed).map((name) => appCandidate(name, 'installed')),
    ...sit.sessions.map(({ id, app, project = '', cwd = '' }): InstantCandidate => {
      const label = `${app} in ${project || cwd}`
      return {
        kind: ['terminal'],
        names: [project, lastSegment(cwd)],
        source: 'session',
        group: `session:${id}`,
        label,
        act: open(id),
      }
    }),
    ...sit.tabs.map(({ id, title, url = '', active }) => ({
      ...webCandidate('tab', title, url, id),
      active,
    })),
    ...world.links.map(({ name, url }) => webCandidate('link', name, url)),
    ...(sit.places ?? []).map(({ name, url }) => webCandidate('place', name, url)),
    ...world.folders.map(({ name, path }) => folderCandidate(name, { ...open(path), app: world.editor })),
    // Without `new`, any window with "Documents" in its title would be taken for the folder.
    ...HOME_FOLDERS.map((name) => folderCandidate(name, { ...open(`~/${name}`), new: true })),
    ...Object.entries(KNOWN_SITE_URLS).map(([name, url]) => webCandidate('site', name, url)),
  ]
}
