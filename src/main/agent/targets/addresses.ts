/*
 * Links a web address with what the user already has: a connected service, an app, a local project
 * or an open tab. The lookups by site name share publicLabels, which gives no labels for a
 * loopback host or for text that is no web link, so they find nothing there. They compare compact
 * keys, and the first fitting entry in the caller's order wins. reuseOpenTarget leaves the choice
 * of a tab to resolveOpenTarget.
 */
import { isWebLink } from '../../../shared/loop/plan/ids.ts'
import type { ServiceRow, Situation } from '../../../shared/loop/situation.ts'
import { canonicalBrowserApp } from '../../desktop/focus/browsers.ts'
import { lastSegment } from '../names/path-key.ts'
import { compactKey, withoutAppSuffix } from '../names/similarity.ts'
import { looksLikeUrl, urlKey, urlRest } from '../names/url-key.ts'
import { resolveOpenTarget } from './resolve-target.ts'

/**
 * Shorter keys are ignored, since two or three letters turn up inside many unrelated names.
 */
const KEY_MIN = 4
const CC_SECOND = ['co', 'com', 'org', 'net', 'ac', 'gov', 'edu', 'ne', 'or']

/**
 * URL.parse gives null for a malformed address instead of throwing, so callers need only one null
 * check.
 */
const webUrl = (target: string) => (isWebLink(target.trim()) ? URL.parse(target.trim()) : null)
const hostOf = (url = '') => urlKey(url)?.host
const isLongEnough = (key: string) => key.length >= KEY_MIN

export function devUrlOf(target: string): { host: string; port: number } | undefined {
  const url = webUrl(target)
  if (!url) return undefined
  const host = url.hostname.replace(/[[\]]/g, '')
  // URL.port is empty when the address uses its scheme's default port; Number then gives 0 and the
  // default is filled in.
  const port = Number(url.port) || (url.protocol === 'https:' ? 443 : 80)
  if (/(?:^|\.)localhost$|^0\.0\.0\.0$/.test(host)) return { host: 'localhost', port }
  return /^(?:::1|127(?:\.\d+){3})$/.test(host) ? { host, port } : undefined
}

/** The labels of a public web address's host, without "www."; none for any other target. */
const publicLabels = (target: string): string[] =>
  devUrlOf(target)
    ? []
    : (webUrl(target)
        ?.hostname.replace(/^www\./, '')
        .split('.') ?? [])

/** The id of the connected service that the address belongs to. */
export function connectedServiceUrl(
  target: string,
  services: readonly Pick<ServiceRow, 'id' | 'name'>[],
): string | undefined {
  const labels = publicLabels(target).map(compactKey)
  return services.find(({ id, name }) =>
    [id, ...name.split(/ and |[,/]/i)]
      .map(compactKey)
      .some((key) => isLongEnough(key) && labels.includes(key)),
  )?.id
}

function appKeys(name: string): string[] {
  const base = withoutAppSuffix(name)
  const bare = base.replace(/\b(?:desktop|app|beta|preview|helper)\b/gi, ' ')
  return [...new Set([base, bare].filter((each) => !canonicalBrowserApp(each)).map(compactKey))].filter(
    isLongEnough,
  )
}

/** The app that is named like the address's site. */
export function nativeAppForUrl(target: string, apps: readonly string[]): string | undefined {
  const labels = publicLabels(target)
  // At least three labels are required, so that a name is left once both parts of an ending such
  // as "co.uk" are cut off.
  const isCountryCode =
    labels.length >= 3 && labels.at(-1)!.length === 2 && CC_SECOND.includes(labels.at(-2)!)
  const [name, sub] = labels
    .slice(0, isCountryCode ? -2 : -1)
    .map(compactKey)
    .reverse()
  // The labels docs, example, co, uk leave name "example" and sub "docs", so an app may be called
  // example, docsexample or exampledocs. Labels further left are not used.
  const wanted = sub ? [name, sub + name, name + sub] : [name]
  return name && apps.find((app) => appKeys(app).some((key) => wanted.includes(key)))
}

/** The local project that the address is probably a guess at. */
export function localProjectUrl(
  target: string,
  { tabs, places = [], sessions }: Situation,
  projects: readonly string[] = [],
): string | undefined {
  // A host that is already open is a real destination and no guess.
  if ([...tabs, ...places].some(({ url }) => hostOf(url) === hostOf(target))) return undefined
  const labels = publicLabels(target).slice(0, -1).map(compactKey).filter(isLongEnough)
  return [...projects, ...sessions.flatMap(({ project = '', cwd = '' }) => [project, lastSegment(cwd)])]
    .map((name) => name.trim())
    .find((name) => {
      // The label may contain the project's key, as "lanternapp" does "lantern". The other way
      // round it needs five characters: "lanter" finds "lantern", but "lant" doesn't.
      const key = compactKey(name)
      return (
        isLongEnough(key) &&
        labels.some((label) => label.includes(key) || (label.length > KEY_MIN && key.includes(label)))
      )
    })
}

/** Whether the address is on a new site although recent answers cited sources, one of which the user probably means. */
export function openBesideSources(
  target: string,
  { thread, tabs, places = [], front }: Situation,
  recent = 2,
): boolean {
  const citedSources = thread.slice(-recent).some(({ outputs }) => outputs.some(({ kind }) => kind === 'url'))
  // Step targets come from the whole thread, although citations count only in its last few
  // entries.
  const known = [
    ...[...tabs, ...places, front].map(({ url }) => url),
    ...thread.flatMap(({ steps }) => steps.map((step) => step.target)),
  ]
  return (
    citedSources && publicLabels(target).length > 0 && !known.some((url) => hostOf(url) === hostOf(target))
  )
}

/** The handle of the tab that already shows an address; otherwise the target itself. */
export function reuseOpenTarget(
  target: string,
  situation: Situation,
  options: { new?: boolean; app?: string } = {},
): string {
  if (!looksLikeUrl(target) || options.new || urlRest(target)) return target
  // With an app given, only that app's tabs may be reused.
  const tabs = situation.tabs.filter(({ app }) => !options.app || compactKey(app) === compactKey(options.app))
  const found = resolveOpenTarget(target, { ...situation, tabs })
  return found.kind === 'existing' ? found.id : target
}
