import { pause, Refusal, shows } from '../commands/command.ts'
import {
  addressField,
  type FirefoxWindow,
  type FirefoxWindows,
  findPage,
  NotThere,
  suggestionOf,
} from './elements.ts'

/** How long an element may take to appear. */
const APPEAR_MS = 1500
/** How long Firefox may take to begin what a press asks for. */
const SETTLE_MS = 150

/** A window or a process may show one of these before the page. */
const FIRST_PAGES = ['', 'about:blank', 'about:home', 'about:newtab']

interface PageState {
  /** Empty while Firefox has no element for the page. */
  url: string
  loading: boolean
}

export const stateOf = (firefox: FirefoxWindows, window: FirefoxWindow): Promise<PageState> =>
  firefox.read(window, (root) => {
    const page = findPage(root)
    return { url: page?.url ?? '', loading: page?.isLoading() ?? true }
  })

/** Repeats what fails because Firefox doesn't show an element yet. */
export async function whenThere<Result>(work: () => Promise<Result>, signal: AbortSignal): Promise<Result> {
  let last: Promise<Result>
  function tryIt(): Promise<boolean> {
    last = work()
    return last.then(
      () => true,
      (error) => !(error instanceof NotThere),
    )
  }
  await shows(tryIt, APPEAR_MS, signal)
  return last!
}

export const settle = (signal: AbortSignal): Promise<void> => pause(SETTLE_MS, signal)

/**
 * Loads an address in a window without any key, and waits up to `capMs` for the page. Firefox gives the window its focus,
 * so the user must not be working there.
 */
export async function loadAddress(
  firefox: FirefoxWindows,
  window: FirefoxWindow,
  { url, capMs }: { url: string; capMs: number },
  signal: AbortSignal,
): Promise<PageState> {
  const before = await stateOf(firefox, window)
  // Without the space, Firefox may complete the address to a longer one that the user has visited.
  const typed = { kind: 'set-value', text: `${url} ` } as const
  await whenThere(() => firefox.act(window, typed, addressField), signal)
  const press = { kind: 'press' } as const
  await whenThere(() => firefox.act(window, press, (root) => suggestionOf(root, url)), signal)
  await settle(signal)
  let now = before
  const isReached = () => now.url === url || ![...FIRST_PAGES, before.url].includes(now.url)
  async function look(): Promise<boolean> {
    now = await stateOf(firefox, window)
    return isReached() && !now.loading
  }
  await shows(look, capMs, signal)
  if (!isReached()) throw new Refusal('not-navigated')
  return now
}
