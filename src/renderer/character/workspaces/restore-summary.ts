/*
 * Builds the text that tells the user how opening a workspace went. It starts with what came back,
 * adds what failed or stayed closed, and ends with the windows: the layout sentences if there is a
 * report, otherwise possibly a note that no positions were saved. Each optional sentence brings
 * its own leading space and turns into false or an empty string when it does not apply, so the
 * lists can be filtered and joined without a separator.
 */
import { countOf, listWords } from '../../../shared/util/words.ts'
import type { SavedWorkspace, WorkspaceGeometryReport } from '../../../shared/workspaces/workspaces.ts'

const NAMED_MAX = 3
const SCREENS_NAMED_MAX = 2

/** What was restored when a workspace was opened. */
export interface RestoreTally {
  appsOpened: number
  tabsOpened: number
  /**
   * Includes terminals whose folder already had a shell, as the tests of the terminals show.
   */
  terminalsOpened: number
  terminalsSkipped: number
  /** Applications that did not open. */
  appsFailed: string[]
}

/** "2 apps and 1 tab"; empty for nothing. */
export function partsLine(apps: number, tabs: number, terminals: number): string {
  const parts = [
    [apps, 'app'],
    [tabs, 'tab'],
    [terminals, 'terminal'],
  ] as const
  // With all counts at zero the list is empty, and the empty line makes restoreSummary say that
  // nothing could be reopened.
  return listWords(parts.filter(([count]) => count > 0).map(([count, thing]) => countOf(count, thing)))
}

/**
 * Names past the third are left out, while the choice between "it" and "they" still goes by the
 * full list.
 */
const named = (names: readonly string[]) => listWords(names.slice(0, NAMED_MAX))

function displaysLine({ displaysMissing, displaysMissingWindows, adapted }: WorkspaceGeometryReport): string {
  const [screens, windows] = [displaysMissing.length, displaysMissingWindows]
  // A missing screen that held none of the windows is not worth a sentence, so it falls through to
  // the adapted count. When both apply, this sentence replaces the adapted one.
  if (screens > 0 && windows > 0) {
    const verb = screens === 1 ? 'is' : 'are'
    // A single screen without a name is enough to drop all names: "Studio" and "" become "Some of
    // your screens are".
    const who = displaysMissing.every(Boolean)
      ? `Your ${listWords(displaysMissing.slice(0, SCREENS_NAMED_MAX))} ${verb}`
      : screens === 1
        ? 'One of your screens is'
        : 'Some of your screens are'
    const its = screens === 1 ? 'its' : 'their'
    const what = windows === 1 ? 'window is' : `${windows} windows are`
    return ` ${who} not connected, so ${its} ${what} on this screen for now.`
  }
  if (adapted === 0) return ''
  return adapted === 1
    ? ' One window belonged on a screen you do not have connected, so it is resized onto this one.'
    : ` ${adapted} windows belonged on a screen you do not have connected, so they are resized onto this one.`
}

function layoutLine(report: WorkspaceGeometryReport): string {
  const { available, wanted, applied, missing, otherSpace, imprecise } = report
  if (!available) return ' I could not move the windows this time, so the layout is wherever your Mac put it.'
  // An application on another desktop can be listed as missing too. It gets the sentence about the
  // desktop and is taken out here.
  const lost = missing.filter((app) => !otherSpace.includes(app))
  // Together with the filter above, this keeps an application from being mentioned as inexact
  // after it was already reported as not placed or elsewhere.
  const inexact = imprecise.filter((app) => !missing.includes(app) && !otherSpace.includes(app))
  const one = (apps: string[]) => apps.length === 1
  // The count comes first and does not exclude the rest: even when every window was applied, a
  // missing screen or an inexact size is still told.
  return [
    applied >= wanted
      ? ' Windows are back where you had them.'
      : ` ${applied} of ${wanted} windows are back where you had them.`,
    lost.length > 0 &&
      ` I could not place ${named(lost)}, so ${one(lost) ? 'it is' : 'they are'} wherever your Mac put ${one(lost) ? 'it' : 'them'}.`,
    otherSpace.length > 0 &&
      ` ${named(otherSpace)} ${one(otherSpace) ? 'is' : 'are'} on another desktop, so I left ${one(otherSpace) ? 'it' : 'them'} there.`,
    displaysLine(report),
    inexact.length > 0 &&
      ` ${named(inexact)} would not take the exact size, so ${one(inexact) ? 'it is' : 'they are'} close but not identical.`,
  ]
    .filter(Boolean)
    .join('')
}

/** Describes for the user what was restored and what was not. */
export function restoreSummary(
  { name, geometryCaptured }: SavedWorkspace,
  tally: RestoreTally,
  report: WorkspaceGeometryReport | null,
): string {
  const { appsOpened, tabsOpened, terminalsOpened, terminalsSkipped, appsFailed } = tally
  const parts = partsLine(appsOpened, tabsOpened, terminalsOpened)
  const closed = terminalsSkipped === 1 ? 'One terminal' : `${terminalsSkipped} terminals`
  // A null report for a workspace that does have captured geometry adds nothing about windows,
  // since their outcome is unknown.
  return [
    parts
      ? `Your ${name} workspace is back: ${parts}.`
      : `I could not reopen anything from your ${name} workspace.`,
    appsFailed.length > 0 && ` I could not open ${named(appsFailed)}.`,
    terminalsSkipped > 0 && ` ${closed} stayed closed, so open one yourself if you need it.`,
    report && layoutLine(report),
    !report && !geometryCaptured && ' This one was saved without window positions, so nothing was moved.',
  ]
    .filter(Boolean)
    .join('')
}
