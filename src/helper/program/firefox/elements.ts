import { domainToUnicode } from 'node:url'
import type { Frame } from '../../../shared/desktop/frame.ts'
import { Refusal } from '../commands/command.ts'

/** Firefox cuts longer addresses in its suggestions. */
const SHOWN_ADDRESS_MAX = 200
const PAGE = 'AXWebArea'

/** A window, by the number that the window server gives it. */
export interface FirefoxWindow {
  pid: number
  windowId: number
}

/** An element of such a window, with the roles of macOS. */
export interface FirefoxElement {
  readonly role: string
  readonly label: string
  /** Never a password. */
  readonly value: string | undefined
  readonly url: string | undefined
  readonly enabled: boolean
  readonly selected: boolean
  /** A password field. */
  readonly secure: boolean
  /** Its id in its document. */
  identifier(): string
  /** Whether a page is still loading. */
  isLoading(): boolean
  children(): readonly FirefoxElement[]
}

export type FirefoxAction = { kind: 'press' | 'scroll-to-visible' } | { kind: 'set-value'; text: string }

/** Finds the windows of a running Firefox, and reads and presses their elements. Refuses when the window has gone. */
export interface FirefoxWindows {
  /** `main` is the window that gets Firefox's keys. */
  list(pid: number): Promise<{ windowId: number; main: boolean }[]>
  /** Opens a window as Firefox's menu does. */
  open(pid: number): Promise<void>
  /** Returns where the window is then. */
  move(window: FirefoxWindow, to: Frame): Promise<Frame>
  /** Returns whether the window closed. */
  close(window: FirefoxWindow, signal: AbortSignal): Promise<boolean>
  /** The elements are valid only until `work` returns. */
  read<Result>(window: FirefoxWindow, work: (window: FirefoxElement) => Result): Promise<Result>
  act(
    window: FirefoxWindow,
    action: FirefoxAction,
    choose: (window: FirefoxElement) => FirefoxElement,
  ): Promise<void>
}

/** Firefox may show the element a moment later. */
export class NotThere extends Refusal {}

/** The elements around the pages of a window, and the pages themselves. */
const aroundPages = (element: FirefoxElement): FirefoxElement[] =>
  element.children().flatMap((child) => [child, ...(child.role === PAGE ? [] : aroundPages(child))])

/** Outside of pages, only tabs are radio buttons. */
const isTab = ({ role }: FirefoxElement) => role === 'AXRadioButton'

/** The page of the selected tab. */
export function findPage(window: FirefoxElement): FirefoxElement | undefined {
  const elements = aroundPages(window)
  // Firefox and its extensions show pages of their own beside it.
  const pages = elements.filter(
    ({ role, url = '' }) => role === PAGE && !/^(?:chrome|moz-extension|resource):/.test(url),
  )
  // Each window also has a hidden page for its next tab.
  const used = pages.filter(({ url }) => url !== 'about:newtab')
  const shown = used.length > 0 ? used : pages
  const title = elements.find((each) => isTab(each) && each.selected)?.label
  return shown.find(({ label }) => label && label === title) ?? shown.at(-1)
}

export function pageOf(window: FirefoxElement): FirefoxElement {
  const page = findPage(window)
  if (!page) throw new NotThere('no-page')
  return page
}

export const countTabs = (window: FirefoxElement): number => aroundPages(window).filter(isTab).length

export function addressField(window: FirefoxElement): FirefoxElement {
  const field = aroundPages(window).find(
    (each) => each.role === 'AXComboBox' && each.identifier() === 'urlbar-input',
  )
  if (!field) throw new NotThere('no-address-field')
  return field
}

const withoutEscapes = (text: string) =>
  text.replace(/(?:%[\da-f]{2})+/gi, (escapes) => {
    try {
      return decodeURIComponent(escapes)
    } catch {
      return escapes
    }
  })

/** Whether a suggestion, such as "Tides — https://example.com/", leads to this address and not to a longer one. */
function leadsTo(label: string, url: string): boolean {
  const host = URL.parse(url)?.hostname
  const shown = withoutEscapes(host ? url.replace(host, domainToUnicode(host)) : url)
  const end = shown.length > SHOWN_ADDRESS_MAX ? '' : ' '
  return ` ${withoutEscapes(label)} `.includes(` ${shown.slice(0, SHOWN_ADDRESS_MAX)}${end}`)
}

/** The selected suggestion below the address field. */
export function suggestionOf(window: FirefoxElement, url: string): FirefoxElement {
  const found = aroundPages(window).find((each) => each.selected && !isTab(each) && leadsTo(each.label, url))
  if (!found) throw new NotThere('not-navigated')
  return found
}
