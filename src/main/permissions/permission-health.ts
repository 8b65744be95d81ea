/*
 * Turns permission, helper and shortcut readings into a sorted list of problems, each with a line
 * of advice and an action. `derivePermissionHealth` collects the entries from one small function
 * per area; each returns an empty array when it has nothing to report, so the results can simply
 * be spread together. Nothing is stored between calls: the result depends on the readings passed
 * in. The screen, Accessibility and helper entries arise on macOS alone, while the shortcut and
 * microphone are looked at on every platform.
 */
import type { SystemName } from '../../platform/operating-system.ts'
import type { PermissionPane, PermissionStatus } from '../../shared/ipc/permissions.ts'
import { type PttHealth, pttNotice } from '../../shared/voice/ptt-notice.ts'
import type { HelperState } from '../desktop/helper/helper-health.ts'

export interface PermissionHealthInput {
  platform: SystemName
  screen: PermissionStatus
  ax: PermissionStatus
  mic: PermissionStatus
  input: PermissionStatus
  ptt: PttHealth
  helper: HelperState
  /** What the system revoked since the last launch. */
  revoked: { screen: boolean; ax: boolean }
  /**
   * Changes only the wording of a revoked permission's line, not whether the entry appears.
   */
  afterUpdate: boolean
  /** The app whose entry in the system's settings counts for Jarn. */
  countedApp: string
}

interface PermissionHealthEntry {
  subject: 'helper' | 'screen' | 'ax' | 'ptt' | 'mic'
  state: 'helper-missing' | 'revoked-after-update' | 'denied' | 'not-determined' | 'secure-input' | 'unknown'
  /** What the user can do about it. */
  fix: string
  action: 'reinstall' | 'settings' | 'prompt' | 'click-to-talk'
  /**
   * Set when a settings page or a system prompt concerns one permission; absent for `reinstall`
   * and `click-to-talk`.
   */
  pane?: PermissionPane
  /** What doesn't work meanwhile; "input" is clicking and typing. */
  blocks: 'helper' | 'screen' | 'input' | 'shortcut' | 'voice'
}

export interface PermissionHealth {
  /** The most important first. */
  entries: PermissionHealthEntry[]
  /**
   * The first of `entries`, or null when there are none.
   */
  primary: PermissionHealthEntry | null
  /** The shortcut doesn't work, so a click starts a voice turn instead. */
  clickToTalk: boolean
}

/**
 * Gives the sort its ranks. A subject left out would get -1 from `indexOf` and move ahead of the
 * helper.
 */
const PRIORITY: readonly PermissionHealthEntry['subject'][] = ['helper', 'screen', 'ax', 'ptt', 'mic']

/**
 * `as const` keeps each `blocks` a literal type, which the entry's union requires.
 */
const GRANTS = {
  screen: {
    name: 'Screen Recording',
    blocks: 'screen',
    need: 'Jarn needs Screen Recording to see your screen.',
  },
  ax: {
    name: 'Accessibility',
    blocks: 'input',
    need: 'Jarn needs Accessibility to click and type for you.',
  },
} as const

/** Says what a permission is for, and which app to turn on. */
export const grantFix = (subject: 'screen' | 'ax', countedApp: string): string =>
  `${GRANTS[subject].need} Turn ${countedApp} on in Privacy & Security, ${GRANTS[subject].name}.`

/** Returns the line for a revoked permission. */
function revokedFix(
  subject: 'screen' | 'ax',
  { afterUpdate, countedApp }: Pick<PermissionHealthInput, 'afterUpdate' | 'countedApp'>,
): string {
  const { name } = GRANTS[subject]
  const when = afterUpdate ? ' after the update' : ''
  return `macOS switched ${name} off for Jarn${when}. Turn ${countedApp} back on in Privacy & Security, ${name}.`
}

/** A permission restricted by an administrator counts as denied. */
const tokenState = (status: PermissionStatus) => (status === 'restricted' ? 'denied' : status)

