import type { Application } from '../../platform/application.ts'
import type { AppWindow } from '../../platform/windows.ts'
import { runSteps } from '../../shared/util/run-steps.ts'
import { bringForward } from '../surfaces/character/keeper.ts'
import { createLinkAttribution, type LinkAttributionDeps } from './link-attribution.ts'

/** The scheme of the links that lead to Jarn. */
const PROTOCOL = 'jarn'
const LINK_START = `${PROTOCOL}://`
const LOGGED_LENGTH = 60

/** Returns the link that started this launch. Windows passes links as arguments. */
export function linkAmong(argv: readonly string[]): string | undefined {
  return argv.find((argument) => argument.startsWith(LINK_START))
}

/** Registers this build as the handler of Jarn's links. */
export function registerScheme(
  application: Pick<Application, 'packaged' | 'paths' | 'registerScheme'>,
): void {
  const { packaged, paths } = application
  // A development run starts a generic runtime, which needs the application's path as an argument.
  const command = packaged ? undefined : { executable: paths.executable, args: [paths.application] }
  application.registerScheme(PROTOCOL, command)
}

interface DeepLinksDeps extends LinkAttributionDeps {
  application: Pick<Application, 'focus'>
  isOnboardingOpen(): boolean
  /** Without a step it brings the open window forward. */
  openOnboardingWindow(): void
  /** Ends the hand-off to System Settings. Returns true when that restored the permission card. */
  resumePermissionCardAfterSettings(): boolean
  /** Returns the character window, recreated if it was destroyed; null before the first one. */
  liveCharacter(): AppWindow | null
  completeHandoff(token: string, attribution: unknown, denyMarketing: boolean): Promise<void>
  /** Handles a browser sign-in's callback, once the account client exists. */
  handleCallbackUrl(link: string): unknown
}

/** Returns the dispatcher for incoming links. They are untrusted: any web page can open one. */
export function createDeepLinks(deps: DeepLinksDeps) {
  const { parseAttribution, ingestDeeplinkAttribution, recordOpenDeeplink, recordDeeplinkConsent } =
    createLinkAttribution(deps)
  const comeForward = () => runSteps('a link', deps.application.focus)
  const bringOnboardingForward = () => {
    if (deps.isOnboardingOpen()) deps.openOnboardingWindow()
  }

  function handOff(link: URLSearchParams): void {
    const token = link.get('token')
    const denyMarketing = link.get('marketing_consent') === 'denied'
    if (token) void deps.completeHandoff(token, parseAttribution(link), denyMarketing)
    recordDeeplinkConsent(link)
    comeForward()
  }

  function open(link: URLSearchParams): void {
    recordOpenDeeplink(link)
    recordDeeplinkConsent(link)
    if (!deps.resumePermissionCardAfterSettings()) bringForward(deps.liveCharacter())
    comeForward()
    bringOnboardingForward()
  }

  return function handleDeeplink(rawUrl = ''): void {
    // What follows the path may be a secret.
    const shown = rawUrl.split(/[?#]/, 1)[0]!.slice(0, LOGGED_LENGTH)
    console.log(`[jarn-desktop] deeplink received: ${shown || '(none)'}`)
    if (!rawUrl.startsWith(LINK_START)) return
    const leadsTo = (place: string) => rawUrl.startsWith(`${LINK_START}${place}`)
    const parameters = URL.parse(rawUrl)?.searchParams ?? new URLSearchParams()

    if (leadsTo('oauth/success')) {
      comeForward()
      bringOnboardingForward()
    } else if (leadsTo('auth/handoff')) {
      ingestDeeplinkAttribution(parameters)
      handOff(parameters)
    } else if (leadsTo('open')) {
      ingestDeeplinkAttribution(parameters)
      open(parameters)
    } else {
      deps.handleCallbackUrl(rawUrl)
    }
  }
}
