/*
 * Decides whether a walkthrough step does nothing but open a site or an app, and names the one to
 * open. coachLaunchStepOf tries the kinds of evidence in a fixed order: the action of the step,
 * words for a launcher, a whole address after the verb, and last a name that must equal an alias
 * of a coachable app. A site already open or an app already in front leaves nothing to launch, so
 * the answer is then null.
 */
import { phrase } from '../../../../shared/util/phrase-pattern.ts'
import { siteHost } from '../../../../shared/util/site-host.ts'
import { trimEndChars } from '../../../../shared/util/trim-chars.ts'
import { coachAppAliases, coachableApps, coachTargetAppOf } from '../asks/target-app.ts'
import type { CoachStep } from './step.ts'

/**
 * The host needs a dot and an ending of letters, so neither "calendar" nor "3.5" passes for a
 * site.
 */
const ADDRESS = /(?:https?:\/\/)?(?:[a-z\d-]{1,63}\.){1,8}[a-z]{2,24}(?:\/\S*)?/
/** A name such as "notes.txt" is a file. */
const FILE_NAME =
  /[^\s/]+\.(?:app|css|csv|docx?|dmg|exe|html?|jpe?g|jsx?|json|md|pdf|pkg|png|py|sh|tsx?|txt|xlsx?|ya?ml|zip)(?![\w/-]|\.\w)/
const SITE_RE = phrase`(?<![\w@./-])(?!${FILE_NAME})(${ADDRESS})`
const LAUNCH_VERB_RE = phrase`^(?:(?:first|now|next|then),? )?(?:open up|open|launch|start|go to|switch to|head to|visit|navigate to) `
const LAUNCHER_RE = phrase`\b(?:spotlight|launchpad|start menu|applications folder|(?:in|from|on) (?:the|your) (?:dock|taskbar))\b`
const WHOLE_SITE_RE = phrase`^(${ADDRESS})(?: (?:in|on|from) (?:your|the|a) (?:browser|chrome|safari|web ?browser|new tab))?$`
/**
 * This is removed before the noun below, as both match at the end: "calendar app on your mac"
 * becomes "calendar app", then "calendar".
 */
const APP_PLACE_RE = phrase` (?:on|from|in) (?:your|the) (?:mac|computer|dock|applications(?: folder)?|launchpad)$`
const APP_NOUN_RE = phrase` (?:desktop )?(?:app|application|window)$`

export interface CoachLaunchContext {
  frontApp: string
  currentUrl: string
  /** The learner works in an app, not in a web page. */
  nativeApp: boolean
  installed: readonly string[]
  targetApp: string
}

export type CoachLaunchStep = { kind: 'url'; url: string } | { kind: 'app'; app: string }

function siteUrlOf(text = ''): string {
  const address = trimEndChars(text.trim(), '.,;:!?')
  const url = URL.parse(/^https?:\/\//i.test(address) ? address : `https://${address}`)
  return url?.hostname.includes('.') && !url.username && !url.password ? url.href : ''
}

/** Compares two addresses without their case, query, fragment and closing slash. */
export function isSameDestination(one: string, other: string): boolean {
  const [first, second] = [one, other].map((address) => {
    const url = URL.parse(address.trim())
    const place = url ? `${url.protocol}//${url.host}${url.pathname}` : address.trim().split(/[?#]/, 1)[0]!
    return trimEndChars(place, '/').toLowerCase()
  })
  // Two empty addresses do not count as the same place.
  return first !== '' && first === second
}

/** Recognises an instruction that only opens an app or a site, which Jarn can do for the learner. */
export function coachLaunchStepOf(
  { action, say, navigateUrl, targetLabel, targetRegion }: CoachStep,
  context: CoachLaunchContext,
): CoachLaunchStep | null {
  const { frontApp, currentUrl, nativeApp, installed, targetApp } = context
  const isInFront = (app: string) => frontApp.toLowerCase().includes(app.toLowerCase())
  // Hosts are compared, not paths, so another page of the open site is not launched.
  const toSite = (url: string) =>
    url && siteHost(url) !== siteHost(currentUrl) ? ({ kind: 'url', url } as const) : null
  const toApp = (app: string) => (app && !isInFront(app) ? ({ kind: 'app', app } as const) : null)

  if (action === 'done' || action === 'teach') return null
  if (action === 'navigate' && !nativeApp)
    return toSite(siteUrlOf(navigateUrl) || siteUrlOf(SITE_RE.exec(say)?.[1]))
  const rest = trimEndChars(say.replace(LAUNCH_VERB_RE, ''), '.! ')
  if (LAUNCHER_RE.test(say))
    return toApp(coachTargetAppOf(` in ${rest} `, installed) || coachTargetAppOf(say, installed) || targetApp)
  if (!LAUNCH_VERB_RE.test(say)) return null
  const address = WHOLE_SITE_RE.exec(rest)?.[1]
  // The second test drops file names, which the whole-site pattern lets through: "go to notes.txt"
  // opens no site.
  if (!nativeApp && address && SITE_RE.test(address)) return toSite(siteUrlOf(address))
  // "Open Calendar" then means a control of the app in front.
  if (targetLabel || targetRegion) return null

  const name = rest
    .toLowerCase()
    .replace(/^(?:the|your) /, '')
    .replace(APP_PLACE_RE, '')
    .replace(APP_NOUN_RE, '')
    .trim()
  const isNamed = (app: string) => coachAppAliases(app).includes(name)
  const app = coachableApps(installed).find(isNamed)
  if (!app || isInFront(app)) return null
  // When the name fits the lesson's target app too, that app wins over the first match in the
  // list.
  return { kind: 'app', app: isNamed(targetApp) ? targetApp : app }
}