function grantEntry(subject: 'screen' | 'ax', input: PermissionHealthInput): PermissionHealthEntry[] {
  // From here on `restricted` is treated as `denied`, so it gets the same advice.
  const status = tokenState(input[subject])
  const { blocks } = GRANTS[subject]
  const rest = { subject, action: 'settings', pane: subject, blocks } as const
  // The revoked flag alone is not enough: a permission that has been granted again yields no
  // entry. One that is revoked and now reads `unknown` still does, because this test comes before
  // the one below.
  if (input.revoked[subject] && status !== 'granted') {
    return [{ ...rest, state: 'revoked-after-update', fix: revokedFix(subject, input) }]
  }
  // An `unknown` status is not reported, since it doesn't show that anything is missing.
  if (status !== 'denied' && status !== 'not-determined') return []
  return [{ ...rest, state: status, fix: grantFix(subject, input.countedApp) }]
}

/**
 * Translates the notice's call to action into a settings page; null means that no page helps and
 * the user should click instead.
 */
const NOTICE_PANES = { accessibility: 'ax', input: 'input', 'click-to-talk': null } as const

function pttEntry(health: PttHealth): PermissionHealthEntry[] {
  const notice = pttNotice(health)
  // A missing helper has its own entry.
  if (!notice || health.reason === 'helper-missing') return []
  // With a pane the entry becomes `denied` and leads to settings; without one it becomes `unknown`
  // and offers click-to-talk. Secure input keeps its own state in either case.
  const pane = NOTICE_PANES[notice.cta]
  return [
    {
      subject: 'ptt',
      state: health.reason === 'secure-input' ? 'secure-input' : pane ? 'denied' : 'unknown',
      fix: notice.detail,
      ...(pane ? { action: 'settings', pane } : { action: 'click-to-talk' }),
      blocks: 'shortcut',
    },
  ]
}

function micEntry(input: PermissionHealthInput): PermissionHealthEntry[] {
  const mic = tokenState(input.mic)
  const mac = input.platform === 'darwin'
  const rest = { subject: 'mic', pane: 'mic', blocks: 'voice' } as const
  // Only macOS gets an entry before the first question. Elsewhere `not-determined` falls through
  // to the check for `denied` and yields nothing.
  if (mac && mic === 'not-determined') {
    const fix =
      'Jarn has not asked for the microphone yet. Press your shortcut or click to talk and macOS will ask.'
    return [{ ...rest, state: mic, fix, action: 'prompt' }]
  }
  if (mic !== 'denied') return []
  const fix = mac
    ? `Jarn needs the Microphone to hear you. Turn ${input.countedApp} on in Privacy & Security, Microphone.`
    : 'Jarn needs the Microphone to hear you. Turn it on in Settings, Privacy & security, Microphone.'
  return [{ ...rest, state: mic, fix, action: 'settings' }]
}

/** What stops Jarn from working right now, and what helps. */
export function derivePermissionHealth(input: PermissionHealthInput): PermissionHealth {
  const entries: PermissionHealthEntry[] = []
  if (input.platform === 'darwin') {
    // Other helper states, such as `unsigned` or `not-included`, add no entry.
    if (input.helper === 'missing' || input.helper === 'not-executable') {
      entries.push({
        subject: 'helper',
        state: 'helper-missing',
        fix: 'Part of Jarn is missing or damaged in this copy, so clicks, typing and push-to-talk cannot run. Reinstall Jarn.',
        action: 'reinstall',
        blocks: 'helper',
      })
    }
    entries.push(...grantEntry('screen', input), ...grantEntry('ax', input))
  }
  entries.push(...pttEntry(input.ptt), ...micEntry(input))
  // Puts the shortcut before the microphone and the helper before everything, whatever order the
  // entries were added in.
  entries.sort((a, b) => PRIORITY.indexOf(a.subject) - PRIORITY.indexOf(b.subject))
  // Asks `pttNotice` directly instead of looking for a `ptt` entry: with a missing helper that
  // entry is suppressed, yet the shortcut is still dead. `not-included` is named separately
  // because it has to switch to clicking without showing a problem.
  const clickToTalk = input.ptt.reason === 'not-included' || pttNotice(input.ptt) !== null
  return { entries, primary: entries[0] ?? null, clickToTalk }
}
