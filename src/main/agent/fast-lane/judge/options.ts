/*
 * Lists the single steps that a judge may choose from, as numbered sentences paired with the act
 * that each stands for. laneOptions gathers playback, tabs, windows, sessions, apps and places
 * from one situation, then cuts and numbers the list. An id is only a position in that list, so an
 * answer must be looked up in the same list that was shown to the judge.
 */
import type { Situation } from '../../../../shared/loop/situation.ts'
import { maskScreenSecrets } from '../../../../shared/redaction/scrub/screen.ts'
import { cutCharsSafe } from '../../../../shared/util/cut-text.ts'
import { lastSegment } from '../../names/path-key.ts'
import { placeKey } from '../../names/url-key.ts'

const LANE_MAX_OPTIONS = 60
const LANE_PLACES_MAX = 12
const TITLE_MAX = 80

export interface LaneOption {
  /** "o1", "o2" and so on. */
  id: string
  /** The sentence that the judge reads. */
  text: string
  /**
   * A focus target is a tab, window or session id, an app name or a web address, depending on the
   * offer.
   */
  act: { kind: 'media'; verb: 'play' | 'pause'; app: string } | { kind: 'focus'; target: string }
}

/** What a running app can do now; nothing for an app that is no player. */
export type MediaVerbs = (app: string) => { play: boolean; pause: boolean } | undefined

type Offer = Omit<LaneOption, 'id'>

/** The saved places, and the home pages of the open tabs' sites, that no tab shows. */
function knownPlaces({ tabs, places = [] }: Situation, max = LANE_PLACES_MAX) {
  // Starts with the open tabs, so a place that is already showing is not offered again.
  const seen = new Set(tabs.map(({ url = '' }) => placeKey(url)))
  const roots = tabs.flatMap(({ url = '' }) => {
    const address = URL.parse(url)
    return address ? { name: address.host.replace(/^www\./, ''), url: `${address.origin}/` } : []
  })
  const found: { name: string; url: string; where: string }[] = []
  for (const { name, url } of [...places, ...roots]) {
    const [address, key] = [URL.parse(url), placeKey(url)]
    if (
      !address ||
      !/^https?:$/.test(address.protocol) ||
      address.username ||
      address.password ||
      seen.has(key)
    )
      continue
    // Saved places come before the tabs' home pages, so when both share a key the saved one wins
    // and keeps its own name.
    seen.add(key)
    const where = key.slice(0, 60)
    found.push({ name: cutCharsSafe(name.trim(), 40) || where, url: address.href, where })
  }
  return found.slice(0, max)
}

function mediaOffers(app: string, media?: MediaVerbs): Offer[] {
  const texts = {
    play: `Start playing in ${app} (resume its music or audio)`,
    pause: `Pause what is playing in ${app}`,
  }
  // With no media lookup, or an app that it does not know, this is undefined and both verbs are
  // filtered out.
  const can = media?.(app)
  return (['play', 'pause'] as const)
    .filter((verb) => can?.[verb])
    .map((verb) => ({ text: texts[verb], act: { kind: 'media', verb, app } }))
}

/** The single steps that could fulfil an ask. */
export function laneOptions(situation: Situation, media?: MediaVerbs): LaneOption[] {
  const { tabs, windows, sessions } = situation
  const apps = [...new Set(situation.apps.map((app) => app.trim()).filter(Boolean))]
  // An app with a tab or window is already reachable through that, so it gets no "Open" offer. The
  // comparison ignores case.
  const shown = new Set([...tabs, ...windows].map(({ app }) => app.toLowerCase()))
  // Masked first: a secret that is cut in two no longer matches its pattern.
  const cut = (text: string) => cutCharsSafe(maskScreenSecrets(text), TITLE_MAX)
  const focus = (target: string, text: string): Offer => ({ text, act: { kind: 'focus', target } })
  // The order is a priority, because the list is cut at 60 from the end: with 50 tabs and 8
  // windows and no player, two offers are left for sessions, apps and places. Ids are given after
  // the cut, so they run from o1 without gaps.
  return [
    ...apps.flatMap((app) => mediaOffers(app, media)),
    ...tabs.map(({ id, app, title, active }) =>
      focus(id, `Switch to the ${app} tab "${cut(title)}"${active ? ` (${app}'s selected tab)` : ''}`),
    ),
    ...windows.map(({ id, app, title }) => focus(id, `Bring the ${app} window "${cut(title)}" to the front`)),
    ...sessions.map(({ id, kind, app, project, cwd = '', title }) => {
      const where = cut(project || lastSegment(cwd) || title || app)
      return focus(
        id,
        `Bring the ${kind === 'shell' ? 'terminal' : kind} session in ${where} (${app}) to the front`,
      )
    }),
    ...apps
      .filter((app) => !shown.has(app.toLowerCase()))
      .map((app) => focus(app, `Open ${app} and bring it to the front`)),
    ...knownPlaces(situation).map(({ name, url, where }) =>
      focus(url, `Open ${name} (${where}) in the browser`),
    ),
  ]
    .slice(0, LANE_MAX_OPTIONS)
    .map((offer, at) => ({ id: `o${at + 1}`, ...offer }))
}
